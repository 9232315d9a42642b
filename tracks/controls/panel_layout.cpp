// The status line runs along the bottom of the main window. Above it the track list stands at the right; at its left
// lie, from the bottom up, the tool bar, the controls panel, the track status window and the map.
#include "tracks/controls/panel_layout.h"

#include <algorithm>

#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/list/panel.h"
#include "tracks/replay/replay.h"
#include "tracks/status/status.h"

namespace {

constexpr int kStatusLineIndent = 3;

bool IsControlsPanelShown() {
    return GetWindowLong(gTrackControlsWindow, GWL_STYLE) & WS_VISIBLE;
}

// Puts the panel on the bottom of the room, which shrinks by the panel's height.
void DockAtBottom(HWND panel, RECT& room) {
    RECT place{};
    if (!GetWindowRect(panel, &place)) return;
    room.bottom -= RectHeight(place);
    MoveWindow(panel, room.left, room.bottom, RectWidth(room), RectHeight(place));
}

}  // namespace

void CreateTrackPanels() {
    CreateDialogParam("TRACKCLIENTMANAGER", gMainWindow, TrackClientManagerDialogProc);
    CreateDialogParam("TRACKCONTROLS", gMainWindow, TrackControlsDialogProc);
    LayoutTrackControlButtons();
}

void LayoutMapPanels(GeoPoint middle) {
    RECT room{};
    if (!GetClientRect(gMainWindow, &room)) return;
    OpenOrCloseTrackStatusWindow();

    room.bottom -= kStatusLineHeight;
    MoveWindow(gStatusLine, kStatusLineIndent, room.bottom, room.right - 2 * kStatusLineIndent, kStatusLineHeight);
    room.right -= TrackListWidth();
    MoveWindow(gTrackListWindow, room.right, 0, TrackListWidth(), room.bottom);
    DockAtBottom(gToolBarWindow, room);
    if (IsControlsPanelShown()) DockAtBottom(gTrackControlsWindow, room);
    DockAtBottom(gTrackStatusWindow, room);

    gViewWidth = std::max(room.right, 1);
    gViewHeight = std::max(room.bottom, 1);
    DockReplayWindow();
    SetMapScale(UpdateScaleReadout(gMapScale, gToolBarWindow), middle);
}

void ShowControlsPanel(bool shown) {
    if (shown == IsControlsPanelShown()) return;
    ShowWindow(gTrackControlsWindow, shown ? SW_SHOWNA : SW_HIDE);
    LayoutMapPanels(MiddleOfMap());  // the operator has not asked for this, so the map stays where it is
}
