// One live position, from the body of its frame to the moved track and the client's line.
#include "bench/figure.h"
#include "integration/plugins/host.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "samples/mapwriter/map_writer.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "unitcomm/messages/dispatcher.h"

namespace {

constexpr int kPositionsPerRound = 200;

// Every point of the sample town's streets.
std::vector<GeoPoint> StreetPoints() {
    std::vector<GeoPoint> points;
    for (const TownBlock& block : SampleTown().blocks)
        points.insert(points.end(), block.points.begin(), block.points.end());
    return points;
}

// Clients get the place in their line, plug-ins the same line without it. Painting and reading lie between the rounds.
void LivePosition(benchmark::State& state, bool withPlace) {
    InstallSampleTown();
    LoggedInProgram program;
    DbClient client;
    if (withPlace)
        client.LogInAndFollow("Car1");
    else
        gPluginTable.emplace_back().deliverMessage = [](const char* line) { benchmark::DoNotOptimize(line); };
    const int track = FindTrackByName("Car1", kGatewayTrack);
    const std::vector<GeoPoint> points = StreetPoints();
    uint32_t count = 0, lines = 0;
    double microseconds = 0;
    for (auto _ : state) {
        for (int position = 0; position < kPositionsPerRound; ++position, ++count) {
            const GeoPoint point = points[count * 7 % points.size()];
            const std::string report = UnitPositionReport({CurrentUnixTime() + count, point.lat, point.lon, 50, 45});
            const Stopwatch watch;
            DispatchUnitMessage(kGatewaySource, report, track);
            microseconds += watch.Microseconds();
        }
        RunTicks();
        if (withPlace) lines += client.TakeLines().size();
    }
    if (withPlace && lines < count) state.SkipWithError("lines were lost");
    AtMost(withPlace ? "Live position from frame body to applied fix and line, with the place text"
                     : "Live position from frame body to applied fix and line, without the place text",
           microseconds / count, withPlace ? 100 : 20, "us");
}
BENCHMARK_CAPTURE(LivePosition, WithoutPlace, false)->Iterations(100);
BENCHMARK_CAPTURE(LivePosition, WithPlace, true)->Iterations(100);

}  // namespace
