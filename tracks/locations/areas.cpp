// AREAS8 to AREAS32, and AREACONFIG, which chooses among them.
#include "tracks/locations/areas.h"

#include <bitset>
#include <utility>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/server_files.h"
#include "mapengine/draw/palette.h"
#include "model/lifetime.h"
#include "model/options.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/ui/table_rows.h"
#include "shell/view/operator_notes.h"
#include "tracks/list/order.h"
#include "tracks/list/panel.h"
#include "tracks/locations/location_table.h"

namespace {

constexpr int kFirstList = 1349, kFirstName = 1601, kFirstCount = 1410;
constexpr int kByNameButton = 150, kByGroupButton = 1704, kSearchButton = 208, kSearchField = 1411;
constexpr int kSettingsButton = 1784, kSaveNamesButton = 1785;
constexpr int kFirstSizeButton = 1403, kEditNamesButton = 1796;  // of AREACONFIG

constexpr int kColumnsPerSet = 8, kLargestSet = 4, kLongestName = 180;
constexpr int kByName = 1, kByGroup = 2;  // gAreaListSortMode

struct Column {
    std::string name;
    std::vector<int> tracks = {};  // row by row
};
using ColumnSet = std::bitset<kColumnsPerSet * kLargestSet>;

std::vector<Column> gColumns;
std::unordered_map<int, ColumnSet> gColumnsOfTrack;
bool gAreaNamesEditing = false;
std::string gShown;                  // the file of the names as the fields have it
std::vector<std::string> gUnedited;  // what they held then
const BelongsToOperator kOwner{gAreaListSortMode};

int ChosenSet() {
    return std::clamp<int>(gAreaCount, 1, kLargestSet);
}

std::string NamesFile() {
    return Format("areas%d", gColumns.size());
}

HWND ListOf(size_t column) {
    return GetDlgItem(gAreasWindow, kFirstList + int(column));
}

// The id after the first belongs to the search field.
void ShowCount(size_t column) {
    SetDlgItemInt(gAreasWindow, kFirstCount + int(column) + (column > 0), gColumns[column].tracks.size());
}

bool IsChosen(int track) {
    return IsTrackChosen(track) && IsLinkStateChosen(gTrackActivity[track].linkState);
}

ColumnSet ColumnsAt(int32_t latitude, int32_t longitude) {
    ColumnSet columns;
    const std::string regions = FindAlertRegionAtPoint(latitude, longitude);
    if (regions.empty()) return columns;
    for (const std::string& region : SplitFields(regions, ';'))
        for (size_t column = 0; column < gColumns.size(); ++column)
            if (!region.empty() && region == gColumns[column].name) columns.set(column);
    return columns;
}

void SortColumns() {
    for (size_t column = 0; column < gColumns.size(); ++column) {
        const HWND list = ListOf(column);
        SortListBox(list);
        gColumns[column].tracks.resize(SendMessage(list, LB_GETCOUNT));
        for (int row = 0; int& track : gColumns[column].tracks) track = int(SendMessage(list, LB_GETITEMDATA, row++));
        ShowCount(column);
    }
}

// With the names that the fields hold now.
void FillColumns() {
    gColumnsOfTrack.clear();
    for (size_t column = 0; column < gColumns.size(); ++column) {
        const HWND name = GetDlgItem(gAreasWindow, kFirstName + int(column));
        gColumns[column] = {GetWindowText(name)};
        SetControlTip(name, gColumns[column].name);  // the column may be too narrow for it
        SendMessage(ListOf(column), LB_RESETCONTENT);
    }
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind != kGatewayTrack || !IsChosen(track) || !activity.IsOnLine()) continue;
        if (activity.linkState >= kLinkNoAddress || !activity.HasFix()) continue;
        const PositionFix fix = activity.CurrentFix();
        const ColumnSet columns = gColumnsOfTrack[track] = ColumnsAt(fix.latitude, fix.longitude);
        for (size_t column = 0; column < gColumns.size(); ++column)
            if (columns[column]) AddListRow(ListOf(column), gTracks[track].name, track);
    }
    SortColumns();
}

