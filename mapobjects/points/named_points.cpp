// The layers of named points and map notes, and what the right mouse button does with them.
#include "mapobjects/points/named_points.h"

#include "mapobjects/register.h"
#include "model/login_steps.h"
#include "model/options.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/context_menu.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/button_drawing.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kNearestText = 1125, kMoveTrailerText = 1300;

bool gLayerOpen = false;
RecordTable<NamedPointRecord> gNamedPoints;
RecordTable<MapNoteRecord> gMapNotes;

auto Named(const std::string& name) {
    return [name = name.substr(0, kMaxObjectName)](const NamedPointRecord& point) {
        return FieldText(point.name) == name;
    };
}

template <class Record, class Fits>
void RemoveLast(RecordTable<Record>& table, const MapBounds& box, Fits fits) {
    const int index = LastRecordIn(table, box, fits);
    DeleteRecord(table, index);
    if (index >= 0) RedrawMap();
}

void DrawMapNotes(HDC dc, const RECT& update) {
    ForEachRecordIn(gMapNotes, BoxToDraw(update), [&](const MapNoteRecord& note, int) {
        const POINT pixel = MapPixelOf(note.position.lat, note.position.lon);
        DrawIconFileCentred(note.text, dc, pixel.x, pixel.y);
    });
}

bool IsMapNoteAtScreenPoint(int x, int y) {
    const GeoPoint point = MapPointAt({x, y});
    SetMapCentre(point.lat, point.lon);
    return FindMapNoteAtScreenPoint(x, y).has_value();
}

// Returns its name; empty when there is none.
std::string RemovePointAtMark() {
    const auto point = FindNamedPointAtScreenPoint(gMarkedPointX, gMarkedPointY);
    if (!point) return {};
    RemoveNamedPointAt(point->latitude, point->longitude, FieldText(point->name));
    return FieldText(point->name);
}

}  // namespace

bool OfferTrailerMenu() {
    if (!FindNamedPointAtScreenPoint(gMarkedPointX, gMarkedPointY)) return false;
    ShowTrailerPopupMenu(gMarkedPointX, gMarkedPointY);
    return true;
}

void ResetNamedPointsAndMapNotes() {
    CloseNamedPointLayer();
    gMapNotes.clear();
    gLayerOpen = true;
}

void CloseNamedPointLayer() {
    gLayerOpen = false;
    gNamedPoints.clear();
    gPendingTrailer.clear();
    RedrawMap();
}

const RecordTable<NamedPointRecord>& NamedPoints() {
    return gNamedPoints;
}

void AddNamedPointToLayer(COLORREF colour, int kind, int32_t lat, int32_t lon, const std::string& name) {
    if (!gLayerOpen || !IsOnEarth({lat, lon})) return;
    InsertRecordSorted(gNamedPoints, MakeClientObject({lat, lon}, colour, kind, name));
    RedrawMap();
}

int FindObjectByName(const std::string& name) {
    return std::ranges::any_of(gNamedPoints, Named(name)) ? 0 : -1;
}

void RemoveNamedPoint(const std::string& name) {
    RemoveLast(gNamedPoints, kWholeWorld, Named(name));
}

void RemoveNamedPointAt(int32_t lat, int32_t lon, const std::string& name) {
    RemoveLast(gNamedPoints, BoxOfPoint({lat, lon}), Named(name));
}

void RemoveNamedPointByKindAt(int32_t lat, int32_t lon, int kind) {
    RemoveLast(gNamedPoints, BoxOfPoint({lat, lon}),
               [&](const NamedPointRecord& point) { return int(point.colourWord >> 24) == kind; });
}

std::optional<NamedPointRecord> FindNamedPointAtScreenPoint(int x, int y) {
    return FirstRecordIn(gNamedPoints, BoxAroundPixel({x, y}, kPointReach));
}

const std::vector<MapNoteRecord>& MapNotes() {
    return gMapNotes;
}

void AddMapNoteAt(int32_t lat, int32_t lon, const std::string& text) {
    InsertRecordSorted(gMapNotes, MapNoteRecord{{lat, lon}, text});
    RedrawMap();
}

void RemoveMapNoteAt(int32_t lat, int32_t lon, const std::string& text) {
    RemoveLast(gMapNotes, BoxOfPoint({lat, lon}), [&](const MapNoteRecord& note) { return note.text == text; });
}

std::optional<MapNoteRecord> FindMapNoteAtScreenPoint(int x, int y) {
    return FirstRecordIn(gMapNotes, BoxAroundPixel({x, y}, kPointReach));
}

void OfferQueryMenu(int x, int y) {
    if (gMapNotes.empty()) return;
    RedrawMap();  // the cross moves
    if (!IsMapNoteAtScreenPoint(x, y)) ShowTrackPopupMenu(x, y);
}

void RegisterNamedPoints() {
    SetStep(LoginStep::ResetNamedPoints, ResetNamedPointsAndMapNotes);
    SetStep(LinkDownStep::ClearNamedPoints, CloseNamedPointLayer);
    SetPaintLayer(Layer::NamedPoints, [](HDC dc, const RECT& update) { DrawPointObjects(dc, update, gNamedPoints); });
    SetPaintLayer(Layer::MapNotes, DrawMapNotes);

    SetCommand(kCmdClearQuery, ResetNamedPointsAndMapNotes);
    SetCommand(kCmdMoveTrailer, [] { gPendingTrailer = RemovePointAtMark(); });
    SetCommand(kCmdRemoveNamedPoint, RemovePointAtMark);
}

void ShowTrackPopupMenu(int x, int y) {
    const HMENU menu = CreatePopupMenu();
    AddItem(menu, kCmdUpdateQuery, Translate("Update"));
    AddItem(menu, kCmdNewQuery, Translate("Crystal Query"));
    AddItem(menu, kCmdClearQuery, Translate("Clear Query"));
    if (gNearestTrackOption) AddItem(menu, kCmdNearestUnits, kNearestText);
    ShowMenu(menu, {x, y});
}

void ShowTrailerPopupMenu(int x, int y) {
    const HMENU menu = CreatePopupMenu();
    AddItem(menu, kCmdMoveTrailer, kMoveTrailerText);
    ShowMenu(menu, {x, y});
}
