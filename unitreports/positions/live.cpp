// Live positions, and the loaded position block with its further bodies.
#include "unitreports/positions/live.h"

#include <utility>

#include "base/geo/projection.h"
#include "integration/clients/reports.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "routes/route_progress.h"
#include "shell/view/main_map.h"
#include "shell/windows/traffic_log.h"
#include "tracks/list/list.h"
#include "tracks/locations/locations.h"
#include "tracks/locations/nearest.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitreports/positions/loaded_bodies.h"
#include "unitreports/temperatures/readings.h"

namespace {

constexpr size_t kLiveFixSize = 14;

struct PositionSubtype {
    uint8_t key;
    size_t length;  // of the whole message; 0 for any
    PositionSubtypeHandler handler;
};

PositionSubtype gPositionSubtypes[] = {
    {0, 36, nullptr},
    {1, 0, nullptr},
    {2, 0, nullptr},
    {4, 38, LogUnitSignalPosition},
    {3, 36, HandleScheduleAdherencePosition},
};

// Whatever form the position has, it answers the position request that may be queued.
void DequeuePositionRequest(int track) {
    static const UnitMessage kPattern = AckPattern(kPositionType, 32);
    DequeueAckedUnitMessage(kPattern, track);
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

// The list of the nearest units changes when one of those within its reach moves.
void RefreshNearestUnitsFor(const TrackActivity& activity) {
    if (!gNearestWindow || !activity.HasFix()) return;
    const PositionFix fix = activity.CurrentFix();
    const double metres = GeoDistance(gMapCentreLat, gMapCentreLon, fix.latitude, fix.longitude);
    if (metres / (gDistanceUnit == 'K' ? 1000 : 1600) <= gNearestLimit) RefreshNearestUnits();
}

int HeadingOf(uint8_t reported) {
    return reported == kUnknownHeading ? -1 : reported;
}

}  // namespace

SingleFix ReadSingleFix(const UnitMessageView& message) {
    return {.time = message.u32(10),
            .latitude = std::clamp(message.i32(18), -kPoleLatitude, kPoleLatitude),
            .longitude = std::clamp(message.i32(22), 0, kFullTurn),
            .speedKmh = message.u8(26),
            .heading = message.size() > 27 ? message.u8(27) : kUnknownHeading,
            .value = uint32_t(std::max(message.i32(28), 0))};
}

void ApplyUnitFix(int track, uint32_t time, int32_t latitude, int32_t longitude, uint8_t speedKmh, uint8_t heading,
                  uint32_t value, bool repeated) {
    if (!IsTrack(track) || !gTrackActivity[track].IsOnLine()) return;
    if (time == 0) return TellNoPosition(track);
    if (!IsFixTime(time)) return;
    latitude = std::clamp(latitude, -kPoleLatitude, kPoleLatitude);
    longitude = std::clamp(longitude, 0, kFullTurn);

    TrackActivity& activity = gTrackActivity[track];
    const bool isLastKnown = std::exchange(activity.justAnnounced, false), hadFix = activity.HasFix();
    const bool isOld = isLastKnown && activity.CurrentFix().time == time, isNew = !isOld && NoteFixHeard(track, time);
    if (hadFix && isNew && !isLastKnown) ChangeLinkState(activity, kLinkLost, kLinkOnLine);
    gHistoryFetchHeld = false;
    RefreshNearestUnitsFor(activity);
    if (!repeated && UpdateTrackPosition(track, latitude, longitude, time, speedKmh, HeadingOf(heading)) && isNew)
        CheckTrackOnRoute(track, latitude, longitude, time, gTrackActivity[track].routeName);
    if (IsTrack(track)) ReportTrackPositionToDb(track, latitude, longitude, time, speedKmh, heading, value);
}

// A fix is: u32 time, i32 latitude, i32 longitude, u8 speed, u8 heading.
void HandleLivePositionBlock(int, const UnitMessageView& message, int track) {
    DequeuePositionRequest(track);
    if (message.size() < kUnitMessageHead + kLiveFixSize) return ApplyUnitFix(track, 0, 0, 0, 0, 0, 0);
    const size_t hash = std::hash<std::string_view>()(message.bytes());
    const bool repeated =
        std::exchange(gTrackActivity[track].lastLiveBlock, hash) == hash && gTrackActivity[track].HasFix();
    for (size_t at = kUnitMessageHead; at + kLiveFixSize <= message.size(); at += kLiveFixSize)
        ApplyUnitFix(track, message.u32(at), message.i32(at + 4), message.i32(at + 8), message.u8(at + 12),
                     message.u8(at + 13), kNoFixValue, repeated);
}

void HandleOffSchedulePosition(int, const UnitMessageView& message, int track) {
    DequeuePositionRequest(track);
    const SingleFix fix = ReadSingleFix(message);
    ApplyUnitFix(track, fix.time, fix.latitude, fix.longitude, fix.speedKmh, fix.heading, fix.value);
}

void HandleLoadedPositionBlock(int, const UnitMessageView& message, int track) {
    constexpr size_t kAge = 14, kSubtypeKey = 32;
    TrackActivity& activity = gTrackActivity[track];
    if (message.size() <= kSubtypeKey || !activity.IsOnLine()) return;
    DequeuePositionRequest(track);
    const SingleFix fix = ReadSingleFix(message);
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
    ReportTrackPositionToDb(track, fix.latitude, fix.longitude, fix.time, fix.speedKmh, fix.heading, fix.value);

    const auto subtype = std::ranges::find_if(gPositionSubtypes, [&](const PositionSubtype& row) {
        return row.key == message.u8(kSubtypeKey) && (row.length == 0 || row.length == message.size());
    });
    if (subtype == std::end(gPositionSubtypes) || !IsTrack(track)) return;
    if (subtype->handler) subtype->handler(track, message);
    RefreshRefrigeratedAreas();
    if (!IsTrack(track)) return;
    RefreshNearestUnitsFor(gTrackActivity[track]);
    if (UpdateTrackPosition(track, fix.latitude, fix.longitude, fix.time, fix.speedKmh, HeadingOf(fix.heading)))
        UpdateLocationsRow(track, {fix.time, fix.latitude, fix.longitude});
}

void SetPositionSubtypeHandler(uint8_t key, PositionSubtypeHandler handler) {
    for (PositionSubtype& row : gPositionSubtypes)
        if (row.key == key) row.handler = handler;
}
