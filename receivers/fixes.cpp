// From a receiver's fix to the tracks of its port.
#include "receivers/fixes.h"

#include <utility>

#include "base/geo/projection.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "tracks/setup/action_window.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTextStillSearching = 504, kTextViewRegained = 505, kTextViewLost = 506;
constexpr uint32_t kSecondsBetweenNotices = 31;

void MoveTrack(int track, const PositionFix& fix, std::optional<double> speed) {
    if (!IsTrack(track)) return;
    TrackActivity& activity = gTrackActivity[track];
    const bool wasTracking = activity.fixSource == kReceiverTracking;
    if (activity.linkState == kLinkLost) {
        activity.linkState = kLinkOnLine;
        NoteLinkStateChange();
    }
    NoteUnitHeard(track);
    UpdateTrackPosition(track, fix.latitude, fix.longitude, fix.time, speed);
    if (!wasTracking) NotifyTrackActionWindow(track);
}

}  // namespace

void ReportNoGpsFix(int port) {
    ReceiverStatus& status = gReceiverStatus[port];
    const bool isDue = !status.lostView || CurrentUnixTime() - status.noticeTime >= kSecondsBetweenNotices;
    if (isDue && FindTrackServedByPort(port) >= 0) {
        PostIncomingMessage(LoadResString(status.lostView ? kTextStillSearching : kTextViewLost), kTransientMessage);
        status.noticeTime = CurrentUnixTime();
    }
    status.lostView = true;
    SetPortGpsStatus(port, kReceiverNoFix);
}

void ReportGpsFix(int port) {
    if (std::exchange(gReceiverStatus[port].lostView, false) && FindTrackServedByPort(port) >= 0)
        PostIncomingMessage(LoadResString(kTextViewRegained), kTransientMessage);
}

void HandOverFix(int port, const PositionFix& fix, FixReach reach, std::optional<double> speed) {
    if (fix.latitude < -kPoleLatitude || fix.latitude > kPoleLatitude) return;
    if (fix.longitude < 0 || fix.longitude > kFullTurn) return;
    ReceiverStatus& status = gReceiverStatus[port];
    const int bound = gPortLines[port].boundTrack;
    if (fix != status.lastFix) {
        status.lastFix = fix;
        status.lastFixReachedAll = false;
        MoveTrack(bound, fix, speed);
    }
    if (reach == FixReach::BoundTrack || std::exchange(status.lastFixReachedAll, true)) return;
    for (int track = 0; track < gTrackCount; ++track)
        if (gTrackActivity[track].sourcePort == port && track != bound) MoveTrack(track, fix, speed);
}

uint32_t TimeNearNow(int32_t secondOfDay) {
    const uint32_t now = CurrentUnixTime();
    const int32_t ahead = secondOfDay - int32_t(now % kSecondsPerDay);
    if (ahead > kSecondsPerDay / 2) return now + ahead - kSecondsPerDay;
    return now + ahead + (ahead < -kSecondsPerDay / 2 ? kSecondsPerDay : 0);
}

int64_t LatestEra(int64_t time) {
    constexpr int64_t kEra = int64_t{1024} * 7 * kSecondsPerDay;
    const int64_t latest = int64_t{CurrentUnixTime()} + kSecondsPerDay;  // no two clocks are alike
    while (time + kEra <= latest) time += kEra;
    return time;
}

HWND ReceiverLog(int port) {
    return TrackLogWindow(gPortLines[port].boundTrack);
}
