// Receivers that speak TSIP: what the program can tell them, and their almanac.
#pragma once

#include <bit>
#include <string_view>

#include "base/byte_reader.h"
#include "platform/types.h"

constexpr uint32_t kGpsEpoch = 315'964'800;  // 6 January 1980
constexpr int32_t kSecondsPerWeek = 604'800;

// After the port was opened.
void StartTsipPort(int port);
void SendTsipPacket(int port, uint8_t id, std::string_view data = {});

// Help a receiver that has lost its memory to find the satellites. The time is universal time.
void SendTsipInitialPosition(int port, int32_t latitude, int32_t longitude);
void SendTsipGpsTime(int port, uint32_t time);

// What a receiver keeps of the satellites' broadcast.
enum SatelliteDataType : uint8_t { kAlmanacData = 2, kHealthData, kIonosphereData, kUtcData, kEphemerisData };
void RequestSatelliteData(int port, SatelliteDataType type, int satellite = 0);

// Begins to fetch the receiver's almanac into "TSIPALM.DAT". The owner is the GPS control window; without one there is
// no question and no progress window.
void StartTsipAlmanacRead(HWND owner, int port);
// Sends that file to the receiver.
void LoadTsipAlmanac(HWND owner, int port);

// The numbers of the protocol are big-endian.
inline float ReadTsipFloat(ByteReader& in) {
    return std::bit_cast<float>(uint32_t(in.BigEndian(4)));
}
inline double ReadTsipDouble(ByteReader& in) {
    return std::bit_cast<double>(in.BigEndian(8));
}
