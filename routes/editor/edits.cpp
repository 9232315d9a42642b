// What a click on the map does to the route.
#include "base/scan.h"
#include "base/text.h"
#include "mapobjects/points/named_points.h"
#include "model/login_state.h"
#include "routes/editor/editor.h"
#include "routes/route_progress.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kPointPixels = 10, kSegmentPixels = 5;
constexpr double kFarthestDeleted = 1000;  // metres
constexpr uint16_t kDwellAtNamedPoint = 60;

double Metres(int pixels) {
    return PixelsToMetres(gMainView, gViewWidth, gViewHeight, pixels);
}

double MetresBetween(GeoPoint a, GeoPoint b) {
    return GeoDistance(a.lat, a.lon, b.lat, b.lon);
}

// A click near a named stop takes its place, and makes it a stop of the route.
void AddPoint(GeoPoint place) {
    if (gRoutePoints.size() >= kMaxRoutePoints) return;
    const auto stop = gGatewayLoggedIn ? FindNamedPointAtScreenPoint(gMarkedPointX, gMarkedPointY) : std::nullopt;
    if (stop) {
        place = {stop->latitude, stop->longitude};
        int32_t number = 0;
        Scan(FieldText(stop->name), "%lu", number);
        // A single one serves every visit, also one that outlives its deleted point.
        if (std::ranges::count(gCheckPoints, place, &CheckPointRecord::position) != 1) {
            gCheckPoints.push_back(NewCheckPoint(place, kDwellAtNamedPoint, std::max(number, 0)));
            gCheckPoints.back().name = FieldText(stop->name);
        }
    }
    InsertRoutePoint(gRouteEdit.insertAt, place);
}

void ChooseInsertionPlace(GeoPoint place) {
    for (size_t i = 0; i < gRoutePoints.size(); ++i) {
        const bool onSegment =
            i + 1 < gRoutePoints.size() &&
            ProjectRouteDistance(place, gRoutePoints[i], gRoutePoints[i + 1]) <= Metres(kSegmentPixels);
        if (!onSegment && MetresBetween(place, gRoutePoints[i]) > Metres(kPointPixels)) continue;
        gRouteEdit.insertAt = i + 1;
        return;
    }
}

// Of a point that is the first at its place: the stop that it alone has, because the route comes by there again, as a
// ring does at its end. Where all visits share one stop, each gets its own.
CheckPointRecord* StopOfFirstVisit(size_t index) {
    const RoutePoint place = gRoutePoints[index];
    const auto next = gRoutePoints.begin() + index + 1;
    CheckPointRecord* check = FindCheckPointAt(place);
    if (!check || next == gRoutePoints.end() || *next == place ||
        std::find(next, gRoutePoints.end(), place) == gRoutePoints.end())
        return nullptr;
    if (std::ranges::count(gCheckPoints, place, &CheckPointRecord::position) > 1) return check;
    gCheckPoints.push_back(CheckPointRecord(*check));
    return FindCheckPointAt(place);
}

// One point is no route, so of two none stays.
void DeleteRoutePointAtMark(GeoPoint place) {
    if (gRoutePoints.size() == 2) {
        gRoutePoints.clear();
        gRouteEdit.insertAt = 0;
    }
    const auto distance = [&](RoutePoint point) { return MetresBetween(place, point); };
    const auto nearest = std::ranges::min_element(gRoutePoints, {}, distance);
    if (nearest == gRoutePoints.end() || distance(*nearest) > Metres(kPointPixels) ||
        distance(*nearest) >= kFarthestDeleted)
        return;
    const size_t index = nearest - gRoutePoints.begin();
    if (index < gRouteEdit.insertAt) --gRouteEdit.insertAt;
    if (const CheckPointRecord* stop = StopOfFirstVisit(index))
        gCheckPoints.erase(gCheckPoints.begin() + (stop - gCheckPoints.data()));
    gRoutePoints.erase(nearest);
}

void MoveRoutePointToMark(size_t index, GeoPoint place) {
    if (CheckPointRecord* stop = StopOfFirstVisit(index)) {
        stop->position = place;
    } else {
        for (CheckPointRecord& check : gCheckPoints)
            if (check.position == gRoutePoints[index]) check.position = place;
    }
    gRoutePoints[index] = place;
}

}  // namespace

void InsertRoutePoint(size_t index, RoutePoint point) {
    index = std::min(index, gRoutePoints.size());
    gRoutePoints.insert(gRoutePoints.begin() + index, point);
    if (index <= gRouteEdit.insertAt) ++gRouteEdit.insertAt;
    if (gRouteEdit.picked && index <= *gRouteEdit.picked) ++*gRouteEdit.picked;
}

std::optional<size_t> FindRoutePointNear(GeoPoint place, int pixels) {
    const double reach = Metres(pixels);
    for (size_t i = 0; i < gRoutePoints.size(); ++i)
        if (MetresBetween(place, gRoutePoints[i]) <= reach) return i;
    return std::nullopt;
}

CheckPointRecord* FindCheckPointAt(RoutePoint position) {
    const auto found = std::ranges::find(gCheckPoints, position, &CheckPointRecord::position);
    return found == gCheckPoints.end() ? nullptr : &*found;
}

CheckPointRecord NewCheckPoint(RoutePoint position, uint16_t departureTime, int32_t stopNumber) {
    return {{.radiusZone = kDefaultStopRadius,
             .departureTime = departureTime,
             .arrivalActionsA = kReportBoth,
             .arrivalActionsB = kReportBoth,
             .stopNumber = stopNumber},
            position};
}

void EditRouteAtMark() {
    const GeoPoint place{gMapCentreLat, gMapCentreLon};
    const std::vector<RoutePoint> before = gRoutePoints;
    if (gRouteEdit.mode == EditMode::Add) (gRightButtonClick ? ChooseInsertionPlace : AddPoint)(place);
    if (gRouteEdit.mode == EditMode::Delete) DeleteRoutePointAtMark(place);
    if (gRouteEdit.mode == EditMode::Move) {
        const std::optional<size_t> picked = gRouteEdit.picked;
        gRouteEdit.picked = picked ? std::nullopt : FindRoutePointNear(place, kPointPixels);
        if (picked && *picked < gRoutePoints.size()) MoveRoutePointToMark(*picked, place);
    }
    gRouteEdit.changed |= gRoutePoints != before;
    RedrawMap();
}
