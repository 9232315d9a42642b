// A large organisation behind the gateway: its log-in, and the flood of its positions.
#include "alerts/regions.h"
#include "bench/fleet.h"
#include "platform/clock.h"
#include "tracks/track_list.h"

namespace {

constexpr int kTracks = 10000;

void LogIn(ProgramWithServer& program, benchmark::State& state) {
    ResumeClock();
    program.BeginLogIn();
    if (!RunUntil([] { return IsLoginComplete() && ListedTracks().size() == kTracks; }) || AlertRegions().empty())
        state.SkipWithError("no log-in");
    PumpMessages();
}

void GatewayLogin(benchmark::State& state) {
    ProgramWithFleet program(kTracks);
    const Stopwatch watch;
    for (auto _ : state) LogIn(program, state);
    AtMost("Log-in with 10,000 tracks, all listed and drawn", watch.Seconds(), 3, "s");
}
BENCHMARK(GatewayLogin)->Iterations(1);

// A database client follows every vehicle, so each fix has its address looked up.
void GatewayPositions(benchmark::State& state, const std::string& where, int mapWidth, int metresAway) {
    constexpr int kRounds = 10;
    ProgramWithFleet program(kTracks, mapWidth);
    program.Displace(metresAway);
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
    AtLeast("Gateway positions of 10,000 tracks applied and passed to a client, " + where, lines / watch.Seconds(), 10000, "per s");
    AtMost(kLongestTickGap, gaps.LongestMilliseconds(), 100, "ms");
}
BENCHMARK_CAPTURE(GatewayPositions, SomeInView, "200 in view", kSomeInView, 0)->Iterations(1);
BENCHMARK_CAPTURE(GatewayPositions, AllInView, "all in view", kAllInView, 0)->Iterations(1);
BENCHMARK_CAPTURE(GatewayPositions, OffTheMap, "all far off the map", kAllInView, 8000)->Iterations(1);

}  // namespace
