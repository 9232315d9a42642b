// Serial lines, on a pseudo-terminal.
#include "platform/serial.h"

#include <gtest/gtest.h>
#include <termios.h>

#include "tests/support/unit.h"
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

}  // namespace
