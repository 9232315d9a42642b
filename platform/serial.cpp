// Serial lines through the kernel's tty interface.
#include "platform/serial.h"

// The kernel's own termios takes any baud rate; it cannot be included together with <termios.h>.
#include <asm/termbits.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <map>
#include <thread>
#include <utility>

#include "platform/clock.h"

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr int kCloseDrainMilliseconds = 500;

// As long as an order is repeated. What a device that is off has not taken by then must not reach it hours later.
constexpr uint32_t kLongestHold = 50'000;

constexpr char kCarrierFileSuffix[] = ".carrier";

struct Line {
    std::string path;
    std::string unsent;    // the rest of a write for which there was no room
    size_t waiting = 0;    // that and what the system holds
    uint32_t takenAt = 0;  // when the device last took some of it; tick count
};
std::map<SerialHandle, Line> gLines;

// Other programs, stty among them, understand only the rates that have a name.
tcflag_t BaudRateFlag(uint32_t rate) {
    constexpr std::pair<uint32_t, tcflag_t> kNamed[] = {
        {300, B300},   {600, B600},     {1200, B1200},   {2400, B2400},   {4800, B4800},
        {9600, B9600}, {19200, B19200}, {38400, B38400}, {57600, B57600}, {115200, B115200}};
    for (const auto& [named, flag] : kNamed)
        if (named == rate) return flag;
    return BOTHER;
}

// A pseudo-terminal has no such lines and refuses, which does no harm.
void SetModemLines(SerialHandle handle, bool raised) {
    const int lines = TIOCM_DTR | TIOCM_RTS;
    ioctl(handle, raised ? TIOCMBIS : TIOCMBIC, &lines);
}

bool IsBusy() {
    return errno == EAGAIN || errno == EINTR;
}

}  // namespace

SerialHandle OpenSerialDevice(const std::string& path) {
    const int handle = open(path.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (handle < 0) return kNoSerialHandle;
    // A /dev/ttyS without hardware opens, but fails its first ioctl.
    termios2 state{};
    if (ioctl(handle, TCGETS2, &state) != 0 || flock(handle, LOCK_EX | LOCK_NB) != 0) {
        close(handle);
        return kNoSerialHandle;
    }
    ioctl(handle, TIOCEXCL);
    gLines[handle] = {path, {}};
    return handle;
}

bool ConfigureSerialDevice(SerialHandle handle, const SerialSettings& settings) {
    termios2 state{};
    if (ioctl(handle, TCGETS2, &state) != 0) return false;
    state.c_iflag = settings.parity == Parity::None ? 0 : INPCK;
    state.c_oflag = 0;
    state.c_lflag = 0;
    state.c_cflag = BaudRateFlag(settings.baudRate) | CLOCAL | CREAD | (settings.dataBits == 7 ? CS7 : CS8);
    if (settings.parity != Parity::None) state.c_cflag |= PARENB;
    if (settings.parity == Parity::Odd) state.c_cflag |= PARODD;
    if (settings.hardwareFlow) state.c_cflag |= CRTSCTS;
    state.c_ispeed = state.c_ospeed = settings.baudRate;
    state.c_cc[VMIN] = 1;
    state.c_cc[VTIME] = 0;
    if (ioctl(handle, TCSETS2, &state) != 0) return false;
    SetModemLines(handle, true);
    return true;
}

void CloseSerialDevice(SerialHandle handle) {
    // close() would wait half a minute for bytes that flow control holds back.
    const auto deadline = Clock::now() + milliseconds(kCloseDrainMilliseconds);
    while (SendSerialRest(handle) && HasUnsentSerialBytes(handle) && Clock::now() < deadline)
        std::this_thread::sleep_for(milliseconds(2));
    if (HasUnsentSerialBytes(handle)) ioctl(handle, TCFLSH, TCOFLUSH);
    SetModemLines(handle, false);
    ioctl(handle, TIOCNXCL);
    close(handle);
    gLines.erase(handle);
}

bool IsCarrierDetected(SerialHandle handle) {
    int lines = 0;
    if (ioctl(handle, TIOCMGET, &lines) == 0) return lines & TIOCM_CAR;
    const auto line = gLines.find(handle);
    return line != gLines.end() && access((line->second.path + kCarrierFileSuffix).c_str(), F_OK) == 0;
}

int ReadSerialDevice(SerialHandle handle, void* buffer, size_t size) {
    const ssize_t count = read(handle, buffer, size);
    if (count < 0 && IsBusy()) return 0;
    return count > 0 ? int(count) : -1;  // 0 would be the end of a file: the line has hung up
}

int WriteSerialDevice(SerialHandle handle, std::string_view bytes) {
    if (!SendSerialRest(handle)) return 0;
    const ssize_t count = write(handle, bytes.data(), bytes.size());
    if (count < 0 && !IsBusy()) return -1;
    gLines[handle].unsent = bytes.substr(std::max<ssize_t>(count, 0));
    return int(bytes.size());
}

bool SendSerialRest(SerialHandle handle) {
    const auto line = gLines.find(handle);
    if (line == gLines.end()) return true;
    std::string& unsent = line->second.unsent;
    const ssize_t count = unsent.empty() ? 0 : write(handle, unsent.data(), unsent.size());
    if (count > 0) unsent.erase(0, count);
    return unsent.empty();
}

bool DropOldSerialBytes(SerialHandle handle) {
    const auto line = gLines.find(handle);
    if (line == gLines.end()) return false;
    auto& [path, unsent, waiting, takenAt] = line->second;
    int held = 0;
    ioctl(handle, TIOCOUTQ, &held);
    const size_t before = std::exchange(waiting, unsent.size() + held);
    if (before == 0 || waiting < before) takenAt = GetTickCount();
    if (GetTickCount() - takenAt <= kLongestHold) return false;
    ioctl(handle, TCFLSH, TCOFLUSH);
    unsent.clear();
    waiting = 0;
    return true;
}

bool HasUnsentSerialBytes(SerialHandle handle) {
    int count = 0;
    return !SendSerialRest(handle) || (ioctl(handle, TIOCOUTQ, &count) == 0 && count > 0);
}
