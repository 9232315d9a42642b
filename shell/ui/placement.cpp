// Finds the place on the map at which a window covers least of the others.
#include "shell/ui/placement.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

#include "model/options.h"
#include "model/track_tables.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kTitleBar = 26;  // it lies outside a window's rectangle
constexpr int kGap = 6, kFreeTop = 58;

std::set<HWND> gKeptInSight;
std::set<HWND> gWaiting;  // until the program is no longer minimised

RECT WithTitleBar(HWND window) {
    RECT rect{};
    GetWindowRect(window, &rect);
    rect.top -= kTitleBar;
    return rect;
}

std::vector<RECT> OtherWindows(HWND window, bool onlyKeptInSight = false) {
    std::vector<RECT> rects;
    for (const HWND other : TopLevelWindows()) {
        const bool hasTitleBar = (GetWindowLong(other, GWL_STYLE) & WS_CAPTION) == WS_CAPTION;
        if (other != window && other != gMainWindow && hasTitleBar && IsWindowVisible(other) && !IsIconic(other) &&
            (!onlyKeptInSight || gKeptInSight.contains(other)))
            rects.push_back(WithTitleBar(other));
    }
    return rects;
}

// Around the vehicle that the map follows.
std::vector<RECT> WatchedPlaces() {
    constexpr int kReach = 40;
    if (!IsTrack(gFollowedTrack)) return {};
    const PositionFix& fix = gTrackActivity[gFollowedTrack].CurrentFix();
    POINT place = MapPixelOf(fix.latitude, fix.longitude);
    if (place.x < 0 || place.y < 0 || place.x >= gViewWidth || place.y >= gViewHeight) return {};
    ClientToScreen(gMainWindow, &place);
    return {{place.x - kReach, place.y - kReach, place.x + kReach, place.y + kReach}};
}

// Hundreds of vehicles may each have a window, and most of these have an edge in common with others.
void AddOnce(std::vector<int>& places, int place) {
    if (std::ranges::count(places, place) == 0) places.push_back(place);
}

int64_t CoveredArea(const RECT& rect, const std::vector<RECT>& others) {
    int64_t area = 0;
    for (const RECT& other : others)
        if (RECT both; IntersectRect(&both, &rect, &other)) area += int64_t{RectWidth(both)} * RectHeight(both);
    return area;
}

}  // namespace

void KeepInSight(HWND window) {
    std::erase_if(gKeptInSight, [](HWND kept) { return !IsWindow(kept); });
    gKeptInSight.insert(window);
}

void PlaceOverMap(HWND window, MapPlace place) {
    const RECT own = WithTitleBar(window);
    const int width = RectWidth(own), height = RectHeight(own);
    POINT first{kGap, std::clamp(gViewHeight - height, 0, kFreeTop)};
    POINT last{std::max(gViewWidth - width - kGap, first.x), std::max(gViewHeight - height - kGap, first.y)};
    ClientToScreen(gMainWindow, &first);
    ClientToScreen(gMainWindow, &last);
    std::vector<int> columns{first.x, (first.x + last.x) / 2, last.x}, rows{first.y, (first.y + last.y) / 2, last.y};
    const POINT wanted{columns[int(place) % 3], rows[int(place) / 3]};

    const std::vector<RECT> others = OtherWindows(window), alarms = OtherWindows(window, true);
    const std::vector<RECT> watched = WatchedPlaces();
    std::vector<RECT> avoided = others;
    avoided.insert(avoided.end(), watched.begin(), watched.end());
    for (const RECT& other : avoided) {
        for (const int x : {other.right + kGap, other.left - kGap - width})
            AddOnce(columns, std::clamp(x, first.x, last.x));
        for (const int y : {other.bottom + kGap, other.top - kGap - height})
            AddOnce(rows, std::clamp(y, first.y, last.y));
    }
    const auto cost = [&](POINT at) {
        const RECT rect{at.x, at.y, at.x + width, at.y + height};
        return std::tuple(CoveredArea(rect, alarms), CoveredArea(rect, others), CoveredArea(rect, watched),
                          std::abs(at.x - wanted.x) + std::abs(at.y - wanted.y));
    };
    POINT best = wanted;
    for (const int x : columns)
        for (const int y : rows)
            if (cost({x, y}) < cost(best)) best = {x, y};
    const RECT rect{best.x, best.y + kTitleBar, best.x + width, best.y + height};
    if (IsRectOnAnyScreen(rect))
        SetWindowPos(window, nullptr, rect.left, rect.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void RestoreWindowRect(HWND window, const RECT& kept) {
    if (!IsRectEmpty(&kept) && IsRectOnAnyScreen(kept))
        MoveWindow(window, kept.left, kept.top, RectWidth(kept), RectHeight(kept));
}

void BringForward(HWND window) {
    FlashWindow(gMainWindow);
    if (IsIconic(gMainWindow) && gShowPopupsMinimised != kOptionOn &&
        !(GetWindowLong(window, GWL_EXSTYLE) & WS_EX_TOPMOST))
        return void(gWaiting.insert(window));
    ShowWindow(window, IsIconic(window) ? SW_SHOWNOACTIVATE : SW_SHOWNA);
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void BringWaitingForward() {
    if (IsIconic(gMainWindow)) return;
    for (const HWND window : std::exchange(gWaiting, {})) BringForward(window);
}
