// From the wire to the map: the frame decoder, the delay of one position, and sixteen busy ports.
#include <deque>
#include <numeric>

#include "alerts/regions/regions.h"
#include "bench/figure.h"
#include "integration/clients/server.h"
#include "platform/socket_queue.h"
#include "samples/mapwriter/map_writer.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/status/status.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/poll.h"

namespace {

// Each unit drives to and fro through the town on a lane of its own; these are pixels of the map.
constexpr int kLaneLeft = 200, kLaneTop = 80, kLaneDistance = 28, kStepPixels = 6, kLaneSteps = 110;

// Each fix lies far enough from the one before to move the symbol.
std::string PositionFrame(int port, int step) {
    const int x = kLaneLeft + std::abs(step % (2 * kLaneSteps) - kLaneSteps) * kStepPixels;
    const PositionFix fix = FixAtPixel(x, kLaneTop + port * kLaneDistance, CurrentUnixTime() - 1'000'000 + step);
    return EncodeUnitFrame(UnitPositionReport({fix.time, fix.latitude, fix.longitude, 50, 45}));
}

// Close beside the lanes: every fix is checked against them, but none raises an alarm.
std::vector<AlertRegion> RegionsBetweenLanes() {
    constexpr int kCount = 1000, kRadiusMetres = 15;
    std::vector<AlertRegion> regions;
    for (int i = 0; i < kCount; ++i) {
        const PositionFix centre = FixAtPixel(kLaneLeft + i / kPortCount * 10,
                                              kLaneTop + i % kPortCount * kLaneDistance + kLaneDistance / 2, 0);
        regions.push_back(MakeAlertRegion("R" + std::to_string(i), 'C',
                                          CirclePoints({centre.latitude, centre.longitude}, kRadiusMetres)));
    }
    return regions;
}

// The logged-in program with a street map, alert regions, and a database client that follows every unit.
struct BusyPorts {
    explicit BusyPorts(int count) {
        for (int port = 0; port < count; ++port) units.emplace_back(port);
        InstallSampleTown();
        program.emplace();
        if (!StoreAlertRegions(RegionsBetweenLanes())) throw std::runtime_error("no regions");
        client.emplace().LogIn();
        for (int port = 0; port < count; ++port) {
            const std::string name = "Unit" + std::to_string(port);
            tracks.push_back(AddActiveTrack(name, kGpsTrack, -1));
            BringTrackOnLine(port, tracks.back());
            client->Send("$C," + name + "\r\n");
        }
        client->TakeLines();
    }

    std::deque<StandInUnit> units;
    std::optional<LoggedInProgram> program;
    std::optional<DbClient> client;
    std::vector<int> tracks;
};

void FrameDecoding(benchmark::State& state) {
    std::string bytes;
    for (uint32_t step = 0; bytes.size() < 1'000'000; ++step)
        bytes +=
            EncodeUnitFrame(UnitPositionReport({1'700'000'000 + step, int(step * 7919), int(step * 104'729), 50, 45}));
    FrameDecoder decoder;
    const Stopwatch watch;
    for (auto _ : state)
        for (std::string_view rest = bytes; !rest.empty();) benchmark::DoNotOptimize(decoder.Decode(rest));
    AtLeast("Frame decoder, position frames", state.iterations() * bytes.size() / 1e6 / watch.Seconds(), 100, "MB/s");
}
BENCHMARK(FrameDecoding)->Iterations(200);

void PositionDelay(benchmark::State& state) {
    BusyPorts ports(1);
    const TrackActivity& activity = gTrackActivity[ports.tracks[0]];
    int step = 0;
    double milliseconds = 0;
    for (auto _ : state) {
        const std::string frame = PositionFrame(0, ++step);
        const uint32_t before = activity.CurrentFix().time;
        const Stopwatch watch;
        ports.units[0].SendRaw(frame);
        PollSerialPorts();
        milliseconds += watch.Milliseconds();
        if (activity.CurrentFix().time == before) state.SkipWithError("the track did not move");
        if (!HasQueuedSocketData(gDbClients[0].socket)) state.SkipWithError("no line was queued for the client");
        ports.client->TakeLines();
    }
    AtMost("From the last byte of a position to moved track and client line", milliseconds / step, 1, "ms");
}
BENCHMARK(PositionDelay)->Iterations(2000);

// The whole tick counts, with the painting of the map; the work of the units and of the client does not.
void SixteenBusyPorts(benchmark::State& state) {
    constexpr int kTicksPerSecond = 20;
    constexpr size_t kBytesPerTick = 115'200 / 10 / kTicksPerSecond;
    BusyPorts ports(kPortCount);
    const bool withLog = state.range(0);
    if (withLog) ShowTrackStatusPanel(ports.tracks[0]);  // as after a hello
    int steps[kPortCount] = {};
    double seconds = 0;
    int clientLines = 0;
    for (auto _ : state) {
        for (int port = 0; port < kPortCount; ++port) {
            std::string bytes;
            while (bytes.size() < kBytesPerTick) bytes += PositionFrame(port, ++steps[port]);
            ports.units[port].SendRaw(bytes);
        }
        const double before = ProcessorSeconds();
        RunTicks();
        seconds += ProcessorSeconds() - before;
        clientLines += int(ports.client->TakeLines().size());
    }
    if (clientLines != std::reduce(steps, steps + kPortCount)) state.SkipWithError("client lines were lost");
    if (ReadHistory("Unit15").size() != size_t(steps[15])) state.SkipWithError("positions were lost");
    AtMost(std::string("16 ports busy at 115,200 baud") + (withLog ? ", with the traffic log open" : ""),
           100 * seconds * kTicksPerSecond / state.iterations(), 25, "% of a core");
}
BENCHMARK(SixteenBusyPorts)->Arg(false)->Arg(true)->Iterations(100);

}  // namespace
