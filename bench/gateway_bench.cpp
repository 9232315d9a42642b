// A large organisation behind the gateway: its log-in, and the flood of its positions.
#include <algorithm>

#include "bench/figure.h"
#include "platform/clock.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/mainwindow/mainwindow.h"
#include "shell/mainwindow/steps.h"
#include "tests/support/gateway.h"
#include "tracks/track_list.h"
#include "tracks/track_tables.h"

namespace {

constexpr int kTracks = 10000;

// A grid of a hundred by a hundred vehicles, 300 m apart: some 200 of them are in view.
StandInOrganisation LargeOrganisation() {
    constexpr int32_t kSpacing = 1000;
    StandInOrganisation organisation = SmallOrganisation();
    const StandInTrack model = organisation.tracks.front();
    organisation.tracks.assign(kTracks, model);
    for (int i = 0; i < kTracks; ++i) {
        StandInTrack& track = organisation.tracks[i];
        track.name = "Car" + std::to_string(i * 7919 % kTracks);
        track.unit.fix.latitude += (i / 100 - 50) * kSpacing;
        track.unit.fix.longitude += (i % 100 - 50) * kSpacing;
    }
    return organisation;
}

void LogIn(ProgramWithServer& program, benchmark::State& state) {
    ResumeClock();
    program.BeginLogIn();
    if (!RunUntil([] { return IsLoginComplete() && ListedTracks().size() == kTracks; }))
        state.SkipWithError("no log-in");
    PumpMessages();
}

void GatewayLogin(benchmark::State& state) {
    InstallSampleTown();
    ProgramWithServer program(LargeOrganisation());
    const Stopwatch watch;
    for (auto _ : state) LogIn(program, state);
    AtMost("Log-in with 10,000 tracks, listed and drawn", watch.Seconds(), 3, "s");
}
BENCHMARK(GatewayLogin)->Iterations(1);

void GatewayPositions(benchmark::State& state) {
    constexpr int kRounds = 10;
    InstallSampleTown();
    ProgramWithServer program(LargeOrganisation());
    LogIn(program, state);

    Stopwatch sinceTick;
    double longestGap = 0;
    SetStep(TickStep::CheckLineDepartures, [&] {
        longestGap = std::max(longestGap, sinceTick.Milliseconds());
        sinceTick = {};
    });
    std::vector<StandInTrack>& tracks = program.server.Organisation().tracks;
    for (int round = 0; round < kRounds; ++round)
        for (StandInTrack& track : tracks) {
            const UnitFix& last = track.unit.fix;
            program.server.MoveTrack(track, {last.time + 1, last.latitude + 100, last.longitude + 100, 50, 22});
        }
    const int lastTrack = FindTrackByName(tracks.back().name, kGatewayTrack);
    const Stopwatch watch;
    sinceTick = {};
    for (auto _ : state)
        RunUntil([&] { return uint32_t(gTrackActivity[lastTrack].historyCursor) == tracks.back().unit.fix.time; },
                 60000);
    AtLeast("Gateway positions applied", kRounds * kTracks / watch.Seconds(), 10000, "per s");
    AtMost("Longest time between two ticks meanwhile", longestGap, 100, "ms");
    SetStep(TickStep::CheckLineDepartures, [] {});
}
BENCHMARK(GatewayPositions)->Iterations(1);

}  // namespace