void AddToColumn(size_t column, int track) {
    std::vector<int>& tracks = gColumns[column].tracks;
    const auto compare = gAreaListSortMode == kByGroup ? CompareTracksByStatusColor : CompareTracksByName;
    const auto row =
        std::ranges::partition_point(tracks, [&](int other) { return compare(other, track) <= 0; }) - tracks.begin();
    tracks.insert(tracks.begin() + row, track);
    SendMessage(ListOf(column), LB_INSERTSTRING, row, gTracks[track].name);
    SendMessage(ListOf(column), LB_SETITEMDATA, row, track);
}

void RemoveFromColumn(size_t column, int track) {
    std::vector<int>& tracks = gColumns[column].tracks;
    const auto found = std::ranges::find(tracks, track);
    if (found == tracks.end()) return;
    SendMessage(ListOf(column), LB_DELETESTRING, found - tracks.begin());
    tracks.erase(found);
}

void SetNamesEditable(bool editable) {
    gAreaNamesEditing = editable;
    for (size_t column = 0; column < gColumns.size(); ++column)
        SendDlgItemMessage(gAreasWindow, kFirstName + int(column), EM_SETREADONLY, !editable);
}

std::vector<std::string> NamesInFields() {
    std::vector<std::string> names;
    for (size_t column = 0; column < gColumns.size(); ++column)
        names.push_back(GetDlgItemText(gAreasWindow, kFirstName + int(column)));
    return names;
}

void SaveNames(HWND dialog) {
    if (!MayChangeServerFile(NamesFile(), dialog)) return;
    FillColumns();
    const std::vector<std::string> names = NamesInFields();
    MarkServerFileEdited(NamesFile(), gShown);
    if (!WriteTextLines(NamesFile(), names)) return ComplainNotWritten(dialog, NamesFile());
    gShown = ReadWholeFile(NamesFile()).value_or("");
    gUnedited = names;
    QueueFileUpload(NamesFile());
    SetNamesEditable(false);
    EnableDlgItem(dialog, kSaveNamesButton, false);
}

void Search(HWND dialog) {
    const std::string name = GetDlgItemText(dialog, kSearchField);
    if (name.empty()) return;
    bool found = false;
    for (size_t column = 0; column < gColumns.size(); ++column) {
        const LRESULT row = SendMessage(ListOf(column), LB_FINDSTRINGEXACT, -1, name);
        SendMessage(ListOf(column), LB_SETCURSEL, row);
        found |= row >= 0;
    }
    if (!found) PostIncomingMessage("No Car found !!!", kTransientMessage);
}

void OnListChosen(size_t chosen, int notification) {
    for (size_t column = 0; column < gColumns.size(); ++column) {
        if (column == chosen) continue;
        SendMessage(ListOf(column), LB_SETCURSEL, -1);
        SendMessage(ListOf(column), LB_SETTOPINDEX, 0);
    }
    if (notification == LBN_DBLCLK) LocateVehicle(int(SelectedListNumber(ListOf(chosen))));
}

void DrawVehicle(const DRAWITEMSTRUCT& item) {
    if (!IsTrack(int(item.itemData))) return;
    const uint32_t group = gTrackColorMode ? gTrackActivity[item.itemData].groupColor : 0;
    const COLORREF own = group ? PaletteColor(group) : GetSysColor(COLOR_WINDOW);
    const COLORREF ground = item.itemState & ODS_SELECTED ? GetSysColor(COLOR_HIGHLIGHT) : own;
    RECT cell = item.rcItem;
    InflateRect(&cell, -1, -1);
    FillSolidRect(item.hDC, cell, ground);
    InflateRect(&cell, -4, 0);
    const ScopedObject font(item.hDC, CreateFont(-13, FW_BOLD));
    DrawCellText(item.hDC, cell, gTracks[item.itemData].name, TextColourOn(ground));
}

INT_PTR AreaConfigDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) return CheckDlgButton(dialog, kFirstSizeButton + ChosenSet() - 1, true);
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    if (id == kEditNamesButton || id == IDCANCEL) SetNamesEditable(id == kEditNamesButton);
    if (id == kEditNamesButton) SetFocus(GetDlgItem(dialog, IDOK));
    if (id == IDOK) {
        const int checked = GetCheckedRadioId(dialog, kFirstSizeButton, kFirstSizeButton + kLargestSet - 1);
        gAreaCount = int8_t(checked - kFirstSizeButton + 1);
        NoteSettingsChanged();
    }
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id);
    return TRUE;
}

