// POINTLEGEND: the table of landmark types, in which a click on a cell opens its editor.
#include "base/text.h"
#include "mapengine/streets/geometry.h"
#include "mapobjects/places/landmarks.h"
#include "mapobjects/symbols/picker.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/language.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/colours.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/relay.h"
#include "shell/ui/subclass.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kTypeList = 155, kRangeEdit = 1274, kDescriptionEdit = 1215, kAllColours = 1445;
constexpr int kRowHeight = 24, kMarkReach = 3;

// A column lies under its header.
enum Column { kDescription = 1268, kDisplayRange, kNameRange, kEnlarged, kSizeRange, kReduced };

std::vector<LandmarkTypeEntry> gEditedTypes;

// What the open editor changes.
uint16_t gEditedRange = 0;
std::string gEditedText;
SymbolChoice gEditedSymbol;

void FillRange(HWND dialog) {
    SetDlgItemInt(dialog, kRangeEdit, gEditedRange);
}

bool StoreRange(HWND dialog) {
    const double range = NumberInField(dialog, kRangeEdit).value_or(UINT16_MAX);
    gEditedRange = uint16_t(std::clamp<double>(range, 0, UINT16_MAX));
    return true;
}

void FillDescription(HWND dialog) {
    SetDlgItemText(dialog, kDescriptionEdit, gEditedText);
}

bool StoreDescription(HWND dialog) {
    gEditedText = Trimmed(GetDlgItemText(dialog, kDescriptionEdit));
    return true;
}

INT_PTR LandmarkSymbolDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) FillSymbolPicker(dialog, gEditedSymbol);
    if (message == WM_DRAWITEM)
        DrawSymbolPickerItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), gEditedSymbol.colour);
    if (message != WM_COMMAND) return message == WM_INITDIALOG || message == WM_DRAWITEM;
    const int id = LOWORD(wParam);
    TakeSymbolChoice(dialog, wParam, gEditedSymbol);
    if (id == kAllColours && ChooseColor(dialog, &gEditedSymbol.colour, gCustomColours.data()))
        ShowSymbolChoice(dialog, gEditedSymbol);
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id);
    return TRUE;
}

void EditRange(HWND dialog, uint16_t& range) {
    gEditedRange = range;
    DialogBoxParam("THRESHOLD", dialog, OptionDialogProc<FillRange, StoreRange, Fields::Text>);
    range = gEditedRange;
}

void EditDescription(HWND dialog, std::string& description) {
    gEditedText = description;
    DialogBoxParam("DESCRIPTION", dialog, OptionDialogProc<FillDescription, StoreDescription, Fields::Text>);
    description = gEditedText;
}

void EditSymbol(HWND dialog, uint8_t& symbol, COLORREF& colour) {
    gEditedSymbol = {symbol, colour};
    if (DialogBoxParam("SYMBOL", dialog, LandmarkSymbolDialogProc) != IDOK) return;
    symbol = uint8_t(gEditedSymbol.symbol);
    colour = gEditedSymbol.colour;
}

RECT CellOf(HWND list, int column, const RECT& row) {
    RECT header{};
    GetWindowRect(GetDlgItem(GetParent(list), column), &header);
    POINT corner{header.left, header.top};
    ScreenToClient(list, &corner);
    return {corner.x, row.top, corner.x + header.right - header.left, row.bottom};
}

void EditCellAt(HWND dialog, POINT point) {
    const HWND list = GetDlgItem(dialog, kTypeList);
    const LRESULT row = SendMessage(list, LB_GETCURSEL);
    RECT line{};
    if (row < 0 || SendMessage(list, LB_GETITEMRECT, row, &line) == LB_ERR || !PtInRect(&line, point)) return;
    ReleaseCapture();  // the button is still down
    const auto isIn = [&](Column column) {
        const RECT cell = CellOf(list, column, line);
        return PtInRect(&cell, point);
    };
    LandmarkTypeEntry& entry = gEditedTypes[row];
    if (isIn(kDisplayRange))
        EditRange(dialog, entry.displayRange);
    else if (isIn(kNameRange))
        EditRange(dialog, entry.nameRange);
    else if (isIn(kSizeRange))
        EditRange(dialog, entry.sizeRange);
    else if (isIn(kEnlarged))
        EditSymbol(dialog, entry.symbol, entry.colour);
    else if (isIn(kReduced))
        EditSymbol(dialog, entry.symbol2, entry.colour2);
    else if (isIn(kDescription))
        EditDescription(dialog, entry.description);
    ReplaceListItemText(list, int(row), entry.description);
}

