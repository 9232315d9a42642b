// RENAMETRACKNAME and ASSOCIATETRACKNAME change a vehicle for the whole organisation; CDPDCTL queries a text unit.
#include "base/scan.h"
#include "base/text.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/field_helpers.h"
#include "shell/windows/chosen_track.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/setup/server_tracks.h"
#include "tracks/status/track_combo.h"
#include "unitcomm/network/ip_units.h"

namespace {

constexpr int kNewNameField = 1411, kResultText = 262, kQueryButton = 1067, kNameText = 150;

void Rename(HWND dialog) {
    const int track = ChosenComboTrack(dialog);
    if (!IsTrack(track)) return RefuseField(dialog, kTrackCombo, Translate("Choose a vehicle first."));
    const std::string oldName = gTracks[track].name, newName = Trimmed(GetDlgItemText(dialog, kNewNameField));
    if (const std::string objection = SendTrackRename(oldName, newName); !objection.empty())
        return RefuseField(dialog, kNewNameField, objection);
    FillVehicleCombo(dialog, track);
    SetDlgItemText(dialog, kNewNameField, "");
    SetDlgItemText(dialog, kResultText, Format(Translate("%s is now called %s."), oldName, newName));
}

INT_PTR RenameTrackDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        FillVehicleCombo(dialog, SelectedTrack());
        SendDlgItemMessage(dialog, kNewNameField, EM_LIMITTEXT, kMaxTrackName);
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (wParam == MAKEWPARAM(kTrackCombo, CBN_DROPDOWN)) FillVehicleCombo(dialog, ChosenComboTrack(dialog));
    if (LOWORD(wParam) == IDOK) Rename(dialog);
    if (LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

template <class Named>
void FillChoice(HWND dialog, int id, const std::vector<Named>& entries, uint32_t chosen) {
    const HWND combo = GetDlgItem(dialog, id);
    SendMessage(combo, CB_RESETCONTENT);
    for (const Named& entry : entries) AddComboItem(combo, entry.name, entry.id);
    SelectComboItem(combo, chosen);
}

LPARAM Chosen(HWND dialog, int id) {
    return SelectedComboNumber(GetDlgItem(dialog, id));
}

void FillSubTerritories(HWND dialog, uint32_t chosen) {
    const Territory* territory = FindById(gTerritories, uint32_t(Chosen(dialog, kTerritoryCombo)));
    const std::vector<NamedId> parts = territory ? territory->subTerritories : std::vector<NamedId>{};
    FillChoice(dialog, kSubTerritoryCombo, parts, FindById(parts, chosen) || parts.empty() ? chosen : parts[0].id);
}

void ShowGroup(HWND dialog) {
    const int track = ChosenComboTrack(dialog);
    const TrackRecord record = IsTrack(track) ? gTracks[track] : TrackRecord{};
    const Territory* territory = FindTerritoryOf(record.territoryId);
    FillChoice(dialog, kTerritoryCombo, gTerritories, territory ? territory->id : 0);
    FillSubTerritories(dialog, record.territoryId);
    FillChoice(dialog, kTruckTypeCombo, gTruckTypes, record.truckTypeId);
    SetDlgItemText(dialog, kResultText, "");
}

// What is not chosen stays as it is.
void Associate(HWND dialog) {
    const int track = ChosenComboTrack(dialog);
    if (!IsTrack(track)) return RefuseField(dialog, kTrackCombo, Translate("Choose a vehicle first."));
    const LPARAM type = Chosen(dialog, kTruckTypeCombo), territory = Chosen(dialog, kSubTerritoryCombo);
    SendTrackGroup(track, type < 0 ? gTracks[track].truckTypeId : uint32_t(type),
                   territory < 0 ? gTracks[track].territoryId : uint32_t(territory));
    SetDlgItemText(dialog, kResultText, Format(Translate("%s has been assigned."), gTracks[track].name));
}

INT_PTR AssociateTrackDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        FillVehicleCombo(dialog, SelectedTrack());
        ShowGroup(dialog);
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (wParam == MAKEWPARAM(kTrackCombo, CBN_DROPDOWN)) FillVehicleCombo(dialog, ChosenComboTrack(dialog));
    if (wParam == MAKEWPARAM(kTrackCombo, CBN_SELCHANGE)) ShowGroup(dialog);
    if (wParam == MAKEWPARAM(kTerritoryCombo, CBN_SELCHANGE)) FillSubTerritories(dialog, 0);
    if (LOWORD(wParam) == IDOK) Associate(dialog);
    if (LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

INT_PTR FlnCommandDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        if (IsTrack(int(lParam))) SetDlgItemText(dialog, kNameText, gTracks[lParam].name);
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == kQueryButton) SendUnitQueryLine(int(GetWindowLong(dialog, DWL_USER)));
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

}  // namespace

void RegisterVehicleWindows() {
    RegisterDialog("RENAMETRACKNAME", RenameTrackDialogProc);
    RegisterDialog("ASSOCIATETRACKNAME", AssociateTrackDialogProc);
    RegisterDialog("CDPDCTL", FlnCommandDialogProc);
}
