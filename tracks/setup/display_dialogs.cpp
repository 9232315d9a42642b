// What the labels of the tracks say, what the track list shows, and whose tracks this station follows.
#include <utility>

#include "base/scan.h"
#include "gateway/server_files.h"
#include "model/language.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/settings/option_dialog.h"
#include "shell/view/main_map.h"
#include "tracks/list/group_colours.h"
#include "tracks/list/list.h"
#include "tracks/list/order.h"
#include "tracks/list/panel.h"
#include "tracks/register.h"
#include "tracks/setup/exclusive_tracks.h"

namespace {

// LOSTTRACKFACTOR

constexpr int kLostMinutes = 1103, kLostFlashes = 1168;

void ShowLostTrack(HWND dialog) {
    SendDlgItemMessage(dialog, kLostMinutes, EM_LIMITTEXT, 3);
    if (gNoContactMinutes != 0) SetDlgItemInt(dialog, kLostMinutes, gNoContactMinutes);
    CheckDlgButton(dialog, kLostFlashes, gListBlinkEnabled != 0);
}

bool StoreLostTrack(HWND dialog) {
    Scan(GetDlgItemText(dialog, kLostMinutes), "%hd", gNoContactMinutes);
    gListBlinkEnabled = IsDlgButtonChecked(dialog, kLostFlashes);
    NoteSettingsChanged();
    InvalidateTrackList();
    return true;
}

// TRACKDISPLAYCONFIGURE

// The check boxes of gTrackLabelItems, byte by byte from the lowest bit.
constexpr int kLabelBoxes[9][8] = {
    {1339, 2069, 1340, 1006, 1842, 1411, 1412, 181},
    {1272, 1908, 1270, 1909, 1271, 1910, 1273, 1330},
    {1331, 1332, 1334, 1335, 1336, 2077, 1338, 1346},
    {2169, 1341, 1342, 1343, 1344, 1345, 1350, 1351},
    {1714},
    {1715},
    {1732},
    {1733},
    {1333, 1337, 1347, 1348, 1349, 1352, 2078, 2354},
};
constexpr size_t kTemperatureByte = 1, kFirstWholeByte = 5, kLastWholeByte = 7;

constexpr int kNamesOf8Inputs[] = {1429, 1430, 1431, 1432, 1433, 1434, 1435, 1428};
constexpr int kNamesOf17Inputs[] = {1410, 1413, 1414, 1415, 1416, 1417, 1418, 1409, 1419,
                                    1420, 1421, 1422, 1423, 1424, 1425, 1426, 1427};

void NameInputs(HWND dialog, std::span<const int> labels, std::span<const SwitchText> texts) {
    for (size_t input = 1; input <= labels.size(); ++input) {
        const std::string& name = texts[2 * (input - 1)].text;
        const char* plain = input == 8 || input == 17 ? "Input%d (Ignition)" : "Input%d";
        SetDlgItemText(dialog, labels[input - 1], name.empty() ? Format(plain, input) : name);
    }
}

void FillLabelItems(HWND dialog) {
    for (size_t byte = 0; byte < gTrackLabelItems.size(); ++byte) {
        int bits = gTrackLabelItems[byte];
        if (byte >= kFirstWholeByte && byte <= kLastWholeByte) bits = bits != 0;
        if (byte == kTemperatureByte && gTempSensorCount == 0) bits &= ~0x7F;
        for (int bit = 0; bit < 8 && kLabelBoxes[byte][bit]; ++bit)
            CheckDlgButton(dialog, kLabelBoxes[byte][bit], bits >> bit & 1);
    }
    NameInputs(dialog, kNamesOf8Inputs, gSwitchTexts1000);
    NameInputs(dialog, kNamesOf17Inputs, gSwitchTexts);
}

bool StoreLabelItems(HWND dialog) {
    gTrackLabelItems = {};
    for (size_t byte = 0; byte < gTrackLabelItems.size(); ++byte)
        for (int bit = 0; bit < 8 && kLabelBoxes[byte][bit]; ++bit)
            gTrackLabelItems[byte] |= IsDlgButtonChecked(dialog, kLabelBoxes[byte][bit]) << bit;
    NoteSettingsChanged();
    RedrawMap();
    return true;
}

// TRACKLISTCONFIGURE

constexpr int kSortByNameButton = 1403, kBackgroundButton = 277;
constexpr std::pair<int, uint8_t*> kListBoxes[] = {{150, &gTrackListShowName},
                                                   {1759, &gTrackListShowDriver},
                                                   {1713, &gTrackListShowLine},
                                                   {1714, &gTrackListShowTrailer},
                                                   {1168, &gTrackListLargeRows}};

int32_t gTrackListPickedColor = 0;

void FillListOptions(HWND dialog) {
    gTrackListPickedColor = gTrackListBackColor;
    for (const auto& [box, option] : kListBoxes) CheckDlgButton(dialog, box, *option);
    const bool known = gTrackListSortKey == kSortByDriver || gTrackListSortKey == kSortByLine;
    CheckDlgButton(dialog, kSortByNameButton + (known ? gTrackListSortKey - kSortByName : 0), true);
}

bool StoreListOptions(HWND dialog) {
    for (const auto& [box, option] : kListBoxes) *option = IsDlgButtonChecked(dialog, box);
    const int sortButton = GetCheckedRadioId(dialog, kSortByNameButton, kSortByNameButton + kSortByLine - kSortByName);
    gTrackListSortKey = uint8_t(kSortByName + sortButton - kSortByNameButton);
    if (!gTrackListShowName && !gTrackListShowDriver && !gTrackListShowLine) {
        gTrackListShowName = 1;
        gTrackListSortKey = kSortByName;
    }
    gTrackListBackColor = gTrackListPickedColor;
    NoteSettingsChanged();
    SetTrackListRowHeight();
    RefillTrackList();
    return true;
}

INT_PTR TrackListConfigureDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND && LOWORD(wParam) == kBackgroundButton)
        ChoosePaletteColour(dialog, gTrackListPickedColor);
    return OptionDialogProc<FillListOptions, StoreListOptions>(dialog, message, wParam, lParam);
}

