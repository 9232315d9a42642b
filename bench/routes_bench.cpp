// A long route, and a large bus company with its diagram open.
#include "base/geo/projection.h"
#include "bench/bus_lines.h"
#include "bench/figure.h"
#include "bench/fleet.h"
#include "integration/clients/server.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/diagram.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "samples/standin/organisation.h"
#include "shell/main_window/commands.h"
#include "tests/support/bus_lines.h"
#include "tests/support/db_client.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"

namespace {

constexpr int kBuses = 1000;
constexpr double kStepMetres = 40;

// Northward in a zigzag.
GeoPoint LongWay(int point) {
    return North(kStepMetres * point, point % 2 * 10);
}

// The worst cases: the search passes every segment, and finds the last or none.
void RouteCheck(benchmark::State& state) {
    constexpr int kPoints = 2000;
    const RunningProgram program;
    WriteRouteFile(RouteFileName(kOutward), LongRoute(kOutward, kPoints, LongWay));
    const int track = AddActiveTrack("Bus");
    const GeoPoint place = North(kStepMetres * (kPoints - 2), state.range());
    const Stopwatch watch;
    for (auto _ : state) {
        ResetRouteProgress(gTrackActivity[track]);
        gTrackActivity[track].routeActive = 1;
        CheckTrackOnRoute(track, place.lat, place.lon, 1, kOutward);
    }
    AtMost(state.range() ? "    a vehicle far from it" : "Check against a route of 2,000 points, at its end",
           watch.Microseconds() / state.iterations(), 100, "us");
}
BENCHMARK(RouteCheck)->Arg(0)->Arg(1000)->Iterations(20000);

void BusCompanyAtWork(benchmark::State& state) {
    constexpr int kSeconds = 25;
    ProgramWithFleet program(kBuses);
    program.server.Organisation().users[0].level = kServerLevel;
    program.LogIn();
    WriteLines([](int, int point) { return LongWay(point); });
    for (auto _ : state) {
        const Stopwatch loading;
        LoadBusLines();
        AtMost("Loading 200 lines of 40 stops each way, with their schedules", loading.Milliseconds(), 1000, "ms");

        gDiagramShowNames = 1;
        GiveCommand(kCmdLineDiagram);
        MoveWindow(gDiagramWindow, 0, 0, 1900, 1000);
        ClickItem(gDiagramWindow, 2084);
        DbClient client;
        client.LogIn();
        gDbClients[0].busStopInfo = true;
        std::vector<StandInTrack>& buses = program.server.Organisation().tracks;
        for (int bus = 0; bus < kBuses; ++bus)
            PutOnLine(Live(buses[bus].name.c_str()), bus % kLines, kForward + bus / kLines % 2);
        RunTicks(20);

        ResumeClock();
        const Stopwatch watch;
        const double processorBefore = ProcessorSeconds();
        const TickGaps gaps;
        int sent = 0, lines = 0;
        RunUntil(
            [&] {
                for (; sent < watch.Seconds() * kBuses; ++sent) {
                    const int bus = sent % kBuses;
                    const GeoPoint place =
                        North(1000 + bus / kLines * 1200 + sent / kBuses * (bus / kLines % 2 ? -10 : 10));
                    program.server.MoveTrack(buses[bus], {CurrentUnixTime(), place.lat, place.lon, 36, 0});
                }
                lines += CountAndDropLines(client);
                return watch.Seconds() > kSeconds;
            },
            2 * kSeconds * 1000);
        ForInterest("1,000 buses reporting every second, diagram open: use of a core",
                    (ProcessorSeconds() - processorBefore) / watch.Seconds() * 100, "%");
        AtMost(kLongestTickGap, gaps.LongestMilliseconds(), 100, "ms");
        AtLeast("    lines to the client", lines, 8000, "");

        constexpr int kPaints = 50;
        const Stopwatch painting;
        for (int i = 0; i < kPaints; ++i) {
            RedrawDiagram();
            UpdateWindow(GetDlgItem(gDiagramWindow, 2053));
        }
        AtMost("    repaint of the diagram at 1900 x 1000, with names and estimates", painting.Milliseconds() / kPaints,
               16, "ms");
        Screenshot(gDiagramWindow, "diagram-large");
    }
}
BENCHMARK(BusCompanyAtWork)->Iterations(1);

}  // namespace
