// Route shields, one-way arrows, dots and railway ticks.
#include "mapengine/streets/markers.h"

#include <cmath>
#include <utility>

#include "base/geo/projection.h"
#include "base/text.h"
#include "mapengine/draw/colours.h"

namespace {

struct RoadShield {
    const char* name;
    bool whiteText;
    HBITMAP picture{};
};

RoadShield gShields[kRoadShieldCount] = {
    {"IHwy", true}, {"USHwy", false}, {"StHwy", false}, {"RR", true}, {"RROutline", false}};

constexpr int kShieldFontHeight = -10;
constexpr size_t kMaxShieldNumber = 9;
constexpr double kArrowStroke = 10;   // pixels
constexpr double kArrowSpread = 0.4;  // radians to either side
constexpr double kTickSpacing = 20;
constexpr const char* kWordBreaks = " -";

}  // namespace

void LoadRoadShields() {
    for (RoadShield& shield : gShields) {
        if (!shield.picture) shield.picture = LoadBitmap(shield.name);
    }
}

void FreeRoadShields() {
    for (RoadShield& shield : gShields) DeleteObject(std::exchange(shield.picture, {}));
}

SIZE RoadShieldSize(int kind) {
    return kind >= 1 && kind <= kRoadShieldCount ? GetBitmapSize(gShields[kind - 1].picture) : SIZE{};
}

void DrawRoadShield(HDC dc, int kind, POINT centre, std::string_view name) {
    const SIZE size = RoadShieldSize(kind);
    if (size.cx == 0) return;
    const RoadShield& shield = gShields[kind - 1];
    const int left = centre.x - size.cx / 2, top = centre.y - size.cy / 2;
    DrawBitmap(dc, left, top, shield.picture);

    const ScopedDCState state(dc);
    const ScopedObject font(dc, CreateFont(kShieldFontHeight, FW_BOLD));
    SetBkMode(dc, TRANSPARENT);
    SetTextHalo(dc, CLR_INVALID);
    SetTextColor(dc, shield.whiteText ? kWhite : kBlack);
    RECT face{left, top, left + size.cx, top + size.cy};
    DrawText(dc, AbbreviateStreetName(name), -1, &face, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOCLIP);
}

std::string AbbreviateStreetName(std::string_view name) {
    if (name.find_first_of(kWordBreaks) == name.npos) return std::string(name);
    if (const size_t digit = name.find_first_of("0123456789"); digit != name.npos) {
        name = name.substr(digit, kMaxShieldNumber);
        return std::string(name.substr(0, name.find_first_of(kWordBreaks)));
    }
    constexpr std::string_view kStateHighway = "ST HWY ";
    while (StartsWithNoCase(name, kStateHighway)) name.remove_prefix(kStateHighway.size());
    if (name.empty()) return "";

    const size_t secondWord = name.find_first_of(kWordBreaks) + 1, lastWord = name.find_last_of(kWordBreaks) + 1;
    std::string initials(1, name.front());
    initials += name.substr(secondWord < lastWord ? secondWord : 1, 1);
    return initials += name.substr(lastWord, 1);
}

void DrawOneWayArrow(HDC dc, POINT from, POINT tip) {
    const double angle = std::atan2(double(tip.y) - from.y, double(tip.x) - from.x);
    const auto wing = [&](double turn) {
        return POINT{NearestInt(tip.x - kArrowStroke * std::cos(angle + turn)),
                     NearestInt(tip.y - kArrowStroke * std::sin(angle + turn))};
    };
    const POINT strokes[] = {wing(-kArrowSpread), tip, wing(kArrowSpread)};
    Polyline(dc, strokes, std::size(strokes));
}

void RailwayTicks::Add(POINT from, POINT to, std::vector<POINT>& ends) {
    const double dx = double(to.x) - from.x, dy = double(to.y) - from.y, length = std::hypot(dx, dy);
    if (length == 0) return;
    const POINT half{NearestInt(halfLength * dy / length), NearestInt(-halfLength * dx / length)};
    for (; next <= length; next += kTickSpacing) {
        const POINT middle{NearestInt(from.x + dx * next / length), NearestInt(from.y + dy * next / length)};
        ends.push_back({middle.x + half.x, middle.y + half.y});
        ends.push_back({middle.x - half.x, middle.y - half.y});
    }
    next -= length;
}
