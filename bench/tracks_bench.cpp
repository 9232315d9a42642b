// A large fleet on the map, and a very long history.
#include <random>

#include "alerts/regions/regions.h"
#include "bench/figure.h"
#include "model/options.h"
#include "samples/mapwriter/map_writer.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tests/support/folders.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/drawing/fixes.h"
#include "tracks/history/search.h"
#include "tracks/replay/replay.h"

namespace {

constexpr int kFleet = 10'000, kLongHistory = 1'000'000;
constexpr uint32_t kStart = 1'600'000'000;

// Small circles all over the view: about one fix in 70 adds a line to the alert list.
void AddRegions(int count, std::mt19937& random) {
    const double metres = PixelsToMetres(gMainView, gViewWidth, gViewHeight, 1);
    std::vector<AlertRegion> regions;
    for (int i = 0; i < count; ++i) {
        const GeoPoint centre = MapPointAt({int(random() % gViewWidth), int(random() % gViewHeight)});
        regions.push_back(MakeAlertRegion(std::to_string(i), 'C', CirclePoints(centre, metres)));
    }
    StoreAlertRegions(std::move(regions));
}

// Every vehicle is in sight and every fix moves its symbol. The message loop gets a turn every 1,000 fixes, which is
// some 10 ms; the gateway link gives it one every 30 ms.
void FleetPositions(benchmark::State& state) {
    InstallSampleTown();
    InstallPictureLibraries(SourcePath("samples/symbols"));
    RunningProgram program({.realClock = true});
    std::mt19937 random(1);
    std::vector<POINT> places;
    for (int i = 0; i < kFleet; ++i) {
        AddActiveTrack("Van" + std::to_string(i));
        places.push_back({int(random() % gViewWidth), int(random() % gViewHeight)});
    }
    AddRegions(1000, random);
    int round = 0;
    const auto moveAll = [&] {
        ++round;
        for (int track = 0; track < kFleet; ++track) {
            MoveTrackTo(track, places[track].x + round % 2 * 10, places[track].y, kStart + round);
            if (track % 1000 == 0) PumpMessages();
        }
    };
    moveAll();  // creates the files
    const Stopwatch watch;
    for (auto _ : state) moveAll();
    AtLeast("Fixes applied, recorded and shown, 10,000 tracks in view, 1,000 regions",
            state.iterations() * kFleet / watch.Seconds(), 100'000, "per s");
    RedrawMap();
    const Stopwatch paint;
    UpdateWindow(gMainWindow);
    ForInterest("Map repainted with 10,000 labelled tracks in view", paint.Milliseconds(), "ms");
    AtMost("Memory of the whole program with 10,000 tracks", ResidentMegabytes(), 150, "MB");
}
BENCHMARK(FleetPositions)->Iterations(110);

// Years of driving a grid of streets that fills the view.
int AddLongHistory() {
    constexpr int kBlock = 40, kStep = 8;
    std::mt19937 random(1);
    std::vector<PositionFix> fixes;
    POINT at{10 * kBlock, 10 * kBlock}, heading{};
    const auto noise = [&] { return int(random() % 3) - 1; };
    for (uint32_t i = 0; i < kLongHistory; ++i) {
        if (i % (kBlock / kStep) == 0) do {
                const int way = random() % 2 ? 1 : -1;
                heading = random() % 2 ? POINT{way, 0} : POINT{0, way};
            } while (!IsPointInMapView({at.x + kBlock * heading.x, at.y + kBlock * heading.y}));
        at = {at.x + kStep * heading.x, at.y + kStep * heading.y};
        fixes.push_back(FixAtPixel(at.x + noise(), at.y + noise(), kStart + 30 * i));
    }
    WriteHistory("Van", fixes);
    return AddActiveTrack("Van", kHistoryTrack);
}

void LongHistory(benchmark::State& state) {
    RunningProgram program;
    const int track = AddLongHistory();
    gTrackActivity[track].fixSource = kSpanWholeFile;
    gTrackActivity[track].historyCursor = kLongHistory / 2 * kFixSize;
    ShowReplayRecord(track);
    PumpMessages();

    uint32_t time = kStart;
    const Stopwatch search;
    for (auto _ : state) benchmark::DoNotOptimize(FindHistoryOffsetByTime("Van", time += 29'989));
    AtMost("History of 1 million fixes searched by time", search.Milliseconds() / state.iterations(), 1, "ms");

    for (const auto& [flags, form] : {std::pair{0, "dots"}, {kShowDirection | kJoinFixes, "joined arrows"}}) {
        gReplayDisplayFlags = flags;
        RedrawMap();
        const Stopwatch paint;
        PumpMessages();
        AtMost(std::string("History of 1 million fixes drawn as ") + form, paint.Milliseconds(), 200, "ms");
    }

    gReplayDisplayFlags = 0;
    RedrawMap();
    PumpMessages();
    const Stopwatch step;
    ReplayStepForward(track);
    PumpMessages();
    AtMost("History of 1 million fixes replayed by one step", step.Milliseconds(), 20, "ms");
}
BENCHMARK(LongHistory)->Iterations(1000);

}  // namespace
