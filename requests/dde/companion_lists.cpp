// DBACTIVETRACKS and DBSETUPTRACKS: the active vehicles, or all, with their drivers as the companion knows them.
#include "base/scan.h"
#include "integration/companion.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "requests/dde/companion_commands.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "tracks/link.h"

namespace {

enum : int { kNameList = 1064, kDriverList, kPlaceList, kTimeList, kSourceList, kStateList };

std::string TimeOf(const PositionFix& fix) {
    const std::tm at = ShownTime(fix.time);
    const int month = at.tm_mon + 1;
    return Format("%d:%02d:%02d, %d/%d/%02d:", at.tm_hour, at.tm_min, at.tm_sec,
                  gDateOrderAmerican ? month : at.tm_mday, gDateOrderAmerican ? at.tm_mday : month, at.tm_year % 100);
}

void AddRow(HWND dialog, int track) {
    const std::string driver =
        DdeRequest(ConnectCompanionDb(false), "DRIVER " + gTracks[track].name + "; ").value_or("");
    const TrackActivity& activity = gTrackActivity[track];
    const PositionFix fix = activity.CurrentFix();
    AddListRow(dialog, kNameList, gTracks[track].name, track);
    AddListRow(dialog, kDriverList, driver, track);
    AddListRow(dialog, kPlaceList, activity.HasFix() ? DescribeLocationShort(fix.latitude, fix.longitude) : "", track);
    AddListRow(dialog, kTimeList, activity.HasFix() ? TimeOf(fix) : "", track);
    AddListRow(dialog, kSourceList, DescribeTrackSource(gTracks[track]), track);
    AddListRow(dialog, kStateList, Translate(activity.IsActive() ? "Active" : "Not active"), track);
}

// By the name in the row: the track numbers may have ended with the log-in meanwhile.
void OpenChosenVehicle(HWND dialog) {
    if (const auto row = RequiredRow(dialog, kNameList))
        GetVehicleInfo(GetItemText(GetDlgItem(dialog, kNameList), row->index), dialog);
}

INT_PTR TracksDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        const bool all = GetDlgItem(dialog, kStateList) != nullptr;
        for (int track = 0; track < gTrackCount; ++track)
            if (all || gTrackActivity[track].IsActive()) AddRow(dialog, track);
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    const bool inList = id >= kNameList && id <= kStateList;
    if (inList && HIWORD(wParam) == LBN_SELCHANGE) SyncGroupListSelection(dialog, GetDlgItem(dialog, id));
    if (id == IDOK || (inList && HIWORD(wParam) == LBN_DBLCLK)) OpenChosenVehicle(dialog);
    if (id == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

}  // namespace

void RegisterCompanionLists() {
    RegisterDialog("DBACTIVETRACKS", TracksDialogProc);
    RegisterDialog("DBSETUPTRACKS", TracksDialogProc);
}
