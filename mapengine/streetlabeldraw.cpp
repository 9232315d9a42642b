// Draws the collected street labels: markers, route shields and names, no text on top of another.
#include <cmath>

#include "mapengine/draw/primitives.h"
#include "mapengine/legend.h"
#include "mapengine/streetlabels.h"
#include "mapengine/streetmarkers.h"

namespace {

constexpr int kNameOverhang = 50;  // a version-3 name may be this much longer than its stretch
constexpr int kEndDotRadius = 3;
constexpr int kMiddleDotRadius = 4;
constexpr double kTextGap = 1;  // kept free around every text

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

// Two rectangles are apart when a side of one of them separates them.
bool Overlap(const Footprint& a, const Footprint& b) {
    const auto apartAlong = [&](double dx, double dy) {
        return std::abs((b.x - a.x) * dx + (b.y - a.y) * dy) >= a.Reach(dx, dy) + b.Reach(dx, dy) + 2 * kTextGap;
    };
    return !apartAlong(a.cos, a.sin) && !apartAlong(-a.sin, a.cos) && !apartAlong(b.cos, b.sin) &&
           !apartAlong(-b.sin, b.cos);
}

bool InsideWindow(const Footprint& text, SIZE window) {
    const double across = text.Reach(1, 0), down = text.Reach(0, 1);
    return text.x >= across && text.x + across <= window.cx && text.y >= down && text.y + down <= window.cy;
}

struct Label {
    StreetLabelEntry entry;
    MapVersion version;
    SIZE window;
    std::string name;
    bool shield = false;
    bool hasText = false;  // it found a place
    POINT middle{};
    double angle = 0;
};

// Shields first, then by class with paths and railways last, then the longer stretch.
auto Rank(const Label& label) {
    const int streetClass = label.entry.streetClass == kPathClass ? kRailwayClass : label.entry.streetClass;
    return std::tuple(!label.shield, streetClass, -label.entry.SquaredLength());
}

std::vector<Label> RankedLabels(HWND window) {
    std::vector<Label> labels;
    for (const StreetLabelNode& node : gStreetLabelCache) {
        if (node.window != window) continue;
        for (const StreetLabelEntry& entry : node.entries) {
            const std::string_view name = StreetNameAt(node.names.Bytes(), entry.nameOffset);
            if (name.empty()) continue;
            labels.push_back({entry, node.version, node.windowSize, std::string(name),
                              IsRouteShield(name, entry.streetClass, node.version)});
        }
    }
    std::ranges::stable_sort(labels, {}, Rank);
    return labels;
}

// Tries the middle of the stretch, then places on either side of it. The label font must be selected.
void Place(Label& label, HDC dc, bool centred, std::vector<Footprint>& taken) {
    POINT left = label.entry.from, right = label.entry.to;
    if (left.x > right.x || (left.x == right.x && left.y < right.y)) std::swap(left, right);
    const double length = std::sqrt(label.entry.SquaredLength());
    const SIZE size = label.shield ? RoadShieldSize(label.entry.streetClass) : GetTextExtent(dc, label.name);
    if (!label.shield && label.version == MapVersion::Three && size.cx >= int(length) + kNameOverhang) return;

    label.angle = label.shield ? 0 : std::atan2(right.y - left.y, right.x - left.x);
    Footprint text{0, 0, size.cx / 2.0, size.cy / 2.0, std::cos(label.angle), std::sin(label.angle)};
    const double lift = centred || label.shield ? 0 : text.halfHeight;
    for (double along : {0.5, 0.35, 0.65, 0.2, 0.8}) {
        label.middle = {NearestInt(std::lerp(left.x, right.x, along)), NearestInt(std::lerp(left.y, right.y, along))};
        text.x = label.middle.x + lift * text.sin;
        text.y = label.middle.y - lift * text.cos;
        label.hasText = InsideWindow(text, label.window) &&
                        std::ranges::none_of(taken, [&](const Footprint& other) { return Overlap(text, other); });
        if (label.hasText) return taken.push_back(text);
    }
}

void DrawMarker(HDC dc, const Label& label) {
    const StreetLabelEntry& entry = label.entry;
    if (entry.kind == kStreetPlain) return;
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, entry.colour));
    const ScopedObject brush(dc, CreateSolidBrush(entry.colour));
    if (entry.kind == kStreetOneWay) {
        DrawOneWayArrow(dc, entry.from, entry.to);
    } else if (entry.kind == kStreetOneWayReversed) {
        DrawOneWayArrow(dc, entry.to, entry.from);
    } else if (label.version == MapVersion::Two) {
        DrawStreetDot(dc, entry.Middle(), kMiddleDotRadius);
    } else {
        for (POINT end : {entry.from, entry.to}) DrawStreetDot(dc, end, kEndDotRadius);
    }
}

}  // namespace

int DrawCollectedLabels(MapVersion version, HWND window, HDC dc, bool centred) {
    const auto isOurs = [&](const StreetLabelNode& node) { return node.window == window && node.version == version; };
    if (std::ranges::none_of(gStreetLabelCache, isOurs)) return 0;

    const ScopedDCState state(dc);
    const ScopedObject font(dc, CreateLabelFont());
    SetSmoothing(dc, true);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, RGB(0, 0, 0));
    SetTextHalo(dc, RGB(255, 255, 255));

    // The labels of the other version are placed too, so that both calls agree on who gives way.
    std::vector<Label> labels = RankedLabels(window);
    std::vector<Footprint> taken;
    for (Label& label : labels) Place(label, dc, centred, taken);
    std::erase_if(labels, [&](const Label& label) { return label.version != version; });

    for (const Label& label : labels) DrawMarker(dc, label);
    for (const Label& label : labels) {
        if (!label.hasText) continue;
        if (const int stop = CheckMapAbort()) return stop;
        if (label.shield) {
            DrawRoadShield(dc, label.entry.streetClass, label.middle, label.name);
        } else {
            DrawRotatedText(dc, label.name, label.middle.x, label.middle.y, label.angle, label.window.cy, centred);
        }
    }
    return 0;
}
