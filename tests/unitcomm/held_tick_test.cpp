// No device may hold up the program, whatever it does on its line.
#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "base/scan.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "tests/support/devices.h"
#include "tests/support/program.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/radios/modem_line.h"

namespace {

enum class Device { Dead, Slow, TalksNonsense };

class HeldTick : public testing::TestWithParam<Device> {};
INSTANTIATE_TEST_SUITE_P(Devices, HeldTick, testing::Values(Device::Dead, Device::Slow, Device::TalksNonsense));

TEST_P(HeldTick, ByNoLineForMoreThanFiftyMilliseconds) {
    constexpr DeviceCode kCodes[] = {kDeviceUnitLine, kDeviceModem,    kDeviceModemCallOnly, kDevicePacComm,
                                     kDeviceMap27,    kDeviceInfraRed, kDeviceMptKenwood,    kDeviceMpt220,
                                     kDeviceSmsM1,    kDeviceSmsOem,   kDeviceSmsGm12,       kDeviceKtzModem,
                                     kDeviceTetra,    kDeviceNmea,     kDeviceTsip,          kDeviceBaseReceiver};
    std::deque<SerialDevice> devices;
    for (const DeviceCode code : kCodes) {
        const int port = int(devices.size());
        devices.emplace_back(port, code).SetCarrier(code == kDeviceModemCallOnly);
        if (IsSmsDevice(code)) SaveModemInitText(port, "at+cpin=1111; at+csca=5");
    }
    RunningProgram program;
    ResumeClock();
    std::minstd_rand random;
    const auto talk = [&] {
        for (SerialDevice& device : devices) {
            if (GetParam() == Device::Dead) continue;
            device.ReadRaw();
            std::string bytes(GetParam() == Device::Slow ? 1 : 4000, ' ');
            for (char& byte : bytes) byte = char(random());
            try {
                device.SendRaw(bytes);
            } catch (const std::runtime_error&) {  // the line is full
            }
        }
    };
    std::vector<double> held;
    for (int tick = 0; tick < 300; ++tick) {
        AdvanceClock(1000);
        talk();
        const double start = OwnMilliseconds();
        for (int port = 0; port < kPortCount; ++port) WritePortString(port, std::string(130, 'x'));
        if (tick % 50 == 0) HangUpModem(1);
        PollSerialPorts();
        held.push_back(OwnMilliseconds() - start);
    }
    // What a device does, it does again; a single long tick is the machine's.
    std::ranges::sort(held, std::greater());
    EXPECT_LT(held[1], 50);
    StopClock();
}

}  // namespace
