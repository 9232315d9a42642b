// The track list of a large organisation: refilling it and scrolling through it.
#include "bench/figure.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"

namespace {

constexpr int kTracks = 10000;

// In an order that gives the sort nothing for free.
void AddFleet() {
    for (int i = 0; i < kTracks; ++i) AddActiveTrack("Vehicle " + std::to_string(i * 7919 % kTracks));
    RefillTrackList();
    SelectTrackInList(kTracks - 1);
    PumpMessages();
}

void TrackListRefill(benchmark::State& state) {
    RunningProgram program;
    AddFleet();
    const Stopwatch watch;
    for (auto _ : state) {
        RefillTrackList();
        UpdateWindow(GetDlgItem(gTrackListWindow, kTrackListBox));
    }
    AtMost("List of 10,000 tracks refilled and painted", watch.Milliseconds() / state.iterations(), 50, "ms");
}
BENCHMARK(TrackListRefill)->Iterations(20);

void TrackListScrolling(benchmark::State& state) {
    RunningProgram program;
    AddFleet();
    const HWND list = GetDlgItem(gTrackListWindow, kTrackListBox);
    int top = 0;
    const Stopwatch watch;
    for (auto _ : state) {
        SendMessage(list, LB_SETTOPINDEX, top += 45);
        UpdateWindow(list);
        PumpMessages();
    }
    AtMost("List of 10,000 tracks scrolled by a page (smooth: 60 a second)", watch.Milliseconds() / state.iterations(),
           16, "ms");
}
BENCHMARK(TrackListScrolling)->Iterations(200);

}  // namespace
