// Draws the live tracks, and works out which part of a map each of them covers.
#include "tracks/drawing/live_tracks.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <utility>
#include <vector>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/primitives.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/notes.h"
#include "shell/view/main_map.h"
#include "shell/view/reference_map.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/hidden_area.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/history/search.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/queue.h"

namespace {

constexpr COLORREF kGrey = RGB(128, 128, 128);
constexpr int kLabelPixels = 12, kSmallLabelPixels = 7, kReferenceLabelPixels = 10;
constexpr int kTrailDotRadius = 7;
constexpr int kEventSymbol = 19;

// A symbol further than this beyond the top or bottom edge shows nothing of itself or its label.
constexpr int kSymbolReach = 200;
// No pixel beyond this is handed to the drawing calls or computed with.
constexpr int kFarPixels = 32760;

// With thousands of vehicles in sight, a repaint for every report would leave no time for the operator or for the
// reports themselves. So a slow paint is followed by a rest, in which moves are only noted.
constexpr DWORD kSlowPaintMs = 10, kRestPerPaint = 5, kLongestRestMs = 1000;
constexpr size_t kMostNotedRects = 32;
DWORD gRestStart = 0, gRestLength = 0;
std::vector<std::pair<HWND, RECT>> gNotedRects;

void RestAfterPaint(DWORD paintStart) {
    const DWORD now = GetTickCount();
    if (now - paintStart < kSlowPaintMs) return;
    gRestStart = now;
    gRestLength = std::min(kRestPerPaint * (now - paintStart), kLongestRestMs);
}

bool IsResting() {
    return GetTickCount() - gRestStart < gRestLength;
}

// So much has moved that both maps will be painted whole.
bool IsWholeRepaintOwed() {
    return gNotedRects.size() >= kMostNotedRects;
}

void InvalidateAfterRest(HWND window, const RECT& rect) {
    if (IsResting())
        gNotedRects.emplace_back(window, rect);
    else
        InvalidateRect(window, &rect, false);
}

RECT MainViewRect() {
    return {0, 0, gViewWidth, gViewHeight};
}

HFONT CreateMainMapFont() {
    return gSmallTrackSymbols ? CreateTrackFont(kSmallLabelPixels, FW_LIGHT) : CreateTrackFont(kLabelPixels);
}

bool IsLiveWithFix(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return gTracks[track].kind != kHistoryTrack && !IsLinkDown(track) && activity.IsActive() && activity.HasFix();
}

bool IsOnMainMap(int track) {
    return IsLiveWithFix(track) && gTrackActivity[track].listed && !IsHiddenByLineFilter(track);
}

// Both end with the newest fix; empty when they are not shown.
std::span<const PositionFix> Tail(const TrackActivity& activity) {
    return std::span(activity.recentFixes).first(gTrackTailMode == kOptionOn ? activity.recentIndex + 1 : 0);
}

std::span<const PositionFix> Trail(const TrackActivity& activity) {
    return std::span(activity.trailFixes).first(activity.showTrail ? activity.trailIndex + 1 : 0);
}

// The part of `bounds` that the track's symbol, heading arrow and label may cover. Measuring the label for every fix
// would cost more than painting a little too much, so each letter counts as wide as it is high.
RECT CoveredRect(int track, POINT at, const RECT& bounds) {
    if (at.y < bounds.top - kSymbolReach || at.y > bounds.bottom + kSymbolReach || !IsNearRect(at, bounds, kFarPixels))
        return {};
    constexpr int kExtraLetters = 4;  // "-(R)" or "->B "
    const TrackRecord& record = gTracks[track];
    const size_t letters = record.kind == kHistoryTrack
                               ? record.name.size() + gTrackActivity[track].replayLabel.size() + kExtraLetters
                               : std::max(BuildTrackLabelText(track).size(), record.name.size() + kExtraLetters);
    const SIZE symbol = GetTrackBitmapSize(record.symbol);
    const int reach = std::max(symbol.cx, symbol.cy) / 2 + kHeadingLength;
    const int halfWidth = std::max(reach, static_cast<int>(letters + 1) * kLabelPixels / 2);
    RECT covered{at.x - halfWidth, at.y - reach, at.x + halfWidth, at.y + reach + 2 * kLabelPixels};
    return IntersectRect(&covered, &covered, &bounds) ? covered : RECT{};
}

void InvalidateCovered(HWND window, const RECT& view, int track, POINT at) {
    if (const RECT covered = CoveredRect(track, at, view); !IsRectEmpty(&covered)) InvalidateAfterRest(window, covered);
}

void InvalidateLeg(HWND window, const RECT& view, POINT a, POINT b) {
    const auto x = [&](int value) { return std::clamp(value, -2 * kMarkReach, view.right + 2 * kMarkReach); };
    const auto y = [&](int value) { return std::clamp(value, -2 * kMarkReach, view.bottom + 2 * kMarkReach); };
    RECT box{x(std::min(a.x, b.x)), y(std::min(a.y, b.y)), x(std::max(a.x, b.x)), y(std::max(a.y, b.y))};
    InflateRect(&box, kMarkReach, kMarkReach);
    if (IntersectRect(&box, &box, &view)) InvalidateAfterRest(window, box);
}

void DrawTrackSymbol(HDC dc, int track, POINT at, const RECT& update) {
    if (const RECT covered = CoveredRect(track, at, update); IsRectEmpty(&covered)) return;
    const TrackRecord& record = gTracks[track];
    DrawLabelledSymbol(dc, at.x, at.y, record.color, record.symbol, record.name, track);
}

// The pen and brush for the marks of one track.
struct TrackColours {
    TrackColours(HDC dc, COLORREF colour)
        : pen(dc, CreatePen(PS_SOLID, 1, IsDarkColour(colour) ? kGrey : kBlack)), brush(dc, CreateSolidBrush(colour)) {}
    ScopedObject pen, brush;
};

// Marks every fix but the newest.
void DrawWay(HDC dc, std::span<const PositionFix> fixes, int dotRadius, const RECT& update) {
    if (fixes.empty()) return;
    POINT at = MapPixel(fixes.front());
    for (const PositionFix& fix : fixes.subspan(1)) {
        const POINT next = MapPixel(fix);
        if (gTrackDisplayFlags & kJoinFixes) DrawLeg(dc, at, next);
        if (IsNearRect(at, update, kMarkReach)) {
            if (gTrackDisplayFlags & kShowDirection)
                DrawFixArrow(dc, at, at, next);
            else
                DrawDot(dc, at, dotRadius);
        }
        at = next;
    }
}

void DrawTailAndTrail(HDC dc, int track, const RECT& update) {
    const auto tail = Tail(gTrackActivity[track]), trail = Trail(gTrackActivity[track]);
    if (tail.size() < 2 && trail.size() < 2) return;
    const TrackColours colours(dc, gTracks[track].color);
    DrawWay(dc, tail, kFixDotRadius, update);
    DrawWay(dc, trail, kTrailDotRadius, update);
}

// The parts of one track that can be seen.
struct ShownTrack {
    POINT at;
    LabelledSymbol symbol;
    bool withSymbol = false;
    bool withLabel = false;
    std::optional<double> heading;
};

// `hidden` holds the labels of the tracks above this one, and gets its label too.
ShownTrack WhatShows(HDC dc, int track, POINT at, const RECT& update, HiddenArea& hidden) {
    constexpr int kArrowReach = kHeadingLength + 3;
    ShownTrack shown{at};
    if (const auto angle = HeadingAngle(gTrackActivity[track]);
        angle && IsNearRect(at, update, kArrowReach) &&
        !hidden.Holds({at.x - kArrowReach, at.y - kArrowReach, at.x + kArrowReach, at.y + kArrowReach}))
        shown.heading = angle;
    if (const RECT covered = CoveredRect(track, at, update); IsRectEmpty(&covered)) return shown;

    const TrackRecord& record = gTracks[track];
    if (auto symbol = LayOutLabelledSymbol(dc, at, record.color, record.symbol, record.name, track)) {
        shown.withSymbol = !hidden.Holds(symbol->box);
        shown.withLabel = !hidden.Holds(symbol->plate);
        if (shown.withLabel) hidden.Add(symbol->plate);
        shown.symbol = std::move(*symbol);
    }
    return shown;
}

// The topmost first. In a crowd most symbols and labels lie wholly under other labels; those are left out.
std::vector<ShownTrack> ShownTracks(HDC dc, const RECT& update) {
    HiddenArea hidden(update);
    std::vector<ShownTrack> tracks;
    const auto add = [&](int track) {
        if (!IsOnMainMap(track)) return;
        ShownTrack shown = WhatShows(dc, track, MapPixel(SymbolFix(gTrackActivity[track])), update, hidden);
        if (shown.withSymbol || shown.withLabel || shown.heading) tracks.push_back(std::move(shown));
    };
    const int selected = SelectedTrack();
    if (IsTrack(selected)) add(selected);
    for (int track = gTrackCount - 1; track >= 0; --track)
        if (track != selected) add(track);
    return tracks;
}

bool IsInRadiusCircle(const PositionFix& fix) {
    return std::ranges::any_of(gRadiusCircles, [&](const RadiusCircle& circle) {
        return GeoDistance(fix.latitude, fix.longitude, circle.latitude, circle.longitude) <= circle.radius;
    });
}

POINT CentrePixel(const RadiusCircle& circle) {
    return MapPixel({0, circle.latitude, circle.longitude});
}

}  // namespace

