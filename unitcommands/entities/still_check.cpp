// The check of long stays, by the minute and when the operator asks for their list.
#include "unitcommands/entities/still_check.h"

#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/main_window/command_windows.h"
#include "shell/main_window/commands.h"
#include "tracks/locations/still_in_alerts.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/register.h"

namespace {

constexpr uint32_t kSecondsBetweenChecks = 60;

uint32_t gLastCheck = 0;

void ListLongStays() {
    gLastCheck = CurrentUnixTime();
    for (int track = 0; track < gTrackCount; ++track)
        if (gTrackActivity[track].IsActive() && gTracks[track].kind != kHistoryTrack && !IsLinkDown(track))
            ListLongStay(track);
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
