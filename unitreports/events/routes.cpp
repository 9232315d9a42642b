// What a unit's events mean for its route: the route's state, the route log, and the alerts among route operators.
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/exchange/sign_texts.h"
#include "routes/lines/diagram.h"
#include "routes/route_progress.h"
#include "routes/schedules/route_alerts.h"
#include "shell/view/main_map.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/route_log.h"
#include "unitreports/events/event_codes.h"

namespace {

// A driver who starts this route only wants to end the one before.
constexpr char kNoRoute[] = "99901099";

constexpr std::pair<uint8_t, const char*> kRouteLogNames[] = {
    {kRouteLeft, "Leave Event"},
    {kRouteRegained, "Return Event"},
    {kHaveAntenna, "Have Antenna Event"},
    {kLostAntenna, "Lost Antenna Event"},
    {kHavePosition, "Have Position Event"},
    {kLostPosition, "Lost Position Event"},
    {kTimeLapse, "Time Lapse Event"},
    {kUnitOnLine, "On Line Event"},
    {kUnitOffLine, "Off Line Event"},
    {kRouteEnd, "End Of Route"},
    {kRouteStart, "Start Of Route"},
};

bool BelongsInRouteLog(const UnitEvent& event) {
    if (event.code == kRouteStart || event.code == kRouteEnd) return true;
    const bool ofLine = event.code == kUnitOnLine || event.code == kUnitOffLine;
    return gRouteChecking && (!ofLine || (event.eventClass == kLineClass && !gOrgMessagingMode));
}

void AppendRouteLog(const UnitEvent& event, int track) {
    const auto name = std::ranges::find(kRouteLogNames, event.code, [](const auto& row) { return row.first; });
    if (name == std::end(kRouteLogNames) || !WatchesBusLines() || !BelongsInRouteLog(event)) return;
    LogSelection(track, Format("%s ==> %s %s ==> %s", LogTimeStamp(), name->second, EventTimeText(event.time),
                               event.code == kRouteLeft ? ConvertToDisplayOrder(event.data) : event.data));
}

void LeaveRoute(const UnitEvent& event, int track) {
    gTrackActivity[track].offScheduleFlag = kOffRoute;
    gTrackActivity[track].routeLeaveTime = CurrentUnixTime();
    if (!WatchesBusLines()) return;
    const std::string route = ConvertToDisplayOrder(event.data);
    RaiseRouteAlert(track, route, kLeftRouteAlert,
                    Format("%s, %s, %s", route, gTracks[track].name, RouteAlertTime(event.time)));
}

void RegainRoute(int track) {
    NoteBackOnRoute(track);
    TrackActivity& activity = gTrackActivity[track];
    if (activity.offScheduleFlag != kOffRoute) return;
    activity.offScheduleFlag = kOnTime;
    activity.routeLeaveTime = 0;
}

// The last number of "com.ini", in minutes.
uint32_t RestSeconds() {
    uint16_t minutes = 0;
    for (const std::string& line : LinesOf("com.ini")) Scan(line, "%d", minutes);
    return minutes * 60;
}

void TellPluginsOfTrip(int track, const std::string& line) {
    TellPluginsOfDriver(track);
    SendToPlugins(line);
}

void EndRoute(int track) {
    TrackActivity& activity = gTrackActivity[track];
    EndTrip(activity);
    activity.tripText.clear();
    activity.nextRouteTime = CurrentUnixTime() + RestSeconds();
    RedrawDiagramRow(activity.routeName);
    TellPluginsOfTrip(track, "End Of Route:" + gTracks[track].name);
}

// The statuses that an operator gives a vehicle which is out of service end when it starts a route.
void ClearManualStatus(int track) {
    int32_t& status = gTrackActivity[track].manualStatus;
    if (status != 2 && status != 9 && status != 10) return;
    status = 0;
    const std::tm now = ShownTime(CurrentUnixTime());
    SendGatewayCommand(Format("ManualStatus,%s,0,%02d%02d%02d%02d%02d%02d,SYSTEM,", gTracks[track].name, now.tm_mon + 1,
                              now.tm_mday, now.tm_year % 100, now.tm_hour, now.tm_min, now.tm_sec));
    SendToPlugins(Format("Manual_Status:,%s,0", gTracks[track].name));
}

void StartRoute(const UnitEvent& event, int track) {
    const bool isNew = BeginRun(track, event.data);
    if (!event.data.empty()) NormalizeLineName(event.data, track);
    if (!event.data.empty() && gSignTextsInUse) BuildSignTexts(track, event.data);
    RedrawDiagramRow(event.data);
    if (gOrgMessagingMode && event.data == kNoRoute)
        QueuePacketRelayText(track, gJzrTerminals ? "JZR,ENDROUTE,999,1" : "WMB,ENDROUTE,999,1");
    if (gOrgMessagingMode && isNew) ClearManualStatus(track);
    if (IsTrack(track)) TellPluginsOfTrip(track, Format("Start Of Route:%s,%s", gTracks[track].name, event.data));
}

}  // namespace

std::string RouteAlertTime(uint32_t reported) {
    const std::tm time = ShownTime(TimeOrNow(reported));
    return Format(" %02d:%02d:%02d", time.tm_hour, time.tm_min, time.tm_sec);
}

void ActOnRouteEvent(const UnitEvent& event, int track) {
    AppendRouteLog(event, track);
    if ((event.code == kRouteStart || event.code == kRouteEnd) && !TakeRouteEvent(track, event.time)) return;
    const bool ofDeviation = event.code == kRouteLeft || event.code == kRouteRegained;
    if (ofDeviation && (!gRouteChecking || IsOfEarlierRun(track, event.time))) return;
    // A return that comes late still ends the alert of a bus that is on its route by what it has told since.
    if (ofDeviation && !TakeAsLatest(track, ReportTopic::OnRoute, event.time) &&
        (event.code == kRouteLeft || gTrackActivity[track].offScheduleFlag == kOffRoute))
        return;
    if (event.code == kRouteLeft)
        LeaveRoute(event, track);
    else if (event.code == kRouteRegained)
        RegainRoute(track);
    else if (event.code == kRouteEnd)
        EndRoute(track);
    else if (event.code == kRouteStart)
        StartRoute(event, track);
    else
        return;
    InvalidateTrackList();
    RedrawTracks();
}
