// What must outlive a lost link of the dialogue with the vehicles: commands that wait for an answer, and tickets.
#include <algorithm>

#include "gateway/kept_work.h"
#include "model/login_steps.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/dispatch/unit_reports.h"
#include "unitcommands/register.h"
#include "unitcommands/texts/message_out.h"

namespace {

constexpr uint32_t kLongestLoss = 15 * 60'000;  // after which orders are still sent

// One line for each kind of command.
std::string NamesOfWaitingCommands(int track) {
    std::string names;
    for (const auto& commands : {gTrackActivity[track].messageQueue, OrdersOf(track)})
        for (const UnitMessageNode& node : commands)
            if (const std::string name = GivenUpText(track, node.message[0]); names.find(name) == names.npos)
                names += (names.empty() ? "" : "\n") + name;
    return names;
}

// The answers are counted, and the counts must go on where they were. That about the outputs does not say what it is
// to.
void TakeUpCommands(int track, const TrackActivity& before, const std::vector<UnitMessageNode>& orders,
                    uint32_t lostAt) {
    TrackActivity& unit = gTrackActivity[track];
    unit.textAckPending = before.textAckPending;
    unit.confirmTextDelivery = before.confirmTextDelivery;
    unit.entityDownloadPending = before.entityDownloadPending;
    unit.entityDownloadList = before.entityDownloadList;
    unit.regionsSent = before.regionsSent;
    unit.regionsAcked = before.regionsAcked;
    unit.shapesSent = before.shapesSent;
    unit.shapesAcked = before.shapesAcked;
    unit.pointsTotal = before.pointsTotal;
    unit.pointsAcked = before.pointsAcked;
    unit.routePartsAcked = before.routePartsAcked;
    unit.routeLoad = before.routeLoad;
    unit.orderedOutputs = before.orderedOutputs;
    unit.outputsOrderedAt = before.outputsOrderedAt;
    for (const UnitMessageNode& node : before.messageQueue)
        QueueUnitMessage(node.message, node.ackPattern, track, node.sticky);
    // Nobody expects an engine to be locked now that was to be locked then. The operator is told of what is not sent.
    if (GetTickCount() - lostAt > kLongestLoss)
        for (UnitMessageNode& node : unit.messageQueue) node.retriesLeft = 0;
    for (const UnitMessageNode& order : orders) AwaitAcknowledgement(order.message, order.ackPattern, track);
}

void KeepOrders() {
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& unit = gTrackActivity[track];
        const std::string& name = gTracks[track].name;
        const std::vector<UnitMessageNode> orders = OrdersOf(track);
        if (!unit.messageQueue.empty() || !orders.empty())
            KeepForReturn({.vehicle = name,
                           .loss = NamesOfWaitingCommands(track),
                           .giveBack = [unit, orders, lostAt = GetTickCount()](int again) {
                               TakeUpCommands(again, unit, orders, lostAt);
                           }});
    }
    for (const auto& [track, ticket] : gOpenTasks)
        KeepForReturn(
            {.vehicle = gTracks[track].name, .giveBack = [ticket](int again) { NoteOpenTask(again, ticket, true); }});
    for (const Ticket& ticket : gTickets)
        KeepForReturn({.vehicle = gTracks[ticket.track].name, .giveBack = [ticket](int again) {
                           gTickets.push_back(ticket);
                           gTickets.back().track = again;
                       }});
    KeepDownloads();
    KeepWrittenText();
    KeepWrittenTickets();
}

}  // namespace

void RegisterKeptOrders() {
    SetStep(LinkLossStep::KeepOrders, KeepOrders);
}
