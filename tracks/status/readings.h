// The units in which the track windows show speeds and temperatures.
#pragma once

#include <cstdint>
#include <string>

#include "shell/scan.h"
#include "shell/settings/options.h"
#include "tracks/track_tables.h"

constexpr char kCelsius[] = {'\xB0', 'C', 0};
constexpr char kHebrewKmh[] = "\xF7\xEE''\xF9";

// A speed above this is a fault of the receiver and shown as a star.
constexpr double kHighestCredibleKmh = 160;

inline double ShownSpeed(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    const double kmh = gTracks[track].kind == kHistoryTrack ? activity.replaySpeed : activity.speed;
    return gDistanceUnit == 'K' ? kmh : kmh * 0.625;
}

// In Hebrew for a track with a Hebrew name.
inline const char* SpeedUnit(int track) {
    if (gDistanceUnit != 'K') return "MPH";
    return static_cast<uint8_t>(gTracks[track].name[0]) >= 0x80 ? kHebrewKmh : "KM/H";
}

inline std::string SpeedText(int track) {
    if (gTrackActivity[track].speed > kHighestCredibleKmh) return Format("*(%s)", SpeedUnit(track));
    return Format("%.0lf %s", ShownSpeed(track), SpeedUnit(track));
}
