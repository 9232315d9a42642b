// Serial ports: opening, closing, reading, writing, and noticing silence.
#include "unitcomm/ports/io.h"

#include <optional>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/ui/port_lamps.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_monitor.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

constexpr uint32_t kSilenceMilliseconds = 30000;
constexpr uint32_t kComplaintMilliseconds = 30000;
constexpr uint32_t kReopenMilliseconds = 3000;
constexpr int kTextOpeningPort = 691;

struct PortReceiveState {
    std::array<char, 4096> buffer{};
    std::string_view pending;  // what is left of the buffer
    std::string assembly;
    uint32_t lastByteTick = 0;
    bool silenceTold = false;
    std::optional<uint32_t> lastComplaintTick;
    std::optional<uint32_t> lostTick;  // when the device of an open port had gone, or was still away
};

std::array<PortReceiveState, kPortCount> gReceiveStates;

SerialSettings LineSettings(int code, uint32_t baudRate) {
    SerialSettings settings{baudRate};
    // The MPT1327(220) wants CTS alone, which a tty cannot do; RTS then drops only while our buffer is full.
    settings.hardwareFlow = (IsModemDevice(code) && code != kDeviceModemNoFlow) || code == kDeviceUnitLine ||
                            code == kDeviceKtzModem || code == kDeviceMpt220;
    if (code == kDeviceTsip || code == kDeviceRockwell) settings.parity = Parity::Odd;
    if (code == kDeviceMobitex) {
        settings.dataBits = 7;
        settings.parity = Parity::Even;
    }
    return settings;
}

void RestartSilenceWatch(int port) {
    gReceiveStates[port].lastByteTick = GetTickCount();
    gReceiveStates[port].silenceTold = false;
}

void CloseLine(int port) {
    CloseSerialDevice(std::exchange(gPortLines[port].handle, kNoSerialHandle));
    EndPortDialogue(port);
    gPortLines[port].dataCall = false;
    gReceiveStates[port].pending = {};
    gReceiveStates[port].assembly.clear();
}

void TellSilence(int port) {
    PortReceiveState& state = gReceiveStates[port];
    if (state.silenceTold || MillisecondsSincePortTraffic(port) <= kSilenceMilliseconds) return;
    state.silenceTold = true;
    SetPortGpsStatus(port, kReceiverSilent);
}

void Refill(int port) {
    if (gPortLines[port].handle == kNoSerialHandle) return;
    PortReceiveState& state = gReceiveStates[port];
    const int count = ReadSerialDevice(gPortLines[port].handle, state.buffer.data(), state.buffer.size());
    if (count > 0) {
        state.pending = {state.buffer.data(), size_t(count)};
        RestartSilenceWatch(port);
        LightPortLamp(port, kReceiveLamp);
        EchoToPortMonitor(port, state.pending);
    } else if (count == 0) {
        TellSilence(port);
    } else {
        CloseLine(port);  // while it is open, the device would come back under another name
        state.lostTick = GetTickCount();
    }
}

}  // namespace

std::string PortDevicePath(int port) {
    for (const std::string& line : LinesOf("comports")) {
        int number = 0;
        std::string path;
        if (Scan(line, "%d %[^\n]", number, path) == 2 && number == port + 1) return NativePath(Trimmed(path));
    }
    return Format("/dev/ttyS%d", port);
}

void OpenSerialPort(int port) {
    if (!IsSerialPort(port)) return;
    PortLineRecord& line = gPortLines[port];
    const bool wasOpen = line.handle != kNoSerialHandle;
    CloseSerialPort(port);
    line.handle = OpenSerialDevice(PortDevicePath(port));
    line.present = line.handle != kNoSerialHandle;
    if (!line.present && wasOpen) gReceiveStates[port].lostTick = GetTickCount();
    if (!line.present) return;
    gReceiveStates[port].lostTick.reset();
    if (PortDeviceCode(port) <= kDeviceNotUsed) return CloseSerialPort(port);

    SetPortBaudRate(port, gPortSetup[port].baudRate);
    ResetPortTimers(port);
    if (const auto startUp = PortDriverFor(PortDeviceCode(port)).startUp) startUp(port);
}

