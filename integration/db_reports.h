// The lines that go out to the plug-ins and the database clients.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Hands a finished line to every plug-in and every logged-in client.
void BroadcastDbMessage(const std::string& line);

bool AnyDbClientLoggedIn();

// A text that the operator has sent to a unit; the gateway is told too.
void SendBaseMessageToDb(int track, const std::string& text);

// Queries about a track, or about a place.
void ReportCrystalTextToDb(int track, int32_t latitude, int32_t longitude);
void ReportCrystalPlaceToDb(int32_t latitude, int32_t longitude);

// A position, for the clients that follow the track and the plug-ins. The heading is in units of 2 degrees.
void ReportTrackPositionToDb(int track, int32_t latitude, int32_t longitude, uint32_t time, uint8_t speedKmh,
                             uint8_t heading, uint32_t value);
// The unit has answered that it has no position.
void SendTrackNakToDbClients(int track);
// The unit has said hello.
void ReportVehicleChangeToDb(int track);

// The unit has acknowledged a text, relayed data, a packet relay message.
void ReportKStatus0ToDb(int track);
void ReportKStatus2ToDb(int track);
void ReportPacketRelayAckToDb(int track);

// Data that a unit relays from its terminal, without and with a position.
void ReportRRecordToDb(int track, std::string_view data);
void ReportZRecordToDb(int track, std::string_view data, uint32_t time, int32_t latitude, int32_t longitude,
                       double speed, double value);
