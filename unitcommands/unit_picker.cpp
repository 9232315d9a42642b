// The dialogs that send one command to several units.
#include "unitcommands/unit_picker.h"

#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/list_window.h"
#include "shell/view/messages.h"
#include "tracks/messages.h"

namespace {

using Sender = std::function<void(int track)>;

void FillActiveUnitList(HWND picker) {
    const HWND list = GetDlgItem(picker, kUnitPickerList);
    for (int track = 0; track < gTrackCount; ++track) {
        if (IsActiveUnit(track)) AddListRow(list, gTracks[track].name, track);
    }
    if (SendMessage(list, LB_GETCOUNT) > 0) return;
    PostIncomingMessage("There are no active ZPU tracks", MB_OK);
    EndDialog(picker, 0);
}

void SendToChosenUnits(HWND picker) {
    const HWND list = GetDlgItem(picker, kUnitPickerList);
    const Sender& send = *reinterpret_cast<const Sender*>(GetWindowLong(picker, DWL_USER));
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row) {
        const int track = SendMessage(list, LB_GETITEMDATA, row);
        if (SendMessage(list, LB_GETSEL, row) > 0 && IsTrack(track) && gTrackActivity[track].IsActive()) send(track);
    }
}

void DeselectUnitInList(HWND picker, int track) {
    const HWND list = GetDlgItem(picker, kUnitPickerList);
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row) {
        if (SendMessage(list, LB_GETITEMDATA, row) != track) continue;
        SendMessage(list, LB_SETSEL, FALSE, row);
        if (SendMessage(list, LB_GETSELCOUNT) == 0) EndDialog(picker, 0);
    }
}

INT_PTR UnitPickerDialogProc(HWND picker, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            SetWindowLong(picker, DWL_USER, lParam);
            FillActiveUnitList(picker);
            return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK) SendToChosenUnits(picker);
            if (LOWORD(wParam) == IDCANCEL) EndDialog(picker, 0);
            return TRUE;
        case kUnitAcknowledgedMessage: DeselectUnitInList(picker, wParam); return TRUE;
    }
    return FALSE;
}

}  // namespace

bool IsActiveUnit(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return gTracks[track].kind == kGatewayTrack && activity.IsActive() && activity.lineState >= kOnLine &&
           activity.linkState >= kLinkOnLine && activity.linkState <= kLinkPoweredOff && activity.statusFilterMatch;
}

void PickUnits(const char* templateName, HWND owner, Sender send) {
    DialogBoxParam(templateName, owner, UnitPickerDialogProc, &send);
}
