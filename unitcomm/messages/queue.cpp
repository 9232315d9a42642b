// The orders to the units: their tries, their end, how they are given, and what answers them.
#include "unitcomm/messages/queue.h"

#include <chrono>
#include <map>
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
#include "unitcomm/messages/command_table.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/order_subject.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/send.h"

namespace {

using Queue = std::vector<UnitMessageNode>;

constexpr uint32_t kRetryMilliseconds = 5000;
constexpr int kSends = 10, kStickySends = 255;

uint32_t Since(uint32_t tick) {
    return GetTickCount() - tick;
}

bool IsSentOnce(const UnitMessageNode& node) {
    return node.once && node.sends > 0;
}

// The first of the outputs keeps the engine from starting.
bool IsUrgent(const UnitMessageNode& order) {
    const CommandRow row = FindCommandRow(order.message);
    return !row.engineText.empty() || (row.type == kOutputsType && row.name);
}

// The tries

uint32_t gRetryCount = 0;

// An order that was sent more than once may be answered as often. The answers behind the first would pass as that to
// the next order.
struct LateAnswers {
    int expected;
    uint32_t lastAt;         // tick count; they follow each other as the repetitions did
    bool haveBegun = false;  // the others will come too, before the answer to the next order
};
std::map<std::pair<int, UnitMessage>, LateAnswers> gLateAnswers;

// One that is repeated behind the next about the same thing would undo that. And right behind one that was repeated,
// the next answer may be a late one: it is clear whose it is when the first of these has come, or none in time.
bool WaitsForAnother(int track, const UnitMessageNode& node) {
    const OrderSubject subject = SubjectOf(node);
    for (const UnitMessageNode& before : gTrackActivity[track].messageQueue) {
        if (&before == &node) break;
        if (!IsSentOnce(before) && (node.sticky || SubjectOf(before).Touches(subject))) return true;
    }
    const auto late = gLateAnswers.find({track, node.ackPattern});
    return late != gLateAnswers.end() && !late->second.haveBegun;
}

void SendDueMessages(int track) {
    constexpr size_t kEntriesUnderWay = 2;
    TrackActivity& activity = gTrackActivity[track];
    size_t underWay = 0;
    for (size_t index = 0; index < activity.messageQueue.size() && underWay < kEntriesUnderWay; ++index) {
        UnitMessageNode& node = activity.messageQueue[index];
        if (IsSentOnce(node) || WaitsForAnother(track, node)) continue;
        ++underWay;
        if (Since(node.lastSend) < kRetryMilliseconds) continue;
        if (node.sends++ > 0)
            PostIncomingMessage(Format("Retry Message TO: %s (#%d)", gTracks[track].name, ++gRetryCount),
                                kTransientMessage);
        SendUnitMessage(activity.sourcePort, track, node.message);
        node.lastSend = GetTickCount();
    }
}

// The end

constexpr uint32_t kLongestSilence = (kSends + 1) * kRetryMilliseconds;
constexpr uint32_t kLongestLife = 15 * 60'000;  // nobody expects an engine to be locked later

uint32_t gLinkUpAt = 0;                // tick count
std::vector<GivenUpCommand> gGivenUp;  // since the last pass

// An order for the engine leaves the other outputs as they were ordered last. While it is repeated, they may be
// switched after all.
bool IsCarriedByAnother(const UnitMessageNode& node, const Queue& queue) {
    return node.message[0] == kOutputsType &&
           std::any_of(&node + 1, queue.data() + queue.size(), [&](const UnitMessageNode& later) {
               return !later.once && later.ackPattern == node.ackPattern;
           });
}

bool IsOver(const UnitMessageNode& node, int track) {
    const TrackActivity& unit = gTrackActivity[track];
    const uint32_t age = Since(node.givenAt), silence = std::min({age, Since(unit.lastAnswer), Since(unit.lastHeard)});
    if ((node.sticky ? silence : age) > kLongestLife) return true;
    // A vehicle of the gateway that the operator has deactivated begins anew when it is activated.
    if (!unit.IsActive()) return gTracks[track].kind == kGatewayTrack || age > kLongestSilence;
    if (IsSentOnce(node))
        return std::min(Since(node.lastSend), Since(gLinkUpAt)) > kLongestSilence &&
               !IsCarriedByAnother(node, unit.messageQueue);
    if (Since(node.lastSend) < kRetryMilliseconds) return false;  // the last try has its time for an answer too
    if (node.sticky) return node.sends >= kStickySends;
    return node.sends >= kSends || (std::min(silence, Since(gLinkUpAt)) > kLongestSilence && !IsUrgent(node));
}

// When it has failed, the other parts of the order are of no use.
UnitMessage TakeOut(const UnitMessageNode& node, int track, bool hasFailed) {
    Queue& queue = gTrackActivity[track].messageQueue;
    const UnitMessageNode taken = node;
    queue.erase(queue.begin() + (&node - queue.data()));
    const OrderSubject subject = SubjectOf(taken);
    if (hasFailed) DropParts(subject.number, subject.name, track);
    // What it would have switched counts no longer, unless another has been built upon it.
    if (hasFailed && taken.ackPattern == AckPattern(kOutputsType) && !FindQueuedUnitMessage(taken.ackPattern, track))
        gTrackActivity[track].orderedOutputs = -1;
    return taken.message;
}

void PurgeSpentUnitMessages(int track) {
    const Queue& queue = gTrackActivity[track].messageQueue;
    const auto isOver = [=](const UnitMessageNode& node) { return IsOver(node, track); };
    while (true) {
        const auto old = std::ranges::find_if(queue, isOver);
        if (old == queue.end()) return;
        gGivenUp.push_back({track, TakeOut(*old, track, true)});
    }
}

// Both for the whole fleet

// In a huge one few wait for an answer. A track whose queue has emptied meanwhile is dropped at the next pass.
std::set<int> gTracksWithMessages;
int gResumeTrack = 0;
bool gLinkWasDown = false;

// The link is back. The last sends may have gone nowhere: the tries begin anew.
void TakeUpOrders() {
    gLinkUpAt = GetTickCount();
    for (const int track : gTracksWithMessages)
        if (IsTrack(track) && gTracks[track].kind == kGatewayTrack)
            for (UnitMessageNode& node : gTrackActivity[track].messageQueue) node.sends = std::min(node.sends, 1);
}

// A command to all must not hold up the tick: a pass that takes long goes on at the next.
void ServeFleet() {
    constexpr int kTracksBetweenLooks = 256;
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(20);
    int track = std::exchange(gResumeTrack, 0), looked = 0;
    for (auto next = gTracksWithMessages.lower_bound(track); next != gTracksWithMessages.end();
         next = gTracksWithMessages.lower_bound(track)) {
        track = *next + 1;
        if (!IsTrack(*next) || gTrackActivity[*next].messageQueue.empty()) {
            gTracksWithMessages.erase(next);
        } else if (!IsLinkDown(*next)) {
            PurgeSpentUnitMessages(*next);
            if (gTrackActivity[*next].IsActive()) SendDueMessages(*next);
        }
        if (++looked % kTracksBetweenLooks == 0 && std::chrono::steady_clock::now() > end) {
            gResumeTrack = track;
            return;
        }
    }
}

// Giving one

UnitMessageNode NewOrder(UnitMessageView message, UnitMessageView ackPattern) {
    return {.message = message.copy(),
            .ackPattern = ackPattern.copy(),
            .givenAt = GetTickCount(),
            .lastSend = GetTickCount() - kRetryMilliseconds};
}

void Enqueue(int track, const UnitMessageNode& order) {
    Queue& queue = gTrackActivity[track].messageQueue;
    const auto place = IsUrgent(order) ? std::ranges::find_if_not(queue, IsUrgent) : queue.end();
    const OrderSubject subject = SubjectOf(order);
    const auto last = std::find_if(std::reverse_iterator(place), queue.rend(),
                                   [&](const UnitMessageNode& before) { return SubjectOf(before).Touches(subject); });
    // It would only repeat what has yet to arrive.
    if (last != queue.rend() && last->message == order.message && !IsSentOnce(*last)) return;
    queue.insert(place, order);
    gTracksWithMessages.insert(track);
}

// The answers

bool TakeLateAnswer(int track, const UnitMessage& answer) {
    const auto late = gLateAnswers.find({track, answer});
    if (late == gLateAnswers.end()) return false;
    late->second = {late->second.expected - 1, GetTickCount(), true};
    if (late->second.expected == 0) gLateAnswers.erase(late);
    return true;
}

// The answer may still come.
bool IsAwaited(const UnitMessageNode& node) {
    return node.sends > 0 && Since(node.lastSend) < 3 * kRetryMilliseconds;
}

// The first that awaits this answer, else the last that was given. Null when it may mean either of two.
const UnitMessageNode* FindAnswered(const Queue& queue, const UnitMessage& answer) {
    const UnitMessageNode* found = nullptr;
    for (const UnitMessageNode& node : queue) {
        // What is answered to another station may settle a question that has not been sent yet, but no order.
        if (node.ackPattern != answer || (node.sends == 0 && node.message.size() != kUnitMessageHead)) continue;
        if (!found || !IsAwaited(*found)) found = &node;
        // An urgent order has overtaken this one.
        if (IsAwaited(node) && Since(node.lastSend) > Since(found->lastSend)) return nullptr;
    }
    return found;
}

}  // namespace

