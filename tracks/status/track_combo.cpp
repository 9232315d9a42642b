// Keeps the rows and the choice of a track combo box in step with tracks that start and stop.
#include "tracks/status/track_combo.h"

#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/combo_items.h"
#include "shell/windows/chosen_track.h"
#include "tracks/link.h"

namespace {

constexpr int kComboLabel = 149;

void EnableCombo(HWND dialog) {
    const bool filled = SendDlgItemMessage(dialog, kTrackCombo, CB_GETCOUNT) > 0;
    for (const int id : {kComboLabel, kTrackCombo}) EnableDlgItem(dialog, id, filled);
}

}  // namespace

bool ChooseComboTrack(HWND dialog, int track) {
    return SelectComboItem(GetDlgItem(dialog, kTrackCombo), track);
}

void InsertComboTrack(HWND dialog, int track, const std::string& text) {
    const HWND combo = GetDlgItem(dialog, kTrackCombo);
    const auto trackBefore = [&](int row) { return row > 0 ? SendMessage(combo, CB_GETITEMDATA, row - 1) : -1; };
    int row = SendMessage(combo, CB_GETCOUNT);
    while (trackBefore(row) > track) --row;
    if (trackBefore(row) == track) return;

    const int chosenRow = SendMessage(combo, CB_GETCURSEL);
    AddComboItem(combo, text, track, row);
    if (chosenRow >= row) SendMessage(combo, CB_SETCURSEL, chosenRow + 1);
    EnableCombo(dialog);
}

bool RemoveComboTrack(HWND dialog, int track) {
    const HWND combo = GetDlgItem(dialog, kTrackCombo);
    const int row = FindComboItem(combo, track), chosenRow = SendMessage(combo, CB_GETCURSEL);
    if (row < 0) return false;
    SendMessage(combo, CB_DELETESTRING, row);
    SendMessage(combo, CB_SETCURSEL, chosenRow == row ? -1 : chosenRow - (chosenRow > row));
    if (chosenRow == row) EnableAllControls(dialog, false);
    EnableCombo(dialog);
    return true;
}

std::string NameAndSource(int track) {
    return gTracks[track].name + "/" + DescribeTrackSource(gTracks[track]);
}

void EnableAllControls(HWND dialog, bool enable) {
    for (HWND control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        EnableWindow(control, enable || GetDlgCtrlID(control) == IDCANCEL);
}

void FillVehicleCombo(HWND dialog, int track) {
    const HWND combo = GetDlgItem(dialog, kTrackCombo);
    SendMessage(combo, CB_RESETCONTENT);
    for (const int vehicle : gTrackNameIndex)
        if (gTracks[vehicle].kind == kGatewayTrack) AddComboItem(combo, gTracks[vehicle].name, vehicle);
    ChooseComboTrack(dialog, track);
}
