// Opens and keeps the link to a MAP27 radio, and passes unit messages over it one at a time.
#include "unitcomm/radios/map27.h"

#include <deque>
#include <utility>

#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/map27_frames.h"
#include "unitcomm/register.h"

namespace {

using namespace std::string_literals;

constexpr char kLinkRequest = 1, kLinkAcknowledge = 2, kLinkTransfer = 4;
constexpr size_t kLinkHead = 4, kLongestSingleSegment = 21, kLongestMessage = 87;

// Sequence numbers before the link is open.
constexpr int kClosed = -2, kRequested = -1;

constexpr uint32_t kRequestSeconds = 1, kQuestionSeconds = 2, kGiveUpSeconds = 10;
constexpr uint32_t kNetworkWaitMilliseconds = 5000, kLongestProgressMilliseconds = 6000, kKeepAliveMilliseconds = 10000;

enum class Capability { Unknown, Usable, Unusable };

struct Link {
    Map27FrameDecoder decoder;
    int wanted = kClosed;  // the number that the radio expects next
    int lastSent = kClosed;
    uint8_t expected = 1;  // the number that we expect next
    uint8_t packetSize = 11;
    int radioRequests = 0;
    bool openingTold = false;
    uint32_t lastFrameTime = 0;
    std::optional<uint32_t> lastAcknowledgeTick;

    Capability capability = Capability::Unknown;
    bool setUpSent = false;
    int fieldStrength = 0;

