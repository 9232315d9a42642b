// The table of vehicles by area: each column has a name, and lists the vehicles inside the alert regions of that name.
#pragma once

#include <cstdint>

#include "platform/types.h"

inline HWND gAreasWindow = nullptr;

// Opens it with the columns that gAreaCount asks for, and asks the vehicles where they are now.
void OpenAreasWindow();

// The track has reported this position: it moves to the columns of the regions there. One that has stopped, or is
// listed no more, leaves all.
void RefreshUnitInDialogLists(int track, int32_t latitude, int32_t longitude);

// The alert regions have changed, or the operator has chosen other vehicles.
void ListVehiclesByArea();

// The file with the names of the columns has come from the server.
void ReloadAreaNames();
