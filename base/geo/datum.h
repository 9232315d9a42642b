// Shifts between WGS-84, on which all positions are stored, and local datums; and three plane grids.
#pragma once

#include <cstdint>

#include "base/geo/projection.h"

// WGS-84 minus the local datum: the centre in metres, the semi-major axis and the flattening.
struct DatumShift {
    uint8_t code;
    int16_t dX, dY, dZ;
    double da, df;
};

inline constexpr int kDatumCount = 40;

// The datum with this code, or null.
const DatumShift* FindDatumShift(int code);

// From a local datum to WGS-84. Without a datum (null, or an index outside the table) the position stays.
GeoPoint ApplyDatumShift(int32_t lat, int32_t lon, const DatumShift* datum);
GeoPoint ApplyDatumShiftByIndex(int32_t lat, int32_t lon, int index);

// From WGS-84 to a local datum, which is named in the same two ways.
GeoPoint ShiftToDatumByCode(int32_t lat, int32_t lon, int code);
GeoPoint ShiftToDatumByIndex(int32_t lat, int32_t lon, int index);

// Whole metres.
struct GridPoint {
    int32_t easting = 0;
    int32_t northing = 0;
};

// The Cassini-Soldner grid on Clarke 1880. Northings come out with the leading million that maps print, and are
// taken with or without it.
GridPoint GeoToCassiniGrid(int32_t lat, int32_t lon);
GeoPoint CassiniGridToGeo(int32_t easting, int32_t northing);

// Transverse Mercator on Clarke 1880 about the same meridian: 500,000 m false easting, northings from the equator.
GridPoint GeoToTmGrid(int32_t lat, int32_t lon);
GeoPoint TmGridToGeo(int32_t easting, int32_t northing);

struct UtmPoint {
    int32_t easting = 0;
    int32_t northing = 0;
    int zone = 0;   // 1 to 60
    char band = 0;  // 'C' to 'X'; the southern hemisphere ends with 'M'
};

// UTM on WGS-84, or on the ellipsoid of a datum.
UtmPoint GeoToUtm(int32_t lat, int32_t lon, const DatumShift* datum = nullptr);
GeoPoint UtmToGeo(const UtmPoint& point, const DatumShift* datum = nullptr);
UtmPoint GeoToUtmInDatum(int32_t lat, int32_t lon, int code);
GeoPoint UtmInDatumToGeo(const UtmPoint& point, int code);
