// Says in words where a point is.
#pragma once

#include <cstdint>
#include <string>

#include "platform/types.h"

// Five fields for reports: area, house number, street, city, map.
std::string DescribeLocation(int32_t latitude, int32_t longitude);

// For the operator; the short form is empty when nothing is known.
std::string DescribeLocationShort(int32_t latitude, int32_t longitude);
std::string DescribeLocationFull(int32_t latitude, int32_t longitude);

// Writes the landmark at the point into the control, else its address, else its coordinates.
void SetLocationText(HWND control, int32_t latitude, int32_t longitude);

// Makes the status line say where the marked point is.
void UpdateLocationBox();

// The name of the street or area at the point, with the house number when asked; empty when nothing is known.
std::string StreetNameAtPoint(int32_t latitude, int32_t longitude, bool withNumber);
