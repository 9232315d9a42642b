// The sixteen serial ports: what hangs on each (the file "ports") and what its line is doing.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <span>

#include "model/track_types.h"
#include "platform/serial.h"

enum DeviceCode : uint8_t {
    kDeviceNeverSet = 0,
    kDeviceNotUsed = 1,
    kDeviceModem = 2,
    kDeviceModemAnswerOnly = 3,
    kDeviceModemCallOnly = 4,
    kDeviceRadio = 5,
    kDevicePacComm = 6,
    kDeviceMobitex = 11,
    kDeviceModemNoFlow = 12,
    kDeviceVantrel = 17,
    kDeviceMagellan = 18,
    kDeviceArnav = 19,
    kDeviceTsip = 20,
    kDeviceRockwell = 21,
    kDeviceNmea = 24,
    kDeviceSony = 25,
    kDeviceTaip = 26,
    kDeviceUnitLine = 29,
    kDeviceTrunkedRadio = 30,
    kDeviceInfraRed = 31,
    kDeviceMptKenwood = 32,
    kDeviceSmsM1 = 34,
    kDeviceSmsOem = 35,
    kDeviceOutRs232 = 36,
    kDeviceMap27 = 37,
    kDeviceBaseReceiver = 39,
    kDeviceKtzModem = 40,
    kDeviceSmsGm12 = 41,
    kDeviceOutSms = 42,
    kDeviceMpt220 = 43,
    kDeviceTetra = 44,
};

// The operator cannot choose these: only a prepared file "ports" brings them in.
constexpr bool IsUnlistedDevice(int code) {
    return code == kDeviceTaip || code == kDeviceBaseReceiver;
}
bool IsModemDevice(int code);
bool IsSmsDevice(int code);
// A device that can feed a GPS track.
bool IsGpsDevice(int code);
// A unit on a wire or at the infra-red station: it answers polls and takes commands.
constexpr bool IsWiredUnitDevice(int code) {
    return code == kDeviceUnitLine || code == kDeviceInfraRed;
}

struct DeviceKind {
    DeviceCode code;
    const char* name;
    uint32_t defaultBaudRate;
};
// The kinds that the operator can choose. The position is the kind index of the file.
std::span<const DeviceKind> DeviceKinds();
// The kind index of a code; 0, "(Not used)", for a code without a row.
int DeviceKindIndex(int code);

// The file holds sixteen of these, nine bytes each.
struct PortSetupRecord {
    uint8_t deviceCode = kDeviceNeverSet;
    uint32_t kindIndex = 0;
    uint32_t baudRate = 0;
};

// PortLineRecord::lineState
constexpr int8_t kPortFree = -1;
constexpr int8_t kPortCalling = 0;
constexpr int8_t kPortConnected = 1;
constexpr int8_t kPortCarriesData = '@';

// PortLineRecord::subCode
constexpr uint8_t kCallUnrecognised = 0;
constexpr uint8_t kCallDialled = 12;
constexpr uint8_t kCallFramed = 13;
constexpr uint8_t kCallKeptAlive = 20;
constexpr uint8_t kNoCall = 0xFF;

struct PortLineRecord {
    SerialHandle handle = kNoSerialHandle;
    bool present = false;  // the last attempt to open it worked
    int8_t lineState = kPortFree;
    uint8_t subCode = kNoCall;
    int boundTrack = -1;
    bool dataCall = false;        // a modem call is up, to be hung up when idle
    uint16_t transmitDelay = 15;  // both for the header of a KTZ Modem
    uint8_t channelDelay = 0;
};

inline std::array<PortSetupRecord, kPortCount> gPortSetup;
inline std::array<PortLineRecord, kPortCount> gPortLines;

// kDeviceNeverSet and "(Not used)" for a number that is no serial port.
inline int PortDeviceCode(int port) {
    return IsSerialPort(port) ? gPortSetup[port].deviceCode : +kDeviceNeverSet;
}
const char* DeviceName(int code);
const char* PortDeviceName(int port);

std::bitset<kPortCount> OpenPorts();

void LoadPortSetup();
bool SavePortSetup();

// Frees the line and its track binding; does nothing for a number that is no serial port.
void FreePortLine(int port);
// For all ports, when the track table is discarded.
void FreeAllPortLines();

// The first port with such a device, or -1.
int FindMap27Port();
int FindKtzModemPort();
int FindSmsModemPort();
int FindMarkedSlot();  // of a receiver that can be a base station
// The same; when there is none the operator is told, unless `quietly`.
int FindMpt1327Port(bool quietly = false);
int FindTetraPort(bool quietly = false);
int FindPacCommPort(bool quietly = false);
// A modem that is present and free: the first that only calls, else the last that may call; or -1.
int FindModemPort();

// ResetPortTimers starts it anew.
struct ReceiverStatus {
    bool lostView = false;
    uint32_t noticeTime = 0;           // when the operator last heard that it has no fix
    uint32_t lastSentenceTime = 0;     // when a sentence last told the time, by our clock
    uint32_t lastFixTime = 0;          // the time that it told
    std::optional<int64_t> weekStart;  // of a TSIP receiver, in universal time; none before its first time report
    float timeOfWeek = 0;              // the latest that it told
    uint32_t lastLogTick = 0;
    PositionFix lastFix;
    bool lastFixReachedAll = false;
};
inline std::array<ReceiverStatus, kPortCount> gReceiverStatus;
