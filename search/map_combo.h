// Combo boxes in which the operator chooses one of the vector maps.
#pragma once

#include <functional>
#include <optional>

#include "shell/view/map_sets.h"

// Lists the maps that can be read now, by their file names; with a test, only those that pass it.
void FillMapCombo(HWND combo, const std::function<bool(const MapListEntry&)>& wanted = {});

// A copy, for the list of maps may be read anew while a message box is up.
std::optional<MapListEntry> ChosenMap(HWND combo);