// EXCLUSIVETRACKS

constexpr int kTerritoryList = 155, kOnDutyBox = 452, kResetButton = 390, kTextNotStored = 726;

std::string gExclusiveShown;  // the file as the dialog has it

void FillExclusive(HWND dialog) {
    gExclusiveShown = ReadWholeFile(kExclusiveTracksFile).value_or("");
    CheckDlgButton(dialog, kOnDutyBox, gExclusiveTracks.locationOnlyOnDuty);
    for (const Territory& territory : gTerritories) {
        const LRESULT row = SendDlgItemMessage(dialog, kTerritoryList, LB_ADDSTRING, 0, territory.name);
        SendDlgItemMessage(dialog, kTerritoryList, LB_SETSEL,
                           std::ranges::count(gExclusiveTracks.territories, territory.name) > 0, row);
    }
}

bool StoreExclusive(HWND dialog) {
    if (!IsDlgButtonChecked(dialog, kOnDutyBox) || !MayChangeServerFile(kExclusiveTracksFile, dialog)) return false;
    const HWND list = GetDlgItem(dialog, kTerritoryList);
    std::vector<std::string> names;
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row)
        if (SendMessage(list, LB_GETSEL, row) > 0) names.push_back(GetItemText(list, row));
    if (names.size() > kMostExclusiveTerritories) {
        MessageBox(dialog, Format(Translate("Choose at most %d territories."), kMostExclusiveTerritories), "",
                   MB_ICONWARNING);
        return false;
    }
    gExclusiveTracks = {names, true};
    ClaimExclusiveTracks();
    MarkServerFileEdited(kExclusiveTracksFile, gExclusiveShown);
    const bool written = WriteExclusiveTracks();
    if (!written) MessageBox(dialog, LoadResString(kTextNotStored), "", MB_ICONERROR);
    RedrawMap();
    return written;
}

INT_PTR ExclusiveTracksDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND && LOWORD(wParam) == kResetButton)
        SendDlgItemMessage(dialog, kTerritoryList, LB_SETSEL, FALSE, -1);
    return OptionDialogProc<FillExclusive, StoreExclusive, Fields::Text>(dialog, message, wParam, lParam);
}

}  // namespace

void RegisterTrackDisplayDialogs() {
    RegisterDialog("LOSTTRACKFACTOR", OptionDialogProc<ShowLostTrack, StoreLostTrack>);
    RegisterDialog("TRACKDISPLAYCONFIGURE", OptionDialogProc<FillLabelItems, StoreLabelItems>);
    RegisterDialog("TRACKLISTCONFIGURE", TrackListConfigureDialogProc);
    RegisterDialog("TRACKCOLORCONFIGURE", TrackColorDialogProc);
    RegisterDialog("EXCLUSIVETRACKS", ExclusiveTracksDialogProc);
}
