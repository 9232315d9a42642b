// The labels of streets: chosen while the lines are drawn, one for each name and map, and drawn on top of all maps.
#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "mapengine/map_file.h"
#include "mapengine/streets/street_drawing.h"

enum class MapVersion { Two, Three };

constexpr size_t kMaxStreetLabels = 200;  // of one map in one window

struct StreetLabelEntry {
    uint32_t nameOffset = 0;
    uint8_t streetClass = 0;
    uint8_t kind = kStreetPlain;
    COLORREF colour = 0;
    POINT from{};  // the straight stretch of the street that carries the label
    POINT to{};

    POINT Middle() const { return {(from.x + to.x) / 2, (from.y + to.y) / 2}; }
    int64_t SquaredLength() const {
        const int64_t dx = to.x - from.x, dy = to.y - from.y;
        return dx * dx + dy * dy;
    }
};

// A turned rectangle.
struct Footprint {
    double x = 0, y = 0;  // its middle
    double halfWidth = 0, halfHeight = 0;
    double cos = 1, sin = 0;

    // How far it reaches from its middle in a direction.
    double Reach(double dx, double dy) const {
        return halfWidth * std::abs(cos * dx + sin * dy) + halfHeight * std::abs(cos * dy - sin * dx);
    }
};

struct StreetLabelNode {
    HWND window{};
    std::string basePath;
    MapVersion version{};
    MapFile names{};
    SIZE windowSize{};
    std::vector<StreetLabelEntry> entries{};  // sorted by name offset
    std::vector<Footprint> texts{};           // where its names and shields were last drawn
};

// In the order of drawing.
inline std::vector<StreetLabelNode> gStreetLabelCache;

// Takes the offers of one drawing of one map. With `drawing.names` it starts anew, and a longer stretch of a name
// replaces a shorter; without, it only adds new names to what an earlier drawing collected.
class StreetLabelCollector {
public:
    StreetLabelCollector(MapVersion version, const std::string& basePath, const StreetDrawing& drawing);
    StreetLabelCollector(const StreetLabelCollector&) = delete;
    ~StreetLabelCollector();

    // Whether offers for this street can lead to a label.
    bool Wants(uint32_t nameOffset, int streetClass, bool shieldsOnly);
    void AddStreetLabel(const StreetLabelEntry& label);

private:
    StreetLabelNode* Node();
    bool HasRoomFor(const StreetLabelEntry& label, const StreetLabelEntry* replaced) const;

    const std::string basePath_;
    const StreetDrawing drawing_;
    size_t node_ = 0;  // not a pointer: the yield hook may clear the cache
};

// Whether a street of this name and class gets a route shield in place of its name.
bool IsRouteShield(std::string_view name, int streetClass, MapVersion version);

// Draws the labels of the window's maps of one version. Of two that would cover each other the lesser is left out.
// 0, or what the yield hook answered when it broke the drawing off.
int DrawCollectedLabels(MapVersion version, HWND window, HDC dc, bool centred);
void ClearCollectedLabels(MapVersion version, HWND window);

// Whether a text in this box would cover a street name or shield that the window shows.
bool CoversStreetLabel(HWND window, const RECT& box);
