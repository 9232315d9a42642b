// The steps of a load, and the unit's answers to them.
#include "routes/exchange/route_load.h"

#include <algorithm>
#include <memory>

#include "base/files.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "model/unit_message_types.h"
#include "platform/clock.h"
#include "routes/exchange/blocks.h"
#include "routes/exchange/route_dialogs.h"
#include "routes/exchange/route_messages.h"
#include "routes/local_clock.h"
#include "routes/register.h"
#include "routes/route_file.h"
#include "routes/route_tools.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/route_log.h"
#include "unitcommands/order_ends.h"

namespace {

constexpr uint32_t kRetrySeconds = 120;
constexpr size_t kSerial = 10, kFirstIndex = 14;  // in the answers to blocks

// The blocks of a route are of use only in their order.
void QueueBlock(int track, const RouteBlock& block, bool inOrder = true) {
    QueueUnitMessage(block.message, block.answer, track, inOrder);
}

RouteSendState* FindSendState(int track, uint32_t serial) {
    std::vector<RouteSendState>& routes = gTrackActivity[track].routeLoad.routes;
    const auto state = std::ranges::find(routes, serial, &RouteSendState::serial);
    return state == routes.end() ? nullptr : &*state;
}

// When the file has changed meanwhile, a load that nothing retries begins anew, and "state" is gone.
void QueueNextBlock(int track, const RouteSendState& state, RouteBlock (*block)(const Route&, size_t), size_t first) {
    const std::shared_ptr<const MeasuredRoute> route = FindRoute(state.name);
    const RouteLoad& load = gTrackActivity[track].routeLoad;
    if (route && route->header.serial == state.serial)
        QueueBlock(track, block(*route, first));
    else if (load.name != state.name || load.movedOnAt == 0)
        SendRoutesToUnit(track, {state.name});
}

void SendRouteCoordinates(int track, const Route& route) {
    for (size_t first = 0; first < route.points.size();) {
        const RouteBlock block = CoordinatesBlock(route, first);
        QueueBlock(track, block);
        first += EntriesOfBlock(block.message);
    }
}

// Before they are sent anew. What is no longer under way is forgotten; the other routes go on.
void DropLoads(int track, const std::vector<std::string>& routes) {
    std::erase_if(gTrackActivity[track].routeLoad.routes, [&](const RouteSendState& state) {
        const bool beginsAnew = std::ranges::count(routes, state.name) > 0;
        if (beginsAnew) DropParts(state.serial, state.name, track);
        return beginsAnew || !HasParts(state.serial, track);
    });
}

void BeginLoad(int track, const std::string& name, const Route& route) {
    QueueBlock(track, RouteHeaderBlock(name, route), false);
    gTrackActivity[track].routeLoad.routes.push_back(
        {name, route.header.serial, route.points.size(), route.stops.size()});
    SendRouteCoordinates(track, route);
}

void NoteAnswer(int track) {
    uint32_t& movedOnAt = gTrackActivity[track].routeLoad.movedOnAt;
    if (movedOnAt > 0) movedOnAt = CurrentUnixTime();
}

// Takes the answered block off the queue and counts it. Null for the second answer to a block that was sent twice, and
// for the block of a load that was stopped.
RouteSendState* TakeAnswer(const UnitMessageView& answer, int track, size_t RouteSendState::*done) {
    const UnitMessage pattern = BlockAnswer(answer.type(), answer.u32(kSerial), answer.u16(kFirstIndex));
    const std::optional<UnitMessage> block = DequeueAnsweredCommand(answer.type(), pattern, track);
    if (!block) return nullptr;
    NoteAnswer(track);
    RouteSendState* state = FindSendState(track, answer.u32(kSerial));
    if (state) state->*done = answer.u16(kFirstIndex) + EntriesOfBlock(*block);
    return state;
}

void Tell(const char* format, const RouteSendState& state, int track) {
    PostIncomingMessage(Format(format, state.name, gTracks[track].name), kTransientMessage);
}

void FinishLoad(int track, RouteSendState& state) {
    Tell("The Route checkPoints of %s were received by %s successfully !!!", state, track);
    state.finished = true;
    LogSelection(track, Format("End Send New RTE %s ==> %s", state.name, SlashedTimeStamp()));
    if (RouteLoad& load = gTrackActivity[track].routeLoad; load.name == state.name) load.movedOnAt = 0;
    LogRouteTimes(track, state.name);
    const LineDirection* way = FindLineDirection(state.name);
    const char digit = NameCharacter(state.name, kDirectionPlace);
    if (way && !way->alias.empty() && (digit == '1' || digit == '2'))
        QueueBlock(track, RouteClosingBlock(way->alias, state.serial), false);
}

void HandleRouteCoordsAck(int, const UnitMessageView& answer, int track) {
    if (!gTrackActivity[track].routeLoad.routes.empty())
        AppendLogLine(TrackLogWindow(track), Format("Ack coords =>>%hu", answer.u16(kFirstIndex)));
    const RouteSendState* state = TakeAnswer(answer, track, &RouteSendState::pointsDone);
    if (state && state->pointsDone == state->points) {
        Tell("The Route coords of %s were received  by %s successfully !!!", *state, track);
        QueueNextBlock(track, *state, CheckPointsBlock, 0);
    }
    SetUnitRouteListRow(track);
}

void HandleRouteCoordsNak(int, const UnitMessageView& answer, int track) {
    AppendLogLine(TrackLogWindow(track), Format("Nak coords =>>%hu", answer.u16(kFirstIndex)));
    const uint32_t serial = answer.u32(kSerial);
    EndRefused(track, kRouteCoordinatesAckType, BlockAnswer(answer.type(), serial, answer.u16(kFirstIndex)));
    const RouteSendState* state = FindSendState(track, serial);
    RouteLoad& load = gTrackActivity[track].routeLoad;
    // A unit that refuses the new serial too gets it with the next retry, for all others load it again as well.
    const bool isNew = load.refused != 0 && CurrentUnixTime() - int64_t{serial} < kSecondsPerHour;
    if (!IsServerOperator() || load.movedOnAt == 0 || isNew || !state || state->name != load.name) return;
    const auto isInFile = [&] {
        const std::shared_ptr<const MeasuredRoute> route = FindRoute(load.name);
        return route && route->header.serial == serial;
    };
    if (isInFile()) RestampRouteFileHeader(load.name);  // else another unit has refused it before
    if (isInFile()) return;
    load.refused = serial;
    StartSendNewRoute(track, load.name);
}

void HandleCheckPointsAck(int, const UnitMessageView& answer, int track) {
    RouteSendState* state = TakeAnswer(answer, track, &RouteSendState::checkPointsDone);
    if (!state) return;
    if (state->checkPointsDone < state->stops)
        QueueNextBlock(track, *state, CheckPointsBlock, state->checkPointsDone);
    else
        FinishLoad(track, *state);
    SetUnitRouteListRow(track);
}

void HandleBusStopsReply(int, const UnitMessageView& answer, int track) {
    constexpr size_t kTaken = 16;
    if (!(answer.u8(kTaken) & 1)) {
        EndRefused(track, answer.type(), BlockAnswer(answer.type(), answer.u32(kSerial), answer.u16(kFirstIndex)));
        PostIncomingMessage(Format("Nak Bus Stops From %s !!!", gTracks[track].name), kTransientMessage);
        return;
    }
    const RouteSendState* state = TakeAnswer(answer, track, &RouteSendState::stopsDone);
    if (!state) return;
    if (state->stopsDone < state->stops)
        QueueNextBlock(track, *state, BusStopsBlock, state->stopsDone);
    else
        Tell("The Route busStops of %s were received by %s successfully !!!", *state, track);
    SetUnitRouteListRow(track);
}

void HandleCheckPointsEditReply(int, const UnitMessageView& answer, int track) {
    constexpr size_t kRejected = 14;
    const std::string& vehicle = gTracks[track].name;
    const uint32_t serial = answer.u32(kSerial);
    const bool isOurs = DequeueAckedUnitMessage(BlockAnswer(answer.type(), serial, 0), track);
    if (answer.u8(kRejected) != 0)
        return (isOurs ? PostMainWindowText : PostIncomingMessage)(
            Format("The New Route checkPoints of %s were Rejected !!!", vehicle), kFailureMessage);
    PostIncomingMessage(Format("The New Route checkPoints of %s were Edited successfully !!!", vehicle),
                        kTransientMessage);
    if (WatchesBusLines())
        LogSelection(track, Format("%s Route Times Ack ==> Route Date %s", LogTimeStamp(),
                                   DateAndTimeText(ToLocalClock(serial))));
}

void LoadRouteForUnit(int track, uint32_t serial) {
    if (const RouteSendState* state = FindSendState(track, serial); state && state->stopsDone == 0)
        QueueNextBlock(track, *state, BusStopsBlock, 0);
}

}  // namespace

