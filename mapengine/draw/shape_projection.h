// The coordinates of shapefiles: degrees, or a Lambert conformal conic grid such as the state planes.
#pragma once

#include <optional>
#include <string>

#include "base/geo/projection.h"

constexpr uint8_t kWgs84Datum = 0, kNorthAmericanDatum = 40;

struct ShapeProjection {
    bool conic = false;
    uint8_t datum = kWgs84Datum;
    double centralMeridian = 0;  // degrees
    double originLatitude = 0;
    double parallel1 = 0;
    double parallel2 = 0;
    double falseEasting = 0;  // metres
    double falseNorthing = 0;
    double metresPerUnit = 1;

    // The cone, from SetupLambertProjection.
    double n = 0;
    double scale = 0;
    double originRadius = 0;

    bool operator==(const ShapeProjection&) const = default;
};

// Set up for use. None when the file is missing or names another projection or datum.
std::optional<ShapeProjection> ReadPrjFile(const std::string& path);

void SetupLambertProjection(ShapeProjection& projection);

// On WGS-84. None when the numbers are no place on the earth.
std::optional<GeoPoint> ProjectToGeo(const ShapeProjection& projection, double x, double y);
