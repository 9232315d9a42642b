// Reads the fields of reports that cannot be taken as they stand.
#pragma once

#include "base/geo/projection.h"
#include "model/unit_message.h"

// The latitude and longitude at that offset of an event or an emergency, without the track's mask (-1: none) and within
// range.
GeoPoint UnmaskedPosition(const UnitMessageView& message, size_t offset, int track);

// An f64 of a report, made fit to print and to cut to an integer.
double ReportedReal(const UnitMessageView& message, size_t offset);

// A report that names another unit than the track's. Port -1: the gateway has rebuilt it, and vouches for it.
bool IsFromOtherUnit(int port, const UnitMessageView& report, int track);
