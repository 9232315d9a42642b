// The window that lists the lines calling at a bus stop, each with its soonest arrival.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

struct BusStop {
    std::string name;
    int32_t number = 0;
    // Line codes: characters 1 to 3 name the line, the 5th its direction, the 6th and 8th its variant.
    std::vector<std::string> lines;
};

// What the window and the map's tips need to know of stops and lines. Empty until their owner fills it.
struct BusLineSource {
    // The stop drawn within 10 pixels of a pixel of the map.
    std::function<std::optional<BusStop>(POINT pixel)> stopAt;
    // Minutes until the line reaches the stop in direction 1 or 2: kNoEstimate for a stop that it does not call at
    // there, nothing for a line that is not known.
    std::function<std::optional<int>(const std::string& code, int direction, int32_t stopNumber)> estimate;
    std::function<std::string(const std::string& code)> displayName;
    std::function<void(const std::string& routeFile)> showRoute;
};
inline std::optional<BusLineSource> gBusLineSource;

inline constexpr int kNoEstimate = 10000;
inline bool gHideLinesWithoutEstimate = false;  // until the window closes
inline HWND gStopInfoWindow{};

// The least estimate among the stop's slots for the same line, direction and variant as `code`.
int SoonestLineArrival(const BusStop& stop, const std::string& code);

// Opens the window for the stop at the marked point. Returns whether there is one.
bool ShowStopInfo();
void RefreshStopInfoLines();
