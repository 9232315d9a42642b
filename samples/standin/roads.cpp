// Builds the net from a town's blocks and finds ways in it.
#include "samples/standin/roads.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <queue>

namespace {

// km/h by RoadClass; 0 where no car may go.
constexpr double kSpeedLimits[] = {0, 90, 60, 50, 45, 32, 20, 0};

}  // namespace

GeoPoint PointOnLeg(const Leg& leg, double metres) {
    const double part = metres / leg.metres;
    return {leg.from.lat + NearestInt((leg.to.lat - leg.from.lat) * part),
            WrapLongitude(leg.from.lon + NearestInt(LongitudeDifference(leg.from.lon, leg.to.lon) * part))};
}

uint8_t HeadingOfLeg(const Leg& leg) {
    return static_cast<uint8_t>(BearingBetween(leg.from.lat, leg.from.lon, leg.to.lat, leg.to.lon) / 2);
}

RoadNet::RoadNet(const Town& town) {
    std::map<std::pair<int32_t, int32_t>, size_t> numbers;
    const auto crossingAt = [&](GeoPoint point) {
        const auto [entry, added] = numbers.try_emplace({point.lat, point.lon}, crossings_.size());
        if (added) crossings_.push_back(point);
        return entry->second;
    };
    const auto addRoad = [&](const std::vector<GeoPoint>& points, double speedLimit, const std::string& street) {
        Road road{crossingAt(points.front()), crossingAt(points.back())};
        for (size_t i = 1; i < points.size(); ++i) {
            const GeoPoint from = points[i - 1], to = points[i];
            road.legs.push_back({from, to, GeoDistance(from.lat, from.lon, to.lat, to.lon), speedLimit, street});
            road.cost += road.legs.back().metres / speedLimit;
        }
        roadsFrom_.resize(crossings_.size());
        roadsFrom_[road.from].push_back(road);
    };
    for (const TownBlock& block : town.blocks) {
        const double speedLimit = kSpeedLimits[static_cast<int>(block.roadClass)];
        if (speedLimit == 0 || block.points.size() < 2) continue;
        if (block.oneWay >= 0) addRoad(block.points, speedLimit, block.name);
        if (block.oneWay <= 0) addRoad({block.points.rbegin(), block.points.rend()}, speedLimit, block.name);
    }
}

size_t RoadNet::NearestCrossing(GeoPoint point) const {
    const auto distance = [&](GeoPoint other) { return GeoDistance(point.lat, point.lon, other.lat, other.lon); };
    return std::ranges::min_element(crossings_, {}, distance) - crossings_.begin();
}

std::vector<Leg> RoadNet::Way(size_t from, size_t to) const {
    std::vector<double> costs(crossings_.size(), HUGE_VAL);
    std::vector<const Road*> reachedBy(crossings_.size());
    using Entry = std::pair<double, size_t>;
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    open.push({costs[from] = 0, from});
    while (!open.empty() && open.top().second != to) {
        const size_t crossing = open.top().second;
        open.pop();
        for (const Road& road : roadsFrom_[crossing]) {
            if (costs[crossing] + road.cost >= costs[road.to]) continue;
            reachedBy[road.to] = &road;
            open.push({costs[road.to] = costs[crossing] + road.cost, road.to});
        }
    }
    std::vector<Leg> way;
    for (const Road* road = reachedBy[to]; road; road = reachedBy[road->from])
        way.insert(way.begin(), road->legs.begin(), road->legs.end());
    return way;
}
