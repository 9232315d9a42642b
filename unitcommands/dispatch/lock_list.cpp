// LOCKLIST: the vehicles that are locked in their place. The units' replies add and remove its rows.
#include "unitcommands/dispatch/lock_list.h"

#include "alerts/events/alarm_lists.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/buttons/unit_commands.h"

namespace {

constexpr int kLockedList = 155, kNameField = 319, kTimeField = 215, kPlaceField = 220, kResultText = 262;
constexpr int kLockButton = 1137, kReleaseButton = 2159;
constexpr UINT kRefreshMs = 250;

void EnableButtons(HWND window) {
    const int track = TrackInField(window, kNameField);
    EnableDlgItem(window, kReleaseButton,
                  track >= 0 && FindRowByData(GetDlgItem(window, kLockedList), track) != LB_ERR);
}

void Fill(HWND window, int) {
    for (int track = 0; track < gTrackCount; ++track)
        if (gTrackActivity[track].regionLock) AddListRow(window, kLockedList, gTracks[track].name, track);
    EnableButtons(window);
    SetTimer(window, 0, kRefreshMs);
}

void ShowChosenVehicle(HWND window) {
    const std::optional<ListRow> row = SelectedRow(window, kLockedList);
    if (!row) {
        for (const int field : {kNameField, kTimeField, kPlaceField}) SetDlgItemText(window, field, "");
        return;
    }
    const PositionFix fix = gTrackActivity[row->data].CurrentFix();
    SetDlgItemText(window, kNameField, gTracks[row->data].name);
    SetDlgItemText(window, kTimeField, fix.IsNull() ? "" : FormatDate(fix.time) + "  " + FormatTimeOfDay(fix.time));
    SetDlgItemText(window, kPlaceField, AlarmPlaceText(fix.latitude, fix.longitude));
    EnableButtons(window);
}

void Command(HWND window, bool lock) {
    const int track = TrackInField(window, kNameField);
    if (track < 0) return RefuseField(window, kNameField, "No Car found !!!");
    if (!gTrackActivity[track].IsActive() || (lock && !gTrackActivity[track].HasFix()))
        return RefuseField(window, kNameField, Translate("The vehicle is not active, or its position is unknown."));
    lock ? LockCar(track) : UnlockCar(track);
    SetDlgItemText(window, kResultText,
                   Format(Translate("Sent to %s. The list changes when it answers."), gTracks[track].name));
}

bool OnMessage(HWND window, int, UINT message, WPARAM wParam, LPARAM) {
    const bool command = message == WM_COMMAND;
    if (command && wParam == MAKEWPARAM(kLockedList, LBN_SELCHANGE)) ShowChosenVehicle(window);
    if (message == WM_TIMER || (command && wParam == MAKEWPARAM(kNameField, EN_CHANGE))) EnableButtons(window);
    return command || message == WM_TIMER;
}

}  // namespace

void RegisterLockList() {
    WhenTrackRenamed([](int track, const std::string& oldName) {
        if (const HWND window = FindDialog("LOCKLIST")) RenameInField(window, kNameField, track, oldName);
    });
    RegisterUnitDialog({.name = "LOCKLIST",
                        .scope = UnitDialogScope::Fleet,
                        .open = Fill,
                        .buttons = {{kLockButton, [](HWND window, int) { Command(window, true); }},
                                    {kReleaseButton, [](HWND window, int) { Command(window, false); }}},
                        .other = OnMessage});
}

void SetRegionLock(int track, bool locked) {
    gTrackActivity[track].regionLock = locked;
    const HWND list = GetDlgItem(FindDialog("LOCKLIST"), kLockedList);
    const int row = list ? FindRowByData(list, track) : LB_ERR;
    if (locked && row == LB_ERR) AddListRow(list, gTracks[track].name, track);
    if (!locked && row != LB_ERR) SendMessage(list, LB_DELETESTRING, row);
}
