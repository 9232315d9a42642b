// The units in which the track windows show speeds, distances and temperatures.
#pragma once

#include <cstdint>
#include <string>

#include "base/scan.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"

constexpr char kCelsius[] = {'\xB0', 'C', 0};

// A speed above this is a fault of the receiver and shown as a star.
constexpr double kHighestCredibleKmh = 160;

inline bool ShowsKilometres() {
    return gDistanceUnit == 'K';
}

// Kilometres, or kilometres an hour, in the unit that the operator has chosen.
inline double InChosenUnit(double kilometres) {
    return ShowsKilometres() ? kilometres : kilometres * kMilesPerKilometre;
}

// In km/h. A history track keeps the pace of its replay in `speed`.
inline double VehicleSpeed(int track) {
    return gTracks[track].kind == kHistoryTrack ? gTrackActivity[track].replaySpeed : gTrackActivity[track].speed;
}

// In Hebrew for a track with a Hebrew name.
inline const char* SpeedUnit(int track) {
    if (!ShowsKilometres()) return "MPH";
    return static_cast<uint8_t>(gTracks[track].name[0]) >= 0x80 ? kHebrewKilometresPerHour : "KM/H";
}

inline std::string SpeedText(int track) {
    return Format("%.0lf %s", InChosenUnit(VehicleSpeed(track)), SpeedUnit(track));
}

// The same in a row of a list.
inline std::string SpeedInRow(int track) {
    return ShowsKilometres() ? SpeedText(track) : Format("%.0lf (MPH)", InChosenUnit(VehicleSpeed(track)));
}

inline std::string CredibleSpeedText(int track) {
    return VehicleSpeed(track) > kHighestCredibleKmh ? Format("*(%s)", SpeedUnit(track)) : SpeedText(track);
}
