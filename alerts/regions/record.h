// An alert region: its record in the table file, and what belongs to it in the other files.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapengine/store/indexed_table.h"

inline constexpr size_t kMaxRegionName = 10, kMaxRegionDisplayName = 63;

inline constexpr uint8_t kSilentRegion = 0x40;                   // AlertRegionRecord::flags
inline constexpr uint8_t kWeekDays = 0x7F, kSafeRegion = 0x80;   // days; bit 0 is Sunday
inline constexpr uint8_t kIpRegion = 0x10, kParkingArea = 0x20;  // options; bits 0 to 3 are the unit's four actions

#pragma pack(push, 1)
struct AlertRegionRecord : IndexedRecord {
    uint8_t flags = 1;
    char shape = 'C';  // 'C' circle, 'R' rectangle, 'P' polygon, 'T' line
    uint16_t carried24 = 3;
    uint32_t colourWord = 255;  // a COLORREF, with the code of the fill pattern in the high byte
    uint8_t carried30 = 0xFF;
    int32_t soundPosition = -1;
    uint8_t carried35 = 0;
    char name[15] = {};
    uint32_t alwaysZero = 0;
    uint16_t stillMinutes = 0;  // how long a vehicle may stay; 0 = without limit
    uint8_t groups[2] = {};     // 1 to 10 in each of the two sets of groups; 0 = none

    // What a unit does with the region once it holds it.
    uint8_t actions = 0;  // on entry: 1 store event, 2 store position, 4 transmit, 8 emergency; the same x 16 on exit
    uint32_t creationTime = 0;  // by which units tell versions of a region apart
    uint16_t margin = 0;        // metres; also how far a vehicle may stray from a line
    uint8_t delaySeconds = 0;
    uint8_t days = 0;  // none: always
    uint16_t startMinute = 0;
    uint16_t endMinute = 0;
    uint8_t speedLimit = 0;  // metres per second
    uint8_t options = 0;
};
#pragma pack(pop)
static_assert(sizeof(AlertRegionRecord) == 74);

// The record's box, point count and positions are filled in when the region is stored.
struct AlertRegion {
    AlertRegionRecord record;
    std::vector<GeoPoint> points;  // of a circle or a rectangle: the south-west and the north-east corner
    std::string displayName;       // empty: it has none but its name
    std::string soundFile;         // empty: the beep

    std::string Name() const;
    std::string ShownName() const { return displayName.empty() ? Name() : displayName; }
    GeoPoint Centre() const;  // of the box
    double Radius() const;    // of a circle, in metres
    uint32_t Colour() const { return record.colourWord & 0xFFFFFF; }
    int Pattern() const { return record.colourWord >> 24; }

    // Also sets the box and the point count, and makes now the creation time.
    void SetShape(char shape, std::vector<GeoPoint> corners);
};

// As much of a region's name as units keep.
inline constexpr size_t kNameLengthInUnits = 8;
inline std::string NameInUnits(const std::string& name) {
    return name.substr(0, kNameLengthInUnits);
}

// A new red region, not yet in the table. The name is cut to kMaxRegionName.
AlertRegion MakeAlertRegion(const std::string& name, char shape, std::vector<GeoPoint> points);

// The two points of a circle, and of the rectangle between any two opposite corners.
std::vector<GeoPoint> CirclePoints(GeoPoint centre, double metres);
std::vector<GeoPoint> RectanglePoints(GeoPoint a, GeoPoint b);
