// A vehicle's position from the ranges that its receiver has measured and the corrections of the base station.
#pragma once

#include <span>

#include "model/unit_message.h"
#include "receivers/differential/orbits.h"

// A receiver may tell only the part of a range below one light-millisecond. The rest follows from a place within
// 150 km of it. The satellite's clock is allowed for.
double WholePseudoRange(const SatelliteState& satellite, const Ecef& near, double fraction);

// Made fit to be stored: 0, which means none, for what no measurement can be wrong by.
float AsCorrection(double metres);

// The satellite as it was when the signal left it, when the ephemeris is of that week and within three hours. The time
// is in seconds since the GPS epoch.
std::optional<SatelliteState> UsableSatellite(const Ephemeris& ephemeris, uint32_t gpsTime);

struct CorrectedRange {
    Ecef satellite;
    double metres;
};
// By least squares. Nothing with fewer than four ranges, or when they fix no point.
std::optional<GeoPoint> SolvePosition(std::span<const CorrectedRange> ranges, Ecef start);

// For a unit's report (10 time; 18 mask of the satellites; 22 a value for each), with the present corrections: whole
// ranges as u32 centimetres and the binary base receiver, or fractions as f32 metres and the TSIP base.
std::optional<GeoPoint> ComputeDgpsCorrections(UnitMessageView report);
std::optional<GeoPoint> ComputeTsipDgpsCorrections(UnitMessageView report);
