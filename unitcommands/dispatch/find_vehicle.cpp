// FINDTRACKINLIST finds a vehicle of the track list by its name, FINDTRACKKODINLIST also by its driver.
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/ui/field_helpers.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/list.h"

namespace {

constexpr int kWantedField = 150, kSearchButton = 208;

enum Likeness { Unlike, Part, Start, Whole };

Likeness LikenessOf(const std::string& text, const std::string& wanted) {
    const size_t at = FindTextNoCase(text, wanted);
    return at == text.npos ? Unlike : at > 0 ? Part : text.size() > wanted.size() ? Start : Whole;
}

// The first of those that are most like it; -1 when none is.
int FindListedTrack(const std::string& wanted, bool byDriver) {
    int found = -1;
    Likeness best = Unlike;
    for (const int track : ListedTracks()) {
        const TrackActivity& activity = gTrackActivity[track];
        Likeness likeness = LikenessOf(gTracks[track].name, wanted);
        if (byDriver) likeness = std::max(likeness, LikenessOf(activity.driverName, wanted));
        if (byDriver && activity.driverNumber != 0 && std::to_string(activity.driverNumber) == wanted) likeness = Whole;
        if (likeness <= best) continue;
        best = likeness;
        found = track;
    }
    return found;
}

void Search(HWND dialog, bool byDriver) {
    const std::string wanted = Trimmed(GetDlgItemText(dialog, kWantedField));
    if (wanted.empty()) return;
    const int track = FindListedTrack(wanted, byDriver);
    if (track < 0) return RefuseField(dialog, kWantedField, "No Car found !!!");
    EndDialog(dialog, IDOK);
    SelectTrackInList(track);  // also one without a position
    RefreshTrackControlButtons();
    CentreMapOnTrack(track);
}

template <bool ByDriver>
INT_PTR FindTrackDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == kSearchButton) Search(dialog, ByDriver);
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

}  // namespace

void RegisterFindVehicle() {
    RegisterDialog("FINDTRACKINLIST", FindTrackDialogProc<false>);
    RegisterDialog("FINDTRACKKODINLIST", FindTrackDialogProc<true>);
}
