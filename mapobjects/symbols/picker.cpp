// Fills and draws the list of symbols, the list of colours and the sample.
#include "mapobjects/symbols/picker.h"

#include <algorithm>

#include "base/scan.h"
#include "mapengine/draw/symbol_library.h"
#include "mapobjects/symbols/track_symbols.h"
#include "platform/dialog.h"
#include "shell/startup/app.h"
#include "shell/ui/helpers.h"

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
    SendDlgItemMessage(dialog, kColourList, LB_SETITEMHEIGHT, 0, kColourRowHeight);
    SendDlgItemMessage(dialog, kColourList, LB_SETCOLUMNWIDTH, kColourColumnWidth);
    for (size_t row = 0; row < gCustomColours.size(); ++row)
        SendDlgItemMessage(dialog, kColourList, LB_ADDSTRING, 0, std::to_string(row));
    ShowSymbolChoice(dialog, choice);
}

void TakeSymbolChoice(HWND dialog, WPARAM command, SymbolChoice& choice) {
    const int list = LOWORD(command);
    if ((list != kSymbolList && list != kColourList) || HIWORD(command) != LBN_SELCHANGE) return;
    const int row = int(SendDlgItemMessage(dialog, list, LB_GETCURSEL));
    if (row < 0) return;
    if (list == kColourList)
        choice.colour = gCustomColours[row];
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
    if (item.CtlID == kColourList && item.itemID >= 0) DrawColourSwatchItem(item, gCustomColours[item.itemID]);
}
