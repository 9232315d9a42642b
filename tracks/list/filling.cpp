// Which tracks the list shows: the four filters, the history view, and the filling of the rows.
#include <algorithm>
#include <array>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "tracks/list/group_colours.h"
#include "tracks/list/list.h"
#include "tracks/list/order.h"
#include "tracks/list/panel.h"

void TrackListTick() {
    if (std::exchange(gTrackListStale, false)) RefillTrackList();

    constexpr DWORD kRefreshMs = 5000, kRefillMs = 1000;
    static DWORD last = 0;
    if (GetTickCount() - last < (gLinkStatesChanged ? kRefillMs : kRefreshMs)) return;
    last = GetTickCount();
    std::exchange(gLinkStatesChanged, false) ? RefillTrackList() : InvalidateTrackList();
}

namespace {

// Offers "all" and the entries. A choice that is no longer among them becomes "all".
template <class Named>
void FillFilterCombo(int id, const std::vector<Named>& entries, uint32_t& choice) {
    const HWND combo = TrackListItem(id);
    SendMessage(combo, CB_RESETCONTENT);
    AddComboItem(combo, Translate(" ALL"), 0);
    for (const Named& entry : entries) AddComboItem(combo, entry.name, entry.id);
    if (!FindById(entries, choice)) choice = 0;
    SelectComboItem(combo, choice);
}

void FillSubTerritoryCombo() {
    const Territory* territory = FindById(gTerritories, gTerritoryFilter);
    FillFilterCombo(kSubTerritoryCombo, territory ? territory->subTerritories : std::vector<NamedId>{},
                    gSubTerritoryFilter);
}

bool BelongsToView(const TrackRecord& record, const TrackActivity& activity) {
    if (gHistoryMode) return record.kind == kHistoryTrack && activity.IsActive();
    return record.kind == kGatewayTrack || (record.kind != kHistoryTrack && activity.IsActive());
}

// Sets the marks of every track and returns the listed ones in table order.
std::vector<int> MarkListedTracks() {
    const Territory* territory = FindById(gTerritories, gTerritoryFilter);
    std::vector<int> listed;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackRecord& record = gTracks[track];
        TrackActivity& activity = gTrackActivity[track];
        activity.statusFilterMatch =
            !activity.pluginFilterMatch && BelongsToView(record, activity) && PassesGroupFilters(record, territory);
        activity.listed = activity.statusFilterMatch && IsLinkStateChosen(activity.linkState);
        if (!activity.listed) continue;
        if (record.kind == kHistoryTrack) activity.historyRecording = false;
        listed.push_back(track);
    }
    return listed;
}

std::vector<int> RowTracks(HWND list) {
    std::vector<int> tracks;
    for (int row = 0, rows = SendMessage(list, LB_GETCOUNT); row < rows; ++row) {
        if (const int track = SendMessage(list, LB_GETITEMDATA, row); IsTrack(track)) tracks.push_back(track);
    }
    return tracks;
}

bool HasRows(HWND list, const std::vector<int>& tracks) {
    if (SendMessage(list, LB_GETCOUNT) != std::ssize(tracks)) return false;
    for (int row = 0; row < std::ssize(tracks); ++row) {
        if (SendMessage(list, LB_GETITEMDATA, row) != tracks[row] ||
            GetItemText(list, row) != gTracks[tracks[row]].name)
            return false;
    }
    return true;
}

// Sorting a huge fleet takes long, and most fillings find it in the same order.
void SortByName(std::vector<int>& tracks) {
    static std::vector<int> unsortedBefore, sortedBefore;
    const auto isBehind = [](int a, int b) { return CompareTracksByName(a, b) > 0; };
    if (tracks != unsortedBefore || std::ranges::adjacent_find(sortedBefore, isBehind) != sortedBefore.end()) {
        unsortedBefore = tracks;
        SortRecords(tracks, CompareTracksByName);
        sortedBefore = tracks;
    }
    tracks = sortedBefore;
}

// The selected track stays selected. When it is no longer listed, the selection passes from a vehicle to its history
// or back, but never to another vehicle whose name differs only in letter case. In a list that is scrolled down and
// sorted by name, the rows stay under the pointer when others come or go above.
void ReplaceRows(HWND list, const std::vector<int>& tracks) {
    if (HasRows(list, tracks)) return void(InvalidateRect(list, nullptr, true));
    const int row = SendMessage(list, LB_GETCURSEL);
    const int selected = row < 0 ? -1 : SendMessage(list, LB_GETITEMDATA, row);
    int topRow = SendMessage(list, LB_GETTOPINDEX);
    const bool holds = topRow > 0 && gTrackListSortKey == kSortByName;  // by driver or line the top row may go anywhere
    const int topTrack = holds ? SendMessage(list, LB_GETITEMDATA, topRow) : -1;
    SendMessage(list, WM_SETREDRAW, FALSE);
    SendMessage(list, LB_RESETCONTENT);
    for (const int track : tracks) {
        SendMessage(list, LB_SETITEMDATA, SendMessage(list, LB_INSERTSTRING, -1, gTracks[track].name), track);
    }
    if (IsTrack(selected)) {
        auto found = std::ranges::find(tracks, selected);
        if (found == tracks.end())
            found = std::ranges::find(tracks, gTracks[selected].name, [](int track) { return gTracks[track].name; });
        if (found != tracks.end()) SendMessage(list, LB_SETCURSEL, found - tracks.begin());
    }
    if (const auto top = std::ranges::find(tracks, topTrack); top != tracks.end()) topRow = top - tracks.begin();
    SendMessage(list, LB_SETTOPINDEX, topRow < std::ssize(tracks) ? topRow : 0);
    SendMessage(list, WM_SETREDRAW, TRUE);
    InvalidateRect(list, nullptr, true);
}

}  // namespace

