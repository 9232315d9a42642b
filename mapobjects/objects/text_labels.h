// The free texts of the object document: the table ".tdb", and their words in ".ttx".
#pragma once

#include <optional>

#include "mapobjects/map_places.h"
#include "mapobjects/objects/database.h"
#include "platform/draw.h"

#pragma pack(push, 1)
struct TextLabelRecord {
    int32_t latitude = 0;  // of the anchor: the text hangs below the line that starts here
    int32_t longitude = 0;
    uint32_t textPosition = 0;
    char fontBytes[sizeof(LOGFONT)] = {};
    double angle = 0;  // of that line, in radians, clockwise on the screen
    COLORREF colour = 0;
    uint16_t width = 0;  // pixels

    LOGFONT Font() const;
    bool IsSound(i64 dataSize) const;
};
#pragma pack(pop)
static_assert(sizeof(TextLabelRecord) == 86);

inline constexpr size_t kMaxLabelText = 11999;

struct TextLabel {
    std::string text;
    GeoPoint anchor{};
    double angle = 0;
    LOGFONT font{};
    COLORREF colour = 0;
};

inline ObjectDatabase<TextLabelRecord> gTextLabels({"tdb", "ttx", "tempttx"});
inline bool gTextLabelsShown = true;

void OpenTextLabels();
bool SaveTextLabels();

TextLabel ReadTextLabel(const TextLabelRecord& record);

// Turns the font along the angle and measures the text. It takes the place of `replaced` while that is in the table.
bool StoreTextLabel(const TextLabel& label, const std::optional<TextLabel>& replaced = {});

// The indexes of the labels whose line meets the box, rising.
std::vector<int> TextLabelsInBox(const MapBounds& box);

// For those at the mark.
MapBounds TextBoxAtMark();

void DrawTextLabels(HDC dc, const RECT& update);
