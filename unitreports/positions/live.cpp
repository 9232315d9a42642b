// Live positions, and the loaded position block with its further bodies.
#include "unitreports/positions/live.h"

#include <cmath>
#include <utility>

#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/lines/diagram.h"
#include "routes/route_progress.h"
#include "routes/schedules/schedule_check.h"
#include "shell/view/main_map.h"
#include "shell/windows/traffic_log.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/list/list.h"
#include "tracks/locations/locations.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitreports/temperatures/readings.h"

namespace {

constexpr size_t kLiveFixSize = 14;
constexpr uint8_t kUnknownHeading = 255;

// Whatever form the position has, it answers the position request that may be queued, also one that still waits there.
void DequeuePositionRequest(int track) {
    static const UnitMessage kPattern = AckPattern(kPositionType, 32);
    if (!FindQueuedUnitMessage(kPattern, track)) return;
    WithdrawOrders(kPattern, track);
    gTrackActivity[track].lastAnswer = GetTickCount();
}

bool IsWithinContactTime(int64_t ageSeconds) {
    return gNoContactMinutes <= 0 || ageSeconds <= gNoContactMinutes * 60;
}

void TellNoPosition(int track) {
    RelayNoPositionToClients(track);
    SendTrackNakToDbClients(track);
}

void ChangeLinkState(TrackActivity& activity, uint8_t from, uint8_t to) {
    if (activity.linkState != from) return;
    activity.linkState = to;
    NoteLinkStateChange();
}

bool MoveTo(int track, const UnitFixReport& fix) {
    return UpdateTrackPosition(track, fix.latitude, fix.longitude, fix.time, fix.speedKmh,
                               fix.heading == kUnknownHeading ? -1 : fix.heading);
}

void TellClients(int track, const UnitFixReport& fix) {
    ReportTrackPositionToDb(track, fix.latitude, fix.longitude, fix.time, fix.speedKmh, fix.heading, fix.value);
}

// What the messages with one fix share in bytes 10 to 31, with the position brought into range.
UnitFixReport ReadSingleFix(const UnitMessageView& message) {
    return {.time = message.u32(10),
            .latitude = std::clamp(message.i32(18), -kPoleLatitude, kPoleLatitude),
            .longitude = std::clamp(message.i32(22), 0, kFullTurn),
            .speedKmh = message.u8(26),
            .heading = message.size() > 27 ? message.u8(27) : kUnknownHeading,
            .value = uint32_t(std::max(message.i32(28), 0))};
}

// Empty for a vehicle that has confirmed no departure.
std::string PlannedEndText(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    const bool known = activity.plannedEndHour > 0 || activity.plannedEndMinute > 0;
    if (!known && activity.routeDepartureTime == 0) return {};
    if (!known) CheckTrackRouteSchedule(track, activity.routeName, activity.routeDepartureTime);
    return Format("%02d:%02d", activity.plannedEndHour, activity.plannedEndMinute);
}

// Bytes 34-35: the seconds by which the vehicle is late; negative when it is early.
void HandleScheduleAdherencePosition(int track, const UnitMessageView& message) {
    TrackActivity& activity = gTrackActivity[track];
    const UnitFixReport fix = ReadSingleFix(message);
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

// Byte 33: the signal strength in dBm; bytes 34-37: a figure of the unit's.
void LogUnitSignalPosition(int track, const UnitMessageView& message) {
    const UnitFixReport fix = ReadSingleFix(message);
    const int32_t rssi = message.i8(33), altitude = message.i32(34);
    if (IsFixInOrder(track, fix.time)) {
        gTrackActivity[track].rssi = rssi;
        gTrackActivity[track].altitude = altitude;
        RedrawTracks();
    }
    AppendTextLine("Skelmar.txt", Format("%s->;%s   %s;%ld;%d;%ld;%ld", gTracks[track].name, FormatDate(fix.time),
                                         FormatTimeOfDay(fix.time, true), altitude, rssi, fix.latitude, fix.longitude));
}

// The further bodies, by byte 32.
constexpr struct {
    uint8_t key;
    size_t length;  // of the whole message; 0 for any
    PositionBodyHandler* handler;
} kBodies[] = {{0, 36, HandleProbeTemperature},
               {1, 0, HandleSensorTemperatures},
               {2, 0, HandleTempHumidityBlock},
               {3, 36, HandleScheduleAdherencePosition},
               {4, 38, LogUnitSignalPosition}};

}  // namespace

ScheduleState ScheduleStateOf(int minutes) {
    if (minutes > 0 && minutes >= gLateLimitMinutes) return kLate;
    return minutes < 0 && minutes <= -gEarlyLimitMinutes ? kEarly : kOnTime;
}

void ApplyUnitFix(int track, UnitFixReport fix, bool repeated) {
    if (!IsTrack(track) || !gTrackActivity[track].IsOnLine()) return;
    if (fix.time == 0) return TellNoPosition(track);
    if (!IsFixTime(fix.time)) return;
    fix.latitude = std::clamp(fix.latitude, -kPoleLatitude, kPoleLatitude);
    fix.longitude = std::clamp(fix.longitude, 0, kFullTurn);

    TrackActivity& activity = gTrackActivity[track];
    const bool isLastKnown = std::exchange(activity.justAnnounced, false), hadFix = activity.HasFix();
    const bool isOld = isLastKnown && activity.CurrentFix().time == fix.time,
               isNew = !isOld && NoteFixHeard(track, fix.time);
    if (hadFix && isNew && !isLastKnown) ChangeLinkState(activity, kLinkLost, kLinkOnLine);
    gHistoryFetchHeld = false;
    if (!repeated && MoveTo(track, fix) && isNew)
        CheckTrackOnRoute(track, fix.latitude, fix.longitude, fix.time, gTrackActivity[track].routeName);
    if (IsTrack(track)) TellClients(track, fix);
}

// A fix is: u32 time, i32 latitude, i32 longitude, u8 speed, u8 heading.
void HandleLivePositionBlock(int, const UnitMessageView& message, int track) {
    DequeuePositionRequest(track);
    if (message.size() < kUnitMessageHead + kLiveFixSize) return ApplyUnitFix(track, {});
    const size_t hash = std::hash<std::string_view>()(message.bytes());
    const bool repeated =
        std::exchange(gTrackActivity[track].lastLiveBlock, hash) == hash && gTrackActivity[track].HasFix();
    for (size_t at = kUnitMessageHead; at + kLiveFixSize <= message.size(); at += kLiveFixSize)
        ApplyUnitFix(track,
                     {message.u32(at), message.i32(at + 4), message.i32(at + 8), message.u8(at + 12),
                      message.u8(at + 13), kNoFixValue},
                     repeated);
}

void HandleOffSchedulePosition(int, const UnitMessageView& message, int track) {
    DequeuePositionRequest(track);
    ApplyUnitFix(track, ReadSingleFix(message));
}

void HandleLoadedPositionBlock(int, const UnitMessageView& message, int track) {
    constexpr size_t kAge = 14, kBodyKey = 32;
    TrackActivity& activity = gTrackActivity[track];
    if (message.size() <= kBodyKey || !activity.IsOnLine()) return;
    DequeuePositionRequest(track);
    const UnitFixReport fix = ReadSingleFix(message);
    if (fix.time == 0) {
        activity.reporting = false;
        AppendLogLine(TrackLogWindow(track), ":No position");
        return TellNoPosition(track);
    }
    if (!IsFixTime(fix.time)) return;

    if (IsWithinContactTime(message.i32(kAge)))
        ChangeLinkState(activity, kLinkLost, kLinkOnLine);
    else if (IsFixInOrder(track, fix.time))  // what comes late from a unit's memory is old without a loss
        ChangeLinkState(activity, kLinkOnLine, kLinkLost);
    const bool isNew = NoteFixHeard(track, fix.time);
    AppendLogLine(TrackLogWindow(track), isNew ? ":->New Loaded position" : ":->Old Loaded position");
    TellClients(track, fix);

    const auto body = std::ranges::find_if(kBodies, [&](const auto& row) {
        return row.key == message.u8(kBodyKey) && (row.length == 0 || row.length == message.size());
    });
    if (body == std::end(kBodies) || !IsTrack(track)) return;
    body->handler(track, message);
    RefreshRefrigeratedAreas();
    if (IsTrack(track) && MoveTo(track, fix)) UpdateLocationsRow(track, {fix.time, fix.latitude, fix.longitude});
}
