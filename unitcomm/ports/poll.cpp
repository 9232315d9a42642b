// The pass over the serial ports.
#include "unitcomm/ports/poll.h"

#include "mapengine/map_file.h"
#include "platform/clock.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

std::array<PortDriver, 256> gPortDrivers;
bool gPassRunning = false;

constexpr uint32_t kPassMilliseconds = 20;

void PollPort(int port) {
    const int device = PortDeviceCode(port);
    const PortDriver& driver = PortDriverFor(device);
    SendSerialRest(gPortLines[port].handle);
    // A modem that is switched on late still needs its start-up commands, or it would answer no call. Those for short
    // messages are opened anew now and then, and that keeps what waits to be sent.
    if (!IsModemDevice(device) && !IsSmsDevice(device) && DropOldSerialBytes(gPortLines[port].handle) && driver.startUp)
        driver.startUp(port);
    ContinuePortDialogue(port);
    if (IsPortInDialogue(port) || gPortLines[port].handle == kNoSerialHandle) return;
    if (driver.read)
        driver.read(port);
    else
        PendingPortBytes(port) = {};  // nobody understands them, but the monitor shows them
    KeepModemCallAlive(port);
}

}  // namespace

PortDriver& PortDriverFor(int deviceCode) {
    return gPortDrivers[uint8_t(deviceCode)];
}

void PollSerialPorts() {
    // A handler that shows a modal window runs the tick again.
    if (gPassRunning) return;
    gPassRunning = true;
    if (!gUnitRetriesPaused) RetryQueuedUnitMessages();
    HangUpModemIfIdle();
    // Busy ports bring hundreds of positions in one pass, each with its place text and its log line.
    const ScopedSteadyMapFiles steadyMap;
    const ScopedLogBatch logBatch;
    ReopenLostPorts();
    const uint32_t start = GetTickCount();
    for (int polled = 0; polled < kPortCount && GetTickCount() - start <= kPassMilliseconds; ++polled) {
        static int port = 0;  // several busy ports take turns
        port = (port + 1) % kPortCount;
        if (gPortLines[port].handle != kNoSerialHandle) PollPort(port);
    }
    gPassRunning = false;
}