// A record is: u16 length of the message, u16 length of the pattern, the message, the pattern.
void LogQueuedUnitMessage(UnitMessageView message, UnitMessageView ackPattern) {
    if (gLogQueuedMessages != kOptionOn || gMessageLogFile.empty() || !FindCommandRow(message).recorded) return;
    // Settings hold passwords and PINs.
    if (!FileExists(gMessageLogFile) && !ReplaceFile(gMessageLogFile, "", FileAccess::OwnerOnly)) return;
    ByteWriter record;
    record.U16(message.size()).U16(ackPattern.size()).Bytes(message.bytes()).Bytes(ackPattern.bytes());
    File(gMessageLogFile, FileMode::Append).Write(AsText(record.bytes));
}

void QueueUnitMessage(UnitMessageView message, UnitMessageView ackPattern, int track, bool sticky) {
    if (!IsTrack(track) || message.empty()) return;
    LogQueuedUnitMessage(message, ackPattern);
    UnitMessageNode order = NewOrder(message, ackPattern);
    order.sticky = sticky;
    Enqueue(track, order);
}

bool SendOrderOnce(UnitMessageView message, UnitMessageView ackPattern, int track) {
    TrackActivity& activity = gTrackActivity[track];
    UnitMessageNode order = NewOrder(message, ackPattern);
    order.once = true;
    if (IsLinkDown(track) || WaitsForAnother(track, order)) {
        if (message.type() == kOutputsType) NoteOrderedOutputs(activity, message);
    } else {
        if (!SendUnitMessage(activity.sourcePort, track, message)) return false;
        order.sends = 1;
        order.lastSend = GetTickCount();
    }
    Enqueue(track, order);
    return true;
}

