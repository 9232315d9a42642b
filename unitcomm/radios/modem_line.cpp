// What the program says to modems.
#include "unitcomm/radios/modem_line.h"

#include "base/scan.h"
#include "model/language.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/register.h"

namespace {

constexpr char kOk[] = "\r\nOK\r\n";
constexpr char kDial[] = "ATDT";
constexpr int kAnswerMilliseconds = 500;
constexpr int kHangUpMilliseconds = 2000;
constexpr int kEscapeGuardMilliseconds = 1500;
constexpr uint32_t kKeepAliveMilliseconds = 2000;
constexpr uint32_t kShortestIdleSeconds = 10;
constexpr uint32_t kLowestBaudRate = 300;
constexpr int kTextCannotCall = 1035;

// Anything else in a number could end the dial command and begin another.
constexpr char kDialCharacters[] = "0123456789+*#,- TPW";

void StartCallOnlyModem(int port) {
    ModemInitialise(port);
    AskPort(port, {"", "", kAnswerMilliseconds});
    SendModemCommand(port, "ATS0=0");
}

void SendOwnInitText(int port) {
    const std::string text = LoadModemInitText(port);
    if (text.empty()) return;
    AskPort(port, {text + '\r', "\r\n", kAnswerMilliseconds});
    AskPort(port, {"", "\r\n", kAnswerMilliseconds});
}

void TryModemRate(int port, uint32_t rate) {
    SetPortBaudRate(port, rate);
    AskPort(port, {"\r\r", "", kAnswerMilliseconds});
    AskPort(port, {"ATE0 Q0 V1 S10=106 S0=1 X4\r", kOk, kAnswerMilliseconds, [=](const std::string& reply) {
                       if (reply.ends_with(kOk))
                           SendOwnInitText(port);
                       else if (rate > kLowestBaudRate)
                           TryModemRate(port, rate / 2);
                       else
                           SetPortBaudRate(port, gPortSetup[port].baudRate);
                   }});
}

// The escape sequence counts only after a silence, which begins when all has been sent.
void KeepSilence(int port, int mostRounds) {
    AskPort(port, {"", "", kEscapeGuardMilliseconds, [=](const std::string&) {
                       if (mostRounds > 1 && HasUnsentSerialBytes(gPortLines[port].handle))
                           KeepSilence(port, mostRounds - 1);
                   }});
}

int Dial(int track, int port, const std::string& number, uint8_t kindOfCall) {
    if (number.empty() || number.find_first_not_of(kDialCharacters) != number.npos) return -1;
    if (gPortLines[port].handle == kNoSerialHandle) return -1;
    const std::string command = kDial + number + '\r';
    AskPort(port, {command, "", 0});
    ServeTrackOnPort(track, port);
    gPortLines[port].lineState = kPortCalling;
    gPortLines[port].subCode = kindOfCall;
    gTrackActivity[track].lineState = kPortCalling;
    gTrackListener.changed(track);
    return int(command.size());
}

}  // namespace

void SendModemCommand(int port, const std::string& command) {
    AskPort(port, {command + '\r', kOk, kAnswerMilliseconds});
}

std::string ModemFileName(int port) {
    return Format("modem%d.ini", port + 1);
}

std::string LoadModemInitText(int port) {
    return ReadWholeFile(ModemFileName(port)).value_or("").substr(0, kLongestModemInitText).c_str();
}

// The text may hold the PIN of a SIM card.
bool SaveModemInitText(int port, const std::string& text) {
    return ReplaceFile(ModemFileName(port), text.substr(0, kLongestModemInitText) + '\0', FileAccess::OwnerOnly);
}

void ModemInitialise(int port) {
    TryModemRate(port, gPortSetup[port].baudRate);
}

void DisableModemAutoAnswer(int port) {
    if (IsModemDevice(PortDeviceCode(port)) && PortDeviceCode(port) != kDeviceModemCallOnly)
        WritePortString(port, "ATS0=0\r");
}

int DialTrack(int track) {
    const int port = FindModemPort();
    return port < 0 ? -1 : Dial(track, port, gTracks[track].unitText, kCallDialled);
}

void DialUnitModem(int track) {
    const int port = FindModemPort();
    if (port < 0) return;
    gTrackActivity[track].unitMask = gTracks[track].unitKey;
    if (Dial(track, port, gTracks[track].address, kCallFramed) < 0)
        PostIncomingMessage(LoadResString(kTextCannotCall), kTransientMessage);
}

void ReleaseModemLine(int port) {
    if (gPortLines[port].lineState >= kPortCarriesData) return;
    gPortLines[port].lineState = kPortCarriesData;
    gTrackListener.changed(gPortLines[port].boundTrack);
}

void ResetPortLink(int port) {
    if (!IsSerialPort(port)) return;
    PortLineRecord& line = gPortLines[port];
    line.subCode = kCallUnrecognised;
    if (line.lineState != kPortCalling && line.lineState != kPortFree)
        HangUpModem(port);
    else if (line.lineState == kPortCalling && !WithdrawQuestion(port, kDial))
        WritePortString(port, "\r");  // any key ends the dialling
    line.lineState = kPortFree;
    line.dataCall = false;
}

void HangUpModem(int port) {
    KeepSilence(port, 2);
    AskPort(port, {"+++", kOk, kHangUpMilliseconds});
    SendModemCommand(port, "ATH");
}

void HangUpModemIfIdle() {
    const uint64_t limit = (uint64_t(gModemIdleSetting) + kShortestIdleSeconds) * 1000;
    for (int port = 0; port < kPortCount; ++port) {
        if (!gPortLines[port].dataCall || MillisecondsSincePortTraffic(port) <= limit) continue;
        gPortLines[port].dataCall = false;
        HangUpModem(port);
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
    for (const int code : {kDeviceModem, kDeviceModemAnswerOnly, kDeviceModemNoFlow})
        PortDriverFor(code) = {ModemInitialise, PollModemLink};
    PortDriverFor(kDeviceModemCallOnly) = {StartCallOnlyModem, PollModemLink};
}
