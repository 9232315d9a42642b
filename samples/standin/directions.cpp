// Finds the way over the places of a request and says it in words.
#include "samples/standin/directions.h"

#include <algorithm>
#include <cstdlib>

#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapengine/streets/geometry.h"
#include "model/field_escape.h"

namespace {

constexpr double kFarthestStartMetres = 2000;
constexpr double kStraightMetres = 7;  // the line between two directions leaves the street by no more
constexpr int kLeastTurn = 35;         // degrees

// Get-Route-Info, service, account, 1, latitude, longitude, the number of places between, and the other places.
std::vector<GeoPoint> PlacesOf(std::string_view request) {
    constexpr size_t kFirstPlace = 4, kCountField = 6;
    std::vector<std::string> fields = SplitFields(request);
    if (fields.size() > kCountField) fields.erase(fields.begin() + kCountField);
    std::vector<GeoPoint> places;
    for (size_t i = kFirstPlace; i + 1 < fields.size(); i += 2)
        places.push_back(
            {DmsToLatitude(std::atof(fields[i].c_str())), DmsToLongitude(std::atof(fields[i + 1].c_str()))});
    return places;
}

std::vector<Leg> WayOver(const RoadNet& roads, const std::vector<GeoPoint>& places) {
    std::vector<Leg> way;
    if (roads.Crossings().empty()) return {};
    for (size_t i = 0, before = 0; i < places.size(); ++i) {
        const size_t crossing = roads.NearestCrossing(places[i]);
        const GeoPoint there = roads.Crossings()[crossing];
        if (GeoDistance(there.lat, there.lon, places[i].lat, places[i].lon) > kFarthestStartMetres) return {};
        if (i > 0 && crossing != before) {
            const std::vector<Leg> part = roads.Way(before, crossing);
            if (part.empty()) return {};
            way.insert(way.end(), part.begin(), part.end());
        }
        before = crossing;
    }
    return way;
}

int Heading(const Leg& leg) {
    return BearingBetween(leg.from.lat, leg.from.lon, leg.to.lat, leg.to.lon);
}

std::string Words(const Leg* before, const Leg& leg) {
    const std::string street = leg.street.empty() ? "the road" : leg.street;
    if (!before) return "Start on " + street;
    const int turn = (Heading(leg) - Heading(*before) + 540) % 360 - 180;
    if (std::abs(turn) >= kLeastTurn) return (turn > 0 ? "Right into " : "Left into ") + street;
    return (leg.street == before->street ? "Follow " : "Straight into ") + street;
}

std::string Direction(const std::string& words, GeoPoint point) {
    return Format("%s;%.2lf;%.2lf;", EscapeText(words), LatitudeToDms(point.lat), LongitudeToDms(point.lon));
}

}  // namespace

std::string AnswerRouteRequest(const RoadNet& roads, std::string_view request) {
    const std::vector<Leg> way = WayOver(roads, PlacesOf(request));
    std::string directions;
    int count = 0;
    double metres = 0;
    for (auto leg = way.begin(), told = way.begin(); leg != way.end(); metres += leg++->metres) {
        const bool straight = std::all_of(told, leg, [&](const Leg& earlier) {
            return DistanceToSegment(earlier.to, told->from, leg->to).metres <= kStraightMetres;
        });
        if (leg != way.begin() && leg->street == told->street && straight) continue;
        directions += Direction(Words(leg == way.begin() ? nullptr : &leg[-1], *leg), leg->from);
        told = leg;
        ++count;
    }
    if (!way.empty()) directions += Direction("You have arrived", way.back().to);
    return Format("Route-Info-Response,%ld,%lf,%s", count + !way.empty(), metres, directions);
}
