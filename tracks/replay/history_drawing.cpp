// Draws the span of every replayed track: red up to the cursor, green from there on, with its stops and its symbol.
#include <optional>
#include <utility>
#include <vector>

#include "base/scan.h"
#include "mapengine/draw/primitives.h"
#include "mapobjects/map_places.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/draw.h"
#include "shell/view/operator_notes.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/history/search.h"

namespace {

constexpr int kTextCannotOpen = 696;
constexpr int kFewRecords = 5000;  // a longer span is drawn more roughly
constexpr int kLabelPixels = 12;
constexpr int kSymbolReach = 1200;  // half of the longest label

struct Colours {
    COLORREF edge, fill;
};
constexpr Colours kReplayed{RGB(64, 0, 0), RGB(255, 0, 0)}, kAhead{RGB(0, 64, 0), RGB(0, 255, 0)};

// A vehicle drives the same streets every day, so a long history would paint the same pixels over and over. This
// remembers, by cells of a few pixels, what has been painted. When it forgets, a mark is merely drawn again.
class PaintedMarks {
public:
    explicit PaintedMarks(int records) : slots_(records > kFewRecords ? size_t{1} << kSlotBits : 0) {}

    bool IsNew(POINT at) { return IsNew(at, at); }
    bool IsNew(POINT from, POINT to) {
        if (slots_.empty()) return true;
        const uint64_t key = uint64_t{Cell(from)} << 32 | Cell(to);
        return std::exchange(slots_[key * 0x9E3779B97F4A7C15 >> (64 - kSlotBits)], key) != key;
    }

private:
    static constexpr int kSlotBits = 18;
    static uint32_t Cell(POINT at) { return (uint32_t(at.x >> 2) + 0x8000) << 16 | uint16_t(at.y >> 2); }

    std::vector<uint64_t> slots_;
};

class SpanPainter {
public:
    SpanPainter(HDC dc, const RECT& update) : dc_(dc), update_(update) {}

    // Each part goes on where the last one ended.
    void DrawPart(const HistoryFile& file, int32_t first, int32_t last, Colours colours) {
        const ScopedObject pen(dc_, CreatePen(PS_SOLID, 1, colours.edge));
        const ScopedObject brush(dc_, CreateSolidBrush(colours.fill));
        PaintedMarks marks((last - first) / kFixSize), legs((last - first) / kFixSize);
        file.ForEach(first, last, [&](int32_t, const PositionFix& fix) {
            if (!fix.IsNull()) Draw(fix, marks, legs);
            return true;
        });
    }

    void DrawStopMarks() const {
        PaintedMarks marks(stops_.size());
        for (const POINT at : stops_)
            if (marks.IsNew(at)) DrawLabelledSymbol(dc_, at.x, at.y, 0, kStopMarkSymbol);
    }

private:
    void Draw(const PositionFix& fix, PaintedMarks& marks, PaintedMarks& legs) {
        if (fix.latitude == arrival_.latitude && fix.longitude == arrival_.longitude) return NoteStanding(fix.time);
        const PositionFix before = std::exchange(arrival_, fix);
        const bool first = before.IsNull();
        stopMarked_ = false;
        if (IsOutside(first ? fix : before, fix)) {
            pixel_.reset();
            painted_ = false;
            return;
        }
        const POINT from = pixel_ ? *pixel_ : MapPixel(before), at = MapPixel(fix);
        pixel_ = at;
        const bool near = IsNearRect(at, update_, kMarkReach), painted = near && !marks.IsNew(at);
        // A short leg between two places that are painted already would add nothing to see.
        const bool covered =
            std::exchange(painted_, painted) && painted && IsNearRect(from, {at.x, at.y, at.x, at.y}, kMarkReach);
        if (gReplayDisplayFlags & kJoinFixes && !first && !covered && legs.IsNew(from, at)) DrawLeg(dc_, from, at);
        if (!near || painted) return;
        if (gReplayDisplayFlags & kShowDirection && !first)
            DrawFixArrow(dc_, at, from, at);
        else
            DrawDot(dc_, at, kFixDotRadius);
    }

    // A step of the replay paints a small part of the view, and most of a long span lies far from it.
    bool IsOutside(const PositionFix& before, const PositionFix& fix) const {
        const GeoPoint to{fix.latitude, fix.longitude};
        const GeoPoint from = gReplayDisplayFlags & kJoinFixes ? GeoPoint{before.latitude, before.longitude} : to;
        return !BoxesOverlap(BoxOfSegment(from, to), box_);
    }

    void NoteStanding(uint32_t time) {
        if (stopMarked_ || gStopMarkMinutes <= 0 || (int64_t{time} - arrival_.time) / 60 <= gStopMarkMinutes) return;
        stopMarked_ = true;
        if (const POINT at = MapPixel(arrival_); IsNearRect(at, update_, kMarkReach)) stops_.push_back(at);
    }

    HDC dc_;
    RECT update_;
    const MapBounds box_ = BoxToDraw(update_);
    PositionFix arrival_;         // the first record at the place reached last
    std::optional<POINT> pixel_;  // of the same, once it was needed
    bool painted_ = false;
    bool stopMarked_ = false;
    std::vector<POINT> stops_;
};

void DrawSymbol(HDC dc, const RECT& update, int track, const PositionFix& fix) {
    const TrackRecord& record = gTracks[track];
    const std::string& label = gTrackActivity[track].replayLabel = FindReplayLabel(record.name, fix.time);
    const POINT at = MapPixel(fix);
    if (fix.IsNull() || !IsNearRect(at, update, kSymbolReach)) return;
    DrawLabelledSymbol(dc, at.x, at.y, record.color, record.symbol,
                       record.name + (label.empty() ? "-(R)" : " " + label), track);
}

void DrawHistory(HDC dc, const RECT& update, int track) {
    const HistoryFile file(gTracks[track].name);
    if (!file)
        return PostIncomingMessage(Format(LoadResString(kTextCannotOpen), gTracks[track].name + ".bin"),
                                   kTransientMessage);
    ResolveReplaySpan(track, file);
    const TrackActivity& activity = gTrackActivity[track];
    SetSmoothing(dc, (activity.historyEnd - activity.historyStart) / kFixSize <= kFewRecords);
    SpanPainter painter(dc, update);
    painter.DrawPart(file, activity.historyStart, activity.historyCursor - kFixSize, kReplayed);
    painter.DrawPart(file, activity.historyCursor, activity.historyEnd, kAhead);
    SetSmoothing(dc, true);
    painter.DrawStopMarks();
    if (const auto fix = file.Read(activity.historyCursor)) DrawSymbol(dc, update, track, *fix);
}

}  // namespace

void DrawTrackHistory(HDC dc, const RECT& update) {
    const ScopedDCState state(dc);
    const ScopedObject font(dc, CreateTrackFont(kLabelPixels));
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind == kHistoryTrack && activity.IsActive() && activity.historyCursor >= 0)
            DrawHistory(dc, update, track);
    }
}
