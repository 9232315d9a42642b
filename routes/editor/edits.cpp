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
    const size_t index = std::min(gRouteEdit.insertAt, gRoutePoints.size());
    InsertRoutePoint(index, stop ? GeoPoint{stop->latitude, stop->longitude} : place);
    const auto isSameStop = [&](size_t neighbour) {
        return neighbour < gRoutePoints.size() && gRoutePoints[neighbour] == gRoutePoints[index] &&
               FindCheckPointAt(neighbour);
    };
    if (!stop || isSameStop(index - 1) || isSameStop(index + 1)) return;  // a second click at once is no second visit
    int32_t number = 0;
    Scan(FieldText(stop->name), "%lu", number);
    gCheckPoints.push_back(NewCheckPoint(index, kDwellAtNamedPoint, std::max(number, 0)));
    gCheckPoints.back().name = FieldText(stop->name);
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

// One point is no route, so of two none stays.
void DeleteRoutePointAtMark(GeoPoint place) {
    if (gRoutePoints.size() == 2) {
        gRoutePoints.clear();
        gCheckPoints.clear();
        gRouteEdit.insertAt = 0;
    }
    const auto distance = [&](RoutePoint point) { return MetresBetween(place, point); };
    const auto nearest = std::ranges::min_element(gRoutePoints, {}, distance);
    if (nearest == gRoutePoints.end() || distance(*nearest) > Metres(kPointPixels) ||
        distance(*nearest) >= kFarthestDeleted)
        return;
    const size_t index = nearest - gRoutePoints.begin();
    if (index < gRouteEdit.insertAt) --gRouteEdit.insertAt;
    std::erase_if(gCheckPoints, [&](const RouteStopRecord& check) { return check.pointIndex == index; });
    for (RouteStopRecord& check : gCheckPoints) check.pointIndex -= check.pointIndex > index;
    gRoutePoints.erase(nearest);
}

}  // namespace

void InsertRoutePoint(size_t index, RoutePoint point) {
    index = std::min(index, gRoutePoints.size());
    gRoutePoints.insert(gRoutePoints.begin() + index, point);
    for (RouteStopRecord& check : gCheckPoints) check.pointIndex += check.pointIndex >= index;
    if (index <= gRouteEdit.insertAt) ++gRouteEdit.insertAt;
    if (gRouteEdit.picked && index <= *gRouteEdit.picked) ++*gRouteEdit.picked;
}

std::optional<size_t> FindRoutePointNear(GeoPoint place, int pixels) {
    const double reach = Metres(pixels);
    for (size_t i = 0; i < gRoutePoints.size(); ++i)
        if (MetresBetween(place, gRoutePoints[i]) <= reach) return i;
    return std::nullopt;
}

RouteStopRecord* FindCheckPointAt(size_t point) {
    const auto found = std::ranges::find(gCheckPoints, point, &RouteStopRecord::pointIndex);
    return found == gCheckPoints.end() ? nullptr : &*found;
}

RouteStopRecord NewCheckPoint(size_t point, uint16_t departureTime, int32_t stopNumber) {
    return {{.radiusZone = kDefaultStopRadius,
             .departureTime = departureTime,
             .arrivalActionsA = kReportBoth,
             .arrivalActionsB = kReportBoth,
             .stopNumber = stopNumber},
            uint16_t(point)};
}

void EditRouteAtMark() {
    const GeoPoint place{gMapCentreLat, gMapCentreLon};
    const std::vector<RoutePoint> before = gRoutePoints;
    if (gRouteEdit.mode == EditMode::Add) (gRightButtonClick ? ChooseInsertionPlace : AddPoint)(place);
    if (gRouteEdit.mode == EditMode::Delete) DeleteRoutePointAtMark(place);
    if (gRouteEdit.mode == EditMode::Move) {
        const std::optional<size_t> picked = gRouteEdit.picked;
        gRouteEdit.picked = picked ? std::nullopt : FindRoutePointNear(place, kPointPixels);
        if (picked && *picked < gRoutePoints.size()) gRoutePoints[*picked] = place;
    }
    gRouteEdit.changed |= gRoutePoints != before;
    RedrawMap();
}
