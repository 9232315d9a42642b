// SELFTRACK starts and stops the own vehicle, EDITSELF gives it a name and a symbol, DIRECTGPSPORT a port.
#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapobjects/symbols/picker.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "shell/windows/chosen_track.h"
#include "tracks/history/history_files.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/setup/action_window.h"
#include "tracks/setup/server_tracks.h"
#include "tracks/track_messages.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTextNotAsReceiver = 545, kTextBadName = 637, kTextNoGpsPort = 639, kTextFirstReceiverState = 805,
              kTextOwnVehicle = 877;

// DIRECTGPSPORT

constexpr int kPortList = 155;

bool gGpsPortRefused = false;  // a Vantrel port is offered until the operator has been told that it will not do

std::vector<int> GpsPorts() {
    std::vector<int> ports;
    for (int port = 0; port < kPortCount; ++port)
        if (IsGpsDevice(PortDeviceCode(port)) && !(gGpsPortRefused && PortDeviceCode(port) == kDeviceVantrel))
            ports.push_back(port);
    return ports;
}

INT_PTR DirectGpsPortDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND list = GetDlgItem(dialog, kPortList);
    if (message == WM_INITDIALOG) {
        for (const int port : GpsPorts()) {
            const int row = AddListRow(list, Format("Com%d-%s", port + 1, PortDeviceName(port)), port);
            if (row == 0 || port == lParam) SendMessage(list, LB_SETCURSEL, row);
        }
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, -1);
    if (LOWORD(wParam) == IDOK || wParam == MAKEWPARAM(kPortList, LBN_DBLCLK))
        EndDialog(dialog, SelectedListNumber(list));
    return TRUE;
}

// The track

bool IsRunning() {
    return IsTrack(gSelfTrack) && gTrackActivity[gSelfTrack].IsActive();
}

void SetPort(TrackRecord& record, int port) {
    record.port = uint8_t(port);
    record.subKind = PortDeviceCode(port) == kDeviceUnitLine ? kZpuUnit : 0;
}

// Makes the track at its first use, and sees to it that it has a port.
bool PrepareSelfTrack(HWND owner) {
    if (IsTrack(gSelfTrack) && IsGpsDevice(PortDeviceCode(gTracks[gSelfTrack].port))) return true;
    const int port = ChooseGpsPort(owner, -1);
    if (port < 0) return false;
    if (!IsTrack(gSelfTrack)) gSelfTrack = AddTrack(LoadResString(kTextOwnVehicle), kGpsTrack, -1);
    if (!IsTrack(gSelfTrack)) return false;
    SetPort(gTracks[gSelfTrack], port);
    NotifyTrackActionWindow(gSelfTrack);
    return true;
}

// EDITSELF

constexpr int kNameCombo = 150, kPortButton = 306;

SymbolChoice gLook;

TrackRecord gEdited;

void FillEditor(HWND dialog) {
    gEdited = gTracks[gSelfTrack];
    FillListWithFiles(GetDlgItem(dialog, kNameCombo), CB_ADDSTRING, "*.bin", true);
    SendDlgItemMessage(dialog, kNameCombo, CB_LIMITTEXT, kMaxTrackName);
    SetDlgItemText(dialog, kNameCombo, gEdited.name);
    gLook = {gEdited.symbol, gEdited.color};
    FillSymbolPicker(dialog, gLook);
}

bool StoreEdited(HWND dialog) {
    if (!IsTrack(gSelfTrack)) return true;
    const std::string name = Trimmed(GetDlgItemText(dialog, kNameCombo)).substr(0, kMaxTrackName);
    if (const std::string objection = ObjectionToTrackName(gSelfTrack, name); !objection.empty()) {
        MessageBox(dialog, PlainFileName(name) ? objection : LoadResString(kTextBadName), "", MB_ICONWARNING);
        return false;
    }
    const bool movesPort = IsRunning() && gEdited.port != gTracks[gSelfTrack].port;
    if (movesPort) RunTrackAction(dialog, kActionStop, gSelfTrack);
    RenameTrack(gSelfTrack, name);
    gTracks[gSelfTrack].symbol = gLook.symbol;
    gTracks[gSelfTrack].color = gLook.colour;
    SetPort(gTracks[gSelfTrack], gEdited.port);
    if (movesPort)
        RunTrackAction(dialog, kActionStart, gSelfTrack);
    else if (IsRunning() && IsWiredUnitDevice(PortDeviceCode(gEdited.port)))
        SendUnitPollCommand(gEdited.port, gSelfTrack);
    RefillTrackList();
    NotifyTrackActionWindow(gSelfTrack);
    RedrawMap();
    return true;
}

