// Schedule adherence and signal strength as the unit measures them.
#include "unitreports/positions/loaded_bodies.h"

#include <cmath>

#include "base/files.h"
#include "base/scan.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "routes/lines/diagram.h"
#include "routes/route_progress.h"
#include "routes/schedules/schedule_check.h"
#include "shell/view/main_map.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/position.h"
#include "unitreports/positions/live.h"

namespace {

// Empty for a vehicle that has confirmed no departure.
std::string PlannedEndText(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    const bool known = activity.plannedEndHour > 0 || activity.plannedEndMinute > 0;
    if (!known && activity.routeDepartureTime == 0) return {};
    if (!known) CheckTrackRouteSchedule(track, activity.routeName, activity.routeDepartureTime);
    return Format("%02d:%02d", activity.plannedEndHour, activity.plannedEndMinute);
}

}  // namespace

ScheduleState ScheduleStateOf(int minutes) {
    if (minutes > 0 && minutes >= gLateLimitMinutes) return kLate;
    return minutes < 0 && minutes <= -gEarlyLimitMinutes ? kEarly : kOnTime;
}

void HandleScheduleAdherencePosition(int track, const UnitMessageView& message) {
    TrackActivity& activity = gTrackActivity[track];
    const SingleFix fix = ReadSingleFix(message);
    if (activity.offScheduleFlag == kOffRoute || !IsFixInOrder(track, fix.time)) return;
    activity.minutesOffSchedule = int(std::lround(message.i16(34) / 60.0));
    activity.offScheduleFlag = ScheduleStateOf(activity.minutesOffSchedule);
    activity.stateSince = int32_t(fix.time);
    if (activity.HasFix() && fix.time == activity.CurrentFix().time) return;

    const POINT pixel = MapPixelOf(fix.latitude, fix.longitude);
    InvalidateTrackOnMap(track, pixel.x, pixel.y);
    RedrawDiagramRow(activity.routeName);
    if (activity.routeActive != 1) return;
    CheckTrackOnRoute(track, fix.latitude, fix.longitude, fix.time, activity.routeName);
    if (gPluginTable.empty()) return;
    SendToPlugins(Format("UpdateOffSchedulePositionMsg:%s,%ld,%ld,%ld,%s,%d,%d,%.0lf,%s,%s,%d", gTracks[track].name,
                         fix.latitude, fix.longitude, fix.time, activity.lineName, activity.minutesOffSchedule,
                         activity.offScheduleFlag, activity.routeProgress, PlannedEndText(track), activity.routeName,
                         fix.speedKmh));
}

void LogUnitSignalPosition(int track, const UnitMessageView& message) {
    const SingleFix fix = ReadSingleFix(message);
    const int32_t rssi = message.i8(33), altitude = message.i32(34);
    if (IsFixInOrder(track, fix.time)) {
        gTrackActivity[track].rssi = rssi;
        gTrackActivity[track].altitude = altitude;
        RedrawTracks();
    }
    AppendTextLine("Skelmar.txt", Format("%s->;%s   %s;%ld;%d;%ld;%ld", gTracks[track].name, FormatDate(fix.time),
                                         FormatTimeOfDay(fix.time, true), altitude, rssi, fix.latitude, fix.longitude));
}
