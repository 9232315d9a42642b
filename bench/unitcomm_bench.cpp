// From the wire to the map: the frame decoder, the delay of one position, and sixteen busy ports.
#include <deque>

#include "bench/figure.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/track_status.h"
#include "unitcomm/port_binding.h"
#include "unitcomm/port_poll.h"

namespace {

// Each fix lies far enough from the one before to move the symbol.
std::string PositionFrame(int port, int step) {
    const PositionFix fix = FixAtPixel(50 + step % 80 * 10, 50 + port * 30, CurrentUnixTime() - 1'000'000 + step);
    return EncodeUnitFrame(UnitPositionReport({fix.time, fix.latitude, fix.longitude, 50, 45}));
}

struct BusyPorts {
    explicit BusyPorts(int count) {
        for (int port = 0; port < count; ++port) units.emplace_back(port);
        program.emplace();
        for (int port = 0; port < count; ++port)
            BringTrackOnLine(port, AddActiveTrack("Unit" + std::to_string(port), kGpsTrack, -1));
    }

    std::deque<StandInUnit> units;
    std::optional<RunningProgram> program;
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
    int step = 0;
    double milliseconds = 0;
    for (auto _ : state) {
        const std::string frame = PositionFrame(0, ++step);
        const uint32_t before = gTrackActivity[0].CurrentFix().time;
        const Stopwatch watch;
        ports.units[0].SendRaw(frame);
        PollSerialPorts();
        milliseconds += watch.Milliseconds();
        if (gTrackActivity[0].CurrentFix().time == before) state.SkipWithError("the track did not move");
    }
    AtMost("From the last byte of a position to the moved track", milliseconds / step, 1, "ms");
}
BENCHMARK(PositionDelay)->Iterations(2000);

// The whole tick counts, with the painting of the map; writing to the lines does not.
void SixteenBusyPorts(benchmark::State& state) {
    constexpr int kTicksPerSecond = 20;
    constexpr size_t kBytesPerTick = 115'200 / 10 / kTicksPerSecond;
    BusyPorts ports(kPortCount);
    const bool withLog = state.range(0);
    if (withLog) ShowTrackStatusPanel(0);  // as after a hello
    int steps[kPortCount] = {};
    double seconds = 0;
    for (auto _ : state) {
        for (int port = 0; port < kPortCount; ++port) {
            std::string bytes;
            while (bytes.size() < kBytesPerTick) bytes += PositionFrame(port, ++steps[port]);
            ports.units[port].SendRaw(bytes);
        }
        const double before = ProcessorSeconds();
        RunTicks();
        seconds += ProcessorSeconds() - before;
    }
    if (ReadHistory("Unit15").size() != size_t(steps[15])) state.SkipWithError("positions were lost");
    AtMost(std::string("16 ports busy at 115,200 baud") + (withLog ? ", with the traffic log open" : ""),
           100 * seconds * kTicksPerSecond / state.iterations(), 25, "% of core");
}
BENCHMARK(SixteenBusyPorts)->Arg(false)->Arg(true)->Iterations(100);

}  // namespace
