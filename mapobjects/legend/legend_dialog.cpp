// DLGLEGEND: the street types of the map at the marked point, in three lists side by side.
#include "base/scan.h"
#include "base/text.h"
#include "mapobjects/legend/legend_file.h"
#include "mapobjects/legend/type_dialogs.h"
#include "mapobjects/register.h"
#include "model/language.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/relay.h"
#include "shell/ui/subclass.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/view/street_finder.h"

namespace {

constexpr int kNameList = 301, kLookList = 111, kThresholdList = 113;
constexpr int kLists[] = {kNameList, kLookList, kThresholdList};
constexpr int kButtonOfList[] = {115, 116, 117};
constexpr int kRowHeight = 20;
constexpr int kNoMapText = 598, kNoTableText = 599, kNoNamesText = 600;

EditedLegend gLegend;
std::string gLegendPath;

std::string NameText(int type) {
    return gLegend.Name(type).empty() ? Format("%d/%d", type / 256, type % 256) : gLegend.Name(type);
}

std::string ThresholdText(const StreetStyleRecord& style) {
    if (style.visibility == kVisibleBelowLimit) return std::to_string(ThresholdMiles(style));
    return style.visibility == kNeverVisible ? "Off" : "On";
}

// Returns the text that says why it cannot be edited, or 0.
int LoadLegend(int map) {
    if (map >= std::ssize(gVectorMapList)) return kNoMapText;
    gLegendPath = LegendInForce(map);
    const auto failure = gLegend.Load(gLegendPath);
    return failure == EditedLegend::Failure::None    ? 0
           : failure == EditedLegend::Failure::Table ? kNoTableText
                                                     : kNoNamesText;
}

void Fill(HWND dialog) {
    const auto street = FindStreetPointedAt(gMapCentreLat, gMapCentreLon);
    const auto area = FindAreaForPoint(gMapCentreLat, gMapCentreLon);
    if (const int complaint = LoadLegend(street ? street->map : area ? area->map : 0)) {
        MessageBox(gMainWindow, LoadResString(complaint), GetWindowText(dialog), MB_ICONERROR);
        EndDialog(dialog, IDCANCEL);
        return;
    }
    const int marked = street ? street->styleHigh * 256 + street->styleLow : -1;
    std::vector<int> types;
    for (int type = 0; type < kLegendRecordCount; ++type)
        if (!gLegend.Name(type).empty() || type == marked) types.push_back(type);
    std::ranges::stable_sort(types, {}, [](int type) { return ToLowerCase(gLegend.Name(type)); });

    for (const int list : kLists) {
        SendDlgItemMessage(dialog, list, LB_SETITEMHEIGHT, 0, kRowHeight);
        SubclassWindow(GetDlgItem(dialog, list), NotifyParentOnTimer);
    }
    for (const int type : types) {
        const int row = AddListRow(dialog, kNameList, NameText(type), type);
        AddListRow(dialog, kLookList, "", type);
        AddListRow(dialog, kThresholdList, ThresholdText(gLegend.Style(type)), type);
        if (type == marked) SendDlgItemMessage(dialog, kNameList, LB_SETCURSEL, row);
    }
    SyncGroupListSelection(dialog, GetDlgItem(dialog, kNameList));
}

void EditColumn(HWND dialog, int list) {
    const auto row = RequiredRow(dialog, kNameList);
    if (!row) return;
    const int type = int(row->data);
    std::string name = gLegend.Name(type);
    StreetStyleRecord style = gLegend.Style(type);
    if (list == kNameList && EditTypeName(dialog, name)) gLegend.SetName(type, name);
    if (list != kNameList && (list == kLookList ? EditTypeLook : EditTypeThreshold)(dialog, style))
        gLegend.SetStyle(type, style);
    ReplaceListItemText(GetDlgItem(dialog, kNameList), row->index, NameText(type));
    ReplaceListItemText(GetDlgItem(dialog, kThresholdList), row->index, ThresholdText(style));
    RedrawDlgItem(dialog, kLookList);
}

bool Save(HWND dialog) {
    if (!gLegend.Save()) {
        ComplainNotWritten(dialog, gLegendPath);
        return false;
    }
    ForgetFoundStreets();
    RedrawBothMaps();
    return true;
}

void DrawLookRow(const DRAWITEMSTRUCT& item) {
    if (item.itemID < 0) return;
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(item.itemState & ODS_SELECTED ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    RECT room = item.rcItem;
    InflateRect(&room, -6, -2);
    DrawLookSample(item.hDC, room, gLegend.Style(int(item.itemData)));
}

INT_PTR LegendDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DRAWITEM) DrawLookRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    for (size_t column = 0; message == WM_COMMAND && column < std::size(kLists); ++column) {
        const int list = kLists[column];
        if (wParam == MAKEWPARAM(list, LBN_SELCHANGE)) SyncGroupListSelection(dialog, GetDlgItem(dialog, list));
        if (wParam == MAKEWPARAM(list, kNotifyScroll)) SyncGroupListTop(GetDlgItem(dialog, list));
        if (wParam == MAKEWPARAM(list, LBN_DBLCLK) || LOWORD(wParam) == kButtonOfList[column]) EditColumn(dialog, list);
    }
    return message == WM_DRAWITEM || OptionDialogProc<Fill, Save, Fields::Text>(dialog, message, wParam, lParam);
}

}  // namespace

void RegisterLegendEditor() {
    RegisterDialog("DlgLegend", LegendDialogProc);
}
