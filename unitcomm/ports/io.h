// Opening and closing serial ports, and the bytes that pass through them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Port n is the device that the line "n path" of the file "comports" names, else /dev/ttyS(n-1).
std::string PortDevicePath(int port);

// Opens with the line settings of the port's device and holds its start-up dialogue. Sets `present`.
void OpenSerialPort(int port);
void CloseSerialPort(int port);
void OpenAllPorts();
void CloseAllPorts();
// Applies the line settings of the port's device with this rate.
void SetPortBaudRate(int port, uint32_t baudRate);

// The count of bytes written; -1 for a port that is not open.
int WritePortString(int port, std::string_view bytes);

// The next byte received, or -1.
int ReadPortByte(int port);
// The same source in bulk: the bytes received and not yet taken, empty when there are none. The reader takes them
// off the front of the view; what it leaves is there again next time.
std::string_view& PendingPortBytes(int port);

// Reads the port until the text has come; false when the time runs out. Both hold up the whole program.
bool WaitForPortReply(int port, std::string_view expected, int milliseconds);
void PauseOnPort(int port, int milliseconds);

uint32_t MillisecondsSincePortTraffic(int port);
// Starts the silence watch anew, when a port or the receiver of a track is started.
void ResetPortTimers(int port);
// Shows a complaint at most every 30 seconds per port, and never the first one.
void ShowPortStatusThrottled(int port, const std::string& text);
// Writes `fixSource` of every track that the port serves.
void SetPortGpsStatus(int port, uint8_t status);
