// The pass over the serial ports on every tick, and the table of what each kind of device needs.
#pragma once

// Each may be missing: nothing is done then.
struct PortDriver {
    void (*startUp)(int port) = nullptr;  // after the port was opened
    void (*read)(int port) = nullptr;     // on every tick
    void (*miss)(int port) = nullptr;     // every few seconds while the device of an open port is gone
};
// The row of a device code, to be filled by whoever speaks that protocol.
PortDriver& PortDriverFor(int deviceCode);

// Set while the unit device set-up dialog is open: queued messages wait.
inline bool gUnitRetriesPaused = false;

// Retries queued messages, hangs up idle modems, then reads every open port.
void PollSerialPorts();
