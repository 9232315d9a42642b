// The dialogs that send one command to several units.
#include "unitcommands/unit_picker.h"

#include <map>
#include <set>
#include <utility>

#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/unit_command.h"

namespace {

struct OpenPicker {
    const UnitPicker* picker;  // lives in its call of PickUnits
    std::set<int> asked = {};  // that have not answered yet. What units acknowledge to other stations arrives too
};
std::map<HWND, OpenPicker> gPickers;

void SendToChosenUnits(HWND dialog, const UnitPicker& picker) {
    if (picker.ready && !picker.ready(dialog)) return;
    if (!ConfirmAirTimeCost(picker.warning) || !gPickers.contains(dialog)) return;
    for (const int track : SelectedUnits(dialog)) {
        if (HasServingPort(track)) {
            gPickers[dialog].asked.insert(track);
            picker.send(track);
        } else if (!picker.skipsUnserved) {
            break;
        }
    }
    if (picker.sent) picker.sent();
}

void OnButton(HWND dialog, int id) {
    if (id == IDCANCEL) EndDialog(dialog, 0);
    if (id == IDCANCEL || id == kUnitPickerList || !gPickers.contains(dialog)) return;
    const UnitPicker& picker = *gPickers[dialog].picker;
    if (id == IDOK)
        SendToChosenUnits(dialog, picker);
    else if (picker.otherButton)
        picker.otherButton(id);
}

INT_PTR UnitPickerDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            gPickers[dialog] = {reinterpret_cast<const UnitPicker*>(lParam)};
            FillActiveUnitList(dialog);
            return TRUE;
        case WM_COMMAND: OnButton(dialog, LOWORD(wParam)); return TRUE;
        case kUnitAcknowledgedMessage:
            if (gPickers[dialog].asked.erase(wParam)) DeselectUnitInList(dialog, wParam);
            return TRUE;
        case WM_DESTROY: gPickers.erase(dialog); return FALSE;
    }
    return FALSE;
}

}  // namespace

std::function<void(int track)> SendingNow(UnitMessage command) {
    return [command](int track) { SendNow(track, command); };
}

void PickUnits(HWND owner, UnitPicker picker) {
    DialogBoxParam(picker.name, owner, UnitPickerDialogProc, &picker);
}

void NotifyUnitPicker(uint8_t type, int track) {
    for (const auto& [dialog, open] : gPickers)
        if (open.picker->ackType == type) SendMessage(dialog, kUnitAcknowledgedMessage, track);
    NotifyUnitWindows(type, track);
}

bool IsActiveUnit(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return gTracks[track].kind == kGatewayTrack && activity.IsActive() && activity.IsOnLine() &&
           activity.IsInService() && activity.statusFilterMatch;
}

int FillActiveUnitList(HWND dialog) {
    const HWND list = GetDlgItem(dialog, kUnitPickerList);
    for (int track = 0; track < gTrackCount; ++track)
        if (IsActiveUnit(track)) AddListRow(list, gTracks[track].name, track);
    const int count = SendMessage(list, LB_GETCOUNT);
    if (count > 0) return count;
    PostIncomingMessage("There are no active ZPU tracks", MB_OK);
    EndDialog(dialog, 0);
    return 0;
}

void DeselectUnitInList(HWND dialog, int track) {
    const HWND list = GetDlgItem(dialog, kUnitPickerList);
    if (DeselectRow(list, FindRowByData(list, track))) EndDialog(dialog, 0);
}

std::vector<int> SelectedUnits(HWND dialog, int list) {
    const HWND box = GetDlgItem(dialog, list);
    std::vector<int> rows(std::max<LRESULT>(SendMessage(box, LB_GETSELCOUNT), 0));
    SendMessage(box, LB_GETSELITEMS, rows.size(), rows.data());
    for (int& row : rows) row = SendMessage(box, LB_GETITEMDATA, row);
    return rows;
}
