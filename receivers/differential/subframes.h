// The ephemeris in a satellite's broadcast.
#pragma once

#include "receivers/differential/orbits.h"

// Ten words, each with its 24 bits of data at the low end.
using Subframe = std::array<uint32_t, 10>;

inline int SubframeNumber(const Subframe& subframe) {
    return subframe[1] >> 2 & 7;
}

// From subframes 1 to 3; nothing when they belong to different issues. The broadcast counts weeks in ten bits: the one
// nearest to `presentWeek` is taken.
std::optional<Ephemeris> DecodeSubframes(int satellite, const std::array<Subframe, 3>& subframes, int presentWeek);