void StartSendNewRoute(int track, const std::string& name) {
    if (!IsTrack(track) || !CanUnitsKnow(name)) return;
    RouteLoad& load = gTrackActivity[track].routeLoad;
    const std::shared_ptr<const MeasuredRoute> route = FindRoute(name);
    if (!route) {
        if (WatchesBusLines()) AppendTextLine("problems.txt", Format("%s.rte NO ROUTE !!!!!!!", name));
        if (load.name == name) load.movedOnAt = 0;  // its file is gone
        return DropLoads(track, {name});
    }
    LogSelection(track, Format("Start Send New RTE %s.rte ==> %s", name, SlashedTimeStamp()));
    DropLoads(track, {name});
    if (load.name != name || load.movedOnAt == 0) load.failures = load.refused = 0;
    load.name = name;
    load.movedOnAt = CurrentUnixTime();
    BeginLoad(track, name, *route);
}

void RetrySendNewRoute() {
    static Interval interval(kRetrySeconds);
    if (!interval.Elapsed()) return;
    for (int track = 0; track < gTrackCount; ++track) {
        const uint32_t movedOnAt = gTrackActivity[track].routeLoad.movedOnAt;
        if (movedOnAt == 0 || CurrentUnixTime() - movedOnAt < kRetrySeconds) continue;
        if (!CanTakeRoutes(track) || IsLinkDown(track)) continue;
        const std::string name = gTrackActivity[track].routeLoad.name;
        StartSendNewRoute(track, name);
        if (gTrackActivity[track].routeLoad.movedOnAt > 0)
            LogSelection(track, Format("%s ==> Send Retry New RTE, %s", LogTimeStamp(), name));
    }
}

