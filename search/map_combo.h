// Combo boxes in which the operator chooses one of the vector maps.
#pragma once

#include <functional>
#include <optional>

#include "shell/view/map_sets.h"

// A map of the whole world has no addresses.
bool IsRegional(const MapListEntry& map);

// Lists the maps that can be read now and pass the test, by their file names.
void FillMapCombo(HWND combo, const std::function<bool(const MapListEntry&)>& wanted = IsRegional);

// A copy, for the list of maps may be read anew while a message box is up.
std::optional<MapListEntry> ChosenMap(HWND combo);