    std::deque<std::string> queue;  // network messages
    bool firstWasSent = false;
    std::optional<uint32_t> dataTick, waitTick;
    uint32_t roundTrip = 5000;
};
std::array<Link, kPortCount> gLinks;

uint32_t Since(std::optional<uint32_t> tick) {
    return tick ? GetTickCount() - *tick : UINT32_MAX;
}

void Tell(const std::string& text) {
    PostIncomingMessage(text, kTransientMessage);
}

void SendFrame(int port, const std::string& payload) {
    WritePortString(port, EncodeMap27Frame(payload));
    if (payload[0] != kLinkAcknowledge) gLinks[port].lastFrameTime = CurrentUnixTime();
}

void Acknowledge(int port) {
    SendFrame(port, {kLinkAcknowledge, char(gLinks[port].expected), 1, 0});
    gLinks[port].lastAcknowledgeTick = GetTickCount();
}

void Transfer(int port, const std::string& networkMessage) {
    Link& link = gLinks[port];
    link.lastSent = uint8_t(link.wanted);
    SendFrame(port, std::string{kLinkTransfer, char(link.lastSent), 0, 0} + networkMessage);
}

void Close(Link& link) {
    link.wanted = link.lastSent = kClosed;
    link.lastFrameTime = 0;
}

// Messages of the network

// 1 prefix; 2 identity, high byte first; 6 length; 7 data.
void TakeUnitData(int port, UnitMessageView message) {
    const UnitMessageView data = message.bytes(7, message.u8(6));
    if (data.size() != message.u8(6)) return;
    const std::string sender = Format("%u;%u", message.u8(1), message.u8(2) * 256 + message.u8(3));
    int track = 0;
    while (track < gTrackCount && (gTrackActivity[track].sourcePort != port || gTracks[track].address != sender))
        ++track;
    DispatchUnitMessage(port, data, IsTrack(track) ? track : -1);
}

void TakeRadioStatus(int port, UnitMessageView message) {
    Tell(Format("My MAP27 address is: %d;%d", message.u8(1) & 127, (message.u8(2) & 31) * 256 + message.u8(3)));
    const char* missing = !(message.u8(8) & 0x10)    ? "Single Segment Transfers"
                          : !(message.u8(8) & 0x08)  ? "Multi Segment Transfers"
                          : !(message.u8(11) & 0x20) ? "Binary Messages"
                                                     : nullptr;
    gLinks[port].capability = missing ? Capability::Unusable : Capability::Usable;
    if (missing) PostMainWindowText(Format("MAP27 radio doesn't support %s", missing), MB_ICONSTOP);
}

void TakeFieldStrength(int port, UnitMessageView message) {
    const bool signal = message.u8(1) & 4;
    gLinks[port].fieldStrength = signal ? message.u8(2) : 0;
    Tell(signal ? Format("MAP27 field strength is %d", message.u8(2)) : "No MAP27 radio signal");
}

void TellCause(UnitMessageView message, std::initializer_list<std::pair<int, const char*>> texts) {
    for (const auto& [cause, text] : texts)
        if (cause == message.u8(message.size() - 1)) Tell(text);
}

void TakeSendResult(int port, UnitMessageView message) {
    Link& link = gLinks[port];
    if (link.dataTick) link.roundTrip = std::min<uint32_t>(Since(link.dataTick), UINT16_MAX);
    TellCause(message, {{1, "MAP27 radio path timeout"},
                        {4, "MAP27 radio out of network range"},
                        {5, "MAP27 message too long -- rejected"},
                        {6, "MAP27 message in unknown coding -- rejected"}});
}

void TakeProgress(int port, UnitMessageView) {
    Link& link = gLinks[port];
    if (Since(link.dataTick) <= kLongestProgressMilliseconds) link.roundTrip = Since(link.dataTick);
    link.waitTick.reset();
}

void DropSentMessage(int port, UnitMessageView) {
    Link& link = gLinks[port];
    if (std::exchange(link.firstWasSent, false)) link.queue.pop_front();
    link.waitTick.reset();
}

void TakeQueuing(int port, UnitMessageView) {
    gLinks[port].waitTick = GetTickCount();
    Tell("MAP27 message queuing");
}

void TakeRefusal(int port, UnitMessageView message) {
    DropSentMessage(port, message);
    TellCause(message, {{3, "Invalid MAP27 call -- rejected"},
                        {4, "MAP27 target out of reach -- rejected"},
                        {8, "MAP27 transaction aborted"},
                        {11, "MAP27 system or target overload -- rejected"},
                        {12, "MAP27 target busy, or messages blocked -- rejected"}});
}

constexpr struct {
    uint8_t type;
    size_t shortest;
    void (*take)(int port, UnitMessageView message);
} kNetworkMessages[] = {{129, 7, TakeUnitData},     {130, 7, TakeUnitData},      {166, 2, TakeSendResult},
                        {176, 12, TakeRadioStatus}, {178, 3, TakeFieldStrength}, {180, 1, TakeProgress},
                        {192, 1, DropSentMessage},  {208, 1, TakeQueuing},       {224, 2, TakeRefusal}};

// The link

void TakeLinkRequest(int port, UnitMessageView frame) {
    Link& link = gLinks[port];
    link.packetSize = std::min(link.packetSize, frame.u8(1));
    if (++link.radioRequests == 3) {
        link.radioRequests = 0;
        Close(link);
    }
    link.expected = 1;
    link.capability = Capability::Unknown;
    link.setUpSent = false;
    Acknowledge(port);
}

void TakeFrame(int port, UnitMessageView frame) {
    Link& link = gLinks[port];
    if (frame.type() == kLinkRequest && frame.size() == kLinkHead) {
        if (link.capability != Capability::Unusable) TakeLinkRequest(port, frame);
    } else if (frame.type() == kLinkAcknowledge && frame.size() == kLinkHead) {
        link.radioRequests = 0;
        if (frame.u8(2) == 0)  // it has no room for more
            link.wanted = link.lastSent;
        else if (link.wanted != kClosed)
            link.wanted = frame.u8(1);
        if (link.wanted >= 0) link.openingTold = false;
    } else if (frame.type() == kLinkTransfer && frame.size() >= kLinkHead) {
        link.radioRequests = 0;
        link.expected = frame.u8(1) + 1;
        Acknowledge(port);
        const UnitMessageView message = frame.bytes(kLinkHead);
        for (const auto& [type, shortest, take] : kNetworkMessages)
            if (message.type() == type && message.size() >= shortest) take(port, message);
    }
}

void RequestLink(int port) {
    Link& link = gLinks[port];
    SendFrame(port, {kLinkRequest, char(link.packetSize), 1, 1});
    if (!std::exchange(link.openingTold, true)) Tell("Opening link to MAP27 radio");
    link.wanted = link.lastSent = kRequested;
    link.expected = 1;
    link.radioRequests = 0;
}

void SendQueuedMessage(int port) {
    Link& link = gLinks[port];
    if (link.queue.empty() || link.wanted == link.lastSent || link.fieldStrength == 0) return;
    if (Since(link.waitTick) < kNetworkWaitMilliseconds || Since(link.dataTick) < link.roundTrip) return;
    Transfer(port, link.queue.front());
    link.firstWasSent = true;
    link.dataTick = link.waitTick = GetTickCount();
}

void AskRadio(int port) {
    Link& link = gLinks[port];
    if (link.capability == Capability::Unknown)
        Transfer(port, "\xB0\x00"s);  // its status
    else if (!std::exchange(link.setUpSent, true))
        Transfer(port, "\xB3\x98\x00\x00"s);
    else if (link.fieldStrength == 0)
        Transfer(port, "\xB0\x03");  // the field strength
}

void OpenMap27Link(int port) {
    ReadPortBytes(port, [](int port, std::string&, char byte) {
        if (const auto frame = gLinks[port].decoder.Take(byte)) TakeFrame(port, *frame);
    });
    Link& link = gLinks[port];
    if (link.capability == Capability::Unusable) return;
    const auto quietSeconds = [&] { return CurrentUnixTime() - link.lastFrameTime; };
    if (link.wanted == link.lastSent && quietSeconds() > kGiveUpSeconds) Close(link);
    SendQueuedMessage(port);
    if (link.wanted == kClosed && quietSeconds() > kRequestSeconds) RequestLink(port);
    if (link.lastAcknowledgeTick && Since(link.lastAcknowledgeTick) > kKeepAliveMilliseconds) Acknowledge(port);
    if (link.wanted != link.lastSent && quietSeconds() >= kQuestionSeconds) AskRadio(port);
}

void FreeMap27Buffers(int port) {
    gLinks[port] = {};
    gPortLines[port].boundTrack = -1;
}

bool SendByMap27(int, int track, UnitMessageView message) {
    int prefix = 0, identity = 0;
    return Scan(gTracks[track].address, "%d;%d", prefix, identity) == 2 && QueueMap27Message(prefix, identity, message);
}

}  // namespace

bool QueueMap27Message(int prefix, int identity, UnitMessageView message) {
    const int port = FindMap27Port();
    if (port < 0 || gLinks[port].capability != Capability::Usable || message.size() > kLongestMessage) return false;
    if (prefix != uint8_t(prefix) || identity != uint16_t(identity))
        return false;  // cut short, it would be another radio's
    const char type = message.size() <= kLongestSingleSegment ? '\x81' : '\x82';
    std::string data{type, char(prefix), char(identity >> 8), char(identity), 0, '\x87', char(message.size())};
    data += message.bytes();
    // The repetitions of a command that still waits here would only hold up the others.
    if (std::ranges::count(gLinks[port].queue, data) == 0) gLinks[port].queue.push_back(data);
    return true;
}

void RegisterMap27() {
    PortDriverFor(kDeviceMap27) = {FreeMap27Buffers, OpenMap27Link};
    SetUnitCarrier(kDeviceMap27, SendByMap27);
}