void StopRouteLoad(int track) {
    for (const RouteSendState& state : gTrackActivity[track].routeLoad.routes)
        DropParts(state.serial, state.name, track);
    gTrackActivity[track].routeLoad = {};
}

void SendRoutesToUnit(int track, const std::vector<std::string>& routes) {
    DropLoads(track, routes);
    for (const std::string& name : routes)
        if (const std::shared_ptr<const MeasuredRoute> route = FindRoute(name); route && CanUnitsKnow(name))
            BeginLoad(track, name, *route);
}

void LogRouteTimes(int track, const std::string& name) {
    const std::shared_ptr<const MeasuredRoute> route = FindRoute(name);
    const std::vector<StopTimes>& times = gTrackActivity[track].stopTimes;
    if (!route || times.empty() || times.size() != route->stops.size()) return;
    QueueBlock(track, RouteTimesBlock(route->header.serial, times), false);
    if (!WatchesBusLines()) return;
    std::string line = Format("%s ==> Route Times ==> %s ==>", LogTimeStamp(), name);
    for (size_t i = 0; i < times.size(); ++i) line += Format("%d:%d-%d ", i + 1, times[i].travel, times[i].dwell);
    LogSelection(track, line);
}

bool HandleRouteEntityReply(int, const UnitMessageView& reply, int track) {
    constexpr size_t kKind = 10, kEntitySerial = 20;
    const uint8_t kind = reply.u8(kKind);
    if (kind != kRouteEntity && kind != kRouteWithStopsEntity) return false;
    UnitMessage pattern = reply.copy();
    pattern[kKind] = kRouteEntity;
    if (DequeueAnsweredCommand(reply.type(), pattern, track)) {
        NoteAnswer(track);
        if (kind == kRouteWithStopsEntity && reply.type() == kRegionDefinedType)
            LoadRouteForUnit(track, reply.u32(kEntitySerial));
    }
    SetUnitRouteListRow(track);
    return true;
}

void RegisterRouteLoad() {
    SetUnitMessageHandler(kRouteCoordinatesAckType, 16, HandleRouteCoordsAck);
    SetUnitMessageHandler(kRouteCoordinatesRefusedType, 16, HandleRouteCoordsNak);
    SetUnitMessageHandler(kRouteTimesAckType, 16, HandleCheckPointsEditReply);
    SetUnitMessageHandler(kCheckPointsAckType, 16, HandleCheckPointsAck);
    SetUnitMessageHandler(kBusStopsType, 18, HandleBusStopsReply);
}
