// Draws the collected street labels: markers, route shields and names, no text on top of another.
#include <cmath>
#include <numeric>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/legend.h"
#include "mapengine/streets/labels.h"
#include "mapengine/streets/markers.h"

namespace {

constexpr int kNameOverhang = 50;  // a version-3 name may be this much longer than its stretch
constexpr int kArrowPenWidth = 2;
constexpr int kEndDotRadius = 3;
constexpr int kMiddleDotRadius = 4;
constexpr int kEdgeMargin = 16;  // the edges of the main map are shaded: texts stand there only when they must
constexpr double kTextGap = 1;   // kept free around every text

// Two rectangles are apart when a side of one of them separates them.
bool Overlap(const Footprint& a, const Footprint& b) {
    const auto apartAlong = [&](double dx, double dy) {
        return std::abs((b.x - a.x) * dx + (b.y - a.y) * dy) >= a.Reach(dx, dy) + b.Reach(dx, dy) + 2 * kTextGap;
    };
    return !apartAlong(a.cos, a.sin) && !apartAlong(-a.sin, a.cos) && !apartAlong(b.cos, b.sin) &&
           !apartAlong(-b.sin, b.cos);
}

bool InsideWindow(const Footprint& text, SIZE window, int margin) {
    const double across = text.Reach(1, 0) + margin, down = text.Reach(0, 1) + margin;
    return text.x >= across && text.x + across <= window.cx && text.y >= down && text.y + down <= window.cy;
}

bool IsTaken(HWND window, const Footprint& text) {
    return std::ranges::any_of(gStreetLabelCache, [&](const StreetLabelNode& node) {
        return node.window == window &&
               std::ranges::any_of(node.texts, [&](const Footprint& other) { return Overlap(text, other); });
    });
}

struct Label {
    StreetLabelEntry entry;
    StreetLabelNode* node;  // not to be used after the yield hook has run: it may clear the cache
    int lowestY;
    std::string name;
    bool shield = false;
    bool centred = false;  // on its street, else beside it
    bool hasText = false;  // it found a place
    POINT middle{};
    double angle = 0;
};

// Shields first, then by class with paths and railways last, then the longer stretch.
auto Rank(const Label& label) {
    const int streetClass = label.entry.streetClass == kPathClass ? kRailwayClass : label.entry.streetClass;
    return std::tuple(!label.shield, streetClass, -label.entry.SquaredLength());
}

// A name on a railway would hide its ticks.
std::vector<Label> RankedLabels(HWND window, bool centred) {
    std::vector<Label> labels;
    for (StreetLabelNode& node : gStreetLabelCache) {
        if (node.window != window) continue;
        node.texts.clear();
        for (const StreetLabelEntry& entry : node.entries) {
            const std::string_view name = StreetNameAt(node.names.Bytes(), entry.nameOffset);
            if (name.empty()) continue;
            labels.push_back({entry, &node, node.windowSize.cy, std::string(name),
                              IsRouteShield(name, entry.streetClass, node.version),
                              centred && entry.streetClass != kRailwayClass});
        }
    }
    std::ranges::stable_sort(labels, {}, Rank);
    return labels;
}

// Tries the middle of the stretch, then places on either side of it. The label font must be selected.
void Place(Label& label, HDC dc) {
    POINT left = label.entry.from, right = label.entry.to;
    if (left.x > right.x || (left.x == right.x && left.y < right.y)) std::swap(left, right);
    const double length = std::sqrt(label.entry.SquaredLength());
    const SIZE size = label.shield ? RoadShieldSize(label.entry.streetClass) : GetTextExtent(dc, label.name);
    if (!label.shield && label.node->version == MapVersion::Three && size.cx >= int(length) + kNameOverhang) return;

    label.angle = label.shield ? 0 : std::atan2(right.y - left.y, right.x - left.x);
    Footprint text{0, 0, size.cx / 2.0, size.cy / 2.0, std::cos(label.angle), std::sin(label.angle)};
    const double lift = label.centred || label.shield ? 0 : text.halfHeight;
    for (int margin : {kEdgeMargin, 0}) {
        for (double along : {0.5, 0.35, 0.65, 0.2, 0.8}) {
            label.middle = {NearestInt(std::lerp(left.x, right.x, along)),
                            NearestInt(std::lerp(left.y, right.y, along))};
            text.x = label.middle.x + lift * text.sin;
            text.y = label.middle.y - lift * text.cos;
            label.hasText = InsideWindow(text, label.node->windowSize, margin) && !IsTaken(label.node->window, text);
            if (label.hasText) return label.node->texts.push_back(text);
        }
    }
}

void DrawMarker(HDC dc, const Label& label) {
    const StreetLabelEntry& entry = label.entry;
    if (entry.kind == kStreetPlain) return;
    const ScopedObject pen(dc, CreatePen(PS_SOLID, entry.kind == kStreetDotted ? 1 : kArrowPenWidth, entry.colour));
    const ScopedObject brush(dc, CreateSolidBrush(entry.colour));
    if (entry.kind == kStreetOneWay) {
        DrawOneWayArrow(dc, entry.from, entry.to);
    } else if (entry.kind == kStreetOneWayReversed) {
        DrawOneWayArrow(dc, entry.to, entry.from);
    } else if (label.node->version == MapVersion::Two) {
        DrawDot(dc, entry.Middle(), kMiddleDotRadius);
    } else {
        for (POINT end : {entry.from, entry.to}) DrawDot(dc, end, kEndDotRadius);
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
    SetTextColor(dc, kBlack);
    SetTextHalo(dc, kWhite);

    // The labels of the other version are placed too, so that both calls agree on who gives way.
    std::vector<Label> labels = RankedLabels(window, centred);
    for (Label& label : labels) Place(label, dc);
    std::erase_if(labels, [&](const Label& label) { return label.node->version != version; });

    for (const Label& label : labels) DrawMarker(dc, label);
    for (const Label& label : labels) {
        if (!label.hasText) continue;
        if (const int stop = CheckMapAbort()) return stop;
        if (label.shield) {
            DrawRoadShield(dc, label.entry.streetClass, label.middle, label.name);
        } else {
            DrawRotatedText(dc, label.name, label.middle.x, label.middle.y, label.angle, label.lowestY, label.centred);
        }
    }
    return 0;
}

bool CoversStreetLabel(HWND window, const RECT& box) {
    return IsTaken(window, {std::midpoint<double>(box.left, box.right), std::midpoint<double>(box.top, box.bottom),
                            RectWidth(box) / 2.0, RectHeight(box) / 2.0});
}
