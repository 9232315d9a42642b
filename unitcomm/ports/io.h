// Opening and closing serial ports, and the bytes that pass through them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Port n is the device that the line "n path" of the file "comports" names, else /dev/ttyS(n-1).
std::string PortDevicePath(int port);

// Opens with the line settings of the port's device and begins its start-up dialogue. Sets `present`.
void OpenSerialPort(int port);
void CloseSerialPort(int port);
void OpenAllPorts();
void CloseAllPorts();
// A port whose device has gone, such as an adapter that was pulled out, is closed and looked for every few seconds.
void ReopenLostPorts();
// Applies the line settings of the port's device with this rate.
void SetPortBaudRate(int port, uint32_t baudRate);

// The count of bytes taken; 0 while the device takes none, -1 for a port that is not open.
int WritePortString(int port, std::string_view bytes);

// The next byte received, or -1.
int ReadPortByte(int port);
// The same source in bulk: the bytes received and not yet taken, empty when there are none. The reader takes them
// off the front of the view; what it leaves is there again next time.
std::string_view& PendingPortBytes(int port);

// What has come of the line or packet that the port's reader is putting together. Opening the port empties it.
constexpr size_t kLongestPortLine = 599;
std::string& PortAssembly(int port);
// One busy port must not hold up the others and the rest of the tick.
constexpr uint32_t kPortReadMilliseconds = 10;
// Calls `take` with each waiting byte, until none is left or that time is up.
void ReadPortBytes(int port, void (*take)(int port, std::string& assembly, char byte));

uint32_t MillisecondsSincePortTraffic(int port);
// Starts the silence watch and the receiver's status anew, when a port or the receiver of a track is started.
void ResetPortTimers(int port);
// The present silence is no receiver's fault.
void ExcusePortSilence(int port);
// Shows that text of the string table at most every 30 seconds per port, and never the first one.
void ShowPortStatusThrottled(int port, int text);
// Good data has come: the next 30 seconds bring no complaint.
void RenewBadDataStamp(int port);
// Writes `fixSource` of every track that the port serves.
void SetPortGpsStatus(int port, uint8_t status);
