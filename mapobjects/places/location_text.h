// Says in words where a point is. A '*' in front of a text says that its street is only the nearest, and may be far.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/geo/projection.h"
#include "platform/types.h"

// Five escaped fields for reports: area, house number, street, city, map. Where the street has no city, the nearest
// place tag stands as a sixth before the map.
std::string DescribeLocation(int32_t latitude, int32_t longitude);

// A description is for the screen; or for files and peers, where a street without a name is called so in Hebrew; or it
// is the request that finds the place again: "/# 12 /S Main St /T town /".
enum class LocationForm { Display, PassedOn, Request };

// The form for the screen of a description that was passed on.
std::string ShownLocation(const std::string& passedOn);

// For the operator; the short form is empty when nothing is known. The full one has fields that end in ';'.
std::string DescribeLocationShort(int32_t latitude, int32_t longitude, LocationForm form = LocationForm::Display);
std::string DescribeLocationFull(int32_t latitude, int32_t longitude, LocationForm form = LocationForm::Display);

// The name of the street or area at the point, with the house number when asked; empty when nothing is known.
std::string StreetNameAtPoint(int32_t latitude, int32_t longitude, bool withNumber);

// Writes the point's place into the control, or behind the text of one row of a list. Where no map knows the place,
// the gateway is asked, and its answer arrives later. 0, 0 is no place: it empties the control, and no late answer
// fills it.
constexpr uint16_t kWholeControl = 0xFFFF;
void SetLocationText(HWND control, int32_t latitude, int32_t longitude, uint16_t row = kWholeControl);
void HandlePlaceAnswer(std::string_view packet);

// The area of the map under the marked point; without a name when there is none.
struct NamedArea {
    std::string name;
    std::vector<GeoPoint> points;
};
NamedArea NamedAreaAtMark();
