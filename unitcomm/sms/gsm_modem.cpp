// Talks to a GSM modem, one command at a time: reads and deletes what it has stored, and sends what is queued.
#include "unitcomm/sms/gsm_modem.h"

#include <deque>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/table.h"
#include "unitcomm/register.h"
#include "unitcomm/sms/pdu.h"
#include "unitcomm/sms/received.h"
#include "unitcomm/sms/settings.h"

namespace {

constexpr uint32_t kQuietMilliseconds = 66, kCommandMilliseconds = 5000, kListingMilliseconds = 10'000,
                   kReopenMilliseconds = 120'000;
constexpr int kPromptMilliseconds = 400, kAfterPromptMilliseconds = 200, kEchoMilliseconds = 500;
constexpr size_t kMostStored = 30;
constexpr char kEndOfMessage[] = "\x1A";

struct Modem {
    std::deque<UnitMessage> queue;
    std::deque<int> stored;  // places in the modem's memory, to be read and deleted
    bool firstIsBeingRead = false;
    bool pduFollows = false;
    uint32_t lastLineTick = 0;
    std::optional<uint32_t> commandTick;  // while a command waits for its last line
    std::optional<uint32_t> listingTick, reopenTick;
};
std::array<Modem, kPortCount> gModems;

bool HasPassed(std::optional<uint32_t> tick, uint32_t milliseconds) {
    return !tick || GetTickCount() - *tick > milliseconds;
}

void Command(int port, const std::string& text) {
    WritePortString(port, text);
    gModems[port].commandTick = GetTickCount();
}

void ReadFirstStored(int port) {
    Command(port, Format("at+cmgr=%d\r", gModems[port].stored.front()));
    gModems[port].firstIsBeingRead = true;
}

void EndCommand(int port) {
    Modem& modem = gModems[port];
    modem.commandTick.reset();
    if (modem.stored.empty()) return;
    if (!std::exchange(modem.firstIsBeingRead, false)) return ReadFirstStored(port);
    Command(port, Format("at+cmgd=%d\r", modem.stored.front()));
    modem.stored.pop_front();
}

void NoteStored(Modem& modem, std::string_view line, std::string_view format) {
    int place = 0;
    if (Scan(line, format, place) == 1 && modem.stored.size() < kMostStored && !std::ranges::count(modem.stored, place))
        modem.stored.push_back(place);
}

void HandleLine(int port, std::string_view line) {
    constexpr std::string_view kDirect = "+CMT: ";
    Modem& modem = gModems[port];
    modem.lastLineTick = GetTickCount();
    if (line.starts_with("OK") || line.starts_with("ERROR") || line.starts_with("+CMS ERROR") ||
        line.starts_with("+CME ERROR")) {
        EndCommand(port);
    } else if (line.starts_with("+CMT: ,") || line.starts_with("+CMGR:")) {
        modem.pduFollows = true;
    } else if (line.starts_with(kDirect)) {
        HandleSmsLine(port, line.substr(kDirect.size()));
    } else if (line.starts_with("+CMTI:")) {
        NoteStored(modem, line, "%*[^,],%d");
        // The "OK" of another command must not pass for that of the reading, or the message is deleted unread.
        if (modem.stored.size() == 1 && !modem.commandTick) ReadFirstStored(port);
    } else if (line.starts_with("+CMGL:")) {
        NoteStored(modem, line, "+CMGL:%d");
    } else if (std::exchange(modem.pduFollows, false)) {
        HandleSmsLine(port, line);
    }
}

// A message may come while we wait for the answer to a command.
void TakeMessagesAmong(int port, const std::string& answers) {
    for (const std::string& line : SplitFields(answers, '\n'))
        if (gModems[port].pduFollows || line.starts_with("+CMT")) HandleLine(port, Trimmed(line));
}

void TakeByte(int port, std::string& line, char byte) {
    byte &= 0x7F;
    if (byte >= ' ' && line.size() < kLongestPortLine) line += byte;
    if ((byte == '\r' || byte == '\n') && !line.empty()) HandleLine(port, std::exchange(line, {}));
}

void SendFirstQueued(int port) {
    std::deque<UnitMessage>& queue = gModems[port].queue;
    const std::string digits = SmsCentreField(SmsCentreNumber(port)) + HexDigits(queue.front());
    WritePortString(port, Format("AT+CMGS=%d\r", queue.front().size()));
    queue.pop_front();
    std::string answers = ReadPortReply(port, ">", kPromptMilliseconds);
    answers += ReadPortReply(port, kEndOfMessage, kAfterPromptMilliseconds);  // which the modem never says
    WritePortString(port, digits);
    answers += ReadPortReply(port, digits, kEchoMilliseconds);
    Command(port, kEndOfMessage);
    TakeMessagesAmong(port, answers);
}

// A modem that was switched off has forgotten its PIN and its settings.
void Reopen(int port) {
    std::deque<UnitMessage> queue = std::move(gModems[port].queue);
    OpenSerialPort(port);
    gModems[port].queue = std::move(queue);
    gModems[port].reopenTick = GetTickCount();
}

void ParseModemInput(int port) {
    ReadPortBytes(port, TakeByte);
    Modem& modem = gModems[port];
    if (MillisecondsSincePortTraffic(port) > kCommandMilliseconds) PortAssembly(port).clear();  // noise, not a line
    if (!PortAssembly(port).empty() || !HasPassed(modem.lastLineTick, kQuietMilliseconds)) return;
    if (!HasPassed(modem.commandTick, kCommandMilliseconds)) return;
    modem.commandTick.reset();
    modem.firstIsBeingRead = false;

    if (HasPassed(modem.reopenTick, kReopenMilliseconds)) {
        Reopen(port);
    } else if (!modem.queue.empty()) {
        SendFirstQueued(port);
    } else if (!modem.stored.empty()) {
        ReadFirstStored(port);
    } else if (HasPassed(modem.listingTick, kListingMilliseconds) && PortDeviceCode(port) != kDeviceSmsGm12) {
        Command(port, "AT+CMGL=4\r");
        modem.listingTick = GetTickCount();
    }
}

void ResetModemReceiveState(int port) {
    const auto reopenTick = gModems[port].reopenTick;
    gModems[port] = {};
    gModems[port].lastLineTick = GetTickCount();
    gModems[port].reopenTick = reopenTick;
}

void StartGsmPort(int port) {
    const std::string answers = InitialiseGsmModem(port);
    ResetModemReceiveState(port);
    TakeMessagesAmong(port, answers);
}

void Queue(const std::optional<UnitMessage>& pdu) {
    const int port = FindSmsModemPort();
    if (pdu && port >= 0 && !std::ranges::count(gModems[port].queue, *pdu)) gModems[port].queue.push_back(*pdu);
}

void SendBySms(int, int track, UnitMessageView message) {
    SendSmsBinary(gTracks[track].address, message);
}

}  // namespace

void SendSmsText(std::string_view number, std::string_view text) {
    Queue(TextSmsPdu(number, text));
}

void SendSmsBinary(std::string_view number, UnitMessageView data) {
    Queue(BinarySmsPdu(number, data, PortDeviceCode(FindSmsModemPort()) == kDeviceSmsM1));
}

void RegisterGsmModems() {
    for (const int code : {kDeviceSmsM1, kDeviceSmsOem, kDeviceSmsGm12}) {
        PortDriverFor(code) = {StartGsmPort, ParseModemInput};
        SetUnitCarrier(code, SendBySms);
    }
    RegisterDialog("SMSINI", ModemSettingsDlgProc);
}