void CloseSerialPort(int port) {
    if (!IsSerialPort(port) || gPortLines[port].handle == kNoSerialHandle) return;
    DisableModemAutoAnswer(port);
    CloseLine(port);
    gPortLines[port].lineState = kPortFree;
}

void OpenAllPorts() {
    for (int port = 0; port < kPortCount; ++port) {
        if (PortDeviceCode(port) > kDeviceNotUsed)
            ShowProgressPercent(Format(LoadResString(kTextOpeningPort), port + 1, PortDeviceName(port)),
                                50 + 50 * port / kPortCount);
        OpenSerialPort(port);
    }
}

void CloseAllPorts() {
    for (int port = 0; port < kPortCount; ++port) CloseSerialPort(port);
}

void ReopenLostPorts() {
    for (int port = 0; port < kPortCount; ++port) {
        std::optional<uint32_t>& lostTick = gReceiveStates[port].lostTick;
        if (!lostTick) continue;
        TellSilence(port);
        if (GetTickCount() - *lostTick < kReopenMilliseconds) continue;
        lostTick = GetTickCount();
        OpenSerialPort(port);
        if (const auto miss = PortDriverFor(PortDeviceCode(port)).miss; miss && lostTick) miss(port);
    }
}

void SetPortBaudRate(int port, uint32_t baudRate) {
    ConfigureSerialDevice(gPortLines[port].handle, LineSettings(PortDeviceCode(port), baudRate));
}

int WritePortString(int port, std::string_view bytes) {
    LightPortLamp(port, kTransmitLamp);
    return IsSerialPort(port) ? WriteSerialDevice(gPortLines[port].handle, bytes) : -1;
}

std::string_view& PendingPortBytes(int port) {
    if (gReceiveStates[port].pending.empty()) Refill(port);
    return gReceiveStates[port].pending;
}

int ReadPortByte(int port) {
    std::string_view& pending = PendingPortBytes(port);
    if (pending.empty()) return -1;
    const auto byte = uint8_t(pending.front());
    pending.remove_prefix(1);
    return byte;
}

std::string& PortAssembly(int port) {
    return gReceiveStates[port].assembly;
}

void ReadPortBytes(int port, void (*take)(int, std::string&, char)) {
    for (const uint32_t start = GetTickCount(); GetTickCount() - start <= kPortReadMilliseconds;) {
        const std::string_view& bytes = PendingPortBytes(port);
        if (bytes.empty()) return;
        while (!bytes.empty()) take(port, PortAssembly(port), char(ReadPortByte(port)));
    }
}

uint32_t MillisecondsSincePortTraffic(int port) {
    return GetTickCount() - gReceiveStates[port].lastByteTick;
}

void ResetPortTimers(int port) {
    if (!IsSerialPort(port)) return;
    RestartSilenceWatch(port);
    gReceiverStatus[port] = {};
}

void ExcusePortSilence(int port) {
    gReceiveStates[port].silenceTold = true;
}

void ShowPortStatusThrottled(int port, int text) {
    const std::optional<uint32_t> last = gReceiveStates[port].lastComplaintTick;
    if (last && GetTickCount() - *last < kComplaintMilliseconds) return;
    if (last) PostIncomingMessage(LoadResString(text), kTransientMessage);
    RenewBadDataStamp(port);
}

void RenewBadDataStamp(int port) {
    gReceiveStates[port].lastComplaintTick = GetTickCount();
}

void SetPortGpsStatus(int port, uint8_t status) {
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTrackActivity[track].sourcePort != port) continue;
        gTrackActivity[track].fixSource = status;
        gTrackListener.changed(track);
    }
}
