// NEWSHAPE and MODIFYSHAPE.
#include <utility>

#include "mapengine/draw/symbol_library.h"
#include "mapobjects/map_places.h"
#include "mapobjects/objects/editors.h"
#include "mapobjects/objects/shape_drawing.h"
#include "mapobjects/objects/shape_hits.h"
#include "mapobjects/symbols/picker.h"
#include "mapobjects/tables/shape_sources.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr EditorKind kEditor{"NEWSHAPE", "MODIFYSHAPE", kCmdNewShape, kCmdEditShape};
constexpr int kPatternList = 140, kSample = 148, kDrawButton = 285;
constexpr int kFirstRadio = 514, kLastRadio = 517;
constexpr int kPatternHeight = 24, kPatternWidth = 36;
constexpr int kNoSourceText = 653, kNotDrawnText = 654;

struct ShapeTool {
    int radio;
    char kind;
    WNDPROC tool;
    const char* cursor;
    int hint;  // shown once in a run
};

ShapeTool gTools[] = {
    {514, 'R', RectangleToolProc, IDC_CROSS, 550},
    {515, 'C', CircleToolProc, "CircleCursor", 549},
    {516, 'L', LineToolProc, IDC_CROSS, 552},
    {517, 'P', PolygonToolProc, "PolygonCursor", 551},
};

std::optional<ShapeRow> gOriginal;  // none for a new shape
std::optional<ShapeRow> gDraft;     // while the editor is open
char gLastKind = 'R';
COLORREF gLastColour = RGB(0, 0, 255);
const BelongsToOperator kOwner{gLastKind, gLastColour};

ShapeTool& ChosenTool(HWND dialog) {
    return gTools[std::max(GetCheckedRadioId(dialog, kFirstRadio, kLastRadio) - kFirstRadio, 0)];
}

void CheckKind(HWND dialog, char kind) {
    const auto* tool = std::ranges::find(gTools, kind == 'T' ? 'L' : kind, &ShapeTool::kind);
    CheckRadioButton(dialog, kFirstRadio, kLastRadio, tool == std::end(gTools) ? kFirstRadio : tool->radio);
}

void ShowLook(HWND dialog) {
    SetDlgItemInt(dialog, kSample, gDraft->pattern);
    for (const int id : {kPatternList, kSample, kColourList}) RedrawDlgItem(dialog, id);
    RedrawMap();
}

// In the order of the library, in which lines grow wider.
void FillPatterns(HWND dialog) {
    SendDlgItemMessage(dialog, kPatternList, LB_SETITEMHEIGHT, 0, kPatternHeight);
    SendDlgItemMessage(dialog, kPatternList, LB_SETCOLUMNWIDTH, kPatternWidth);
    for (size_t rank = 0; rank < gPatternBitmaps.size(); ++rank) {
        const auto code = std::ranges::find(gPatternCodeMap, rank) - gPatternCodeMap.begin();
        if (code > UINT8_MAX) continue;
        const int row = AddListRow(dialog, kPatternList, std::to_string(code), code);
        if (code == gDraft->pattern) SendDlgItemMessage(dialog, kPatternList, LB_SETCURSEL, row);
    }
}

void Fill(HWND dialog) {
    kEditor.Begin(dialog);
    gDraft = gOriginal.value_or(ShapeRow{"", "", gLastKind, kHollowPatternCode, gLastColour});
    if (gShapeTables.tables.empty()) SendDlgItemMessage(dialog, kObjectNameField, EM_LIMITTEXT, kMaxObjectName);
    if (gOriginal) {
        SetDlgItemText(dialog, kSourceField, gOriginal->source);
        SetDlgItemText(dialog, kObjectNameField, gOriginal->name);
    } else {
        gShapeTables.AddSourceWindow(dialog);
        if (gShapeTables.tables.empty()) SendDlgItemMessage(dialog, kSourceField, CB_SETCURSEL, 0);
    }
    CheckKind(dialog, gDraft->kind);
    FillPatterns(dialog);
    FillColourList(dialog, kColourList, gDraft->colour);
    ShowLook(dialog);
    SetFocus(GetDlgItem(dialog, kObjectNameField));
    SendDlgItemMessage(dialog, kObjectNameField, EM_SETSEL, 0, -1);
}

void StartDrawing(HWND dialog) {
    ShapeTool& tool = ChosenTool(dialog);
    gLastKind = tool.kind;
    ShowWindow(dialog, SW_HIDE);
    ShowOverlayLayer();
    BeginMouseTool(tool.tool, dialog, LoadCursor(tool.cursor));
    if (tool.kind == 'P' && gDraft->kind == 'P') ResumePolygonAtNearestEdge(gDraft->points);
    if (tool.hint) PostIncomingMessage(LoadResString(std::exchange(tool.hint, 0)), kTransientMessage);
}

