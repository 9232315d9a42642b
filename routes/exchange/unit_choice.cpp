// A unit says which route it runs, from when, and which version of it it holds: the long form of the answer "selected".
// One without a place is the driver's own choice.
#include <memory>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "routes/exchange/route_load.h"
#include "routes/exchange/route_messages.h"
#include "routes/exchange/selections.h"
#include "routes/exchange/sign_texts.h"
#include "routes/local_clock.h"
#include "routes/register.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "routes/schedules/run_selection.h"
#include "routes/schedules/schedule_file.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/route_log.h"

namespace {

constexpr size_t kHeldSerial = 32;
constexpr uint8_t kStartedByUnit = 16;  // among the flags
constexpr uint8_t kIllegalRouteText = 203;
constexpr std::string_view kNoLine = "000", kNoRoute = "00000000";

void SendAtOnce(int track, uint8_t type, const RouteSelection& selection) {
    SendToUnit(track, RouteSelectionMessage(type, selection));
}

// Lines "<zone>,<zone in its place>"; the zone is the end of the route's name.
void ApplyRouteZoneChange(int track, std::string route) {
    constexpr size_t kZoneLength = 2;
    if (route.size() < kSubVariantPlace + kZoneLength) return;
    for (const std::string& line : LinesOf("changeRouteZoneList.txt")) {
        std::string zone, other;
        if (Scan(line, "%[^,],%2s", zone, other) == 2 && route.compare(kSubVariantPlace, kZoneLength, zone) == 0)
            return HandleRouteSelection(track, route.replace(kSubVariantPlace, kZoneLength, other), -1);
    }
}

void RefuseIllegalRoute(int track, const RouteSelection& selection) {
    const std::string text = "ErrRtNum," + SelectionAnswerFields(track, selection.route) + ",1";
    SendAtOnce(track, kDeleteSelectionType, selection);
    ResetTrackRouteState(track);
    QueuePacketRelayMessage(track, kIllegalRouteText, text, false);
    ApplyRouteZoneChange(track, selection.route);
    WriteScheduleAfc(track, selection.route, selection.time);
}

void ReplaceSelection(int track, const RouteSelection& selection) {
    const RouteSelection placed = SelectionFromFirstStop(selection.route, ScheduledAt(SecondOfDay(selection.time)));
    if (placed.latitude <= 0) return;
    SendAtOnce(track, kDeleteSelectionType, selection);
    QueueRouteSelection(track, placed);
}

// False when the route is refused.
bool CheckDriversChoice(int track, const RouteSelection& selection) {
    // The answer to a selection that was sent without a place looks the same, and must not start another round. A unit
    // may give it twice.
    const TrackActivity& activity = gTrackActivity[track];
    if (selection.time == activity.routeDepartureTime &&
        (selection.route == activity.routeName || selection.route == kNoRoute))
        return true;
    if (FindQueuedUnitMessage(RouteSelectionMessage(kRouteSelectedType, selection), track)) {
        NoteSelectionTaken(track, selection);
        return true;
    }
    if (FindBusLineByName(selection.route) < 0) {
        LogSelection(track, Format("%s ==> Illegal Route Name %s ==> %s", LogTimeStamp(),
                                   DateAndTimeText(selection.time), selection.route));
        if (!gSelectionsReplaced) RefuseIllegalRoute(track, selection);
        return gSelectionsReplaced;
    }
    if (!gSelectionsReplaced)
        HandleRouteSelection(track, selection.route, selection.time);
    else if (gScheduleFilesInUse)
        LoadDaySchedule(track, selection.route, selection.time);
    else
        ReplaceSelection(track, selection);
    return true;
}

void TakeStartedRun(int track, const RouteSelection& selection) {
    TrackActivity& activity = gTrackActivity[track];
    if (!gScheduleFilesInUse && !gUnitRunsAppended) {
        if (IsNewRun(track, selection.route, selection.time)) ResetRouteProgress(activity);
        if (activity.routeSelectAcked && gSignTextsInUse) WriteScheduleAfc(track, selection.route, selection.time);
        return;
    }
    WriteTodaySchedule(track, selection.route, selection.time);
    BeginRun(track, selection.route, selection.time);
    activity.routeDirection = DirectionOfLine(selection.route) == kForward ? kForward : kReturn;
    SendAtOnce(track, kSelectRouteType, selection);
}

void TakeAnswer(int track, const RouteSelection& selection) {
    DequeueAckedUnitMessage(RouteSelectionMessage(kRouteSelectedType, selection), track);
    if (gBeginOfRouteReported && IsRouteOperator())
        SendGatewayCommand(Format("BOR,%s,%s,%s-%s", gTracks[track].name, selection.route, DateText(selection.time),
                                  TimeOfDayText(selection.time)));
}

void ShowLine(int track, const std::string& route) {
    NormalizeLineName(route, track);
    InvalidateTrackList();
    const TrackActivity& activity = gTrackActivity[track];
    if (IsServerOperator() && !route.empty())
        SendGatewayTextMessage(gTracks[track].name, kLineNameKind, activity.lineName);
    TellPluginsOfDriver(track);
}

void KeepRouteCurrent(int track, const RouteSelection& selection, int32_t heldSerial) {
    const std::string& vehicle = gTracks[track].name;
    const std::shared_ptr<const MeasuredRoute> route = FindRoute(selection.route);
    if (heldSerial > 0) {
        const size_t stops = route ? route->stops.size() : 0;
        SendGatewayTextMessage(vehicle, kSelectionKind, Format("%ld,%d,%s", selection.time, stops, selection.route));
        SendGatewayTextMessage(
            vehicle, kStopsKind,
            Format("%d;%d;%s;%ld", stops, DirectionOfLine(selection.route), selection.route, selection.time));
    }
    const RouteLoad& load = gTrackActivity[track].routeLoad;
    const bool isOnItsWay = route && load.name == selection.route && load.movedOnAt > 0 &&
                            HasParts(route->header.serial, track);  // else the unit did not answer, or refused it
    const bool isLacking = heldSerial <= 0 || (route && route->header.serial > uint32_t(heldSerial));
    if (isLacking && !isOnItsWay && selection.route != kNoRoute) StartSendNewRoute(track, selection.route);

    const bool daily = selection.flags & kDailySelection;
    if (daily || selection.time < kSecondsPerDay)
        AppendTextLine("daily.txt",
                       Format("%s ==> Route Selection Time Ack %ld Daily = %d ==> %s, %s, %d", LogTimeStamp(),
                              selection.time, daily, vehicle, selection.route, selection.flags));
}

void HandleUnitRouteMessage(int, const UnitMessageView& message, int track) {
    const RouteSelection selection = ReadRouteSelection(message);
    TrackActivity& activity = gTrackActivity[track];
    activity.selection.pendingDeparture = activity.selection.pendingSince = 0;
    if (gSignTextsInUse) BuildSignTexts(track, selection.route);
    if (selection.longitude == -1) {
        activity.routeSelectAcked = false;
        activity.selection.answerValue = selection.latitude;
        if (WatchesBusLines() && !CheckDriversChoice(track, selection)) return;
    } else {
        NoteSelectionTaken(track, selection);
    }

    WriteScheduleAck(track, selection.route, selection.time);
    if (selection.flags & kStartedByUnit)
        TakeStartedRun(track, selection);
    else
        TakeAnswer(track, selection);

    if (!selection.route.starts_with(kNoLine)) {
        ShowLine(track, selection.route);
    } else if (selection.route != kNoRoute && IsServerOperator()) {
        SendAtOnce(track, kDeleteSelectionType, selection);
        ResetTrackRouteState(track);
    }
    if (!IsTrack(track)) return;
    if (IsRouteOperator() && gUserIsAdmin) KeepRouteCurrent(track, selection, message.i32(kHeldSerial));
    LogSelection(track, Format("%s%s ==> Route Selection Time Ack %s ==> %s %d",
                               gTrackActivity[track].routeSelectAcked ? "***" : "", LogTimeStamp(),
                               DateAndTimeText(selection.time), selection.route, selection.flags));
}

}  // namespace

void RegisterUnitChoice() {
    SetUnitMessageHandler(kRouteSelectedType, 36, HandleUnitRouteMessage);
}