void ChangeSettings(HWND dialog) {
    if (DialogBoxParam("AREACONFIG", dialog, AreaConfigDialogProc) != IDOK || !IsWindow(dialog)) return;
    const bool editing = gAreaNamesEditing;
    if (std::ssize(gColumns) != kColumnsPerSet * ChosenSet()) {
        DestroyWindow(dialog);
        OpenAreasWindow();
    }
    SetNamesEditable(editing);
    EnableDlgItem(gAreasWindow, kSaveNamesButton, editing);
    if (editing) SetFocus(GetDlgItem(gAreasWindow, kFirstName));
}

void OnCommand(HWND dialog, int id, int notification) {
    const size_t list = size_t(id - kFirstList), name = size_t(id - kFirstName);
    if (list < gColumns.size()) return OnListChosen(list, notification);
    if (name < gColumns.size() && notification == EN_KILLFOCUS && GetDlgItemText(dialog, id) != gColumns[name].name)
        return FillColumns();
    switch (id) {
        case IDCANCEL: DestroyWindow(dialog); return;
        case kSearchButton: return Search(dialog);
        case kTableRefreshButton: return RequestListedPositions();
        case kSettingsButton: return ChangeSettings(dialog);
        case kSaveNamesButton: return SaveNames(dialog);
        case kByNameButton:
        case kByGroupButton: gAreaListSortMode = id == kByGroupButton ? kByGroup : kByName; return SortColumns();
    }
}

void Open(HWND dialog, int set) {
    gAreasWindow = dialog;
    gAreaNamesEditing = false;
    gColumns.assign(kColumnsPerSet * set, {});
    for (size_t column = 0; column < gColumns.size(); ++column)
        SendDlgItemMessage(dialog, kFirstName + int(column), EM_LIMITTEXT, kLongestName);
    CheckDlgButton(dialog, gAreaListSortMode == kByGroup ? kByGroupButton : kByNameButton, true);
    RequestServerFileEx(Format("AREAS%d", gColumns.size()));
    ReloadAreaNames();
    PlaceOverMap(dialog, MapPlace::TopLeft);
}

void Close() {
    gAreasWindow = nullptr;
    gColumns.clear();
    gColumnsOfTrack.clear();
}

INT_PTR AreasDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog, int(lParam)); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: DrawVehicle(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_DESTROY: Close(); return FALSE;
        default: return FALSE;
    }
}

}  // namespace

void OpenAreasWindow() {
    if (gAreasWindow) {
        ShowWindow(gAreasWindow, SW_RESTORE);
        return;
    }
    CreateDialogParam(Format("AREAS%d", kColumnsPerSet * ChosenSet()), gMainWindow, AreasDialogProc, ChosenSet());
    RequestListedPositions();
}

void RefreshUnitInDialogLists(int track, int32_t latitude, int32_t longitude) {
    if (!gAreasWindow || !IsTrack(track)) return;
    const bool isShown = gTrackActivity[track].IsActive() && IsChosen(track);
    const ColumnSet now = isShown ? ColumnsAt(latitude, longitude) : ColumnSet{};
    const ColumnSet changed = now ^ std::exchange(gColumnsOfTrack[track], now);
    for (size_t column = 0; changed.any() && column < gColumns.size(); ++column) {
        if (!changed[column]) continue;
        now[column] ? AddToColumn(column, track) : RemoveFromColumn(column, track);
        ShowCount(column);
    }
}

void ListVehiclesByArea() {
    if (gAreasWindow) FillColumns();
}

void ReloadAreaNames() {
    // What is being typed stays, and is put together with the new names when it is saved.
    if (!gAreasWindow || (gAreaNamesEditing && NamesInFields() != gUnedited)) return;
    gShown = ReadWholeFile(NamesFile()).value_or("");
    const std::vector<std::string> names = LinesOf(NamesFile());
    for (size_t column = 0; column < std::min(names.size(), gColumns.size()); ++column)
        if (!names[column].empty()) SetDlgItemText(gAreasWindow, kFirstName + int(column), names[column]);
    gUnedited = NamesInFields();
    FillColumns();
}
