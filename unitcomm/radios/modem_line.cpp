// What the program says to modems.
#include "unitcomm/radios/modem_line.h"

#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "tracks/setup/action_window.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/table.h"
#include "unitcomm/register.h"

namespace {

constexpr int kAnswerMilliseconds = 500;
constexpr int kHangUpMilliseconds = 2000;
constexpr int kEscapeGuardMilliseconds = 1500;
constexpr int kGsmSettleMilliseconds = 600;
constexpr uint32_t kKeepAliveMilliseconds = 2000;
constexpr uint32_t kShortestIdleSeconds = 10;
constexpr uint32_t kLowestBaudRate = 300;
constexpr size_t kLongestGsmInitText = 80;

// Anything else in a number could end the dial command and begin another.
constexpr char kDialCharacters[] = "0123456789+*#,- TPW";

std::string InitFileName(int port) {
    return Format("modem%d.ini", port + 1);
}

bool WaitForOk(int port, int milliseconds = kAnswerMilliseconds) {
    return WaitForPortReply(port, "\r\nOK\r\n", milliseconds);
}

bool Command(int port, const std::string& command) {
    WritePortString(port, command + '\r');
    return WaitForOk(port);
}

void StartCallOnlyModem(int port) {
    ModemInitialise(port);
    PauseOnPort(port, kAnswerMilliseconds);
    Command(port, "ATS0=0");
}

void StartGsmModem(int port) {
    if (!FileExists(InitFileName(port))) return;
    for (std::string command : SplitFields(LoadModemInitText(port).substr(0, kLongestGsmInitText), ';')) {
        command.erase(0, command.find_first_not_of(' '));
        if (!command.empty()) Command(port, command);
    }
    if (PortDeviceCode(port) == kDeviceSmsM1) WritePortString(port, "at+cnmi=0,2,0,0,0\r");
    if (PortDeviceCode(port) == kDeviceSmsGm12) {
        Command(port, "ATE1");
        Command(port, "AT+CNMI=3,2,0,0");
        WritePortString(port, "AT+CMEE=2\r");
    } else {
        Command(port, "at+cnmi=1,1,0,0,0");
        Command(port, "at+cmgf=0");
    }
    WaitForOk(port);
    PauseOnPort(port, kGsmSettleMilliseconds);
}

void StartTetraModem(int port) {
    gPortLines[port].boundTrack = -1;
    Command(port, "AT");
}

}  // namespace

std::string LoadModemInitText(int port) {
    return ReadWholeFile(InitFileName(port)).value_or("").substr(0, kLongestModemInitText).c_str();
}

// The text may hold the PIN of a SIM card.
bool SaveModemInitText(int port, const std::string& text) {
    return ReplaceFile(InitFileName(port), text.substr(0, kLongestModemInitText) + '\0', FileAccess::OwnerOnly);
}

void ModemInitialise(int port) {
    const uint32_t configured = gPortSetup[port].baudRate;
    for (uint32_t rate = configured;; rate /= 2) {
        SetPortBaudRate(port, rate);
        WritePortString(port, "\r\r");
        PauseOnPort(port, kAnswerMilliseconds);
        if (Command(port, "ATE0 Q0 V1 S10=106 S0=1 X4")) break;
        if (rate <= kLowestBaudRate) return SetPortBaudRate(port, configured);
    }
    const std::string ownText = LoadModemInitText(port);
    if (ownText.empty()) return;
    WritePortString(port, ownText + '\r');
    WaitForPortReply(port, "\r\n", kAnswerMilliseconds);
    WaitForPortReply(port, "\r\n", kAnswerMilliseconds);
}

void DisableModemAutoAnswer(int port) {
    if (IsModemDevice(PortDeviceCode(port)) && PortDeviceCode(port) != kDeviceModemCallOnly) Command(port, "ATS0=0");
}

int DialTrack(int track) {
    const int port = FindModemPort();
    const std::string& number = gTracks[track].unitText;
    if (port < 0 || number.empty() || number.find_first_not_of(kDialCharacters) != number.npos) return -1;
    ServeTrackOnPort(track, port);
    gPortLines[port].lineState = kPortCalling;
    gPortLines[port].subCode = kCallDialled;
    gTrackActivity[track].lineState = kPortCalling;
    NotifyTrackActionWindow(track);
    return WritePortString(port, "ATDT" + number + '\r');
}

void ReleaseModemLine(int port) {
    if (gPortLines[port].lineState >= kPortCarriesData) return;
    gPortLines[port].lineState = kPortCarriesData;
    NotifyTrackActionWindow(gPortLines[port].boundTrack);
}

void ResetPortLink(int port) {
    if (!IsSerialPort(port)) return;
    PortLineRecord& line = gPortLines[port];
    line.subCode = kCallUnrecognised;
    if (line.lineState == kPortCalling)
        WritePortString(port, "\r");  // any key ends the dialling
    else if (line.lineState != kPortFree)
        HangUpModem(port);
    line.lineState = kPortFree;
    line.dataCall = false;
}

void HangUpModem(int port) {
    DrainSerialOutput(gPortLines[port].handle, kHangUpMilliseconds);
    PauseOnPort(port, kEscapeGuardMilliseconds);
    WritePortString(port, "+++");
    WaitForOk(port, kHangUpMilliseconds);
    Command(port, "ATH");
}

void HangUpModemIfIdle() {
    const uint64_t limit = (uint64_t(gModemIdleSetting) + kShortestIdleSeconds) * 1000;
    for (int port = 0; port < kPortCount; ++port) {
        if (!gPortLines[port].dataCall || MillisecondsSincePortTraffic(port) <= limit) continue;
        WritePortString(port, "\rATH\r");
        gPortLines[port].dataCall = false;
    }
}

void KeepModemCallAlive(int port) {
    static uint32_t lastTick = 0;
    const PortLineRecord& line = gPortLines[port];
    if (!IsModemDevice(PortDeviceCode(port)) || line.lineState < kPortConnected || line.subCode != kCallKeptAlive)
        return;
    if (GetTickCount() - lastTick < kKeepAliveMilliseconds) return;
    lastTick = GetTickCount();
    WritePortString(port, "\r\xFF\xFF\xFF\xEB\xEB\xEB\xBE\r");
}

void RegisterModemDrivers() {
    for (const DeviceKind& kind : DeviceKinds()) {
        if (IsModemDevice(kind.code)) PortDriverFor(kind.code).startUp = ModemInitialise;
        if (IsSmsDevice(kind.code)) PortDriverFor(kind.code).startUp = StartGsmModem;
    }
    PortDriverFor(kDeviceModemCallOnly).startUp = StartCallOnlyModem;
    PortDriverFor(kDeviceTetra).startUp = StartTetraModem;
}
