// Serial lines, on a pseudo-terminal.
#include "platform/serial.h"

#include <gtest/gtest.h>
#include <termios.h>

#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "unitcomm/ports/io.h"

namespace {

TEST(PlatformSerial, APseudoTerminalTakesItsCarrierFromAFileAndShowsItsRateByName) {
    SerialDevice modem(0, kDeviceModem);
    const SerialHandle line = OpenSerialDevice(PortDevicePath(0));
    ASSERT_TRUE(ConfigureSerialDevice(line, {.baudRate = 38400}));
    termios state{};
    tcgetattr(line, &state);
    EXPECT_EQ(cfgetospeed(&state), speed_t{B38400});

    for (const bool raised : {false, true, false}) {
        modem.SetCarrier(raised);
        EXPECT_EQ(IsCarrierDetected(line), raised);
    }
    CloseSerialDevice(line);
}

// Half a message would spoil the next one, too.
TEST(PlatformSerial, ALineThatTakesNothingRefusesWholeMessages) {
    SerialDevice unit(0, kDeviceUnitLine);
    const SerialHandle line = OpenSerialDevice(PortDevicePath(0));
    ASSERT_TRUE(ConfigureSerialDevice(line, {}));
    const std::string message(130, 'x');
    size_t taken = 0;
    for (int i = 0; i < 1000; ++i) taken += WriteSerialDevice(line, message);
    EXPECT_LT(taken, 1000 * message.size());
    size_t arrived = 0;
    const auto hasAllArrived = [&] {
        arrived += unit.ReadRaw().size();
        return SendSerialRest(line) && arrived >= taken;
    };
    EXPECT_TRUE(RunUntil(hasAllArrived));
    EXPECT_EQ(arrived, taken);
    EXPECT_EQ(WriteSerialDevice(line, message), int(message.size()));
    CloseSerialDevice(line);
}

}  // namespace
