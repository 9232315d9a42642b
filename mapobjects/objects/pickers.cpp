// SELECTICON, GOTOICON, SELECTICONSERVER, and the same three for shapes.
#include "mapobjects/objects/pickers.h"

#include "base/scan.h"
#include "mapobjects/map_places.h"
#include "mapobjects/objects/shape_drawing.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kList = 155, kGoToIconButton = 1431, kGoToShapeButton = 1432;
constexpr int kRowHeight = 24, kSampleWidth = 40, kMargin = 4;

struct RowChoice {
    std::vector<std::string> texts{};
    std::function<void(const DRAWITEMSTRUCT& cell, size_t row)> drawSample{};
    std::function<void(size_t row)> goTo{};  // only in the windows that have a button for it
    int goButton = 0;
};

void DrawSample(const DRAWITEMSTRUCT& cell, const IconRow& icon) {
    const RECT& box = cell.rcItem;
    DrawLandmarkSymbol(cell.hDC, (box.left + box.right) / 2, (box.top + box.bottom) / 2, icon.colour, icon.symbol);
}

void DrawSample(const DRAWITEMSTRUCT& cell, const ShapeRow& shape) {
    DrawPatternSample(cell, shape.colour, shape.pattern, shape.kind == 'L' || shape.kind == 'T');
}

void DrawRow(const DRAWITEMSTRUCT& item, const RowChoice& choice) {
    if (item.itemID < 0) return;
    BeginRow(item);
    const RECT& row = item.rcItem;
    const int edge = gHebrew ? row.left + kSampleWidth : row.right - kSampleWidth;
    const RECT left{row.left, row.top, edge, row.bottom}, right{edge, row.top, row.right, row.bottom};
    RECT room = gHebrew ? right : left;
    DRAWITEMSTRUCT cell = item;
    cell.rcItem = gHebrew ? left : right;
    cell.itemState &= ~ODS_FOCUS;
    InflateRect(&room, -kMargin, 0);
    DrawText(item.hDC, choice.texts[item.itemID], -1, &room,
             DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | (gHebrew ? DT_RIGHT : DT_LEFT));
    choice.drawSample(cell, item.itemID);
    if (item.itemState & ODS_FOCUS) DrawFocusRect(item.hDC, &item.rcItem);
}

INT_PTR RowDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(dialog, GWL_USERDATA, lParam);
    const auto* choice = reinterpret_cast<const RowChoice*>(GetWindowLong(dialog, GWL_USERDATA));
    if (message == WM_INITDIALOG) {
        SendDlgItemMessage(dialog, kList, LB_SETITEMHEIGHT, 0, kRowHeight);
        for (size_t row = 0; row < choice->texts.size(); ++row) AddListRow(dialog, kList, choice->texts[row], row);
        SendDlgItemMessage(dialog, kList, LB_SETCURSEL, 0);
        if (choice->goTo) PlaceOverMap(dialog, MapPlace::TopRight);
    }
    if (message == WM_DRAWITEM) DrawRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), *choice);
    if (message != WM_COMMAND) return message == WM_INITDIALOG || message == WM_DRAWITEM;

    const int onDoubleClick = choice->goTo ? choice->goButton : IDOK;
    const int id = wParam == MAKEWPARAM(kList, LBN_DBLCLK) ? onDoubleClick : LOWORD(wParam);
    const auto row = SelectedRow(dialog, kList);
    if (row && choice->goTo && (id == IDOK || id == choice->goButton)) choice->goTo(row->data);
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id == IDOK && row ? row->data : -1);
    return TRUE;
}

template <class Row>
RowChoice ChoiceOf(const std::vector<Row>& rows, std::string (*textOf)(const Row&)) {
    RowChoice choice;
    for (const Row& row : rows) choice.texts.push_back(textOf(row));
    choice.drawSample = [&rows](const DRAWITEMSTRUCT& cell, size_t row) { DrawSample(cell, rows[row]); };
    return choice;
}

