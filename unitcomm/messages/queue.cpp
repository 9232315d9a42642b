// The outgoing queues of the tracks.
#include "unitcomm/messages/queue.h"

#include <chrono>
#include <map>
#include <ranges>
#include <set>
#include <utility>

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/send.h"

namespace {

using Queue = std::vector<UnitMessageNode>;

constexpr uint32_t kRetryMilliseconds = 5000;
constexpr int kSends = 10;
constexpr int kStickySends = 255;
constexpr size_t kEntriesUnderWay = 2;

// The commands that change a unit's settings.
constexpr uint8_t kLoggedTypes[] = {
    kCaptureType,         kRegionStatusType,    kDeleteRegionType, kClearMemoryType,      kDefineCircleType,
    kListEntryType,       kDefineRectangleType, kSmsGprsSetupType, kDefinePolygonType,    kPolygonPointsType,
    kCentreAddressesType, kPacketRelayType,     kRouteHeaderType,  kRouteCoordinatesType, kCheckPointsType,
    kInputSettingsType,   kDriverControlType,   kDefineLineType,   kNewApplicationType,   kApplicationPageType,
    kUnitListType,        kUnitListMessageType};

// They store in a unit what a deletion removes again.
constexpr uint8_t kStoringTypes[] = {kDefineCircleType,     kDefineRectangleType, kDefinePolygonType,
                                     kPolygonPointsType,    kActivatePolygonType, kRouteHeaderType,
                                     kRouteCoordinatesType, kDefineLineType};

uint32_t gRetryCount = 0;
int gResumeTrack = 0;

// In a huge fleet few wait for an answer. A track whose queue has emptied meanwhile is dropped at the next pass.
std::set<int> gTracksWithMessages;

// Commands that are not repeated, by track. They are waited for as long as the others.
std::multimap<int, UnitMessageNode> gOrders;

bool gLinkWasDown = false;
uint32_t gLinkSeenUp = 0;  // tick count

std::vector<GivenUpCommand> gGivenUp;  // since the last pass
std::optional<uint32_t> gGaveUpTick;

bool IsDue(const UnitMessageNode& node) {
    return GetTickCount() - node.lastSend >= kRetryMilliseconds;
}

bool IsListEntry(uint8_t type) {
    return type == kListEntryType || type == kResponseEntryType;
}

// The parts of a transfer are sticky entries behind these.
bool BeginsTransfer(uint8_t type) {
    return type == kDefinePolygonType || type == kDefineLineType || type == kRouteHeaderType;
}

// The last send has as long for its answer as the others. When one part of a transfer is spent, those behind it are of
// no use. So are the other entries of a list, whose last would make the list pass as loaded.
void PurgeSpentUnitMessages(int track) {
    constexpr int kSpent = -1;
    Queue& queue = gTrackActivity[track].messageQueue;
    bool transferFailed = false;
    uint8_t failedList = 0;
    for (UnitMessageNode& node : queue) {
        const uint8_t type = node.message[0];
        if ((transferFailed && node.sticky) || (IsListEntry(type) && type == failedList)) {
            node.retriesLeft = kSpent;
        } else if (node.retriesLeft == 0 && IsDue(node)) {
            node.retriesLeft = kSpent;
            gGivenUp.push_back({track, node.message});
            if (IsListEntry(type)) failedList = type;
        }
        transferFailed = node.retriesLeft == kSpent && (node.sticky || BeginsTransfer(type));
    }
    std::erase_if(queue, [](const UnitMessageNode& node) { return node.retriesLeft == kSpent; });
}

bool IsPartOf(uint32_t transfer, const UnitMessageNode& node) {
    return node.sticky && UnitMessageView(node.ackPattern).u32(kUnitMessageHead) == transfer;
}

void GiveUpOrders() {
    std::erase_if(gOrders, [](const auto& entry) {
        const auto& [track, order] = entry;
        if (IsLinkDown(track)) return false;
        if (IsTrack(track) && GetTickCount() - order.lastSend < kSends * kRetryMilliseconds) return false;
        if (IsTrack(track)) gGivenUp.push_back({track, order.message});
        return true;
    });
}

bool IsSent(const UnitMessageNode& node) {
    return node.retriesLeft < (node.sticky ? kStickySends : kSends);
}

bool Deletes(UnitMessageView one, UnitMessageView other) {
    return one.type() == kDeleteRegionType && std::ranges::count(kStoringTypes, other.type()) > 0;
}

// If the first has to be repeated when the second has arrived, it undoes that: so do a deletion and what is stored
// behind it, or a cancelled ticket and a new one of the same number.
bool UndoEachOther(UnitMessageView one, UnitMessageView other) {
    const bool areOfOneTicket = one.type() == kTicketType && other.type() == kTicketType &&
                                one.u32(kUnitMessageHead) == other.u32(kUnitMessageHead);
    return areOfOneTicket || Deletes(one, other) || Deletes(other, one);
}

// Many answers do not tell which of two commands they mean, so one with the same answer waits for the other.
bool WaitsForAnother(const Queue& queue, size_t index) {
    const UnitMessageNode& node = queue[index];
    return std::any_of(queue.begin(), queue.begin() + index, [&](const UnitMessageNode& before) {
        return before.ackPattern == node.ackPattern || UndoEachOther(before.message, node.message);
    });
}

// The order that was given last must also arrive last. Texts for the terminal share an answer, but replace nothing.
bool IsReplacedBy(const UnitMessageNode& node, UnitMessageView message, UnitMessageView ackPattern) {
    return (ackPattern == node.ackPattern && message.type() != kPacketRelayType) ||
           UndoEachOther(node.message, message);
}

// After a command that had to be repeated a second answer may come. It would pass as that of the next one, if that were
// sent at once.
void HoldBackNext(Queue& queue, const UnitMessageNode& answered) {
    const auto next = std::ranges::find(queue, answered.ackPattern, &UnitMessageNode::ackPattern);
    const int sends = answered.sticky ? kStickySends : kSends;
    if (next != queue.end() && !IsSent(*next) && answered.retriesLeft + 1 < sends) next->lastSend = GetTickCount();
}

// The unit answers another station, which may settle a question that has not been sent yet, but no order.
bool IsHeldBack(const UnitMessageNode& node) {
    return !IsSent(node) && (!IsDue(node) || node.message.size() > kUnitMessageHead);
}

void SendDueMessages(int track) {
    TrackActivity& activity = gTrackActivity[track];
    for (size_t index = 0; index < std::min(activity.messageQueue.size(), kEntriesUnderWay); ++index) {
        UnitMessageNode& node = activity.messageQueue[index];
        if (!IsDue(node) || node.retriesLeft == 0 || (node.sticky && index > 0)) continue;
        if (WaitsForAnother(activity.messageQueue, index)) continue;
        if (IsSent(node)) ++gRetryCount;
        // Or nobody could read what has failed.
        if (IsSent(node) && (!gGaveUpTick || GetTickCount() - *gGaveUpTick > kRetryMilliseconds))
            PostIncomingMessage(Format("Retry Message TO: %s (#%d)", gTracks[track].name, gRetryCount),
                                kTransientMessage);
        --node.retriesLeft;
        SendUnitMessage(activity.sourcePort, track, node.message);
        node.lastSend = GetTickCount();
    }
    PurgeSpentUnitMessages(track);
}

// A vehicle of the gateway that the operator has deactivated begins anew when it is activated. When another starts
// again its orders are out of date.
void GiveUpUnserved(int track) {
    const bool isDeactivated = gTracks[track].kind == kGatewayTrack;
    std::erase_if(gTrackActivity[track].messageQueue, [=](const UnitMessageNode& node) {
        if (!isDeactivated && GetTickCount() - node.lastSend < kSends * kRetryMilliseconds) return false;
        gGivenUp.push_back({track, node.message});
        return true;
    });
}

// False when none has waited for it.
bool ForgetOrder(UnitMessageView ackPattern, int track) {
    const auto [first, last] = gOrders.equal_range(track);
    const auto order =
        std::find_if(first, last, [&](const auto& entry) { return ackPattern == entry.second.ackPattern; });
    if (order == last) return false;
    gOrders.erase(order);
    return true;
}

// The link is back. Nobody expects an engine to be locked now that was to be locked long ago: the operator is told of
// what is not sent. The other orders begin anew, for their last sends may have gone nowhere.
void TakeUpOrders() {
    constexpr uint32_t kLongestLoss = 15 * 60'000;
    const auto isOld = [](const UnitMessageNode& node) {
        return std::min(GetTickCount() - node.lastSend, GetTickCount() - gLinkSeenUp) > kLongestLoss;
    };
    for (const int track : gTracksWithMessages) {
        if (!IsTrack(track) || gTracks[track].kind != kGatewayTrack) continue;
        for (UnitMessageNode& node : gTrackActivity[track].messageQueue)
            node.retriesLeft = isOld(node) ? 0 : (node.sticky ? kStickySends : kSends) - IsSent(node);
    }
    for (auto& [track, order] : gOrders) {
        if (!IsTrack(track) || gTracks[track].kind != kGatewayTrack || isOld(order)) continue;
        if (std::exchange(order.retriesLeft, 0) > 0)
            SendUnitMessage(gTrackActivity[track].sourcePort, track, order.message);
        order.lastSend = GetTickCount();
    }
}

// A command to a whole fleet must not hold up the tick: a pass that takes long goes on at the next.
void SendDueMessagesOfFleet() {
    constexpr int kTracksBetweenLooks = 256;
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(20);
    int track = std::exchange(gResumeTrack, 0), looked = 0;
    for (auto next = gTracksWithMessages.lower_bound(track); next != gTracksWithMessages.end();
         next = gTracksWithMessages.lower_bound(track)) {
        track = *next + 1;
        if (!IsTrack(*next) || gTrackActivity[*next].messageQueue.empty())
            gTracksWithMessages.erase(next);
        else if (!IsLinkDown(*next))
            (gTrackActivity[*next].IsActive() ? SendDueMessages : GiveUpUnserved)(*next);
        if (++looked % kTracksBetweenLooks == 0 && std::chrono::steady_clock::now() > end) {
            gResumeTrack = track;
            return;
        }
    }
}

}  // namespace