void DrawTracksOnMap(HDC dc, const RECT& update) {
    if (!gTruckTypesLoaded) return;
    const ScopedDCState state(dc);
    SetSmoothing(dc, true);
    // All ways first, so that none crosses another track's label.
    for (int track = 0; track < gTrackCount; ++track)
        if (IsOnMainMap(track)) DrawTailAndTrail(dc, track, update);

    const ScopedObject font(dc, CreateMainMapFont());
    const ScopedObject headingPen(dc, CreatePen(PS_SOLID, 2, kBlack));
    const std::vector<ShownTrack> tracks = ShownTracks(dc, update);
    for (const ShownTrack& shown : std::views::reverse(tracks)) {
        if (shown.withSymbol) DrawSymbolAndMarks(dc, shown.symbol);
        if (shown.withLabel) DrawSymbolLabel(dc, shown.symbol);
        if (shown.heading) DrawArrow(dc, shown.at.x, shown.at.y, *shown.heading, kHeadingLength);
    }
    RestAfterPaint(gOverlayPaintStart);
}

void DrawTracksOnReferenceMap(HDC dc, const RECT& update) {
    const DWORD start = GetTickCount();
    const ScopedDCState state(dc);
    SetSmoothing(dc, true);
    const ScopedObject font(dc, CreateTrackFont(kReferenceLabelPixels));
    for (int track = 0; track < gTrackCount; ++track) {
        if (!IsLiveWithFix(track)) continue;
        if (const auto tail = Tail(gTrackActivity[track]); tail.size() > 1) {
            const TrackColours colours(dc, gTracks[track].color);
            for (const PositionFix& fix : tail.first(tail.size() - 1))
                if (const POINT at = ReferenceMapPixel(fix); IsNearRect(at, update, kMarkReach))
                    DrawDot(dc, at, kFixDotRadius);
        }
        DrawTrackSymbol(dc, track, ReferenceMapPixel(SymbolFix(gTrackActivity[track], ReferenceMapPixel)), update);
    }
    RestAfterPaint(start);
}

