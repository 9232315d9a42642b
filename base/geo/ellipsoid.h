// The figure of the earth behind a datum or a grid. Angles are radians, lengths metres.
#pragma once

#include <cmath>

#include "base/geo/datum.h"

struct Ellipsoid {
    double a;  // semi-major axis
    double f;  // flattening

    double EccentricitySquared() const { return (2 - f) * f; }

    // The radii of curvature across and along the meridian.
    double NormalRadius(double phi) const {
        return a / std::sqrt(1 - EccentricitySquared() * std::pow(std::sin(phi), 2));
    }
    double MeridianRadius(double phi) const {
        return (1 - EccentricitySquared()) * std::pow(NormalRadius(phi), 3) / (a * a);
    }
};

// WGS-84 without a datum.
inline Ellipsoid EllipsoidOf(const DatumShift* datum) {
    constexpr Ellipsoid kWgs84{6'378'137.0, 0.0033528106647474805};
    return datum ? Ellipsoid{kWgs84.a - datum->da, kWgs84.f - datum->df} : kWgs84;
}