MapBounds BoxOfPolygon(const std::vector<GeoPoint>& points) {
    MapBounds box = kNoMapBounds;
    for (const GeoPoint point : points) box.Widen(point);
    return box.east - box.west > kHalfTurn ? MapBounds{box.north, box.south, kFullTurn, 0} : box;
}

void TakePoints(ShapeRow& shape, LPARAM result) {
    if (shape.kind == kShapePolygon) {
        shape.points = ToolPoints(result);
        shape.box = BoxOfPolygon(shape.points);
    } else if (shape.kind == kShapeCircle) {
        const auto* circle = reinterpret_cast<const ToolCircle*>(result);
        shape.box = BoxAround(circle->centre, circle->radius);
        shape.points = {{shape.box.south, shape.box.west}, {shape.box.north, shape.box.east}};
    } else {
        const auto* corners = reinterpret_cast<const ToolCorners*>(result);
        shape.points = {corners->from, corners->to};
        shape.box = BoxOfSegment(corners->from, corners->to);
    }
}

// After a mere click the shape stays as it was.
void TakeDrawing(HWND dialog, char kind, LPARAM result) {
    if (kind != 0) {
        gDraft->kind = kind;
        TakePoints(*gDraft, result);
        EnableDlgItem(dialog, IDOK, true);
    }
    ClearToolResultWindow(dialog);
    ShowLook(dialog);
    ShowWindow(dialog, SW_SHOW);
    SetFocus(GetDlgItem(dialog, kDrawButton));
}

void Save(HWND dialog, int button) {
    const auto source = RequiredSource(dialog, kNoSourceText);
    if (!source) return;
    if (gDraft->points.empty()) return ComplainAboutField(dialog, kDrawButton, LoadResString(kNotDrawnText));
    const auto name = RequiredName(dialog, *source, "Missing a name for shape!!!");
    if (!name) return;
    ShapeRow row = *gDraft;
    row.source = *source;
    row.name = *name;
    row.attribute = CurrentUnixTime();
    if (row.box == MapBounds{}) row.box = BoxOfPolygon(row.points);
    if (gOriginal) gOriginal->source = *source;  // the document may have got a new title
    if (!(gOriginal ? UpdateShapeInAccess(*gOriginal, row) : InsertShapeInAccess(row))) return TellNotSaved(dialog);
    FinishSaving(dialog, button);
}

void OnCommand(HWND dialog, int id, int code) {
    const auto row = code == LBN_SELCHANGE && id != kSourceField ? SelectedRow(dialog, id) : std::nullopt;
    if (row && id == kPatternList) gDraft->pattern = int(row->data);
    if (row && id == kColourList) gDraft->colour = gLastColour = COLORREF(row->data);
    if (row || (id >= kFirstRadio && id <= kLastRadio)) ShowLook(dialog);
    if (code == EN_CHANGE || code == LBN_SELCHANGE) EnableDlgItem(dialog, IDOK, true);
    if (id == kDrawButton) StartDrawing(dialog);
    if (id == IDOK || id == kSaveButton) Save(dialog, id);
    if (id == IDCANCEL) DestroyWindow(dialog);
}

void DrawItem(HWND dialog, const DRAWITEMSTRUCT& item) {
    const bool isLine = ChosenTool(dialog).kind == 'L';
    if (item.CtlID == kSample) DrawPatternSample(item, gDraft->colour, gDraft->pattern, isLine);
    if (item.CtlID == kPatternList && item.itemID >= 0)
        DrawPatternSample(item, gDraft->colour, int(item.itemData), isLine);
    if (item.CtlID == kColourList) DrawColourListItem(item);
}

INT_PTR ShapeEditorDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) Fill(dialog);
    if (!gDraft) return FALSE;
    switch (message) {
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: DrawItem(dialog, *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case kMsgToolResult: TakeDrawing(dialog, char(wParam), lParam); return TRUE;
        case kMsgAddSource:
        case kMsgRemoveSource: UpdateSourceCombo(dialog, message, lParam); return TRUE;
        case WM_DESTROY:
            kEditor.End(dialog);
            gDraft.reset();
            RedrawMap();
            return TRUE;
    }
    return FALSE;
}

}  // namespace

void OpenShapeEditor(HWND owner, const std::optional<ShapeRow>& row) {
    if (kEditor.Raise()) return;
    gOriginal = row;
    ShowWindow(CreateDialogParam(row ? kEditor.modifyTemplate : kEditor.newTemplate, owner, ShapeEditorDlgProc),
               SW_SHOW);
}

const ShapeRow* EditedShape() {
    return gDraft ? &*gDraft : nullptr;
}
