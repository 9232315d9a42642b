// The areas and streets that the gateway sends, as they are kept.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/byte_reader.h"
#include "mapengine/address_record.h"

constexpr uint8_t kUnfilledArea = 255;

// Colours are palette indexes.
struct OverlayArea {
    uint8_t fillColour = kUnfilledArea;
    uint8_t outlineWidth = 0;
    uint8_t outlineColour = 0;
    std::vector<GeoPoint> points;
    std::string name;
};

struct OverlayHouseRange {
    int32_t from = 0;
    int32_t to = 0;
};

struct OverlayStreet {
    uint8_t lineColour = 0;
    uint8_t centreColour = 0;
    uint8_t widthCode = 0;
    uint8_t streetClass = 0;  // 1 to 5 have route shields, 7 is a railway
    uint8_t kind = kStreetPlain;
    std::vector<GeoPoint> points;
    std::array<std::optional<OverlayHouseRange>, 2> houses;  // left and right side
    std::array<std::optional<std::string>, 3> texts;         // the name and two places
};

// In the order in which they came.
inline std::vector<OverlayArea> gOverlayAreas;
inline std::vector<OverlayStreet> gOverlayStreets;

// None when the packet's length or anything in it is not as it says.
std::optional<OverlayArea> ReadOverlayArea(ByteSpan packet);
std::optional<OverlayStreet> ReadOverlayStreet(ByteSpan packet);