void DrawPictureTracks(HDC dc, const RECT& all) {
    const ScopedDCState state(dc);
    SetSmoothing(dc, true);
    const ScopedObject font(dc, CreateMainMapFont());
    for (int track = 0; track < gTrackCount; ++track) {
        if (!IsLiveWithFix(track)) continue;
        DrawTailAndTrail(dc, track, all);
        DrawTrackSymbol(dc, track, MapPixel(gTrackActivity[track].CurrentFix()), all);
    }
}

void RepaintPostponedTracks() {
    if (IsResting()) return;
    if (IsWholeRepaintOwed()) {
        RedrawTracks();
        InvalidateRect(gReferenceWindow, nullptr, false);
    }
    for (const auto& [window, rect] : std::exchange(gNotedRects, {})) InvalidateRect(window, &rect, false);
}

void InvalidateTrackOnMap(int track, int x, int y) {
    if (gTracks[track].kind == kHistoryTrack) {  // a replay's step is the operator's own doing, and does not wait
        const RECT covered = CoveredRect(track, {x, y}, MainViewRect());
        InvalidateRect(gMainWindow, &covered, false);
    } else if (!gHistoryMode && !IsWholeRepaintOwed() && !IsHiddenByLineFilter(track)) {
        InvalidateCovered(gMainWindow, MainViewRect(), track, {x, y});
    }
}

