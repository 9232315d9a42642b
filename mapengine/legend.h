// The legend of a map: 2,048 style records for its streets and areas, in three layouts told apart by the file's size.
#pragma once

#include <optional>
#include <string>

#include "mapengine/map_file.h"
#include "platform/types.h"

constexpr int kLegendRecordCount = 2048;

enum Visibility : uint8_t { kNeverVisible = 0, kAlwaysVisible = 1, kVisibleBelowLimit = 2 };  // 3 is "always" too

// Classes 1 to 6 are the streets worth a label; 1 to 5 also choose the route shield.
constexpr int kPathClass = 0;
constexpr int kRailwayClass = 7;

struct StreetStyleRecord {
    uint32_t textOffset = 0;      // in the ".lgt" file; 0: no text
    uint16_t switchOffLimit = 0;  // metres per pixel
    COLORREF lineColour = 0;      // of an area: the fill
    COLORREF centreColour = 0;    // of an area: the outline
    uint8_t widthCode = 0;        // of an area: the width of the outline
    uint8_t visibility = kAlwaysVisible;
    uint8_t streetClass = kPathClass;
    bool hollow = false;   // areas only
    bool findable = true;  // areas only: the type answers the question what lies at a point

    bool VisibleAt(int metresPerPixel) const {
        return visibility == kVisibleBelowLimit ? metresPerPixel < switchOffLimit : visibility != kNeverVisible;
    }
};

// The record number of a type and subtype.
constexpr int StyleIndex(int high, int low) {
    return (high & 7) * 256 + (low & 255);
}

class Legend {
public:
    explicit Legend(const std::string& path) : Legend(OpenMapFile(path)) {}
    explicit Legend(MapFile file);

    bool Exists() const { return bool(file_); }
    // The file exists and has one of the three sizes.
    bool Valid() const { return recordSize_ != 0; }
    // A legend that is not valid gives a default record, which lookups take as visible.
    StreetStyleRecord Style(int index) const;

private:
    MapFile file_;
    size_t recordSize_ = 0;
};

// The text of a style from the ".lgt" file beside the legend; none when either file is missing or the style has none.
std::optional<std::string> ReadAreaLegendText(int high, int low, const std::string& legendPath);