// A record is: u16 length of the message, u16 length of the pattern, the message, the pattern.
void LogQueuedUnitMessage(UnitMessageView message, UnitMessageView ackPattern) {
    if (gLogQueuedMessages != kOptionOn) return;
    if (gMessageLogFile.empty() || std::ranges::count(kLoggedTypes, message.type()) == 0) return;
    // Settings hold passwords and PINs.
    if (!FileExists(gMessageLogFile) && !ReplaceFile(gMessageLogFile, "", FileAccess::OwnerOnly)) return;
    ByteWriter record;
    record.U16(message.size()).U16(ackPattern.size()).Bytes(message.bytes()).Bytes(ackPattern.bytes());
    File(gMessageLogFile, FileMode::Append).Write(AsText(record.bytes));
}

void QueueUnitMessage(UnitMessageView message, UnitMessageView ackPattern, int track, bool sticky) {
    if (!IsTrack(track) || message.empty()) return;
    LogQueuedUnitMessage(message, ackPattern);
    Queue& queue = gTrackActivity[track].messageQueue;
    for (const UnitMessageNode& node : queue | std::views::reverse) {
        if (message == node.message) return;
        if (IsReplacedBy(node, message, ackPattern)) break;
    }
    queue.push_back({.message = message.copy(),
                     .ackPattern = ackPattern.copy(),
                     .sticky = sticky,
                     .lastSend = GetTickCount() - kRetryMilliseconds,
                     .retriesLeft = sticky ? kStickySends : kSends});
    gTracksWithMessages.insert(track);
}

