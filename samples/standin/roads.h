// The streets of a town as a net that a car can drive.
#pragma once

#include <vector>

#include "samples/mapwriter/town.h"

// A straight piece of a way.
struct Leg {
    GeoPoint from;
    GeoPoint to;
    double metres = 0;
    double speedLimit = 0;  // km/h
    std::string street{};
};

GeoPoint PointOnLeg(const Leg& leg, double metres);
uint8_t HeadingOfLeg(const Leg& leg);  // in steps of 2 degrees

class RoadNet {
public:
    explicit RoadNet(const Town& town);

    const std::vector<GeoPoint>& Crossings() const { return crossings_; }
    size_t NearestCrossing(GeoPoint point) const;

    // The quickest way between two crossings that enters no one-way street from its wrong end. Empty when there is
    // none.
    std::vector<Leg> Way(size_t from, size_t to) const;

private:
    // A block in one of its permitted directions.
    struct Road {
        size_t from = 0;
        size_t to = 0;
        double cost = 0;
        std::vector<Leg> legs = {};
    };

    std::vector<GeoPoint> crossings_;
    std::vector<std::vector<Road>> roadsFrom_;
};
