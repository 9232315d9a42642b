// Goes to the address that the operator has typed, and saves it as a place of their own when it has a name.
#pragma once

#include <string>

#include "platform/types.h"
#include "shell/view/map_sets.h"

// The fields of the address dialog.
enum AddressField : int {
    kHouseField = 202,
    kStreetField = 203,
    kCrossStreetField = 204,
    kMapField = 205,
    kCityField = 206,
    kPostalField = 208,
    kZoomToMapField = 365,
    kLocationNameField = 1009,
    kPartialNamesField = 1168,
    kHouseListHint = 1202,
};

// True when the address is shown on the map; otherwise the operator has been told why not.
bool FindTypedAddress(HWND dialog, const MapListEntry& map);

// What to tell the operator about a GeocodeError.
std::string GeocodeErrorText(int error);