void AwaitAcknowledgement(UnitMessageView command, UnitMessageView ackPattern, int track) {
    ForgetOrder(ackPattern, track);
    const bool waits = IsLinkDown(track);
    if (waits && command.type() == kOutputsType) NoteOrderedOutputs(gTrackActivity[track], command);
    gOrders.insert({track,
                    {.message = command.copy(),
                     .ackPattern = ackPattern.copy(),
                     .lastSend = GetTickCount(),
                     .retriesLeft = waits}});
}

bool IsAwaited(UnitMessageView ackPattern, int track) {
    const auto waits = [&](const UnitMessageNode& node) { return ackPattern == node.ackPattern; };
    return FindQueuedUnitMessage(ackPattern, track) || std::ranges::any_of(OrdersOf(track), waits);
}

std::vector<UnitMessageNode> OrdersOf(int track) {
    std::vector<UnitMessageNode> orders;
    for (auto [next, end] = gOrders.equal_range(track); next != end; ++next) orders.push_back(next->second);
    return orders;
}

void ForgetOrders(int track) {
    gOrders.erase(track);
    std::erase_if(gGivenUp, [=](const GivenUpCommand& command) { return command.track == track; });
}

bool HasParts(uint32_t transfer, int track) {
    return std::ranges::any_of(gTrackActivity[track].messageQueue,
                               [&](const UnitMessageNode& node) { return IsPartOf(transfer, node); });
}