INT_PTR EditSelfDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) FillEditor(dialog);
    if (message == WM_DRAWITEM) DrawSymbolPickerItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), gLook.colour);
    if (message != WM_COMMAND) return message == WM_INITDIALOG || message == WM_DRAWITEM;
    const int id = LOWORD(wParam);
    TakeSymbolChoice(dialog, wParam, gLook);
    if (id == kPortButton)
        if (const int port = ChooseGpsPort(dialog, gEdited.port); port >= 0) SetPort(gEdited, port);
    if (id == IDCANCEL || (id == IDOK && StoreEdited(dialog))) EndDialog(dialog, id);
    return TRUE;
}

// SELFTRACK

constexpr int kDetailsButton = 123, kGoToButton = 208, kStateField = 221, kSourceField = 139;
constexpr int kRefreshTimer = 1, kRefreshMilliseconds = 500;

void ShowState(HWND dialog) {
    const bool running = IsRunning();
    const uint8_t state = running ? gTrackActivity[gSelfTrack].fixSource : kReceiverSilent;
    SetDlgItemText(dialog, kStateField, LoadResString(kTextFirstReceiverState + state));
    SetDlgItemText(dialog, kSourceField, IsTrack(gSelfTrack) ? DescribeTrackSource(gTracks[gSelfTrack]) : "");
    SetDlgItemText(dialog, kActionStart, Translate(running ? "Stop" : "Start"));
    for (const int id : {kActionFollow, kActionStatus, kActionNote}) EnableDlgItem(dialog, id, running);
    EnableDlgItem(dialog, kActionControl, running && HasTrackControl(gSelfTrack));
    EnableDlgItem(dialog, kGoToButton, running && gTrackActivity[gSelfTrack].HasFix());
}

void OnCommand(HWND dialog, int id) {
    if (id == IDCANCEL) {
        DestroyWindow(dialog);
    } else if (id == kDetailsButton) {
        if (PrepareSelfTrack(dialog)) DialogBoxParam("EDITSELF", dialog, EditSelfDialogProc);
    } else if (id != kActionStart) {
        RunTrackAction(dialog, id == kGoToButton ? kActionGoTo : id, gSelfTrack);
    } else if (IsRunning()) {
        RunTrackAction(dialog, kActionStop, gSelfTrack);
    } else if (PrepareSelfTrack(dialog)) {
        RunTrackAction(dialog, kActionStart, gSelfTrack);
        SendMessage(gSensorStatusPanel, kShowTrackMessage, gSelfTrack);
    }
}

}  // namespace

INT_PTR SelfTrackDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    switch (message) {
        case WM_INITDIALOG:
            gSelfTrackWindow = dialog;
            SetTimer(dialog, kRefreshTimer, kRefreshMilliseconds);  // a fix changes the state without a notice
            [[fallthrough]];
        case WM_TIMER:
        case kTrackChangedMessage: ShowState(dialog); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam)); return TRUE;
        case WM_DESTROY: gSelfTrackWindow = nullptr; return FALSE;
        default: return FALSE;
    }
}

int ChooseGpsPort(HWND owner, int currentPort) {
    const std::vector<int> ports = GpsPorts();
    if (ports.empty()) {
        MessageBox(owner, LoadResString(kTextNoGpsPort), "", MB_ICONINFORMATION);
        return -1;
    }
    const int port = ports.size() == 1
                         ? ports.front()
                         : int(DialogBoxParam("DIRECTGPSPORT", owner, DirectGpsPortDialogProc, currentPort));
    if (PortDeviceCode(port) != kDeviceVantrel) return port;
    gGpsPortRefused = true;
    MessageBox(owner, LoadResString(kTextNotAsReceiver), "", MB_ICONINFORMATION);
    return -1;
}
