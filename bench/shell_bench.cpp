// The main window: starting, repainting with many tracks, and doing nothing.
#include "bench/figure.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/mainwindow/mainwindow.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/track_list.h"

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
    InstallSampleTown();
    for (auto _ : state) {
        const Stopwatch watch;
        const RunningProgram program({.width = 1920, .height = 1080});
        AtMost("Start to the painted map", watch.Milliseconds(), 1000, "ms");
    }
}
BENCHMARK(ProgramStart)->Iterations(1);

void MapRepaint(benchmark::State& state) {
    InstallSampleTown();
    const RunningProgram program({.width = 1920, .height = 1080});
    AddTracksAllOverTheView(1000);
    const Stopwatch watch;
    for (auto _ : state) {
        RedrawMap();
        SendMessage(gMainWindow, WM_PAINT);
    }
    AtMost("Map repaint, 1920 x 1080, 1,000 tracks", watch.Milliseconds() / state.iterations(), 10, "ms");
}
BENCHMARK(MapRepaint)->Iterations(100);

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
