// A large organisation behind the gateway: its log-in, and the flood of its positions.
#include "alerts/regions/regions.h"
#include "bench/fleet.h"
#include "platform/clock.h"
#include "tracks/list/list.h"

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
    constexpr int kRate = 10000, kSteadyFixes = 4 * kRate, kFloodFixes = 6 * kRate;
    ProgramWithFleet program(kTracks, mapWidth);
    program.Displace(metresAway);
    LogIn(program, state);
    DbClient client;
    client.LogIn();
    for (int i = 0; i < kTracks; ++i) client.Send("$C," + FleetName(i) + "\r\n");
    client.TakeLines();

    int lines = 0;
    const auto told = [&](int fixes) { return (lines += CountAndDropLines(client)) == fixes; };
    const auto longestGapUntil = [&](const std::function<bool()>& done) {
        const TickGaps gaps;
        if (!RunUntil(done, 60000)) state.SkipWithError("lines were lost");
        return gaps.LongestMilliseconds();
    };
    for (auto _ : state) {
        const Stopwatch steady;
        const double steadyGap = longestGapUntil([&] {
            program.DriveUpTo(std::min(int(steady.Seconds() * kRate), kSteadyFixes));
            return told(kSteadyFixes);
        });
        program.DriveUpTo(kSteadyFixes + kFloodFixes);
        const Stopwatch flood;
        const double floodGap = longestGapUntil([&] { return told(kSteadyFixes + kFloodFixes); });
        AtLeast("Gateway positions of 10,000 tracks applied and passed to a client, " + where,
                kFloodFixes / flood.Seconds(), kRate, "per s");
        ForInterest(kLongestTickGap, floodGap, "ms");
        AtMost("    longest time between two ticks at a steady 10,000 a second", steadyGap, 100, "ms");
    }
}
BENCHMARK_CAPTURE(GatewayPositions, SomeInView, "200 in view", kSomeInView, 0)->Iterations(1);
BENCHMARK_CAPTURE(GatewayPositions, AllInView, "all in view", kAllInView, 0)->Iterations(1);
BENCHMARK_CAPTURE(GatewayPositions, OffTheMap, "all far off the map", kAllInView, 8000)->Iterations(1);

}  // namespace
