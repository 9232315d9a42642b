// PLAYBACK: the strip over the map that says when and where the replayed record is, and how far along the way.
#include <algorithm>

#include "base/scan.h"
#include "gateway/link_loss.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/lifetime.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/main_map.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"

namespace {

constexpr int kNameText = 150, kTimeText = 215, kAddressText = 220, kSpeedText = 1006, kTravelledText = 1008,
              kTotalText = 1009, kDockButton = 1206, kCloseButton = 1950;

HFONT gValueFont{};
bool gDockedLow = false;
const BelongsToOperator kOwner{gDockedLow};
int gFullWidth = 0;

void Dock(HWND dialog, bool low) {
    gDockedLow = low;
    DockReplayWindow();
    SetDlgItemText(dialog, kDockButton, low ? "DockUpBmp" : "DockDownBmp");
    RedrawDlgItem(dialog, kDockButton);
}

void Open(HWND dialog, int track) {
    gReplayWindow = dialog;
    RECT own{};
    GetWindowRect(dialog, &own);
    gFullWidth = RectWidth(own);
    gValueFont = CreateFont(-13, FW_BOLD);
    for (const int id : {kNameText, kTimeText, kAddressText, kSpeedText, kTravelledText, kTotalText})
        SendDlgItemMessage(dialog, id, WM_SETFONT, gValueFont, FALSE);
    if (IsTrack(track)) SetDlgItemText(dialog, kNameText, gTracks[track].name);
    Dock(dialog, false);
}

std::string DistanceText(double metres) {
    return Format(ShowsKilometres() ? "%.2lf;KM" : "% .2lf;Mi.", InChosenUnit(metres * 0.001));
}

}  // namespace

void OpenReplayWindow(int track) {
    if (!gReplayWindow) ShowWindow(CreateRegisteredDialog("PLAYBACK", gMainWindow, track), SW_SHOWNOACTIVATE);
}

void DockReplayWindow() {
    RECT own{};
    if (!GetWindowRect(gReplayWindow, &own)) return;
    MoveWindow(gReplayWindow, 0, gDockedLow ? gViewHeight - RectHeight(own) : LinkLossHeight(),
               std::min(gFullWidth, gViewWidth), RectHeight(own));
}

void FillReplayWindow(int track, const PositionFix& fix) {
    const TrackActivity& activity = gTrackActivity[track];
    const HWND dialog = gReplayWindow;
    SetDlgItemText(dialog, kNameText, gTracks[track].name);
    SetDlgItemText(dialog, kTimeText, FormatDate(fix.time) + " " + FormatTimeOfDay(fix.time));
    SetDlgItemText(dialog, kSpeedText, SpeedText(track));
    SetDlgItemText(dialog, kTravelledText, DistanceText(activity.replayTravelled));
    SetDlgItemText(dialog, kTotalText, DistanceText(activity.replayTotalDistance));
    SetDlgItemText(dialog, kAddressText, fix.IsNull() ? "" : DescribeLocationShort(fix.latitude, fix.longitude));
}

INT_PTR ReplayWindowDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog, lParam); return FALSE;
        case WM_DRAWITEM: DrawShadedButton(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == kDockButton) Dock(dialog, !gDockedLow);
            if (LOWORD(wParam) == kCloseButton || LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
            return TRUE;
        case WM_DESTROY:
            gReplayWindow = nullptr;
            DeleteObject(gValueFont);
            return TRUE;
    }
    return FALSE;
}
