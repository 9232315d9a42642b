// The window that sends regions. The units' replies keep its counters up to date, and close it behind the last.
#include "unitcommands/dispatch/region_sending.h"

#include <algorithm>

#include "alerts/regions/map.h"
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kWindow[] = "SELECTALERTLIST";
constexpr int kRegionList = 155, kUnitList = 156, kCounterList = 181, kRefreshBox = 1168;
constexpr size_t kMostRegions = UINT8_MAX;

std::vector<std::string> gRegionNames;  // the data of a region's row counts in it

void FillCounters(HWND window) {
    const HWND units = GetDlgItem(window, kUnitList);
    const LRESULT top = SendDlgItemMessage(window, kCounterList, LB_GETTOPINDEX);
    SendDlgItemMessage(window, kCounterList, LB_RESETCONTENT);
    for (LRESULT row = 0, count = SendMessage(units, LB_GETCOUNT); row < count; ++row) {
        const int track = int(SendMessage(units, LB_GETITEMDATA, row));
        AddListRow(window, kCounterList, UnitCountersText(track), track);
    }
    SendDlgItemMessage(window, kCounterList, LB_SETTOPINDEX, top);
}

void Fill(HWND window, int) {
    gRegionNames = BuildSortedAlertNameList();
    for (size_t i = 0; i < gRegionNames.size(); ++i)
        AddListRow(window, kRegionList, RegionLabel(*FindAlertRegionByName(gRegionNames[i])), LPARAM(i));
    for (int track = 0; track < gTrackCount; ++track)
        if (IsActiveUnit(track)) AddListRow(window, kUnitList, gTracks[track].name, track);
    FitListColumns(window, kCounterList);
    FillCounters(window);
    CheckDlgButton(window, kRefreshBox, true);
}

// A region may have been deleted since the list was filled.
std::vector<AlertRegion> ChosenRegions(HWND window) {
    std::vector<AlertRegion> regions;
    for (const int index : SelectedUnits(window, kRegionList))
        if (const AlertRegion* region = FindAlertRegionByName(gRegionNames[index]); region && !region->points.empty())
            regions.push_back(*region);
    return regions;
}

void Send(HWND window, int) {
    const std::vector<AlertRegion> regions = ChosenRegions(window);
    const std::vector<int> units = SelectedUnits(window, kUnitList);
    if (regions.empty() || regions.size() > kMostRegions)
        return RefuseField(window, kRegionList, Format(Translate("Choose 1 to %d regions."), kMostRegions));
    if (units.empty()) return RefuseField(window, kUnitList, Translate("Choose a vehicle first."));
    if (!ConfirmAirTimeCost(AirTimeWarning::SendRegionsOrRoutes) || !IsWindow(window)) return;

    // The rows are written once, rather than for each command.
    const bool refreshing = IsDlgButtonChecked(window, kRefreshBox);
    CheckDlgButton(window, kRefreshBox, false);
    for (const int track : units)
        if (gTrackActivity[track].IsActive()) SendRegionsToUnit(track, regions);
    CheckDlgButton(window, kRefreshBox, refreshing);
    FillCounters(window);
}

}  // namespace

void ShowSendAlertListDialog(int track) {
    const HWND window = OpenUnitWindow(-1, kWindow);
    const HWND units = GetDlgItem(window, kUnitList);
    if (const int row = FindRowByData(units, track); row != LB_ERR) {
        SendMessage(units, LB_SETSEL, true, row);
        for (const int list : {kUnitList, kCounterList}) SendDlgItemMessage(window, list, LB_SETTOPINDEX, row);
    }
    SetActiveWindow(window);
}

void SendRegionsToUnit(int track, const std::vector<AlertRegion>& regions) {
    TrackActivity& unit = gTrackActivity[track];
    unit.entityDownloadPending = uint8_t(std::min(regions.size(), kMostRegions));
    unit.regionsSent = unit.regionsAcked = unit.shapesSent = unit.shapesAcked = 0;
    unit.pointsTotal = unit.pointsAcked = 0;
    unit.entityDownloadList.clear();
    for (size_t i = 0; i < unit.entityDownloadPending; ++i) {
        unit.entityDownloadList.push_back({regions[i].Name(), regions[i].record.creationTime});
        DropParts(regions[i].record.creationTime, regions[i].Name(), track);
    }
    for (size_t i = 0; i < unit.entityDownloadPending; ++i) BuildUnitAlertConfigCommand(track, regions[i]);
}

std::string UnitCountersText(int track) {
    const TrackActivity& unit = gTrackActivity[track];
    return Format("%s\t%d/%d\t%d/%d\t%hu/%hu", gTracks[track].name, unit.regionsAcked, unit.regionsSent,
                  unit.shapesAcked, unit.shapesSent, unit.pointsAcked, unit.pointsTotal);
}

void RegisterRegionSending() {
    RegisterUnitDialog({.name = kWindow,
                        .scope = UnitDialogScope::Fleet,
                        .open = Fill,
                        .buttons = {{IDOK, Send}, {kRefreshBox, [](HWND window, int) { FillCounters(window); }}}});
}

void UpdateUnitCountersRow(int track) {
    const HWND window = FindDialog(kWindow);
    if (!IsTrack(track) || !IsDlgButtonChecked(window, kRefreshBox)) return;
    const HWND list = GetDlgItem(window, kCounterList);
    if (const int row = FindRowByData(list, track); row != LB_ERR)
        ReplaceListItemText(list, row, UnitCountersText(track));
}

void DeselectSentUnit(int track) {
    const HWND window = FindDialog(kWindow), units = GetDlgItem(window, kUnitList);
    const int row = window ? FindRowByData(units, track) : LB_ERR;
    // He may be choosing others, after he has closed and opened the window.
    if (row == LB_ERR || SendMessage(units, LB_GETSEL, row) <= 0) return;
    SendMessage(units, LB_SETSEL, FALSE, row);
    if (SendMessage(units, LB_GETSELCOUNT) == 0) DestroyWindow(window);
}
