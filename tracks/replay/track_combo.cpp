// The choice of a history track at the head of the replay dialog and of the status panel.
#include "platform/controls.h"
#include "tracks/replay/windows.h"
#include "tracks/track_tables.h"

namespace {

constexpr int kComboLabel = 149;

int Combo(HWND dialog, UINT message, MessageArg wParam = 0, MessageArg lParam = 0) {
    return SendDlgItemMessage(dialog, kReplayTrackCombo, message, wParam, lParam);
}

void EnableCombo(HWND dialog, bool enable) {
    EnableDlgItem(dialog, kComboLabel, enable);
    EnableDlgItem(dialog, kReplayTrackCombo, enable);
}

// The last row whose track is not above this one; -1 when there is none.
int LastRowUpTo(HWND dialog, int track) {
    int row = Combo(dialog, CB_GETCOUNT) - 1;
    while (row >= 0 && Combo(dialog, CB_GETITEMDATA, row) > track) --row;
    return row;
}

}  // namespace

int ChosenReplayTrack(HWND dialog) {
    const int row = dialog ? Combo(dialog, CB_GETCURSEL) : CB_ERR;
    const int track = row < 0 ? -1 : Combo(dialog, CB_GETITEMDATA, row);
    return IsTrack(track) && gTracks[track].kind == kHistoryTrack ? track : -1;
}

int FindReplayTrackRow(HWND dialog, int track) {
    const int row = LastRowUpTo(dialog, track);
    return row >= 0 && Combo(dialog, CB_GETITEMDATA, row) == track ? row : -1;
}

void InsertReplayTrack(HWND dialog, int track, const std::string& text) {
    const int row = LastRowUpTo(dialog, track) + 1, chosen = Combo(dialog, CB_GETCURSEL);
    Combo(dialog, CB_INSERTSTRING, row, text);
    Combo(dialog, CB_SETITEMDATA, row, track);
    if (chosen >= row) Combo(dialog, CB_SETCURSEL, chosen + 1);
    EnableCombo(dialog, true);
}

bool RemoveReplayTrack(HWND dialog, int track) {
    const int row = FindReplayTrackRow(dialog, track), chosen = Combo(dialog, CB_GETCURSEL);
    if (row < 0) return false;
    Combo(dialog, CB_DELETESTRING, row);
    Combo(dialog, CB_SETCURSEL, chosen == row ? -1 : chosen - (chosen > row));
    if (chosen == row) EnableAllControls(dialog, false);
    EnableCombo(dialog, Combo(dialog, CB_GETCOUNT) > 0);
    return true;
}

// "Close" always works.
void EnableAllControls(HWND dialog, bool enable) {
    for (HWND control = GetWindow(dialog, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT))
        EnableWindow(control, enable || GetDlgCtrlID(control) == IDCANCEL);
}

void SucceedWindow(HWND& last, HWND window) {
    if (RECT place; last && GetWindowRect(last, &place))
        SetWindowPos(window, nullptr, place.left, place.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    last = window;
}

INT_PTR Answer(HWND dialog, bool result) {
    SetWindowLong(dialog, DWL_MSGRESULT, result);
    return TRUE;
}
