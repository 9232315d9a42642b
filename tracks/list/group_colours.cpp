// TRACKCOLORCONFIGURE. A group's colour is the entry of gGroupColors at its line in the list of its kind of group.
#include "tracks/list/group_colours.h"

#include "mapengine/draw/palette.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/colours.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/table_rows.h"
#include "shell/view/main_map.h"
#include "tracks/list/panel.h"

namespace {

enum Mode { kNoGroups, kByArea, kByOffice, kByType };

constexpr int kFirstModeButton = 1406;
constexpr int kComboOfMode[] = {0, 1704, 1702, 1703};

decltype(gGroupColors) gEditedColours;

// The offices of all territories follow each other.
std::vector<NamedId> Groups(int mode) {
    if (mode == kByType) return gTruckTypes;
    std::vector<NamedId> groups;
    for (const Territory& territory : gTerritories) {
        if (mode == kByArea) groups.push_back({territory.name, territory.id});
        if (mode == kByOffice)
            groups.insert(groups.end(), territory.subTerritories.begin(), territory.subTerritories.end());
    }
    return groups;
}

// By the id that a track carries: that of its type, or of its office.
std::unordered_map<uint32_t, size_t> LinesOfGroups(int mode) {
    std::unordered_map<uint32_t, size_t> lines;
    const std::vector<NamedId> groups = Groups(mode);
    for (size_t line = 0; line < groups.size(); ++line) {
        if (mode != kByArea)
            lines.emplace(groups[line].id, line);
        else
            for (const NamedId& office : gTerritories[line].subTerritories) lines.emplace(office.id, line);
    }
    return lines;
}

int CheckedMode(HWND dialog) {
    return std::max(GetCheckedRadioId(dialog, kFirstModeButton, kFirstModeButton + kByType) - kFirstModeButton, 0);
}

void EnableCombos(HWND dialog) {
    for (const int mode : {kByArea, kByOffice, kByType}) {
        EnableDlgItem(dialog, kComboOfMode[mode], mode == CheckedMode(dialog));
        RedrawDlgItem(dialog, kComboOfMode[mode]);
    }
}

void Fill(HWND dialog) {
    gEditedColours = gGroupColors;
    CheckDlgButton(dialog, kFirstModeButton + (gTrackColorMode <= kByType ? gTrackColorMode : 0), true);
    for (const int mode : {kByArea, kByOffice, kByType}) {
        for (const NamedId& group : Groups(mode))
            AddComboItem(GetDlgItem(dialog, kComboOfMode[mode]), group.name, group.id);
        SendDlgItemMessage(dialog, kComboOfMode[mode], CB_SETCURSEL, 0);
    }
    EnableCombos(dialog);
}

bool Store(HWND dialog) {
    gTrackColorMode = uint16_t(CheckedMode(dialog));
    gGroupColors = gEditedColours;
    NoteSettingsChanged();
    UpdateGroupColors();
    RedrawMap();
    return true;
}

void DrawGroup(HWND dialog, const DRAWITEMSTRUCT& item) {
    const bool inUse = item.CtlID == kComboOfMode[CheckedMode(dialog)];
    const int index = inUse && size_t(item.itemID) < gEditedColours.size() ? gEditedColours[item.itemID] : 0;
    const COLORREF ground = index != 0 ? PaletteColor(index) : GetSysColor(inUse ? COLOR_WINDOW : COLOR_BTNFACE);
    RECT cell = item.rcItem;
    if (item.itemState & ODS_SELECTED) FillSolidRect(item.hDC, cell, GetSysColor(COLOR_HIGHLIGHT));
    InflateRect(&cell, -2, -2);
    FillSolidRect(item.hDC, cell, ground);
    InflateRect(&cell, -4, 2);
    const ScopedObject font(item.hDC, CreateFont(-13, FW_SEMIBOLD));
    DrawCellText(item.hDC, cell, GetItemText(item.hwndItem, item.itemID),
                 inUse ? TextColourOn(ground) : GetSysColor(COLOR_GRAYTEXT));
}

void OnCommand(HWND dialog, int id, int notification) {
    if (id >= kFirstModeButton && id <= kFirstModeButton + kByType) EnableCombos(dialog);
    if (id != kComboOfMode[CheckedMode(dialog)] || notification != CBN_SELENDOK) return;
    const size_t line = size_t(SendDlgItemMessage(dialog, id, CB_GETCURSEL));
    if (line < gEditedColours.size()) ChoosePaletteColour(dialog, gEditedColours[line]);
    RedrawDlgItem(dialog, id);
}

}  // namespace

void UpdateGroupColors() {
    if (gTrackColorMode == kNoGroups) return;
    const auto lines = LinesOfGroups(gTrackColorMode);
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackRecord& record = gTracks[track];
        const auto line = lines.find(gTrackColorMode == kByType ? record.truckTypeId : record.territoryId);
        if (record.kind != kHistoryTrack && line != lines.end() && line->second < gGroupColors.size())
            gTrackActivity[track].groupColor = gGroupColors[line->second];
    }
}

INT_PTR TrackColorDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND) OnCommand(dialog, LOWORD(wParam), HIWORD(wParam));
    if (message != WM_DRAWITEM) return OptionDialogProc<Fill, Store, Fields::Text>(dialog, message, wParam, lParam);
    DrawGroup(dialog, *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    return TRUE;
}

void ChoosePaletteColour(HWND owner, int32_t& index) {
    COLORREF colour = PaletteColor(index);
    if (ChooseColor(owner, &colour, gCustomColours.data())) index = NearestPaletteIndex(colour);
}
