// Devices on pseudo-terminals.
#include "tests/support/unit.h"

#include <asm/termbits.h>
#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cstdlib>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/view/operator_notes.h"
#include "tests/support/program.h"
#include "tracks/setup/action_window.h"

SerialDevice::SerialDevice(int port, DeviceCode code)
    : master_(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC)), link_(NativePath(Format("com%d", port + 1))) {
    if (master_ < 0 || unlockpt(master_) != 0) throw std::runtime_error("no pseudo-terminal");
    line_ = open(ptsname(master_), O_RDWR | O_NOCTTY | O_CLOEXEC);
    ConfigureSerialDevice(line_, {});
    unlink(link_.c_str());
    if (symlink(ptsname(master_), link_.c_str()) != 0) throw std::runtime_error("no link to the pseudo-terminal");
    AppendTextLine("comports", Format("%d %s", port + 1, link_));

    const int kind = DeviceKindIndex(code);
    ByteWriter record;
    record.U8(code).U32(kind).U32(DeviceKinds()[kind].defaultBaudRate);
    File("ports", FileMode::UpdateOrCreate).WriteAt(port * record.Size(), record.bytes.data(), record.Size());
}

SerialDevice::~SerialDevice() {
    Unplug();
}

void SerialDevice::Unplug() {
    unlink(link_.c_str());
    close(std::exchange(line_, -1));
    close(std::exchange(master_, -1));
}

void SerialDevice::SetCarrier(bool raised) {
    raised ? ReplaceFile(link_ + ".carrier", "") : DeleteFile(link_ + ".carrier");
}

void SerialDevice::SendRaw(std::string_view bytes) {
    if (write(master_, bytes.data(), bytes.size()) != ssize_t(bytes.size()))
        throw std::runtime_error("the line is full");
}

std::string SerialDevice::ReadRaw() {
    std::string bytes;
    char buffer[4096];
    for (int count; (count = ReadSerialDevice(master_, buffer, sizeof buffer)) > 0;) bytes.append(buffer, count);
    return bytes;
}

uint32_t SerialDevice::BaudRate() const {
    termios2 state{};
    ioctl(line_, TCGETS2, &state);
    return state.c_ospeed;
}

void StandInUnit::MoveTo(const UnitFix& fix) {
    state.fix = fix;
    Send(UnitPositionReport(fix));
}

void StandInUnit::Serve() {
    const std::string bytes = ReadRaw();
    for (std::string_view rest = bytes; !rest.empty();) {
        if (decoder_.Decode(rest) != FrameDecoder::Result::Frame) continue;
        commands.emplace_back(decoder_.body().bytes());
        if (const std::string answer = ObeyCommand(commands.back(), state); !silent && !answer.empty()) Send(answer);
    }
    if (reportsEverySecond && !silent && state.fix.time != CurrentUnixTime()) {
        state.fix.time = CurrentUnixTime();
        MoveTo(state.fix);
    }
}

void StandInUnit::Run(int milliseconds) {
    for (const DWORD start = GetTickCount(); GetTickCount() - start < DWORD(milliseconds); Serve()) RunTicks();
}

int StandInUnit::Count(uint8_t type) const {
    return int(std::ranges::count(commands, char(type), [](const std::string& command) { return command[0]; }));
}

int StartOwnVehicle(StandInUnit& unit) {
    gGatewayTracksReady = gTruckTypesLoaded = true;  // as after a log-in, without which no track is listed
    GiveCommand(kCmdSelfTrack);
    ClickItem(gSelfTrackWindow, kActionStart);
    unit.Run();
    return gSelfTrack;
}

std::string HexBytes(const std::string& text) {
    std::string bytes;
    std::istringstream in(text);
    for (unsigned byte; in >> std::hex >> byte;) bytes += char(byte);
    return bytes;
}

std::string TakeNote() {
    constexpr int kNoteText = 262;
    PumpMessages();
    const std::string text = GetDlgItemText(gAlarmUserWindow, kNoteText);
    CloseAlarmUserWindow();
    return text;
}
