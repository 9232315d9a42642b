// The regions' layer of the map, and what the mouse does with them.
#include "alerts/regions/map.h"

#include <cmath>

#include "alerts/regions/editor.h"
#include "alerts/regions/regions.h"
#include "alerts/register.h"
#include "mapengine/streets/geometry.h"
#include "mapobjects/objects/shape_drawing.h"
#include "mapobjects/objects/shape_hits.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/lifetime.h"
#include "model/steps.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/paint_layers.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"

namespace {

constexpr int kLabelReachX = 250, kLabelReachY = 40;  // pixels by which a label may stick out of its region

std::string gDraggedCircle;

bool IsGroupShown(const AlertRegion& region) {
    for (size_t set = 0; set < gAlertGroupShown.size(); ++set) {
        const size_t group = region.record.groups[set];
        if (group >= 1 && group <= gAlertGroupShown[set].size() && !gAlertGroupShown[set][group - 1]) return false;
    }
    return true;
}

void DrawRegion(HDC dc, const AlertRegion& region) {
    std::vector<POINT> pixels;
    for (const GeoPoint point : region.points) pixels.push_back(MapPixelOf(point.lat, point.lon));
    DrawSymbol(dc, RegionLabel(region), region.record.shape, region.Colour(), region.Pattern(), pixels);
}

void DrawAlertRegions(HDC dc, RECT update) {
    const RegionDraft* draft = EditedRegion();
    if (!draft && (!gAlertRegionsShown || AlertRegions().empty())) return;
    const ScopedObject font(dc, CreateShapeFont());
    InflateRect(&update, kLabelReachX, kLabelReachY);
    const MapBounds box = BoxOfPixels(gMainView, gViewWidth, gViewHeight, update);
    for (const AlertRegion& region : AlertRegions()) {
        if (!gAlertRegionsShown || !BoxesOverlap(region.record.Box(), box)) continue;
        if (IsGroupShown(region) && !(draft && draft->storedName == region.Name())) DrawRegion(dc, region);
    }
    if (draft) DrawRegion(dc, draft->region);
}

void ToggleAlertRegionDisplay() {
    gAlertRegionsShown = !gAlertRegionsShown;
    SetCommandText(kCmdHideAlertRegions, Translate(gAlertRegionsShown ? "Hide" : "Show"));
    RedrawMap();
}

void MoveAlertCircleTo(int32_t latitude, int32_t longitude) {
    const AlertRegion* circle = FindAlertRegionByName(gDraggedCircle);
    if (!circle) return;
    AlertRegion moved = *circle;
    constexpr double kAgainstRounding = 0.05;  // metres; without it each drag could lose a unit
    moved.SetShape('C', CirclePoints({latitude, longitude}, circle->Radius() + kAgainstRounding));
    UpdateAlertRegionByName(moved);
}

// A line has none, and so goes before any area.
double BoxArea(const AlertRegionRecord& record) {
    return record.shape == 'T'
               ? 0
               : (double(record.north) - record.south) * WrapLongitude(int64_t{record.east} - record.west);
}

const AlertRegion* PickAlertRegionAt(int32_t latitude, int32_t longitude) {
    const AlertRegion* picked = nullptr;
    for (const AlertRegion& region : AlertRegions()) {
        if (!IsGroupShown(region) || !HitTestShape(latitude, longitude, region.record.shape, region.points)) continue;
        if (!picked || BoxArea(region.record) < BoxArea(picked->record)) picked = &region;
    }
    return picked;
}

}  // namespace

void SelectRegionAtMark() {
    const AlertRegion* region = AlertRegionAtMark();
    gCurrentAlertRegion = region && gAlertRegionsShown ? region->Name() : "";
}

const AlertRegion* AlertRegionAtMark() {
    return PickAlertRegionAt(gMapCentreLat, gMapCentreLon);
}

void PickAlertCircleForDrag(int x, int y) {
    const GeoPoint point = MapPointAt({x, y});
    const AlertRegion* region = gAlertRegionsShown ? PickAlertRegionAt(point.lat, point.lon) : nullptr;
    if (!region || region->record.shape != 'C') return;
    gDraggedCircle = region->Name();
    BeginDragTool("CircleCursor", MoveAlertCircleTo);
}

std::string RegionLabel(const AlertRegion& region) {
    return gAlertNameOption == kOptionOn ? region.ShownName() : region.Name();
}

void RegisterRegionMap() {
    gIsParkingPlace = IsInParkingOrIpRegion;
    SetPaintLayer(Layer::AlertRegions, DrawAlertRegions);
    SetCommand(kCmdHideAlertRegions, ToggleAlertRegionDisplay);
    WhenOperatorChanges([] {
        if (!gAlertRegionsShown) ToggleAlertRegionDisplay();
        if (gShapeNamesShown != kOptionOn) ToggleShapeNames();
    });
    SetCommand(kCmdShapeNames, ToggleShapeNames);
    SetCommand(kCmdCirclesAsSymbols, ToggleCircleSymbols);
    SetStep(PlaceStep::OfferToRegionEditor, [] {
        if (!FindDialog("EDITALERT")) return;
        const NamedArea area = NamedAreaAtMark();
        SetCurrentRegionFromPolygon(area.points, area.name);
    });
    SetStep(ViewStep::ForgetSelectedAlertRegion, [] { gCurrentAlertRegion.clear(); });
}