void InvalidateTrackOnReferenceMap(int track, int x, int y) {
    if (IsWholeRepaintOwed()) return;
    InvalidateCovered(gReferenceWindow, {0, 0, gReferenceViewWidth, gReferenceViewHeight}, track, {x, y});
}

void InvalidateTrackTail(int track) {
    if (gHistoryMode || IsWholeRepaintOwed()) return;
    for (const auto way : {Tail(gTrackActivity[track]), Trail(gTrackActivity[track])}) {
        if (way.size() < 2) continue;
        for (const auto leg : {way.first(2), way.last(2)})
            InvalidateLeg(gMainWindow, MainViewRect(), MapPixel(leg[0]), MapPixel(leg[1]));
    }
    if (const auto tail = Tail(gTrackActivity[track]); gReferenceWindow && tail.size() == kRecentFixCount) {
        const POINT oldest = ReferenceMapPixel(tail.front());
        InvalidateLeg(gReferenceWindow, {0, 0, gReferenceViewWidth, gReferenceViewHeight}, oldest, oldest);
    }
}

void DrawRadiusCircles(HDC dc) {
    const ScopedDCState state(dc);
    SetSmoothing(dc, true);
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 2, kRed));
    SelectObject(dc, GetStockObject(NULL_BRUSH));
    for (const RadiusCircle& circle : gRadiusCircles) {
        const POINT at = CentrePixel(circle);
        const int radius = MetresToPixels(gMainView, gViewWidth, gViewHeight, TruncateInt(circle.radius));
        if (!IsNearRect(at, {}, kFarPixels) || radius < 0 || radius > 2 * kFarPixels) continue;
        Ellipse(dc, at.x - radius, at.y - radius, at.x + radius, at.y + radius);
    }
}

void BlinkRadiusEvents() {
    if (!gRadiusCirclesShown) return;
    const HDC dc = GetDC(gMainWindow);
    IntersectClipRect(dc, 0, 0, gViewWidth, gViewHeight);
    {
        const ScopedObject font(dc, CreateMainMapFont());
        for (int track = 0; track < gTrackCount; ++track) {
            TrackActivity& activity = gTrackActivity[track];
            if (gHistoryMode || !IsOnMainMap(track) || !IsInRadiusCircle(activity.CurrentFix())) continue;
            const POINT at = MapPixel(SymbolFix(activity));
            // The dark step goes without the label, which would bring the state colour back.
            if (!activity.blinkDark)
                DrawTrackSymbol(dc, track, at, MainViewRect());
            else if (IsNearRect(at, MainViewRect(), kSymbolReach))
                DrawLabelledSymbol(dc, at.x, at.y, kBlack, gTracks[track].symbol);
            activity.blinkDark = !activity.blinkDark;
        }
        for (RadiusCircle& circle : gRadiusCircles) {
            if (const POINT at = CentrePixel(circle); IsNearRect(at, MainViewRect(), kSymbolReach))
                DrawLabelledSymbol(dc, at.x, at.y, circle.color, kEventSymbol, "EVENT");
            circle.color = circle.color == kRed ? kBlack : kRed;
        }
    }
    ReleaseDC(gMainWindow, dc);
}

void ShowNearestTrack() {
    const PositionFix mark{0, gMapCentreLat, gMapCentreLon};
    int nearest = -1, shortest = INT32_MAX;
    for (int track = 0; track < gTrackCount; ++track) {
        if (!IsLiveWithFix(track)) continue;
        const int metres = TruncateInt(MetresBetween(mark, gTrackActivity[track].CurrentFix()));
        if (metres >= shortest) continue;
        nearest = track;
        shortest = metres;
    }
    ShowTrackOnMap(nearest);
}
