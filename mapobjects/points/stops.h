// The bus stops of the organisation's file "stopList.txt", as a layer of the map. It exists during a log-in.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct StopRecord {
    int32_t latitude = 0;
    int32_t longitude = 0;
    std::string name{};
    int32_t number = 0;
    bool marked = false;               // a main stop
    std::vector<std::string> lines{};  // the codes of the lines that call at it
};

// From south to north.
const std::vector<StopRecord>& Stops();

// Whether one of the two options shows stops.
bool AreStopsShown();

// Reads the file anew.
void LoadStopList();

// Switching one on switches the other off.
void ToggleAllStopsLayer();
void ToggleMarkedStopsLayer();

// The first within 10 pixels; nothing when that one is hidden.
std::optional<StopRecord> FindStopAtScreenPoint(int x, int y);

// As the settings have it.
void ShowStoredLayers();