void DrawTypeRow(const DRAWITEMSTRUCT& item) {
    if (item.itemID < 0) return;
    const LandmarkTypeEntry& entry = gEditedTypes[item.itemID];
    BeginRow(item);
    const auto text = [&](Column column, const std::string& words, UINT side = DT_CENTER) {
        RECT cell = CellOf(item.hwndItem, column, item.rcItem);
        DrawText(item.hDC, words, -1, &cell, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | side);
    };
    const auto symbol = [&](Column column, int code, COLORREF colour) {
        const RECT cell = CellOf(item.hwndItem, column, item.rcItem);
        DrawLandmarkSymbol(item.hDC, (cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2, colour, code);
    };
    text(kDescription, entry.description, gHebrew ? DT_RIGHT : DT_LEFT);
    text(kDisplayRange, std::to_string(entry.displayRange));
    text(kNameRange, std::to_string(entry.nameRange));
    text(kSizeRange, std::to_string(entry.sizeRange));
    symbol(kEnlarged, entry.symbol, entry.colour);
    symbol(kReduced, entry.symbol2, entry.colour2);
}

// -1 when no landmark lies at the marked point.
int TypeAtMark() {
    const MapBounds box = BoxOfPixels(gMainView, gViewWidth, gViewHeight,
                                      {gMarkedPointX - kMarkReach, gMarkedPointY - kMarkReach,
                                       gMarkedPointX + kMarkReach, gMarkedPointY + kMarkReach});
    double best = GeoDistance(box.south, box.west, box.north, box.east);
    int type = -1;
    const auto search = [&](const RecordTable<LandmarkRecord>& landmarks) {
        ForEachRecordInRange(landmarks, box.south, box.west, box.north, box.east, [&](LandmarkRecord landmark, int) {
            const double metres = GeoDistance(gMapCentreLat, gMapCentreLon, landmark.latitude, landmark.longitude);
            if (metres >= best) return;
            best = metres;
            type = landmark.type;
        });
    };
    search(gLandmarks);
    for (const MapListEntry& map : gVectorMapList) search(LoadMapLandmarks(map.path));
    return type;
}

void FillTypes(HWND dialog) {
    gEditedTypes = gLandmarkTypes;
    if (gEditedTypes.empty()) {
        PostIncomingMessage("The Point Landmark Types list is empty", MB_OK);
        EndDialog(dialog, IDCANCEL);
        return;
    }
    const HWND list = GetDlgItem(dialog, kTypeList);
    SendMessage(list, LB_SETITEMHEIGHT, 0, kRowHeight);
    SubclassWindow(list, NotifyParentOnClick);
    const int marked = TypeAtMark();
    for (const LandmarkTypeEntry& entry : gEditedTypes) {
        const LRESULT row = SendMessage(list, LB_ADDSTRING, 0, entry.description);
        if (entry.type == marked) SendMessage(list, LB_SETCURSEL, row);
    }
}

bool StoreTypes(HWND dialog) {
    if (!SaveLandmarkTypes(gEditedTypes)) {
        MessageBox(dialog, Translate("The landmark types could not be saved."), GetWindowText(dialog), MB_ICONERROR);
        return false;
    }
    LoadLandmarkTypes();
    RedrawBaseMap();
    return true;
}

}  // namespace

INT_PTR LandmarkTypesDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DRAWITEM) {
        DrawTypeRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
        return TRUE;
    }
    if (message == WM_COMMAND && HIWORD(wParam) == kNotifyLeftClick)
        EditCellAt(dialog, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
    return OptionDialogProc<FillTypes, StoreTypes, Fields::Text>(dialog, message, wParam, lParam);
}
