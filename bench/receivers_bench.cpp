// GPS receivers on all sixteen ports, talking sense and nonsense.
#include <deque>
#include <random>

#include "bench/figure.h"
#include "samples/mapwriter/map_writer.h"
#include "tests/support/devices.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "unitcomm/ports/binding.h"

namespace {

constexpr int kTicksPerSecond = 20;

struct Receivers {
    explicit Receivers(const std::vector<DeviceCode>& codes) {
        for (int port = 0; port < kPortCount; ++port) devices.emplace_back(port, codes[port % codes.size()]);
        InstallSampleTown();
        program.emplace();
        for (int port = 0; port < kPortCount; ++port)
            BringTrackOnLine(port, AddActiveTrack("Car" + std::to_string(port), kGpsTrack, -1));
    }

    // The processor time of a whole tick, with the painting of the map, after each device has said its piece.
    double Tick(const std::function<std::string(int port)>& bytes) {
        for (int port = 0; port < kPortCount; ++port) {
            devices[port].ReadRaw();
            devices[port].SendRaw(bytes(port));
        }
        const double before = ProcessorSeconds();
        RunTicks();
        return ProcessorSeconds() - before;
    }

    std::deque<SerialDevice> devices;
    std::optional<LoggedInProgram> program;
};

// Each drives a pixel per fix, which is some 100 km/h, and tells of its satellites as well.
void SixteenReceivers(benchmark::State& state) {
    Receivers receivers({kDeviceNmea});
    const std::string sky = NmeaSentence("GPGSV,3,1,11,03,03,111,00,04,15,270,00,06,01,010,00,13,06,292,00");
    int tick = 0;
    double seconds = 0;
    for (auto _ : state) {
        seconds += receivers.Tick([&](int port) {
            if ((tick + port) % 2) return sky;
            return NmeaRmc(FixAtPixel(200 + tick / 2, 80 + 28 * port, CurrentUnixTime()));
        });
        ++tick;
    }
    if (ReadHistory("Car15").size() != size_t(tick / 2)) state.SkipWithError("fixes were lost");
    AtMost("16 receivers at 10 fixes a second", 100 * seconds * kTicksPerSecond / tick, 3, "% of a core");
}
BENCHMARK(SixteenReceivers)->Iterations(1000);

void BabblingDevices(benchmark::State& state) {
    constexpr size_t kBytesPerTick = 115'200 / 10 / kTicksPerSecond;
    Receivers receivers({kDeviceNmea, kDeviceTaip, kDeviceSony, kDeviceMagellan, kDeviceTsip, kDeviceBaseReceiver,
                         kDeviceModem, kDeviceSmsOem, kDeviceMap27, kDeviceTetra});
    std::mt19937 random;
    double longest = 0;
    for (auto _ : state) {
        longest = std::max(longest, receivers.Tick([&](int) {
            std::string noise(kBytesPerTick, '\0');
            for (char& byte : noise) byte = char(random());
            return noise;
        }));
    }
    AtMost("Longest tick with 16 devices babbling at 115,200 baud", 1000 * longest, 50, "ms");
}
BENCHMARK(BabblingDevices)->Iterations(400);

}  // namespace
