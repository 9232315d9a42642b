// The traffic from which the fuzzer's inputs are made.
#include "tests/fuzz/devices.h"

#include "base/scan.h"
#include "receivers/differential/orbits.h"
#include "tests/support/devices.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/radios/map27_frames.h"

namespace {

using Samples = std::vector<std::string>;

std::string Frame(const UnitMessage& message) {
    return EncodeUnitFrame(message);
}

std::string RadioFrame(const UnitMessage& message) {
    return EncodeUnitFrame(message, UnitMessage(2));
}

std::string PacCommLine(const UnitMessage& message) {
    return HexDigits(message) + '\r';
}

std::string MptLine(const UnitMessage& message) {
    return Format("\x02%c0012%s\x03", "CMBT"[message.size() % 4], HexDigits(message));
}

std::string ShortMessage(const UnitMessage& message) {
    return "+CMT: ,1\r\n" + SmsDeliver("12", UnitMessageView(message).bytes(0, 140)) + "\r\n";
}

std::string Map27Data(const UnitMessage& message) {
    return Map27Transfer(1, Map27UnitData(UnitMessageView(message).bytes(0, 255)));
}

std::string TetraLines(const UnitMessage& message) {
    return "12,1^2,1\r\n" + HexDigits(message) + "\r\n";
}

Samples NmeaSamples() {
    // Without a checksum the damage gets through.
    return {NmeaRmc({1'700'000'000, 11'520'000, 12'600'000}), "$GPRMC,120000,A,3204.2,S,03446.5,W,0,0,010324,,\r\n",
            "$GNGGA,120000,3204.2,N,03446.5,E,1\r\n", "$GPGLL,3204.2,N,03446.5,E,120000,V\r\n",
            "$GPGLL,3204.2,N,03446.5,E\r\n"};
}

Samples TsipSamples() {
    const Ephemeris orbit{.satellite = 3, .week = 2303, .eccentricity = 0.01, .sqrtA = 5153};
    Samples samples{TsipTime(2303, 5) + TsipPosition(32, 35, 6),
                    TsipPacket(0x58, HexBytes("02 06 03 A7") + EphemerisBytes(orbit, ByteOrder::Big)),
                    TsipPacket(0x5A, BigEndianBytes(uint8_t{3}, 1.f, 2.f, 3.f, 4.f, 5.0)),
                    TsipPacket(0x83, BigEndianBytes(4e6, 3e6, 3e6, 1e3, 5.f)),
                    TsipPacket(0x58, HexBytes("02 03 00 25") + std::string(37, 1)),
                    TsipPacket(0x58, HexBytes("01 02 03 00"))};
    for (const auto& [id, length] :
         {std::pair(0x40, 41), {0x44, 21}, {0x46, 2}, {0x48, 22}, {0x4A, 20}, {0x4B, 3}, {0x5B, 16}})
        samples.push_back(TsipPacket(uint8_t(id), std::string(length, 9)));
    return samples;
}

// Damage would spoil the checksums, so these hold odd values from the start.
Samples BaseReceiverSamples() {
    Samples samples{BaseReceiverMessage(1002, UnitMessage(10))};
    uint32_t noise = 1;
    for (int count = 0; count < 300; ++count) {
        UnitMessage message(count % 3 ? 506 : 96 - count % 2 * 40);
        for (uint8_t& byte : message) byte = uint8_t((noise = noise * 214013 + 2531011) >> 16);
        message[18] = 0;
        PutField<uint16_t>(message, 48 + 6, 3);
        samples.push_back(BaseReceiverMessage(count % 3 ? 1102 : 1000, message));
    }
    return samples;
}

Samples Map27Samples() {
    Samples samples;
    for (const char* link : {"01 07 01 01", "02 01 01 00", "02 FF 00 00", "04 00"})
        samples.push_back(EncodeMap27Frame(HexBytes(link)));
    for (const char* network :
         {"B0 85 E1 2D 0 0 0 0 18 0 0 20", "B0 1", "B2 04 28", "A6 01", "B4", "C0", "D0", "E0 03", "81 1"})
        samples.push_back(Map27Transfer(0, HexBytes(network)));
    return samples;
}

Samples StationSamples() {
    Samples samples{"\00201/00000/O/A000/76/1/12/x/1,2,3,5,22/x/20240701120000/00\003",
                    "\00201/00000/R/A000/71/A/00\003"};
    for (const int first : {0, 1, 0xF2, 3, 0x13, 4})
        samples.push_back(
            Format("\00201/00000/O/A000/76/1/12/x/1,2,3,%d,01F0AB0450C2BE08/x/20240701120000/00\003", first));
    return samples;
}

}  // namespace

std::span<const FuzzedDevice> FuzzedDevices() {
    static const FuzzedDevice kDevices[] = {
        {kDeviceUnitLine, 0, "", Frame},
        {kDeviceInfraRed, 0, "", Frame},
        {kDeviceKtzModem, 'I', "", RadioFrame},
        {kDevicePacComm, 'C', "\r", PacCommLine},
        {kDeviceMptKenwood, 'k', "", MptLine},
        {kDeviceModem,
         'P',
         "",
         Frame,
         {"\r\nCONNECT 9600\r\n", "\r\nNO CARRIER\r\n", "Position Report", NmeaSamples()[1]}},
        {kDeviceSmsOem,
         'S',
         "\r",
         ShortMessage,
         {"+CMTI: \"SM\",3\r\n", "+CMGL: 4,0,,9\r\n", "+CMGR: 0,,9\r\n", "OK\r\n"}},
        {kDeviceMap27, 'm', HexBytes("0 0 10 0"), Map27Data, Map27Samples()},
        {kDeviceTetra, 'T', "\r", TetraLines, {"NO CARRIER\r\n"}},
        {kDeviceNmea, 0, "", nullptr, NmeaSamples()},
        {kDeviceTaip, 0, "", nullptr, {">RPV43199+3200000-1220348905012612<"}},
        {kDeviceSony, 0, "\r", nullptr, {"SONY800000000000000N3204254W03446500+00400000002403015115958X\r\n"}},
        {kDeviceMagellan,
         0,
         "",
         nullptr,
         {MagellanPacket(1, 1, 1) + MagellanPacket(2, 320'000'000, 10), MagellanPacket(-1, -1, INT32_MIN)}},
        {kDeviceTsip, 0, HexBytes("10 03 10 03"), nullptr, TsipSamples()},
        {kDeviceBaseReceiver, 0, std::string(600, '\0'), nullptr, BaseReceiverSamples()},
        {kDeviceNotUsed, 'M', "", nullptr, StationSamples()},
    };
    return kDevices;
}
