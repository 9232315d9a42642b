// What the menu and the mouse do with shapes.
#include "mapobjects/objects/editors.h"
#include "mapobjects/objects/name_picker.h"
#include "mapobjects/objects/pickers.h"
#include "mapobjects/objects/shape_drawing.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/register.h"
#include "mapobjects/tables/shape_sources.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/draw.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kNoShapeText = 655, kNoInfoText = 656, kNoNamesText = 657, kVanishedText = 658;
constexpr int kShowText = 721, kHideText = 722;

bool IsSourceShown(const std::string& source) {
    const ObjectTable* table = IsLocalSource(source) ? nullptr : gShapeTables.Find(source);
    return table ? table->shown : gShapesShown;
}

void DrawShapeLayer(HDC dc, const RECT& update) {
    const ScopedObject font(dc, CreateShapeFont());
    LoadShapesInView(dc, update);
    if (const ShapeRow* edited = EditedShape()) {
        ShapeRow draft = *edited;
        draft.name.clear();
        DrawShape(dc, draft);
    }
}

// For the mouse, which takes only what the operator sees. False when there is none.
bool WithShownShapeAtMark(void (*act)(const ShapeRow&)) {
    if (gOverlayLayerOn != kOptionOn) return false;
    std::vector<ShapeRow> shapes = QueryShapesAt(MarkedPoint());
    std::erase_if(shapes, [](const ShapeRow& shape) { return !IsSourceShown(shape.source); });
    if (const auto shape = PickShape(shapes)) act(*shape);
    return !shapes.empty();
}

void SetCommandAtMark(int command, void (*act)(const ShapeRow&)) {
    SetCommand(command, [act] {
        const std::vector<ShapeRow> shapes = QueryShapesAt(MarkedPoint());
        if (shapes.empty()) TellAboutObjects(kNoShapeText);
        if (const auto shape = PickShape(shapes)) act(*shape);
    });
}

void Edit(const ShapeRow& shape) {
    OpenShapeEditor(gMainWindow, shape);
}

void ShowInfo(const ShapeRow& shape) {
    if (!LocateShapeInAccess(shape) && IsLocalSource(shape.source)) TellAboutObjects(kNoInfoText);
}

void Delete(const ShapeRow& shape) {
    if (!MayDelete(shape.name)) return;
    if (!DeleteShapeInAccess(shape)) TellNotSaved(gMainWindow);
    RedrawMap();
}

void Modify(const ShapeRow& shape) {
    LocateShapeInAccess(shape);
    Edit(shape);
}

void OpenGotoShapeDialog() {
    const auto source = PickShapeSource();
    if (!source) return;
    const std::vector<std::string> names = ListShapeNames(*source);
    if (names.empty()) return TellAboutObjects(kNoNamesText);
    const auto picked = PickName(gMainWindow, names, "Choose a shape");
    if (!picked) return;
    const std::vector<ShapeRow> shapes = LoadShapesByName(*source, names[*picked]);
    if (shapes.empty()) return TellAboutObjects(kVanishedText);
    ShowOverlayLayer();
    GoToShapes(shapes);
}

// Tables have no such request.
void GoToNearestShape() {
    const auto source = PickShapeSource();
    const auto point = source && IsLocalSource(*source) ? FindNearestShape() : std::nullopt;
    if (!point) return;
    ShowOverlayLayer();
    ShowMapPoint(point->lat, point->lon);
}

void ShowInMenu(const std::string& source) {
    SetCommandText(kCmdHideShapes, LoadResString(IsSourceShown(source) ? kHideText : kShowText));
}

void ToggleShapeDisplay() {
    const auto source = PickShapeSource();
    if (!source) return;
    if (IsLocalSource(*source))
        ToggleShapesShown();
    else if (ObjectTable* table = gShapeTables.Find(*source))
        ToggleTableShown(*table);
    ShowInMenu(*source);
}

}  // namespace

void RegisterShapes() {
    SetPaintLayer(Layer::Shapes, DrawShapeLayer);
    SetCommand(kCmdNewShape, [] { OpenShapeEditor(gMainWindow); });
    SetCommand(kCmdPlaceShapes, PlaceNewShapesDialog);
    SetCommandAtMark(kCmdEditShape, Edit);
    SetCommandAtMark(kCmdShapeInfo, ShowInfo);
    SetCommandAtMark(kCmdDeleteShape, Delete);
    SetCommand(kCmdGoToShape, OpenGotoShapeDialog);
    SetCommand(kCmdNearestShape, GoToNearestShape);
    SetCommand(kCmdHideShapes, ToggleShapeDisplay);
    WhenOperatorChanges([] {
        if (!gShapesShown) ToggleShapesShown();
        ShowInMenu(gObjectFileName);
    });
}

bool ModifySelectedShape() {
    return WithShownShapeAtMark(Modify);
}

bool EditShapeAtMark() {
    return WithShownShapeAtMark(Edit);
}
