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
    if (stop) place = {stop->latitude, stop->longitude};
    InsertRoutePoint(index, place);
    const auto isBeside = [&](const CheckPointRecord& check) {
        return PositionOf(check) == place && std::abs(check.pointIndex - int(index)) == 1;
    };
    if (!stop || std::ranges::any_of(gCheckPoints, isBeside)) return;  // a second click at once is no second visit
    int32_t number = 0;
    Scan(FieldText(stop->name), "%lu", number);
    RouteStopData data = NewCheckPoint(kDwellAtNamedPoint, std::max(number, 0));
    data.name = FieldText(stop->name);
    if (const CheckPointRecord* known = FindCheckPointAt(place)) data = *known;
    gCheckPoints.push_back({data, uint16_t(index)});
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
    std::erase_if(gCheckPoints, [&](const CheckPointRecord& check) { return check.pointIndex == index; });
    for (CheckPointRecord& check : gCheckPoints) check.pointIndex -= check.pointIndex > index;
    gRoutePoints.erase(nearest);
}

}  // namespace

void InsertRoutePoint(size_t index, RoutePoint point) {
    index = std::min(index, gRoutePoints.size());
    gRoutePoints.insert(gRoutePoints.begin() + index, point);
    for (CheckPointRecord& check : gCheckPoints) check.pointIndex += check.pointIndex >= index;
    if (index <= gRouteEdit.insertAt) ++gRouteEdit.insertAt;
    if (gRouteEdit.picked && index <= *gRouteEdit.picked) ++*gRouteEdit.picked;
}

std::optional<size_t> FindRoutePointNear(GeoPoint place, int pixels) {
    const double reach = Metres(pixels);
    for (size_t i = 0; i < gRoutePoints.size(); ++i)
        if (MetresBetween(place, gRoutePoints[i]) <= reach) return i;
    return std::nullopt;
}

RoutePoint PositionOf(const CheckPointRecord& check) {
    return gRoutePoints[check.pointIndex];
}

const CheckPointRecord* FindCheckPointAt(RoutePoint position) {
    const auto found = std::ranges::find(gCheckPoints, position, PositionOf);
    return found == gCheckPoints.end() ? nullptr : &*found;
}

RouteStopData NewCheckPoint(uint16_t departureTime, int32_t stopNumber) {
    return {.radiusZone = kDefaultStopRadius,
            .departureTime = departureTime,
            .arrivalActionsA = kReportBoth,
            .arrivalActionsB = kReportBoth,
            .stopNumber = stopNumber};
}

void AddCheckPoint(RoutePoint position, const RouteStopData& data) {
    for (size_t i = 0; i < gRoutePoints.size(); ++i)
        if (gRoutePoints[i] == position && (i == 0 || gRoutePoints[i - 1] != position))
            gCheckPoints.push_back({data, uint16_t(i)});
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
