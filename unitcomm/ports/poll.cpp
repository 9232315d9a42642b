// The pass over the serial ports.
#include "unitcomm/ports/poll.h"

#include "mapengine/map_file.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

std::array<PortDriver, 256> gPortDrivers;
bool gPassRunning = false;

void PollPort(int port) {
    if (const auto read = PortDriverFor(PortDeviceCode(port)).read)
        read(port);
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
    for (int port = 0; port < kPortCount; ++port)
        if (gPortLines[port].handle != kNoSerialHandle) PollPort(port);
    gPassRunning = false;
}
