// Fills and draws the list of symbols, the list of colours and the sample.
#include "mapobjects/symbols/picker.h"

#include <algorithm>

#include "base/scan.h"
#include "mapengine/draw/symbol_library.h"
#include "mapobjects/symbols/track_symbols.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/ui/colours.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"

namespace {

constexpr int kSymbolRowHeight = 24, kSymbolColumnWidth = 42, kColourRowHeight = 20, kColourColumnWidth = 18;

}  // namespace

void FillSymbolPicker(HWND dialog, const SymbolChoice& choice) {
    SendDlgItemMessage(dialog, kSymbolList, LB_SETITEMHEIGHT, 0, kSymbolRowHeight);
    SendDlgItemMessage(dialog, kSymbolList, LB_SETCOLUMNWIDTH, kSymbolColumnWidth);
    for (size_t rank = 0; rank < gSymbolBitmaps.size(); ++rank) {
        const auto symbol = std::ranges::find(gSymbolCodeMap, rank) - gSymbolCodeMap.begin();
        if (symbol > UINT8_MAX) continue;
        const LRESULT row = SendDlgItemMessage(dialog, kSymbolList, LB_ADDSTRING, 0, std::to_string(symbol));
        if (symbol == choice.symbol) SendDlgItemMessage(dialog, kSymbolList, LB_SETCURSEL, row);
    }
    FillColourList(dialog, kColourList, choice.colour);
    ShowSymbolChoice(dialog, choice);
}

void TakeSymbolChoice(HWND dialog, WPARAM command, SymbolChoice& choice) {
    const int list = LOWORD(command);
    if ((list != kSymbolList && list != kColourList) || HIWORD(command) != LBN_SELCHANGE) return;
    const int row = int(SendDlgItemMessage(dialog, list, LB_GETCURSEL));
    if (row < 0) return;
    if (list == kColourList)
        choice.colour = COLORREF(SendDlgItemMessage(dialog, list, LB_GETITEMDATA, row));
    else
        Scan(GetItemText(GetDlgItem(dialog, list), row), "%d", choice.symbol);
    ShowSymbolChoice(dialog, choice);
}

void ShowSymbolChoice(HWND dialog, const SymbolChoice& choice) {
    SetDlgItemInt(dialog, kSymbolSample, choice.symbol);
    for (int id : {kSymbolSample, kSymbolList, kColourList}) RedrawDlgItem(dialog, id);
}

void DrawSymbolPickerItem(const DRAWITEMSTRUCT& item, COLORREF colour) {
    if (item.CtlID == kSymbolSample) DrawOwnerListBackground(item, colour);
    if (item.CtlID == kSymbolList) DrawOwnerListItem(item, colour);
    if (item.CtlID == kColourList) DrawColourListItem(item);
}

void FillColourList(HWND dialog, int list, COLORREF selected, bool withNone) {
    std::vector<COLORREF> colours(gCustomColours.begin(), gCustomColours.end());
    if (withNone) colours.push_back(CLR_INVALID);
    SendDlgItemMessage(dialog, list, LB_RESETCONTENT);
    SendDlgItemMessage(dialog, list, LB_SETITEMHEIGHT, 0, kColourRowHeight);
    SendDlgItemMessage(dialog, list, LB_SETCOLUMNWIDTH, kColourColumnWidth);
    for (size_t row = 0; row < colours.size(); ++row) AddListRow(dialog, list, std::to_string(row), colours[row]);
    SendDlgItemMessage(dialog, list, LB_SETCURSEL, std::ranges::find(colours, selected) - colours.begin());
}

void DrawColourListItem(const DRAWITEMSTRUCT& item) {
    if (item.itemID < 0) return;
    const COLORREF colour = COLORREF(item.itemData);
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(item.itemState & ODS_SELECTED ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    DRAWITEMSTRUCT swatch = item;
    InflateRect(&swatch.rcItem, -2, -2);
    DrawColourSwatchItem(swatch, colour == CLR_INVALID ? GetSysColor(COLOR_WINDOW) : colour);
    if (colour != CLR_INVALID) return;
    const POINT slash[] = {{swatch.rcItem.left, swatch.rcItem.bottom - 1},
                           {swatch.rcItem.right, swatch.rcItem.top - 1}};
    Polyline(item.hDC, slash, 2);
}
