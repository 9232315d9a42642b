// The dialog in which the operator shows, hides and goes to raster maps. Maps of the same name are one line.
#include <algorithm>

#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/toggles.h"
#include "shell/register.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kList = 184, kShowOrHide = 185, kShowAll = 186, kHideAll = 419, kGoTo = 1437;
constexpr int kNoRasterMapsText = 1403;
constexpr int kLineHeight = 22;

struct Line {
    std::string name;
    MapBounds box;
    bool shown;
    bool inView;  // of the main map, at its scale
};

std::vector<Line> gLines;

void CollectLines() {
    gLines.clear();
    const MapBounds view = MainViewBox();
    for (const RasterMapEntry& map : gRasterMapList) {
        if (map.box.north == kNoMapBox || std::ranges::count(gLines, map.name, &Line::name) > 0) continue;
        gLines.push_back({map.name, map.box, map.shown, RasterMapVisible(map, view)});
    }
}

Line& SelectedLine(HWND dialog) {
    return gLines[std::max<LRESULT>(SendDlgItemMessage(dialog, kList, LB_GETCURSEL), 0)];
}

void ShowMarks(HWND dialog) {
    SetDlgItemText(dialog, kShowOrHide, Translate(SelectedLine(dialog).shown ? "Hide" : "Show"));
    RedrawDlgItem(dialog, kList);
}

void DrawLine(const DRAWITEMSTRUCT& item) {
    if (item.itemID < 0 || item.itemID >= std::ssize(gLines)) return;
    const Line& line = gLines[item.itemID];
    const bool selected = item.itemState & ODS_SELECTED;
    const COLORREF ink = GetSysColor(selected ? COLOR_HIGHLIGHTTEXT : line.inView ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT);
    const ScopedDCState state(item.hDC);
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));

    RECT text = item.rcItem;
    (gHebrew ? text.right : text.left) += gHebrew ? -kLineHeight : kLineHeight;
    SetBkMode(item.hDC, TRANSPARENT);
    SetTextColor(item.hDC, ink);
    DrawText(item.hDC, line.name, -1, &text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | (gHebrew ? DT_RIGHT : DT_LEFT));
    if (!line.shown) return;

    const int x = gHebrew ? text.right : item.rcItem.left, y = item.rcItem.top;
    const POINT tick[] = {{x + 5, y + 11}, {x + 9, y + 15}, {x + 16, y + 6}};
    const ScopedObject pen(item.hDC, CreatePen(PS_SOLID, 2, ink));
    SetSmoothing(item.hDC, true);
    Polyline(item.hDC, tick, std::size(tick));
}

void StoreMarks() {
    bool changed = false;
    for (RasterMapEntry& map : gRasterMapList) {
        const auto line = std::ranges::find(gLines, map.name, &Line::name);
        if (line == gLines.end() || map.shown == line->shown) continue;
        map.shown = line->shown;
        changed = true;
    }
    if (changed) RedrawBothMaps();
}

void GoTo(Line& line) {
    line.shown = true;
    StoreMarks();
    if (gRasterLayerOn != kOptionOn) ToggleRasterDisplay();
    const auto [north, south, east, west] = line.box;
    const int64_t lonSum = int64_t{east} + west + (west > east ? kFullTurn : 0);
    ShowMapPoint(static_cast<int32_t>((int64_t{north} + south) / 2), WrapLongitude(lonSum / 2));
    ZoomToShowMap(*std::ranges::find(gRasterMapList, line.name, &RasterMapEntry::name));
}

void OnCommand(HWND dialog, int id, int notification) {
    if (id == kShowOrHide || (id == kList && notification == LBN_DBLCLK)) {
        SelectedLine(dialog).shown = !SelectedLine(dialog).shown;
    } else if (id == kShowAll || id == kHideAll) {
        for (Line& line : gLines) line.shown = id == kShowAll;
    } else if (id == kGoTo) {
        GoTo(SelectedLine(dialog));
    } else if (id == IDOK) {
        StoreMarks();
    }
    ShowMarks(dialog);
    if (id == kGoTo || id == IDOK || id == IDCANCEL) EndDialog(dialog, id != IDCANCEL);
}

INT_PTR SelectRasterDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = kLineHeight; return TRUE;
        case WM_DRAWITEM: DrawLine(*reinterpret_cast<DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_INITDIALOG:
            for (const Line& line : gLines) SendDlgItemMessage(dialog, kList, LB_ADDSTRING, 0, line.name);
            SendDlgItemMessage(dialog, kList, LB_SETCURSEL, 0);
            ShowMarks(dialog);
            return TRUE;
    }
    return FALSE;
}

void SelectRasterMaps() {
    CollectLines();
    if (gLines.empty()) {
        MessageBox(gMainWindow, LoadResString(kNoRasterMapsText), "", MB_ICONSTOP);
    } else {
        DialogBoxParam("SELECTRASTER", gMainWindow, SelectRasterDialogProc);
    }
}

}  // namespace

void RegisterRasterDialog() {
    SetCommand(kCmdSelectRaster, SelectRasterMaps);
}
