// Lines and names through the platform layer, beside the same lines on QPainter.
#include <QImage>
#include <QPainter>
#include <random>

#include "bench/figure.h"
#include "tests/support/canvas.h"

namespace {

constexpr int kWidth = 1280, kHeight = 900, kLines = 5000, kPoints = 4;

std::vector<POINT> Streets() {
    std::mt19937 random(1);
    std::vector<POINT> points;
    for (int line = 0; line < kLines; ++line) {
        POINT at{LONG(random() % kWidth), LONG(random() % kHeight)};
        for (int i = 0; i < kPoints; ++i) {
            points.push_back(at);
            at = {at.x + LONG(random() % 41) - 20, at.y + LONG(random() % 41) - 20};
        }
    }
    return points;
}

void Polylines(benchmark::State& state) {
    const int width = state.range(0);
    const bool smooth = state.range(1);
    const std::vector<POINT> points = Streets();
    std::vector<QPoint> theirPoints;
    for (const POINT point : points) theirPoints.emplace_back(point.x, point.y);

    Canvas canvas(kWidth, kHeight);
    const ScopedObject pen(canvas.dc, CreatePen(PS_SOLID, width, RGB(90, 90, 120)));
    SetSmoothing(canvas.dc, smooth);
    QImage image(kWidth, kHeight, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setPen(QPen(QColor(90, 90, 120), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setRenderHint(QPainter::Antialiasing, smooth);

    double ours = HUGE_VAL, theirs = HUGE_VAL;
    for (auto _ : state) {
        const Stopwatch layer;
        for (int line = 0; line < kLines; ++line) Polyline(canvas.dc, &points[line * kPoints], kPoints);
        ours = std::min(ours, layer.Seconds());
        const Stopwatch toolkit;
        for (int line = 0; line < kLines; ++line) painter.drawPolyline(&theirPoints[line * kPoints], kPoints);
        theirs = std::min(theirs, toolkit.Seconds());
    }
    AtMost("Polyline through the platform layer, " + std::to_string(width) + (smooth ? " px wide, smooth" : " px wide"),
           ours / theirs, 1.2, "x QPainter");
}
BENCHMARK(Polylines)->ArgsProduct({{1, 7}, {false, true}})->Iterations(10);

void TurnedNames(benchmark::State& state) {
    constexpr int kNames = 200;
    Canvas canvas(kWidth, kHeight);
    SetBkMode(canvas.dc, TRANSPARENT);
    SetTextHalo(canvas.dc, Canvas::kWhite);
    double best = HUGE_VAL;
    for (auto _ : state) {
        const Stopwatch watch;
        for (int i = 0; i < kNames; ++i) {
            const LOGFONT description{.lfHeight = 12, .lfEscapement = i * 17, .lfWeight = FW_BOLD};
            const ScopedObject font(canvas.dc, CreateFontIndirect(&description));
            TextOut(canvas.dc, 100 + i * 5, 400, "Church Street " + std::to_string(i));
        }
        best = std::min(best, watch.Microseconds());
    }
    ForInterest("Street name drawn at an angle, with its halo", best / kNames, "us");
}
BENCHMARK(TurnedNames)->Iterations(10);

}  // namespace
