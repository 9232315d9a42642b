// A large organisation behind the gateway: its log-in, and the flood of its positions.
#include "alerts/regions.h"
#include "bench/fleet.h"
#include "platform/clock.h"
#include "tracks/track_list.h"

namespace {

constexpr int kTracks = 10000;

std::string InView(const benchmark::State& state) {
    return state.range() == kAllInView ? ", all in view" : ", 200 in view";
}

void LogIn(ProgramWithServer& program, benchmark::State& state) {
    ResumeClock();
    program.BeginLogIn();
    if (!RunUntil([] { return IsLoginComplete() && ListedTracks().size() == kTracks; }) || AlertRegions().empty())
        state.SkipWithError("no log-in");
    PumpMessages();
}

void GatewayLogin(benchmark::State& state) {
    ProgramWithFleet program(kTracks, state.range());
    const Stopwatch watch;
    for (auto _ : state) LogIn(program, state);
    AtMost("Log-in with 10,000 tracks, listed and drawn" + InView(state), watch.Seconds(), 3, "s");
}
BENCHMARK(GatewayLogin)->Arg(kSomeInView)->Arg(kAllInView)->Iterations(1);

// A database client follows every vehicle, so each fix has its address looked up.
void GatewayPositions(benchmark::State& state) {
    constexpr int kRounds = 10;
    ProgramWithFleet program(kTracks, state.range());
    LogIn(program, state);
    DbClient client;
    client.LogIn();
    for (int i = 0; i < kTracks; ++i) client.Send("$C," + FleetName(i) + "\r\n");
    client.TakeLines();

    program.Drive(kRounds);
    const Stopwatch watch;
    const TickGaps gaps;
    int lines = 0;
    const auto allTold = [&] { return (lines += CountAndDropLines(client)) == kRounds * kTracks; };
    for (auto _ : state) RunUntil(allTold, 60000);
    AtLeast("Gateway positions applied and passed on" + InView(state), lines / watch.Seconds(), 10000, "per s");
    AtMost("Longest time between two ticks meanwhile", gaps.LongestMilliseconds(), 100, "ms");
}
BENCHMARK(GatewayPositions)->Arg(kSomeInView)->Arg(kAllInView)->Iterations(1);

}  // namespace