void DropParts(uint32_t transfer, int track) {
    std::erase_if(gTrackActivity[track].messageQueue,
                  [&](const UnitMessageNode& node) { return IsPartOf(transfer, node); });
}

bool IsLinkDown(int track) {
    return IsTrack(track) && gTracks[track].kind == kGatewayTrack && !gGatewayTracksReady;
}

void GiveUpAllOrders(int track) {
    const Queue queue = std::exchange(gTrackActivity[track].messageQueue, {}), orders = OrdersOf(track);
    ForgetOrders(track);
    for (const Queue* commands : {&queue, &orders})
        for (const UnitMessageNode& node : *commands) gGivenUp.push_back({track, node.message});
}

void RetryQueuedUnitMessages() {
    if (std::exchange(gLinkWasDown, !gGatewayTracksReady) && gGatewayTracksReady) TakeUpOrders();
    if (gGatewayTracksReady) gLinkSeenUp = GetTickCount();
    SendDueMessagesOfFleet();
    GiveUpOrders();
    if (gGivenUp.empty()) return;
    gGaveUpTick = GetTickCount();
    gUnitListener.unacknowledged(std::exchange(gGivenUp, {}));
}

const UnitMessageNode* FindQueuedUnitMessage(UnitMessageView ackPattern, int track) {
    if (!IsTrack(track)) return nullptr;
    for (const UnitMessageNode& node : gTrackActivity[track].messageQueue)
        if (ackPattern == node.ackPattern) return &node;
    return nullptr;
}

bool DequeueAckedUnitMessage(UnitMessageView ackPattern, int track) {
    // What is repeated can wait for the next answer.
    if (ForgetOrder(ackPattern, track)) return true;
    const UnitMessageNode* node = FindQueuedUnitMessage(ackPattern, track);
    if (!node) return false;
    Queue& queue = gTrackActivity[track].messageQueue;
    const ptrdiff_t index = node - queue.data();
    if ((index > 0 && node->sticky) || IsHeldBack(*node)) return false;
    const UnitMessageNode answered = *node;
    queue.erase(queue.begin() + index);
    HoldBackNext(queue, answered);
    return true;
}

std::optional<UnitMessage> DequeueAnsweredCommand(uint8_t type, UnitMessageView reply, int track) {
    UnitMessage pattern = AckPattern(type, reply.size());
    PutBytes(pattern, kUnitMessageHead, reply.bytes(kUnitMessageHead));
    if (ForgetOrder(pattern, track)) return {};
    const UnitMessageNode* node = FindQueuedUnitMessage(pattern, track);
    if (!node || (node->sticky && node != &gTrackActivity[track].messageQueue.front()) || IsHeldBack(*node)) return {};
    UnitMessage command = node->message;
    DequeueAckedUnitMessage(pattern, track);
    return command;
}
