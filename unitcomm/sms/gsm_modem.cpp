// Talks to a GSM modem, one command at a time: reads and deletes what it has stored, and sends what is queued.
#include "unitcomm/sms/gsm_modem.h"

#include <deque>
#include <set>
#include <utility>

#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/register.h"
#include "unitcomm/sms/pdu.h"
#include "unitcomm/sms/settings.h"

namespace {

constexpr uint32_t kQuietMilliseconds = 66, kCommandMilliseconds = 5000, kListingMilliseconds = 10'000,
                   kReopenMilliseconds = 120'000;
constexpr uint32_t kNetworkMilliseconds = 60'000;  // another command would break off the sending
constexpr uint32_t kLongestWait = 50'000;          // nobody expects an alarm later
constexpr int kPromptMilliseconds = 400, kAfterPromptMilliseconds = 200, kEchoMilliseconds = 500;
constexpr size_t kMostStored = 30;
constexpr char kEndOfMessage[] = "\x1A";

struct Outgoing {
    std::string receiver;  // as the operator knows it
    UnitMessage pdu;
    std::optional<uint32_t> givenAt;  // tick count; none for a message to a unit, which is repeated if it must arrive
};

struct Modem {
    std::deque<Outgoing> queue;
    std::optional<std::string> receiver;  // of the message that is being sent
    bool hasAskedForText = false;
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

// The operator is told once, until a message gets through again.
void NoteSending(const std::string& receiver, bool sent) {
    static std::set<std::string> unreached;
    if (sent)
        unreached.erase(receiver);
    else if (unreached.insert(receiver).second)
        PostMainWindowText(
            Format(Translate("No short message gets through to %s. Check the number and the GSM modem."), receiver),
            MB_ICONEXCLAMATION);
}

void EndSending(Modem& modem, bool sent) {
    if (modem.receiver) NoteSending(*std::exchange(modem.receiver, std::nullopt), sent);
}

void ReadFirstStored(int port) {
    Command(port, Format("at+cmgr=%d\r", gModems[port].stored.front()));
    gModems[port].firstIsBeingRead = true;
}

// A message that could not be read stays in the modem, which lists it again.
void EndCommand(int port, bool succeeded) {
    Modem& modem = gModems[port];
    modem.commandTick.reset();
    if (modem.stored.empty()) return;
    if (!std::exchange(modem.firstIsBeingRead, false)) return ReadFirstStored(port);
    if (succeeded) Command(port, Format("at+cmgd=%d\r", modem.stored.front()));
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
        EndSending(modem, line.starts_with("OK"));
        EndCommand(port, line.starts_with("OK"));
    } else if (line.starts_with("+CMT: ,") || line.starts_with("+CMGR:")) {
        modem.pduFollows = true;
    } else if (line.starts_with(kDirect)) {
        gUnitListener.shortMessage(port, line.substr(kDirect.size()));
    } else if (line.starts_with("+CMTI:")) {
        NoteStored(modem, line, "%*[^,],%d");
        // The "OK" of another command must not pass for that of the reading, or the message is deleted unread.
        if (modem.stored.size() == 1 && !modem.commandTick) ReadFirstStored(port);
    } else if (line.starts_with("+CMGL:")) {
        NoteStored(modem, line, "+CMGL:%d");
    } else if (std::exchange(modem.pduFollows, false)) {
        gUnitListener.shortMessage(port, line);
    }
}

// A message may come while we wait for the answer to a command. The reader goes on with one that is cut off.
void TakeMessagesAmong(int port, const std::string& answers) {
    std::string& line = PortAssembly(port);
    for (const char byte : answers) {
        if (byte >= ' ' && line.size() < kLongestPortLine) line += byte;
        if (byte != '\r' && byte != '\n') continue;
        const std::string whole = std::exchange(line, {});
        if (!whole.empty() && (gModems[port].pduFollows || whole.starts_with("+CMT"))) HandleLine(port, whole);
    }
    if (!gModems[port].pduFollows && !line.starts_with('+')) line.clear();
}

void TakeByte(int port, std::string& line, char byte) {
    byte &= 0x7F;
    if (byte >= ' ' && line.size() < kLongestPortLine) line += byte;
    if ((byte == '\r' || byte == '\n') && !line.empty()) HandleLine(port, std::exchange(line, {}));
}

void SendFirstQueued(int port) {
    Modem& modem = gModems[port];
    const Outgoing message = std::move(modem.queue.front());
    modem.queue.pop_front();
    modem.receiver = message.receiver;
    const std::string digits = SmsCentreField(SmsCentreNumber(port)) + HexDigits(message.pdu);
    const auto hear = [port](const std::string& reply) { TakeMessagesAmong(port, reply); };
    AskPort(port, {Format("AT+CMGS=%d\r", message.pdu.size()), ">", kPromptMilliseconds, [=](const std::string& reply) {
                       gModems[port].hasAskedForText = reply.ends_with('>');
                       hear(reply);
                   }});
    AskPort(port, {"", "", kAfterPromptMilliseconds, hear});
    AskPort(port, {digits, digits, kEchoMilliseconds, [=](const std::string& reply) {
                       hear(reply);
                       Command(port, kEndOfMessage);
                   }});
}

// A modem that was switched off has forgotten its PIN and its settings.
void Reopen(int port) {
    std::deque<Outgoing> queue = std::move(gModems[port].queue);
    OpenSerialPort(port);
    gModems[port].queue = std::move(queue);
    gModems[port].reopenTick = GetTickCount();
}

void ParseModemInput(int port) {
    ReadPortBytes(port, TakeByte);
    if (gPortLines[port].handle == kNoSerialHandle) return;  // the modem has just gone
    Modem& modem = gModems[port];
    if (MillisecondsSincePortTraffic(port) > kCommandMilliseconds) PortAssembly(port).clear();  // noise, not a line
    if (!PortAssembly(port).empty() || !HasPassed(modem.lastLineTick, kQuietMilliseconds)) return;
    if (!HasPassed(modem.commandTick,
                   modem.receiver && modem.hasAskedForText ? kNetworkMilliseconds : kCommandMilliseconds))
        return;
    EndSending(modem, false);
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

// The modem is away, or was. Orders to units are dropped; texts for telephones wait a while for it.
void GiveUpMessages(int port) {
    Modem& modem = gModems[port];
    EndSending(modem, false);
    std::erase_if(modem.queue, [](const Outgoing& message) {
        const bool isOver = HasPassed(message.givenAt, kLongestWait);
        if (isOver) NoteSending(message.receiver, false);
        return isOver;
    });
}

void ResetModemReceiveState(int port) {
    GiveUpMessages(port);
    Modem& modem = gModems[port];
    modem = {.queue = std::move(modem.queue), .lastLineTick = GetTickCount(), .reopenTick = modem.reopenTick};
}

void StartGsmPort(int port) {
    ResetModemReceiveState(port);
    InitialiseGsmModem(port, [port](const std::string& reply) { TakeMessagesAmong(port, reply); });
}

bool Queue(std::string_view receiver, const std::optional<UnitMessage>& pdu, std::optional<uint32_t> givenAt = {}) {
    const int port = FindSmsModemPort();
    if (!pdu || port < 0) return false;
    if (gPortLines[port].handle == kNoSerialHandle) {
        NoteSending(std::string(receiver), false);
        return false;
    }
    // An order that still waits at another modem would come behind this one, and undo it.
    for (Modem& other : gModems)
        if (&other != &gModems[port])
            std::erase_if(other.queue, [=](const Outgoing& old) { return !old.givenAt && old.receiver == receiver; });
    std::deque<Outgoing>& queue = gModems[port].queue;
    if (!std::ranges::count(queue, *pdu, &Outgoing::pdu)) queue.push_back({std::string(receiver), *pdu, givenAt});
    return true;
}

bool SendSmsBinary(int, int track, UnitMessageView message) {
    const bool eightBitCoding = PortDeviceCode(FindSmsModemPort()) == kDeviceSmsM1;
    return Queue(gTracks[track].name, BinarySmsPdu(gTracks[track].address, message, eightBitCoding));
}

}  // namespace

void SendSmsText(std::string_view number, std::string_view text) {
    Queue(number, TextSmsPdu(number, text), GetTickCount());
}

void RegisterGsmModems() {
    for (const int code : {kDeviceSmsM1, kDeviceSmsOem, kDeviceSmsGm12}) {
        PortDriverFor(code) = {StartGsmPort, ParseModemInput, GiveUpMessages};
        SetUnitCarrier(code, SendSmsBinary);
    }
    RegisterDialog("SMSINI", ModemSettingsDlgProc);
}
