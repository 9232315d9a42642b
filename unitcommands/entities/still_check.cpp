// The check of long stays, by the minute and when the operator asks for their list.
#include "unitcommands/entities/still_check.h"

#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/main_window/command_windows.h"
#include "shell/main_window/commands.h"
#include "tracks/locations/still_in_alerts.h"
#include "unitcommands/register.h"

namespace {

constexpr uint32_t kSecondsBetweenChecks = 60;

uint32_t gLastCheck = 0;

bool HasStayedTooLong(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    if (activity.inRegionSince == 0 || !activity.IsActive() || !activity.HasFix()) return false;
    if (gTracks[track].kind == kHistoryTrack) return false;
    const AlertRegion* region = AlertRegionAt(activity.CurrentFix().latitude, activity.CurrentFix().longitude);
    const int minutes = region ? region->record.stillMinutes : 0;
    return minutes != 0 && int64_t{CurrentUnixTime()} - activity.inRegionSince >= minutes * 60;
}

void ListLongStays() {
    gLastCheck = CurrentUnixTime();
    for (int track = 0; track < gTrackCount; ++track)
        if (HasStayedTooLong(track)) AddStillInAlertsRow(track);
}

void ShowLongStays() {
    OpenCommandWindow(kCmdStillInRegionList);
    ListLongStays();
}

}  // namespace

void StillInAlertsDlg() {
    if (CurrentUnixTime() - gLastCheck >= kSecondsBetweenChecks) ListLongStays();
}

void RegisterStillCheck() {
    SetCommand(kCmdStillInRegionList, ShowLongStays);
}