template <class Row>
std::optional<Row> Pick(const char* templateName, const std::vector<Row>& rows) {
    const RowChoice choice = ChoiceOf<Row>(rows, [](const Row& row) { return row.source + ":  " + row.name; });
    const INT_PTR row = rows.size() > 1 ? DialogBoxParam(templateName, gMainWindow, RowDialogProc, &choice) : 0;
    return row >= 0 && row < std::ssize(rows) ? std::optional(rows[row]) : std::nullopt;
}

void GoTo(const char* templateName, int button, RowChoice choice, std::function<void(size_t)> goTo) {
    choice.goButton = button;
    choice.goTo = goTo;
    if (choice.texts.size() == 1) goTo(0);
    if (choice.texts.size() > 1) DialogBoxParam(templateName, gMainWindow, RowDialogProc, &choice);
}

struct SourceChoice {
    ObjectTableList& list;
    std::optional<std::string> picked{};
};

INT_PTR SourceDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND list = GetDlgItem(dialog, kList);
    const auto* name = reinterpret_cast<const std::string*>(lParam);
    if (message == WM_INITDIALOG) SetWindowLong(dialog, GWL_USERDATA, lParam);
    auto* choice = reinterpret_cast<SourceChoice*>(GetWindowLong(dialog, GWL_USERDATA));
    if (message == WM_INITDIALOG) {
        choice->list.AddSourceWindow(dialog);
        SendMessage(list, LB_SETCURSEL, 0);
    }
    if (message == kMsgAddSource) SendMessage(list, LB_ADDSTRING, 0, *name);
    if (message == kMsgRemoveSource)
        SendMessage(list, LB_DELETESTRING, SendMessage(list, LB_FINDSTRINGEXACT, -1, *name));
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == IDOK || wParam == MAKEWPARAM(kList, LBN_DBLCLK))
        if (const auto row = RequiredRow(dialog, kList)) choice->picked = GetItemText(list, row->index);
    if (choice->picked || LOWORD(wParam) == IDCANCEL) EndDialog(dialog, 0);
    return TRUE;
}

std::optional<std::string> PickSource(const char* templateName, ObjectTableList& list) {
    if (list.tables.empty()) return gObjectFileName;
    SourceChoice choice{list};
    DialogBoxParam(templateName, gMainWindow, SourceDialogProc, &choice);
    return choice.picked;
}

}  // namespace

std::optional<std::string> PickIconSource() {
    return PickSource("SELECTICONSERVER", gIconTables);
}

std::optional<std::string> PickShapeSource() {
    return PickSource("SELECTSHAPESERVER", gShapeTables);
}

std::optional<IconRow> PickIcon(const std::vector<IconRow>& icons) {
    return Pick("SELECTICON", icons);
}

std::optional<ShapeRow> PickShape(const std::vector<ShapeRow>& shapes) {
    return Pick("SELECTSHAPE", shapes);
}

void GoToIcons(const std::vector<IconRow>& icons) {
    GoTo("GOTOICON", kGoToIconButton,
         ChoiceOf<IconRow>(icons, [](const IconRow& icon) { return PositionText(icon.position); }),
         [&](size_t row) { ShowMapPoint(icons[row].position.lat, icons[row].position.lon); });
}

void GoToShapes(const std::vector<ShapeRow>& shapes) {
    GoTo("GOTOSHAPE", kGoToShapeButton,
         ChoiceOf<ShapeRow>(shapes, [](const ShapeRow& shape) { return PositionText(MiddleOfBox(shape.box)); }),
         [&](size_t row) { ShowBoxOnMap(shapes[row].box); });
}

bool MayDelete(const std::string& name, size_t count) {
    return (gMarkedBy == MarkedBy::Operator && count == 1) ||
           MessageBox(gMainWindow, Format(Translate("Delete \"%s\"?"), name), gWindowTitleBase,
                      MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES;
}

void TellAboutObjects(int text, HWND owner) {
    MessageBox(owner ? owner : gMainWindow, LoadResString(text), gWindowTitleBase, MB_ICONINFORMATION);
}
