// Positions as text, in the style and datum that the operator has chosen.
#include "base/geo/angles.h"
#include "base/geo/datum.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/options.h"

std::string FormatCoordinates(int32_t lat, int32_t lon) {
    if (gCoordinateFormat.style == kGridMetres) {
        const GridPoint grid = GeoToCassiniGrid(lat, lon);
        return Format("%ld %ld", grid.easting, grid.northing);
    }
    const GeoPoint shown = ShiftToDatumByIndex(lat, lon, gCoordinateFormat.datum);
    return FormatPosition(shown.lat, shown.lon, gCoordinateFormat.style);
}
