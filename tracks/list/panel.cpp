// The window of the track list: its controls, their places, and the edge by which it is made wider.
#include "tracks/list/panel.h"

#include <algorithm>

#include "model/options.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/ui/tool_bar.h"
#include "tracks/list/list.h"

namespace {

constexpr int kUsualWidth = 210, kNarrowest = 120, kWidest = kUsualWidth + 250;
constexpr int kMargin = 4;
constexpr int kGripWidth = 6;  // the free strip at the left, which can be dragged
constexpr int kDropDownHeight = 260;
constexpr int kRowHeight = 20;
constexpr int kLargeRowHeight = 25;
constexpr int kInfoLineHeight = 20;
constexpr int kFilterCombos[] = {kTerritoryCombo, kSubTerritoryCombo, kTruckTypeCombo, kStatusCombo};

// The filters or the information box on top, the list below them.
void ArrangeControls() {
    RECT client{};
    GetClientRect(gTrackListWindow, &client);
    const int width = client.right - kGripWidth - kMargin;
    const bool filtersShown = !gTrackListStretched && !gTrackInfoBoxShown;
    int top = kMargin;

    for (const int id : kFilterCombos) {
        ShowDlgItem(gTrackListWindow, id, filtersShown);
        if (!filtersShown) continue;
        RECT closed{};
        MoveWindow(TrackListItem(id), kGripWidth, top, width, kDropDownHeight);
        GetWindowRect(TrackListItem(id), &closed);
        top += RectHeight(closed) + kMargin;
    }

    ShowDlgItem(gTrackListWindow, kTrackInfoBox, gTrackInfoBoxShown);
    if (gTrackInfoBoxShown) {
        const int height = TrackInfoLineCount(SelectedTrack()) * kInfoLineHeight + kMargin;
        MoveWindow(TrackListItem(kTrackInfoBox), kGripWidth, top, width, height);
        top += height + kMargin;
    }
    MoveWindow(TrackListItem(kTrackListBox), kGripWidth, top, width, client.bottom - top - kMargin);
}

void Initialise(HWND panel) {
    gTrackListWindow = panel;
    SendDlgItemMessage(panel, kTrackInfoBox, LB_SETITEMHEIGHT, 0, kInfoLineHeight);
    SetControlTip(TrackListItem(kTerritoryCombo), Translate("Territory"));
    SetControlTip(TrackListItem(kSubTerritoryCombo), Translate("Sub-territory"));
    SetControlTip(TrackListItem(kTruckTypeCombo), Translate("Vehicle type"));
    SetTrackListRowHeight();
    FillTrackListFilters();
    FillStatusFilterCombo();
}

void OnCommand(int id, int code) {
    if (id == kTrackListBox || id == kTrackInfoBox) {
        if (!IsTrack(SelectedTrack())) return void(SelectTrackInList(-1));  // what showed the last one forgets it
        if (id == kTrackListBox && code == LBN_SELCHANGE) RunStep(PanelStep::ShowSelected);
        if (code == LBN_DBLCLK) RunStep(id == kTrackListBox ? PanelStep::OpenSelected : PanelStep::CentreOnSelected);
    } else if (code == CBN_SELCHANGE) {
        OnFilterChosen(id);
    }
}

bool OnGripMouse(HWND panel, UINT message, int x) {
    const bool dragging = GetCapture() == panel;
    if (!dragging && x >= kGripWidth) return false;
    SetCursor(LoadCursor(IDC_SIZEWE));
    if (message == WM_LBUTTONDOWN) SetCapture(panel);
    if (message == WM_LBUTTONUP && dragging) ReleaseCapture();
    if (message == WM_MOUSEMOVE && dragging) {
        RECT client{};
        GetClientRect(panel, &client);
        SetTrackListWidth(client.right - x + kGripWidth / 2);
    }
    return true;
}

}  // namespace

INT_PTR TrackClientManagerDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Initialise(panel); return FALSE;
        case WM_SIZE: ArrangeControls(); return FALSE;
        case WM_DRAWITEM: DrawTrackListItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND: OnCommand(LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP: return OnGripMouse(panel, message, GET_X_LPARAM(lParam));
        case WM_DESTROY: gTrackListWindow = nullptr; return FALSE;
    }
    return FALSE;
}

int SelectedTrack() {
    const HWND list = TrackListItem(kTrackListBox);
    const int row = list ? SendMessage(list, LB_GETCURSEL) : -1;
    const int track = row < 0 ? -1 : SendMessage(list, LB_GETITEMDATA, row);
    return IsTrack(track) ? track : -1;
}

void InvalidateTrackList() {
    InvalidateRect(TrackListItem(kTrackListBox), nullptr, false);
}

void NoteLinkStateChange() {
    gLinkStatesChanged = true;
    InvalidateTrackList();
}

int TrackListWidth() {
    return IsRectEmpty(&gSavedTrackListRect) ? kUsualWidth
                                             : std::clamp(RectWidth(gSavedTrackListRect), kNarrowest, kWidest);
}

void SetTrackListWidth(int width) {
    width = std::clamp(width, kNarrowest, kWidest);
    if (width == TrackListWidth()) return;
    GetWindowRect(gTrackListWindow, &gSavedTrackListRect);
    gSavedTrackListRect.left = gSavedTrackListRect.right - width;
    RunStep(PanelStep::LayOutPanels);
}

void SetTrackListRowHeight() {
    SendMessage(TrackListItem(kTrackListBox), LB_SETITEMHEIGHT, 0, gTrackListLargeRows ? kLargeRowHeight : kRowHeight);
}

void FillTrackInfoBox(int track) {
    const HWND box = TrackListItem(kTrackInfoBox);
    SendMessage(box, LB_RESETCONTENT);
    for (int line = 0; IsTrack(track) && line < TrackInfoLineCount(track); ++line) {
        SendMessage(box, LB_ADDSTRING, 0, TrackInfoLine(track, line));
        SendMessage(box, LB_SETITEMDATA, line, track);
    }
    ArrangeControls();
}

void RefreshTrackInfoBox(int track) {
    if (!gTrackInfoBoxShown || track != SelectedTrack()) return;
    const HWND box = TrackListItem(kTrackInfoBox);
    if (SendMessage(box, LB_GETCOUNT) != TrackInfoLineCount(track)) FillTrackInfoBox(track);
    InvalidateRect(box, nullptr, false);
}

void ToggleTrackInfoBox() {
    gTrackInfoBoxShown = !gTrackInfoBoxShown;
    PressToolButton(kToolTrackInfo, gTrackInfoBoxShown);
    FillTrackInfoBox(SelectedTrack());
}

void ToggleTrackListStretch() {
    gTrackListStretched = !gTrackListStretched;
    PressToolButton(kToolStretchList, gTrackListStretched);
    ArrangeControls();
}

void ToggleTrackListScrollBar() {
    gTrackListScrollBarHidden = !gTrackListScrollBarHidden;
    PressToolButton(kToolListScrollBar, gTrackListScrollBarHidden);
    const HWND list = TrackListItem(kTrackListBox);
    SetWindowLong(list, GWL_STYLE, GetWindowLong(list, GWL_STYLE) ^ WS_VSCROLL);
    InvalidateTrackList();
}
