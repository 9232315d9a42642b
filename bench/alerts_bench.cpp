// A thousand alert regions over one city.
#include <cmath>
#include <numbers>
#include <random>

#include "alerts/events/popups.h"
#include "alerts/regions/crossings.h"
#include "alerts/regions/regions.h"
#include "bench/figure.h"
#include "platform/clock.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "tests/support/folders.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/drawing/live_tracks.h"

namespace {

constexpr int kRegions = 1000, kCityMetres = 15'000;

std::mt19937 gRandom(1);

GeoPoint Near(GeoPoint centre, double metres, double angle) {
    const double units = metres * kUnitsPerMetre;
    return {centre.lat + int(units * std::sin(angle)),
            centre.lon + int(units * std::cos(angle) / std::cos(centre.lat * kRadiansPerUnit))};
}

GeoPoint Anywhere() {
    return Near({kDefaultCentreLat, kDefaultCentreLon}, kCityMetres / 2 * std::sqrt(gRandom() % 10'000 / 1e4),
                gRandom());
}

// Circles, rectangles, and polygons and lines of 24 points, 200 to 1,000 m across: a point lies in more than one.
std::vector<AlertRegion> CityRegions() {
    constexpr int kCorners = 24;
    std::vector<AlertRegion> regions;
    for (int i = 0; i < kRegions; ++i) {
        const char shape = "CPRT"[i % 4];
        const GeoPoint centre = Anywhere();
        const double radius = 100 + gRandom() % 400;
        std::vector<GeoPoint> ring;
        for (int corner = 0; corner < kCorners; ++corner)
            ring.push_back(Near(centre, radius * (corner % 2 ? 1 : 0.8), 2 * std::numbers::pi * corner / kCorners));
        regions.push_back(MakeAlertRegion(std::to_string(i), shape,
                                          shape == 'C' || shape == 'R' ? CirclePoints(centre, radius) : ring));
    }
    return regions;
}

// Steps of 15 m, so that now and then one crosses a boundary and adds its line to the list.
void RegionCheck(benchmark::State& state) {
    InstallPictureLibraries(SourcePath("samples/symbols"));
    RunningProgram program({.realClock = true});
    StoreAlertRegions(CityRegions());
    const int track = AddActiveTrack("Van");
    std::vector<std::pair<PositionFix, PositionFix>> steps;
    for (uint32_t i = 0; i < 20'000; ++i) {
        const GeoPoint from = Anywhere(), to = Near(from, 15, i);
        steps.push_back({{i, from.lat, from.lon}, {i + 1, to.lat, to.lon}});
    }
    const Stopwatch watch;
    for (auto _ : state)
        for (const auto& [from, to] : steps) {
            gTrackActivity[track].regionCheckedFix = from;
            CheckTrackAgainstAlertRegions(track, to);
        }
    AtMost("Fix checked against 1,000 regions, with its events",
           watch.Microseconds() / (state.iterations() * steps.size()), 10, "us");

    const Stopwatch saving;
    AddAlertRegion(MakeAlertRegion("More", 'C', CirclePoints(Anywhere(), 100)));
    ForInterest("Region saved beside 1,000 others", saving.Milliseconds(), "ms");

    SetMapScale(kCityMetres);
    PumpMessages();
    RedrawMap();
    const Stopwatch painting;
    UpdateWindow(gMainWindow);
    ForInterest("Map repainted with 1,000 regions in view", painting.Milliseconds(), "ms");
}
BENCHMARK(RegionCheck)->Iterations(1);

// The longest time from a move to the next paint that shows it.
void MovesOverRegions(benchmark::State& state) {
    constexpr int kPerSecond = 500, kSeconds = 5;
    InstallPictureLibraries(SourcePath("samples/symbols"));
    RunningProgram program({.realClock = true});
    StoreAlertRegions(CityRegions());
    SetMapScale(kCityMetres);
    for (int i = 0; i < kPerSecond; ++i) AddActiveTrack("Van" + std::to_string(i));
    PumpMessages();

    std::optional<Stopwatch> waiting;
    double longest = 0;
    SetPaintLayer(Layer::Tracks, [&](HDC dc, const RECT& update) {
        DrawTracksOnMap(dc, update);
        if (waiting) longest = std::max(longest, waiting->Milliseconds());
        waiting.reset();
    });
    const Stopwatch watch;
    int moves = 0;
    for (auto _ : state)
        RunUntil([&] {
            for (; moves < watch.Seconds() * kPerSecond; ++moves) {
                const int track = moves % kPerSecond, step = moves / kPerSecond % 2 * 2;
                MoveTrackTo(track, track * 7919 % gViewWidth + step, track * 104729 % gViewHeight, moves + 1);
                if (!waiting) waiting.emplace();
            }
            return moves >= kPerSecond * kSeconds;
        });
    AtMost("Longest wait for a moved track, 500 a second, 1,000 regions in view", longest, 50, "ms");
}
BENCHMARK(MovesOverRegions)->Iterations(1);

// Each vehicle that moves though it is locked has a window of its own.
void AlarmWindows(benchmark::State& state) {
    constexpr int kVehicles = 300;
    RunningProgram program({.realClock = true});
    for (int i = 0; i < kVehicles; ++i) AddActiveTrack("Van" + std::to_string(i));
    for (auto _ : state) {
        const Stopwatch watch;
        for (int track = 0; track < kVehicles; ++track) ShowAlertPopup(track, "ALARMWATCH");
        AtMost("300 alarm windows opened at once", watch.Milliseconds(), 3000, "ms");
    }
}
BENCHMARK(AlarmWindows)->Iterations(1);

void DeletedAlerts(benchmark::State& state) {
    constexpr int kAlerts = 100'000, kList = 402, kDeleteAll = 397;
    InstallPictureLibraries(SourcePath("samples/symbols"));
    RunningProgram program({.realClock = true});
    const AlertRegion region = MakeAlertRegion("Yard", 'C', CirclePoints(Anywhere(), 100));
    const int track = AddActiveTrack("Van");
    RaiseAlertEvent(track, region, RegionCrossing::Entry, CurrentUnixTime());
    const HWND window = FindDialog("TRACKALERT");
    for (int i = 1; i < kAlerts; ++i) SendDlgItemMessage(window, kList, LB_ADDSTRING, 0, "Van entered Yard");
    PumpMessages();
    for (auto _ : state) {
        AnswerNextMessageBox(IDYES);
        const Stopwatch watch;
        SendMessage(window, WM_COMMAND, kDeleteAll);
        AtMost("100,000 alerts deleted at once", watch.Milliseconds(), 100, "ms");
        if (IsWindow(window)) state.SkipWithError("some alerts are left");
    }
}
BENCHMARK(DeletedAlerts)->Iterations(1);

}  // namespace
