// MINIREPLAY: the transport buttons alone, in place of the replay dialog, so that more of the map can be seen.
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/resource.h"
#include "shell/ui/button_drawing.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"
#include "tracks/track_messages.h"

namespace {

constexpr int kAllControlsButton = 377;

HWND FullDialog(HWND strip) {
    return HandleFrom<HWND>(GetWindowLong(strip, DWL_USER));
}

void ShowTrack(HWND strip, int track, HWND fullDialog) {
    SetWindowLong(strip, DWL_USER, fullDialog);
    SetWindowText(strip, Translate("Replay") + " " + gTracks[track].name);
    for (const int id : {kRewindButton, kReverseButton, kStopButton, kPlayButton, kForwardButton, kFastForwardButton}) {
        SetDlgItemText(strip, id, GetDlgItemText(fullDialog, id));
        EnableDlgItem(strip, id, IsWindowEnabled(GetDlgItem(fullDialog, id)));
    }
}

void ReturnToFullDialog(HWND strip) {
    const HWND fullDialog = FullDialog(strip);
    DestroyWindow(strip);
    ShowWindow(fullDialog, SW_SHOWNORMAL);
}

}  // namespace

INT_PTR MiniReplayDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            gMiniReplayWindow = dialog;
            PrepareTransportButtons(dialog);
            return TRUE;
        case kShowTrackMessage:
            if (IsTrack(wParam)) ShowTrack(dialog, wParam, HandleFrom<HWND>(lParam));
            return TRUE;
        case WM_DRAWITEM: DrawShadedButton(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == kAllControlsButton)
                ReturnToFullDialog(dialog);
            else
                PostMessage(FullDialog(dialog), message, wParam, lParam);
            return TRUE;
        case WM_SIZE:
            if (wParam == SIZE_MAXIMIZED) ReturnToFullDialog(dialog);
            return FALSE;
        case WM_CLOSE: ReturnToFullDialog(dialog); return TRUE;
        case WM_DESTROY: gMiniReplayWindow = nullptr; return TRUE;
    }
    return FALSE;
}
