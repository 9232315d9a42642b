// The main window: starting, repainting with many tracks, and doing nothing.
#include "bench/figure.h"
#include "samples/mapwriter/map_writer.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tests/support/folders.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/list/list.h"

namespace {

void AddTracksAllOverTheView(int count) {
    for (int i = 0; i < count; ++i) {
        const int track = AddActiveTrack("Car" + std::to_string(i));
        MoveTrackTo(track, i * 7919 % gViewWidth, i * 104729 % gViewHeight, CurrentUnixTime());
    }
    RefillTrackList();
    PumpMessages();
}

void ProgramStart(benchmark::State& state) {
    const double loading = ProcessorSeconds() * 1e3;  // of this process, its libraries and the toolkit
    InstallSampleTown();
    for (auto _ : state) {
        const Stopwatch watch;
        const RunningProgram program({.width = 1920, .height = 1080});
        AtMost("Start of the program to the painted map", loading + watch.Milliseconds(), 1000, "ms");
    }
}
BENCHMARK(ProgramStart)->Iterations(1);

void MapRepaint(benchmark::State& state) {
    InstallSampleTown();
    InstallPictureLibraries(SourcePath("samples/symbols"));
    const RunningProgram program({.width = 1920, .height = 1080});
    AddTracksAllOverTheView(1000);
    const Stopwatch watch;
    for (auto _ : state) {
        RedrawMap();
        SendMessage(gMainWindow, WM_PAINT);
    }
    AtMost("Repaint over an unchanged base map, 1920 x 1080, 1,000 tracks", watch.Milliseconds() / state.iterations(),
           10, "ms");
}
BENCHMARK(MapRepaint)->Iterations(100);

// Each step draws the base map anew.
void PanAndZoom(benchmark::State& state) {
    InstallSampleTown();
    const RunningProgram program({.width = 1920, .height = 1080});
    AddTracksAllOverTheView(100);
    int step = 0;
    const Stopwatch watch;
    for (auto _ : state) {
        SetMapScale(500 << ++step % 5);
        ShowMapPoint(kDefaultCentreLat + step * 20, kDefaultCentreLon + step * 20);
        PumpMessages();
    }
    ForInterest("Sample town panned and zoomed, 1920 x 1080, each step", watch.Milliseconds() / step, "ms");
}
BENCHMARK(PanAndZoom)->Iterations(50);

void IdleTick(benchmark::State& state) {
    const RunningProgram program;
    AddTracksAllOverTheView(1000);
    const Stopwatch watch;
    for (auto _ : state) {
        AdvanceClock(50);
        SendMessage(gMainWindow, WM_TIMER, kTickTimer);
    }
    AtMost("Tick with nothing to do, 1,000 tracks", watch.Milliseconds() / state.iterations(), 0.2, "ms");
}
BENCHMARK(IdleTick)->Iterations(2000);

}  // namespace
