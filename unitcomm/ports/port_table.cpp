// The kinds of devices, the file "ports", and the searches for a port.
#include "unitcomm/ports/port_table.h"

#include <algorithm>

#include "base/byte_writer.h"
#include "model/language.h"
#include "platform/file.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr char kPortsFile[] = "ports";

constexpr int kTextNoRadioPort = 1029;
constexpr int kTextNoTetraPort = 1056;

constexpr DeviceKind kDeviceKinds[] = {
    {kDeviceNotUsed, "(Not used)", 0},
    {kDeviceNmea, "NMEA 183", 9600},
    {kDeviceMagellan, "Magellan GPS", 9600},
    {kDeviceArnav, "Arnav GPS", 9600},
    {kDeviceTsip, "Trimble (TSIP) GPS", 9600},
    {kDeviceRockwell, "Rockwell GPS", 9600},
    {kDeviceModem, "Modem", 38400},
    {kDeviceModemAnswerOnly, "Modem (ans only)", 38400},
    {kDeviceModemCallOnly, "Modem (call only)", 38400},
    {kDeviceModemNoFlow, "Modem (no h/w flow)", 38400},
    {kDevicePacComm, "PacComm RF Modem", 9600},
    {kDeviceSony, "Sony PYXIS GPS", 9600},
    {kDeviceMobitex, "Mobitex Modem", 9600},
    {kDeviceUnitLine, "ZPU", 115200},
    {kDeviceMap27, "MAP27", 9600},
    {kDeviceInfraRed, "ZPU2000 Infra", 115200},
    {kDeviceMptKenwood, "MPT1327-Kenwood", 9600},
    {kDeviceMpt220, "MPT1327(220)", 9600},
    {kDeviceSmsM1, "SMS M1", 9600},
    {kDeviceSmsOem, "SMS OEM", 9600},
    {kDeviceKtzModem, "KTZ Modem", 9600},
    {kDeviceOutRs232, "Out-RS232", 4800},
    {kDeviceOutSms, "Out-SMS", 19200},
    {kDeviceSmsGm12, "SMS-GM12", 9600},
    {kDeviceTetra, "Tetra-Nokia", 9600},
};

constexpr DeviceKind kUnlistedKinds[] = {{kDeviceTaip, "TAIP GPS", 9600}, {kDeviceBaseReceiver, "DGPS Base", 9600}};

const DeviceKind& KindOf(int code) {
    const auto unlisted = std::ranges::find(kUnlistedKinds, code, &DeviceKind::code);
    return unlisted == std::end(kUnlistedKinds) ? kDeviceKinds[DeviceKindIndex(code)] : *unlisted;
}

using Codes = std::initializer_list<int>;

bool IsOneOf(int code, Codes codes) {
    return std::ranges::find(codes, code) != codes.end();
}

int FindPort(Codes codes, int complaint = 0) {
    for (int port = 0; port < kPortCount; ++port)
        if (IsOneOf(PortDeviceCode(port), codes)) return port;
    if (complaint) PostIncomingMessage(LoadResString(complaint), kTransientMessage);
    return -1;
}

}  // namespace

bool IsModemDevice(int code) {
    return IsOneOf(code, {kDeviceModem, kDeviceModemAnswerOnly, kDeviceModemCallOnly, kDeviceModemNoFlow});
}

bool IsSmsDevice(int code) {
    return IsOneOf(code, {kDeviceSmsM1, kDeviceSmsOem, kDeviceSmsGm12});
}

bool IsGpsDevice(int code) {
    return IsWiredUnitDevice(code) || IsUnlistedDevice(code) ||
           IsOneOf(code, {kDeviceMagellan, kDeviceArnav, kDeviceTsip, kDeviceRockwell, kDeviceNmea, kDeviceSony});
}

std::span<const DeviceKind> DeviceKinds() {
    return kDeviceKinds;
}

int DeviceKindIndex(int code) {
    const auto found = std::ranges::find(kDeviceKinds, code, &DeviceKind::code);
    return found == std::end(kDeviceKinds) ? 0 : int(found - kDeviceKinds);
}

const char* DeviceName(int code) {
    return KindOf(code).name;
}

const char* PortDeviceName(int port) {
    return DeviceName(PortDeviceCode(port));
}

std::bitset<kPortCount> OpenPorts() {
    std::bitset<kPortCount> open;
    for (int port = 0; port < kPortCount; ++port) open[port] = gPortLines[port].handle != kNoSerialHandle;
    return open;
}

void LoadPortSetup() {
    const std::string bytes = ReadWholeFile(kPortsFile).value_or("");
    ByteReader in(bytes);
    for (PortSetupRecord& setup : gPortSetup) {
        setup = {in.U8(), in.U32(), in.U32()};
        // The stored index is 0 for a port that was unplugged when the file was written.
        setup.kindIndex = DeviceKindIndex(setup.deviceCode);
        const DeviceKind& kind = KindOf(setup.deviceCode);
        if (setup.deviceCode != kDeviceNeverSet) setup.deviceCode = kind.code;
        if (setup.baudRate == 0 || kind.code == kDeviceNotUsed) setup.baudRate = kind.defaultBaudRate;
    }
}

bool SavePortSetup() {
    ByteWriter out;
    for (const PortSetupRecord& setup : gPortSetup) out.U8(setup.deviceCode).U32(setup.kindIndex).U32(setup.baudRate);
    return ReplaceFile(kPortsFile, AsText(out.bytes));
}

void FreePortLine(int port) {
    if (!IsSerialPort(port)) return;
    gPortLines[port].boundTrack = -1;
    gPortLines[port].lineState = kPortFree;
}

void FreeAllPortLines() {
    for (int port = 0; port < kPortCount; ++port) FreePortLine(port);
}

int FindMap27Port() {
    return FindPort({kDeviceMap27});
}
int FindKtzModemPort() {
    return FindPort({kDeviceKtzModem});
}
// A port whose modem is gone cannot be set to anything else, and must not hide the next one.
int FindSmsModemPort() {
    for (int port = 0; port < kPortCount; ++port)
        if (IsSmsDevice(PortDeviceCode(port)) && gPortLines[port].handle != kNoSerialHandle) return port;
    return FindPort({kDeviceSmsM1, kDeviceSmsOem, kDeviceSmsGm12});
}
int FindMarkedSlot() {
    return FindPort({kDeviceTsip, kDeviceBaseReceiver});
}
int FindMpt1327Port(bool quietly) {
    return FindPort({kDeviceMpt220, kDeviceMptKenwood}, quietly ? 0 : kTextNoRadioPort);
}
int FindTetraPort(bool quietly) {
    return FindPort({kDeviceTetra}, quietly ? 0 : kTextNoTetraPort);
}
int FindPacCommPort(bool quietly) {
    return FindPort({kDevicePacComm}, quietly ? 0 : kTextNoRadioPort);
}

int FindModemPort() {
    int found = -1;
    for (int port = 0; port < kPortCount; ++port) {
        if (!gPortLines[port].present || gPortLines[port].lineState != kPortFree) continue;
        if (PortDeviceCode(port) == kDeviceModemCallOnly) return port;
        if (IsOneOf(PortDeviceCode(port), {kDeviceModem, kDeviceModemNoFlow})) found = port;
    }
    return found;
}
