// Draws the segments of a version-2 map style by style and offers each piece of them as a label.
#include "mapengine/version2/drawing2.h"

#include <cstdlib>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/legend.h"
#include "mapengine/streets/labels.h"
#include "mapengine/streets/lines.h"
#include "mapengine/version2/map_files2.h"

namespace {

constexpr int kMinorBandWidth = 12;
constexpr int kBandWidth = 14;
constexpr int kBandCentreWidth = 10;
constexpr int kLeastTickHalfLength = 3;
constexpr int kLevelOfWideLinesOnly = 2;
constexpr int kLeastCodeOfWideLine = 2;

class SegmentPainter {
public:
    SegmentPainter(const std::string& basePath, const std::string& legendPath, const StreetDrawing& drawing)
        : drawing_(drawing),
          files_(basePath),
          legend_(legendPath),
          labels_(MapVersion::Two, basePath, drawing),
          lines_(drawing),
          bandCentres_(drawing),
          metresPerPixel_(PixelsToMetres(drawing.view, drawing.width, drawing.height, 1)) {}

    int DrawMap() {
        if (!files_.Valid() || !legend_.Valid()) return 0;
        int stop = 0, styleIndex = -1;
        files_.ForEachSegment(lines_.UpdateBox(), [&](const MapSegment& segment, const MapCell& cell) {
            if (segment.style != styleIndex) {
                Flush();
                style_ = legend_.Style(styleIndex = segment.style);
            }
            if (!style_.VisibleAt(metresPerPixel_)) return false;
            DrawSegment(segment, cell);
            stop = CheckMapAbort();
            return stop != 0;
        });
        Flush();
        bandCentres_.Draw(kBandCentreWidth, kWhite);
        return stop;
    }

private:
    bool IsRailway() const { return style_.streetClass == kRailwayClass; }
    bool IsBand() const { return drawing_.wide && !IsRailway(); }

    void Flush() {
        if (IsBand()) {
            lines_.Draw(style_.widthCode == 0 ? kMinorBandWidth : kBandWidth, style_.lineColour);
        } else {
            lines_.Draw(std::min(style_.widthCode + 1, kMaxLineWidth), style_.lineColour);
            if (style_.widthCode >= kCodeOfLineWithCentre) lines_.Draw(1, style_.centreColour);
        }
        lines_.Clear();
    }

    // Leaves out the points that lie within a pixel of the one before.
    void ProjectThinned() {
        pixels_.clear();
        const auto withinPixel = [&](int32_t a, int32_t b) {
            return std::abs(double(a) - b) < drawing_.view.latUnitsPerPixel;
        };
        for (const SegmentPoint* kept = nullptr; const SegmentPoint& point : points_) {
            const bool close = kept && withinPixel(point.position.lat, kept->position.lat) &&
                               withinPixel(point.position.lon, kept->position.lon);
            if (close && &point != &points_.back()) continue;
            lines_.Project(point.position, pixels_);
            kept = &point;
        }
    }

    void DrawSegment(const MapSegment& segment, const MapCell& cell) {
        ReadSegmentPoints(files_.points.Bytes(), segment, cell, files_.index.Multiplier(), points_);
        ProjectThinned();
        if (IsRailway() && !segment.numbered) {
            lines_.AddRailway(pixels_, kLeastTickHalfLength + style_.widthCode);
        } else {
            lines_.Add(pixels_);
        }
        if (IsBand()) bandCentres_.Add(pixels_);
        OfferLabels(segment);
    }

    void OfferLabels(const MapSegment& segment) {
        if (drawing_.labelLevel >= kLevelOfWideLinesOnly && style_.widthCode < kLeastCodeOfWideLine) return;
        const uint8_t streetClass = IsRailway() ? kPathClass : style_.streetClass;
        if (!labels_.Wants(segment.streetKey, streetClass, drawing_.labelLevel == 0)) return;
        for (size_t i = 1; i < pixels_.size(); ++i) {
            StreetLabelEntry label{segment.streetKey, streetClass,    segment.kind,
                                   style_.lineColour, pixels_[i - 1], pixels_[i]};
            if (ClipToRect(label.from, label.to, {0, 0, drawing_.width - 1, drawing_.height - 1}))
                labels_.AddStreetLabel(label);
        }
    }

    const StreetDrawing& drawing_;
    const SegmentFiles files_;
    const Legend legend_;
    StreetLabelCollector labels_;
    StreetLines lines_;
    StreetLines bandCentres_;  // drawn last, so that crossings join
    const int metresPerPixel_;
    StreetStyleRecord style_;
    std::vector<SegmentPoint> points_;
    std::vector<POINT> pixels_;
};

}  // namespace

int DrawMapLayers(const std::string& basePath, const std::string& legendPath, const StreetDrawing& drawing,
                  HDC second) {
    const int stop = SegmentPainter(basePath, legendPath, drawing).DrawMap();
    BlitRect(drawing.dc, second, drawing.update);
    return stop;
}

int DrawMapNames(HWND window, HDC dc, bool centred) {
    return DrawCollectedLabels(MapVersion::Two, window, dc, centred);
}

void ClearMapNames(HWND window) {
    ClearCollectedLabels(MapVersion::Two, window);
}
