// NEAREST, the list of the units closest to the marked point, and FINDNEAREST, its settings.
#include "tracks/locations/nearest.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/scan.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/scale.h"
#include "shell/ui/window_helpers.h"
#include "shell/view/main_map.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/requests.h"

namespace {

enum : int { kLimitBox = 1600, kLimitField = 1057, kAllUnitsBox = 1143, kCountField = 1103, kUnitLabel = 1601 };
enum : int { kUnitList = 155, kPollAllCommand = 1595 };

constexpr int32_t kNoDistanceLimit = 99999;

void EnableSettingsFields(HWND dialog) {
    EnableDlgItem(dialog, kLimitField, IsDlgButtonChecked(dialog, kLimitBox));
    EnableDlgItem(dialog, kCountField, !IsDlgButtonChecked(dialog, kAllUnitsBox));
}

void FillSettings(HWND dialog) {
    SetDlgItemText(dialog, kUnitLabel, Translate(gDistanceUnit == 'K' ? "(KM)." : "(Miles)."));
    CheckDlgButton(dialog, kLimitBox, gNearestTrackOption || gNearestLimit);
    CheckDlgButton(dialog, kAllUnitsBox, gNearestCount == 0);
    if (gNearestLimit) SetDlgItemInt(dialog, kLimitField, gNearestLimit);
    if (gNearestCount) SetDlgItemInt(dialog, kCountField, gNearestCount);
    EnableSettingsFields(dialog);
}

bool StoreSettings(HWND dialog) {
    gNearestTrackOption = IsDlgButtonChecked(dialog, kLimitBox);
    gNearestLimit =
        gNearestTrackOption ? TruncateInt(NumberInField(dialog, kLimitField).value_or(kNoDistanceLimit)) : 0;
    gNearestCount =
        gNearestTrackOption && !IsDlgButtonChecked(dialog, kAllUnitsBox) ? GetDlgItemInt(dialog, kCountField) : 0;
    NoteSettingsChanged();
    CheckCommand(kCmdNearestSetup, gNearestTrackOption);
    if (gNearestTrackOption)
        RefreshNearestUnits();
    else
        DestroyWindow(gNearestWindow);
    return true;
}

INT_PTR FindNearestDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (const int id = LOWORD(wParam); message == WM_COMMAND && (id == kLimitBox || id == kAllUnitsBox)) {
        EnableSettingsFields(dialog);
        const HWND field = GetDlgItem(dialog, id == kLimitBox ? kLimitField : kCountField);
        if (IsWindowEnabled(field)) SetFocus(field);
    }
    return OptionDialogProc<FillSettings, StoreSettings>(dialog, message, wParam, lParam);
}

struct NearUnit {
    double distance;  // in gDistanceUnit
    int track;

    auto operator<=>(const NearUnit&) const = default;
};

bool gRefreshWaiting = false;

bool IsCandidate(int track) {
    return gTracks[track].kind == kGatewayTrack && gTrackActivity[track].IsActive();
}

std::vector<NearUnit> NearestUnits() {
    const double metresPerUnit = gDistanceUnit == 'K' ? 1000 : kMetresPerScaleMile;
    std::vector<NearUnit> units;
    for (int track = 0; track < gTrackCount; ++track) {
        if (!IsCandidate(track) || !gTrackActivity[track].HasFix()) continue;
        const PositionFix fix = gTrackActivity[track].CurrentFix();
        const double distance = GeoDistance(gMapCentreLat, gMapCentreLon, fix.latitude, fix.longitude) / metresPerUnit;
        if (distance <= gNearestLimit) units.push_back({distance, track});
    }
    std::ranges::sort(units);
    if (gNearestCount > 0 && std::ssize(units) > gNearestCount) units.resize(gNearestCount);
    return units;
}

// The selection follows its unit as the order changes, and the list stays where it is scrolled to.
void ListUnits(HWND dialog, const std::vector<NearUnit>& units) {
    const HWND list = GetDlgItem(dialog, kUnitList);
    const LPARAM selected = SelectedListNumber(list);
    const LRESULT top = SendMessage(list, LB_GETTOPINDEX);
    SendMessage(list, LB_RESETCONTENT);
    for (const NearUnit& unit : units) {
        const int row = AddListRow(list, Format("%s\t%.2lf", gTracks[unit.track].name, unit.distance), unit.track);
        if (unit.track == selected) SendMessage(list, LB_SETCURSEL, row);
    }
    SendMessage(list, LB_SETTOPINDEX, top);
    SetControlColors(list, gGatewayTracksReady ? CLR_DEFAULT : kOldTextColour, CLR_DEFAULT);
    SetDlgItemText(dialog, kUnitLabel, Translate(gDistanceUnit == 'K' ? "KM" : "Miles"));
}

void OnNearestCommand(HWND dialog, int id, int notification) {
    if (id == IDOK || id == IDCANCEL) {
        DestroyWindow(dialog);
    } else if (id == kUnitList && notification == LBN_DBLCLK) {
        ShowAndPollUnit(int(SelectedListNumber(GetDlgItem(dialog, kUnitList))));
    } else if (id == kPollAllCommand) {
        for (int track = 0; track < gTrackCount; ++track)
            if (IsCandidate(track)) RequestUnitPosition(track);
    }
}

INT_PTR NearestTracksDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr int kTabStop = 65;
    switch (message) {
        case WM_INITDIALOG:
            gNearestWindow = dialog;
            gRefreshWaiting = false;
            SendDlgItemMessage(dialog, kUnitList, LB_SETTABSTOPS, 1, &kTabStop);
            return TRUE;
        case kMsgRefreshNearest:
            gRefreshWaiting = false;
            ListUnits(dialog, NearestUnits());
            return TRUE;
        case WM_GETMINMAXINFO: KeepWidthAndLeastHeight(dialog, *reinterpret_cast<MINMAXINFO*>(lParam)); return TRUE;
        case WM_SIZE:
            for (const int button : {+kPollAllCommand, +IDCANCEL})
                StretchListsDownToButton(dialog, {kUnitList}, button);
            return TRUE;
        case WM_COMMAND: OnNearestCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DESTROY: gNearestWindow = nullptr; return TRUE;
        default: return FALSE;
    }
}

void OpenNearestUnits() {
    const std::vector<NearUnit> units = NearestUnits();
    if (units.empty()) {
        DestroyWindow(gNearestWindow);
        MessageBox(gMainWindow, "There are no tracks within the \n specified distance", "", MB_ICONSTOP);
        return;
    }
    if (!gNearestWindow) CreateDialogParam("NEAREST", gMainWindow, NearestTracksDialogProc);
    ListUnits(gNearestWindow, units);
    ShowWindow(gNearestWindow, SW_SHOW);
}

void OpenFindNearestDialog() {
    DialogBoxParam("FINDNEAREST", gMainWindow, FindNearestDialogProc);
}

}  // namespace

void RefreshNearestUnits() {
    if (gNearestWindow && !std::exchange(gRefreshWaiting, true)) PostMessage(gNearestWindow, kMsgRefreshNearest);
}

void ShowAndPollUnit(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    CentreMapOnTrack(track);
    RequestUnitPosition(track);
}

void RegisterNearestUnits() {
    SetCommand(kCmdNearestSetup, OpenFindNearestDialog);
    SetCommand(kCmdNearestUnits, OpenNearestUnits);
    SetStep(PlaceStep::ListNearestUnits, RefreshNearestUnits);
}
