// Draws the streets of a version-3 map style by style and offers their straight stretches as labels.
#include "mapengine/version3/drawing3.h"

#include <cmath>

#include "mapengine/draw/primitives.h"
#include "mapengine/legend.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/streets/labels.h"
#include "mapengine/streets/lines.h"
#include "mapengine/version3/map_files3.h"

namespace {

constexpr int kMetresPerWidthCode = 3;
constexpr int kTickHalfLength = 3;
constexpr double kNamedShareOfLimit = 0.333;  // from there to its switch-off limit a style has no names
constexpr double kTanOfStraight = 0.0874887;  // a stretch goes on while the street turns by 5 degrees at most

struct StreetPens {
    int casing = 0;
    int centre = 0;  // 0: none
};

StreetPens PensFor(const StreetStyleRecord& style, const StreetDrawing& drawing, bool named) {
    if (!drawing.wide || style.streetClass == kRailwayClass) {
        return {std::min(style.widthCode + 1, kMaxLineWidth), style.widthCode == kCodeOfLineWithCentre ? 1 : 0};
    }
    const bool minor = style.widthCode == 0;
    const int least = named ? (minor ? 12 : 14) : (minor ? 4 : 10);
    const int metres = (style.widthCode + 1) * kMetresPerWidthCode;
    const int width = std::max(MetresToPixels(drawing.view, drawing.width, drawing.height, metres), least);
    return {width, width - (minor ? 2 : 6)};
}

bool GoesStraightOn(POINT direction, POINT step) {
    const double along = double(direction.x) * step.x + double(direction.y) * step.y;
    const double across = double(direction.x) * step.y - double(direction.y) * step.x;
    return along > 0 && std::abs(across) <= kTanOfStraight * along;
}

class StreetPainter {
public:
    StreetPainter(const std::string& basePath, const StreetDrawing& drawing, int passes)
        : drawing_(drawing),
          passes_(passes),
          lines_(drawing),
          metresPerPixel_(PixelsToMetres(drawing.view, drawing.width, drawing.height, 1)) {
        if (passes & kCasingPass) labels_.emplace(MapVersion::Three, basePath, drawing);
    }

    int DrawMap(const MapIndex& index, ByteSpan streets, const Legend& legend) {
        std::optional<MapIndexRecord> previous;
        int stop = 0;
        for (size_t number = 0; stop == 0;) {
            const std::optional<MapIndexRecord> chunk = index.NextIndexRecord(number, lines_.UpdateBox());
            if (!chunk) break;
            if (!previous || chunk->style != previous->style) BeginStyle(legend.Style(chunk->style));
            if (style_.VisibleAt(metresPerPixel_)) stop = DrawStreetChunk(StreetPartReader(streets, *chunk));
            previous = chunk;
        }
        Flush();
        return stop;
    }

private:
    void BeginStyle(const StreetStyleRecord& style) {
        Flush();
        style_ = style;
        const bool fading =
            style.visibility == kVisibleBelowLimit && metresPerPixel_ >= style.switchOffLimit * kNamedShareOfLimit;
        named_ = drawing_.labelLevel != 0 && !fading;
    }

    void Flush() {
        const StreetPens pens = PensFor(style_, drawing_, named_);
        if (passes_ & kCasingPass) lines_.Draw(pens.casing, style_.lineColour);
        if ((passes_ & kCentrePass) && pens.centre > 0) lines_.Draw(pens.centre, style_.centreColour);
        lines_.Clear();
    }

    int DrawStreetChunk(StreetPartReader reader) {
        bool labelled = false;
        while (reader.Next(part_)) {
            if (part_.startsPolyline) {
                if (const int stop = CheckMapAbort()) return stop;
                labelled = labels_ && labels_->Wants(part_.nameOffset, style_.streetClass, !named_);
            }
            if (!BoxesOverlap(part_.box, lines_.UpdateBox())) continue;
            pixels_.clear();
            for (GeoPoint point : part_.Points()) lines_.Project(point, pixels_);
            if (style_.streetClass == kRailwayClass) {
                lines_.AddRailway(pixels_, kTickHalfLength);
            } else {
                lines_.Add(pixels_);
            }
            if (labelled) OfferStretches();
        }
        return 0;
    }

    void OfferStretches() {
        StreetLabelEntry label{part_.nameOffset, style_.streetClass, part_.kind, style_.lineColour};
        POINT direction{};
        for (size_t i = 1; i < pixels_.size(); ++i) {
            POINT from = pixels_[i - 1], to = pixels_[i];
            if (!ClipToRect(from, to, {0, 0, drawing_.width - 1, drawing_.height - 1})) continue;
            const POINT step{to.x - from.x, to.y - from.y};
            if (from != label.to || !GoesStraightOn(direction, step)) {
                label.from = from;
                direction = step;
            }
            label.to = to;
            labels_->AddStreetLabel(label);
        }
    }

    const StreetDrawing& drawing_;
    const int passes_;
    StreetLines lines_;
    const int metresPerPixel_;
    std::optional<StreetLabelCollector> labels_;
    StreetStyleRecord style_;
    bool named_ = false;
    StreetPart part_;
    std::vector<POINT> pixels_;
};

}  // namespace

int DrawVectorStreets(const std::string& basePath, const std::string& legendPath, const StreetDrawing& drawing,
                      int passes) {
    StreetPainter painter(basePath, drawing, passes);
    const Legend legend(legendPath);
    if (!legend.Valid()) return 0;
    const MapFile streets = OpenMapFile(basePath + ".streets");
    return painter.DrawMap(MapIndex(OpenMapFile(basePath + ".index")), streets.Bytes(), legend);
}

int DrawStreetLabels(HWND window, HDC dc, bool centred) {
    return DrawCollectedLabels(MapVersion::Three, window, dc, centred);
}

void ClearStreetLabels(HWND window) {
    ClearCollectedLabels(MapVersion::Three, window);
}
