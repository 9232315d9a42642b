// COMBOMAPBASE and SCANMAPBASE, which edit the lists of vector and of raster maps, with their two small helpers.
#include <algorithm>
#include <vector>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/resource.h"
#include "shell/register.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_helpers.h"
#include "shell/view/file_choosers.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"

namespace {

enum : int {
    kMapList = 396,
    kUnitLabel = 1175,
    kAddButton = 278,
    kInsertButton = 132,
    kDeleteButton = 1529,
    kPathButton = 392,
    kRangeButton = 393,
    kLegendButton = 367,  // of the vector maps
    kNameButton = 150,    // of the raster maps
};
enum : int { kShowFromField = 393, kHideFromField = 395, kShowUnitLabel = 1173, kHideUnitLabel = 1174 };  // ONATOFFAT
enum : int { kNameField = 150 };                                                                          // NAME

constexpr int kReloadingText = 502, kNotSavedText = 595;
constexpr char kDefaultLegend[] = "def.lgd";
constexpr int kUsualHideFrom = 11;  // in place of a value that would hide the map at every scale

struct MapRow {
    std::string path;
    int showFrom = 0;
    int hideFrom = 10000;
    std::string legendOrName;
};

// Both dialogs are modal, so there is one list at a time.
bool gEditsVectorMaps;
std::vector<MapRow> gRows;
MapRow* gEditedRow;

void FillRange(HWND dialog) {
    SetDlgItemInt(dialog, kShowFromField, gEditedRow->showFrom);
    SetDlgItemInt(dialog, kHideFromField, gEditedRow->hideFrom < 1 ? kUsualHideFrom : gEditedRow->hideFrom);
    for (int label : {kShowUnitLabel, kHideUnitLabel})
        SetDlgItemText(dialog, label, Translate(gDistanceUnit == 'K' ? "Km." : "Miles."));
}

bool StoreRange(HWND dialog) {
    const auto whole = [](double scale) { return std::clamp(TruncateInt(scale), 0, kNoScaleLimit); };
    gEditedRow->showFrom = whole(NumberInField(dialog, kShowFromField).value_or(gEditedRow->showFrom));
    gEditedRow->hideFrom = whole(NumberInField(dialog, kHideFromField).value_or(0));
    if (gEditedRow->hideFrom < 1) gEditedRow->hideFrom = kUsualHideFrom;
    return true;
}

void FillName(HWND dialog) {
    SetDlgItemText(dialog, kNameField, gEditedRow->legendOrName);
}

bool StoreName(HWND dialog) {
    gEditedRow->legendOrName = Trimmed(GetDlgItemText(dialog, kNameField));
    return true;
}

// A legend holds for the lines that follow it, so it is named only where it changes.
std::vector<std::string> Lines(const std::vector<MapRow>& rows, bool forFile) {
    std::vector<std::string> lines;
    std::string legendAbove;
    for (const MapRow& row : rows) {
        const bool quoted = forFile && row.path.find(' ') != std::string::npos;
        const char* const fromRight = gHebrew && !forFile ? "\xFE" : "";  // puts the dash between the two scales
        std::string line =
            Format(quoted ? "\"%s\"\t%s%d -\t%d" : "%s\t%s%d -\t%d", row.path, fromRight, row.showFrom, row.hideFrom);
        if (row.legendOrName != legendAbove) line += '\t' + row.legendOrName;
        if (gEditsVectorMaps) legendAbove = row.legendOrName;
        lines.push_back(line);
    }
    return lines;
}

void ShowRows(HWND dialog, int selected) {
    const HWND list = GetDlgItem(dialog, kMapList);
    const LRESULT top = SendMessage(list, LB_GETTOPINDEX);
    SendMessage(list, LB_RESETCONTENT);
    for (const std::string& line : Lines(gRows, false)) SendMessage(list, LB_ADDSTRING, 0, line);
    SendMessage(list, LB_SETTOPINDEX, top);
    SendMessage(list, LB_SETCURSEL, std::min<int>(selected, std::ssize(gRows) - 1));
}

template <bool VectorMaps>
void FillMapList(HWND dialog) {
    gEditsVectorMaps = VectorMaps;
    gRows.clear();
    if (VectorMaps)
        for (const MapListEntry& map : gVectorMapList)
            gRows.push_back({map.path, map.showFrom, map.showTo, map.legend});
    else
        for (const RasterMapEntry& map : gRasterMapList)
            gRows.push_back({map.path, map.showFrom, map.showTo, map.name});
    constexpr int kTabStops[] = {280, 300, 335};
    SendDlgItemMessage(dialog, kMapList, LB_SETTABSTOPS, std::size(kTabStops), kTabStops);
    SetDlgItemText(dialog, kUnitLabel, Translate(gDistanceUnit == 'K' ? "(Km)" : "(Miles)"));
    ShowRows(dialog, LB_ERR);
}

bool StoreMapList(HWND dialog) {
    std::vector<MapRow> rows = gRows;
    std::erase_if(rows, [](const MapRow& row) { return row.path.empty(); });
    if (!WriteTextLines(gEditsVectorMaps ? "combomap.lst" : "rastmaps.lst", Lines(rows, true))) {
        MessageBox(dialog, LoadResString(kNotSavedText), "", MB_ICONERROR);
        return false;
    }
    PostIncomingMessage(LoadResString(kReloadingText), kTransientMessage);
    if (gEditsVectorMaps)
        LoadVectorMapList();
    else
        LoadRasterMapList();
    RedrawBothMaps();
    NoteSettingsChanged();
    return true;
}

void InsertRow(int place) {
    MapRow row;
    if (gEditsVectorMaps) row.legendOrName = place > 0 ? gRows[place - 1].legendOrName : kDefaultLegend;
    gRows.insert(gRows.begin() + place, row);
}

void TakeIfChosen(std::string& text, const std::string& chosen) {
    if (!chosen.empty()) text = chosen;
}

void ChangeRow(HWND dialog, int button, int selected) {
    MapRow& row = gRows[selected];
    gEditedRow = &row;
    switch (button) {
        case kInsertButton: InsertRow(selected); break;
        case kDeleteButton: gRows.erase(gRows.begin() + selected); break;
        case kPathButton:
            TakeIfChosen(row.path, gEditsVectorMaps ? ChooseDigitalMapFile(dialog, FolderPart(row.path))
                                                    : ChooseScannedMapFile(dialog));
            break;
        case kLegendButton: TakeIfChosen(row.legendOrName, ChooseLegendFile(dialog)); break;
        case kRangeButton: DialogBoxParam("ONATOFFAT", dialog, OptionDialogProc<FillRange, StoreRange>); break;
        case kNameButton: DialogBoxParam("NAME", dialog, OptionDialogProc<FillName, StoreName, Fields::Text>); break;
    }
}

template <bool VectorMaps>
INT_PTR MapListDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const int button = LOWORD(wParam);
    if (message != WM_COMMAND || button == IDOK || button == IDCANCEL || button == kMapList)
        return OptionDialogProc<FillMapList<VectorMaps>, StoreMapList, Fields::Text>(dialog, message, wParam, lParam);

    int selected = static_cast<int>(SendDlgItemMessage(dialog, kMapList, LB_GETCURSEL));
    if (button == kAddButton)
        InsertRow(selected = static_cast<int>(gRows.size()));
    else if (selected == LB_ERR)
        ShowListRequiredMessage(dialog);
    else
        ChangeRow(dialog, button, selected);
    ShowRows(dialog, selected);
    return TRUE;
}

}  // namespace

void RegisterMapListDialogs() {
    RegisterDialog("COMBOMAPBASE", MapListDialogProc<true>);
    RegisterDialog("SCANMAPBASE", MapListDialogProc<false>);
}
