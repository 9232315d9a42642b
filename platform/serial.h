// Serial lines as plain descriptors that never block on reading.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

using SerialHandle = int;
constexpr SerialHandle kNoSerialHandle = -1;

enum class Parity { None, Even, Odd };

// One stop bit, raw bytes, no XON/XOFF.
struct SerialSettings {
    uint32_t baudRate = 9600;  // any rate, also those without a name in termios
    int dataBits = 8;
    Parity parity = Parity::None;
    bool hardwareFlow = false;  // RTS and CTS
};

// Opens the device for this program alone; kNoSerialHandle when it is missing, taken, or has no hardware behind it.
SerialHandle OpenSerialDevice(const std::string& path);
// Applies the settings and raises DTR and RTS.
bool ConfigureSerialDevice(SerialHandle handle, const SerialSettings& settings);
// Lowers DTR and RTS and closes.
void CloseSerialDevice(SerialHandle handle);

// Whether the modem has a call up. A pseudo-terminal has no such line: opened through a link, it has carrier while
// the file "<link>.carrier" exists.
bool IsCarrierDetected(SerialHandle handle);

// The count of bytes that were waiting, possibly 0; -1 on failure and when the device has gone.
int ReadSerialDevice(SerialHandle handle, void* buffer, size_t size);
// Never waits: what finds no room goes out by SendSerialRest. Until it has, every further write is refused, so that a
// device that is off gets whole messages once it is on again. The count of bytes taken; 0 when refused, -1 on failure.
int WriteSerialDevice(SerialHandle handle, std::string_view bytes);
// At every tick. True when nothing is left.
bool SendSerialRest(SerialHandle handle);
// At every tick, for a device that must not get old orders. True when it had taken nothing for 50 seconds, and what was
// waiting for it is gone.
bool DropOldSerialBytes(SerialHandle handle);
// Whether bytes are still on their way to the device.
bool HasUnsentSerialBytes(SerialHandle handle);