const UnitMessageNode* FindQueuedUnitMessage(UnitMessageView ackPattern, int track) {
    if (!IsTrack(track)) return nullptr;
    for (const UnitMessageNode& node : gTrackActivity[track].messageQueue)
        if (ackPattern == node.ackPattern) return &node;
    return nullptr;
}

bool DequeueAckedUnitMessage(UnitMessageView ackPattern, int track) {
    return DequeueAnsweredCommand(ackPattern.type(), ackPattern, track).has_value();
}

std::optional<UnitMessage> DequeueAnsweredCommand(uint8_t type, UnitMessageView reply, int track, bool refused) {
    if (!IsTrack(track)) return {};
    gTrackActivity[track].lastAnswer = GetTickCount();
    UnitMessage pattern = AckPattern(type, reply.size());
    PutBytes(pattern, kUnitMessageHead, reply.bytes(kUnitMessageHead));
    if (TakeLateAnswer(track, pattern)) return {};
    Queue& queue = gTrackActivity[track].messageQueue;
    const UnitMessageNode* node = FindAnswered(queue, pattern);
    if (!node) return {};
    if (node->sends > 1) gLateAnswers[{track, pattern}] = {node->sends - 1, GetTickCount()};
    const UnitMessage command = TakeOut(*node, track, refused);
    // Those before it count as replaced.
    std::erase_if(queue, [&](auto& one) { return one.ackPattern == pattern && IsSentOnce(one) && !IsAwaited(one); });
    return command;
}

bool HasParts(uint32_t number, int track) {
    return std::ranges::any_of(gTrackActivity[track].messageQueue,
                               [=](const UnitMessageNode& node) { return SubjectOf(node).number == number; });
}

void DropParts(uint32_t number, std::string_view name, int track) {
    std::erase_if(gTrackActivity[track].messageQueue, [=](const UnitMessageNode& node) {
        const OrderSubject part = SubjectOf(node);
        // A unit gets 8 letters of a name, and 3 of a state's.
        const size_t room = UnitMessageView(node.ackPattern).u8(kUnitMessageHead) == kStateEntity ? 3 : 8;
        return number != 0 && part.number == number &&
               (part.kinds == OrderSubject::List || part.name.empty() || part.name == name.substr(0, room));
    });
}

void WithdrawOrders(UnitMessageView answer, int track) {
    const UnitMessageNode example = NewOrder({}, answer);
    std::erase_if(gTrackActivity[track].messageQueue,
                  [&](const UnitMessageNode& node) { return SubjectOf(node).name == SubjectOf(example).name; });
}

void ForgetOrders(int track) {
    gTrackActivity[track].messageQueue.clear();
    std::erase_if(gGivenUp, [=](const GivenUpCommand& command) { return command.track == track; });
}

void GiveUpAllOrders(int track) {
    const Queue& queue = gTrackActivity[track].messageQueue;
    while (!queue.empty()) gGivenUp.push_back({track, TakeOut(queue.front(), track, true)});
}

bool IsLinkDown(int track) {
    return IsTrack(track) && gTracks[track].kind == kGatewayTrack && !gGatewayTracksReady;
}

void RetryQueuedUnitMessages() {
    // The link may have died while the computer slept: no order is sent or given up before the gateway has looked.
    static uint32_t lastPass = 0;
    if (Since(std::exchange(lastPass, GetTickCount())) > kLongestSilence) return;

    std::erase_if(gLateAnswers, [](const auto& late) { return Since(late.second.lastAt) > kRetryMilliseconds + 1000; });
    if (std::exchange(gLinkWasDown, !gGatewayTracksReady) && gGatewayTracksReady) TakeUpOrders();
    ServeFleet();
    if (!gGivenUp.empty()) gUnitListener.unacknowledged(std::exchange(gGivenUp, {}));
}
