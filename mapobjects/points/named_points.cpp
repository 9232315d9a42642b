// The layers of named points and map notes, and what the right mouse button does with them.
#include "mapobjects/points/named_points.h"

#include "mapobjects/points/parked_trailers.h"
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

constexpr int kNearestText = 1125;

bool gLayerOpen = false;
RecordTable<NamedPointRecord> gNamedPoints;
RecordTable<MapNoteRecord> gMapNotes;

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

void RemovePointAtMark() {
    if (const auto point = FindNamedPointAtScreenPoint(gMarkedPointX, gMarkedPointY))
        RemoveNamedPointAt(point->latitude, point->longitude, FieldText(point->name));
}

}  // namespace

void ResetNamedPointsAndMapNotes() {
    gNamedPoints.clear();
    gMapNotes.clear();
    gLayerOpen = true;
    RedrawMap();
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

void RemoveNamedPointAt(int32_t lat, int32_t lon, const std::string& name) {
    RemoveLast(gNamedPoints, BoxOfPoint({lat, lon}),
               [&](const NamedPointRecord& point) { return FieldText(point.name) == name.substr(0, kMaxObjectName); });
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
    SetPaintLayer(Layer::NamedPoints, [](HDC dc, const RECT& update) {
        DrawPointObjects(dc, update, gNamedPoints);
        DrawParkedTrailers(dc, update);
    });
    SetPaintLayer(Layer::MapNotes, DrawMapNotes);

    SetCommand(kCmdClearQuery, ResetNamedPointsAndMapNotes);
    SetCommand(kCmdMoveTrailer, TakeUpOfferedTrailer);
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