bool IsLinkStateChosen(int linkState) {
    const int chosen = kStatusEntries[gStatusFilter].linkState;
    return chosen == kAnyLinkState || linkState == chosen;
}

void RefillTrackList() {
    if (!gTruckTypesLoaded) return;
    UpdateGroupColors();
    std::vector<int> tracks = MarkListedTracks();
    if (gTrackListSortKey == kSortByName) SortByName(tracks);
    if (gTrackListSortKey == kSortByDriver) SortRecords(tracks, CompareTracksByDriver);
    if (gTrackListSortKey == kSortByLine) SortRecords(tracks, CompareTracksByLine);
    SetTrackListRowHeight();
    ReplaceRows(TrackListItem(kTrackListBox), tracks);
    FillStatusFilterCombo();
    if (gTrackInfoBoxShown) FillTrackInfoBox(SelectedTrack());
    RunStep(PanelStep::EnableButtons);
    RedrawTracks();
}

void FillStatusFilterCombo() {
    std::array<int, 256> byLinkState{};
    int all = 0;
    for (const TrackActivity& activity : gTrackActivity) {
        byLinkState[activity.linkState] += activity.statusFilterMatch;
        all += activity.statusFilterMatch;
    }

    const HWND combo = TrackListItem(kStatusCombo);
    if (SendMessage(combo, CB_GETDROPPEDSTATE)) return;  // the operator is choosing
    for (int index = 0; index < std::ssize(kStatusEntries); ++index) {
        const StatusEntry& entry = kStatusEntries[index];
        const int count = entry.linkState == kAnyLinkState ? all : byLinkState[entry.linkState];
        const std::string name = LoadResString(entry.text);
        const std::string text = gTruckTypesLoaded ? Format("%s - %d", name, count) : name;
        if (text == GetItemText(combo, index)) continue;
        SendMessage(combo, CB_DELETESTRING, index);
        AddComboItem(combo, text, index, index);
    }
    SendMessage(combo, CB_SETCURSEL, gStatusFilter);
}

void FillTrackListFilters() {
    FillFilterCombo(kTerritoryCombo, gTerritories, gTerritoryFilter);
    FillSubTerritoryCombo();
    FillFilterCombo(kTruckTypeCombo, gTruckTypes, gTruckTypeFilter);
}

void ChooseStatusFilter(int entry) {
    const bool wasHistory = std::exchange(gHistoryMode, entry == kHistoryStatusEntry);
    gStatusFilter = entry;
    if (wasHistory) RunStep(PanelStep::EndReplays);
    if (gHistoryMode) RunStep(PanelStep::AddHistories);
    SendMessage(TrackListItem(kStatusCombo), CB_SETCURSEL, entry);
    RefillTrackList();
    RunStep(PanelStep::ListByArea);
    if (gHistoryMode == wasHistory) return;
    RunStep(PanelStep::PlaceButtons);
    if (gStatusPanelMode > 0) RunStep(PanelStep::LayOutPanels);  // the status strip is for live tracks only
}

void EnterHistoryView() {
    if (!gHistoryMode) ChooseStatusFilter(kHistoryStatusEntry);
}

void EndReplayMode() {
    ChooseStatusFilter(0);
}

void OnFilterChosen(int combo) {
    const LPARAM choice = SelectedComboNumber(TrackListItem(combo));
    if (choice < 0) return;
    if (combo == kStatusCombo) {
        const bool refused = choice == kHistoryStatusEntry && !(gReplayHistoryAllowed && gTruckTypesLoaded);
        return refused ? void(SendMessage(TrackListItem(combo), CB_SETCURSEL, gStatusFilter))
                       : ChooseStatusFilter(choice);
    }
    if (combo == kTruckTypeCombo) gTruckTypeFilter = choice;
    if (combo == kSubTerritoryCombo) gSubTerritoryFilter = choice;
    if (combo == kTerritoryCombo) {
        if (std::exchange(gTerritoryFilter, choice) != choice) gSubTerritoryFilter = 0;
        FillSubTerritoryCombo();
    }
    RefillTrackList();
    RunStep(PanelStep::ListByArea);
}

std::vector<int> ListedTracks() {
    return RowTracks(TrackListItem(kTrackListBox));
}

bool SelectTrackInList(int track) {
    const HWND list = TrackListItem(kTrackListBox);
    const int row = FindRowByData(list, track);
    SendMessage(list, LB_SETCURSEL, row);
    if (gTrackInfoBoxShown) FillTrackInfoBox(SelectedTrack());
    RunStep(PanelStep::EnableButtons);
    return row != LB_ERR;
}

void SortListBox(HWND list) {
    std::vector<int> tracks = RowTracks(list);
    if (gAreaListSortMode == 1) SortRecords(tracks, CompareTracksByName);
    if (gAreaListSortMode == 2) SortRecords(tracks, CompareTracksByStatusColor);
    ReplaceRows(list, tracks);
}
