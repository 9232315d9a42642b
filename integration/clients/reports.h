// The lines that go out to the plug-ins and the database clients.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "model/unit_message.h"

// A text that the operator has sent to a unit; the gateway is told too.
void SendBaseMessageToDb(int track, const std::string& text);

// Queries about a track, or about a place.
void ReportCrystalTextToDb(int track, int32_t latitude, int32_t longitude);
void ReportCrystalPlaceToDb(int32_t latitude, int32_t longitude);
// A query of kind 1 to 4 about all within so many metres of the point.
void ReportCrystalPointToDb(int32_t latitude, int32_t longitude, int32_t radius, int kind);

// A report of kind 1 to 3 has been written into this file of the data folder.
void ReportBinFileToDb(const std::string& fileName, int kind);

// A position, for the clients that follow the track and the plug-ins. The heading is in units of 2 degrees.
void ReportTrackPositionToDb(int track, int32_t latitude, int32_t longitude, uint32_t time, uint8_t speedKmh,
                             uint8_t heading, uint32_t value);
// A client goes on following a vehicle that has got another name.
void FollowRenamedTrack(int track, const std::string& oldName);
// The unit has answered that it has no position.
void SendTrackNakToDbClients(int track);
// The unit has said hello.
void ReportVehicleChangeToDb(int track);

// Inputs and events. Speeds are in metres per second; the texts need no cleaning.
// The bytes of both lists are printed as digits, one after the other, and the text follows them at once.
void ReportTrackStatusListToDb(int track, std::span<const uint8_t> firstDigits, std::span<const uint8_t> secondDigits,
                               const std::string& text, uint32_t time, int32_t latitude, int32_t longitude,
                               double speed, double value);
// Inputs 1 to 8, then outputs 1 to 3; each 0, 1, or 9 for unknown.
void ReportTrackInputsToDb(int track, const std::array<uint8_t, 11>& inputs, uint32_t time, int32_t latitude,
                           int32_t longitude, double speed, double value, int32_t number);
void ReportTrackEventToDb(int track, const std::string& text, uint32_t time, int32_t latitude, int32_t longitude,
                          int32_t number, double speed, double value);
// The line that the function above sends.
std::string TrackEventLine(int track, const std::string& text, uint32_t time, int32_t latitude, int32_t longitude,
                           int32_t number, double speed, double value);
void ReportMdtEmergencyToDb(int track, int32_t latitude, int32_t longitude, uint32_t time, int32_t number,
                            uint32_t value);

struct DriverMessage {
    int track = -1;
    uint8_t code = 0;
    std::string text;
    uint32_t time = 0;
    int32_t latitude = 0;
    int32_t longitude = 0;
    double value = 0;
    double speed = 0;
    uint8_t heading = 0;  // in units of 2 degrees
};
// Only the kind 'V' has a heading.
void ReportStatusBMToDb(const DriverMessage& message, char kind);

// The unit has acknowledged a text, relayed data, a packet relay message.
void ReportKStatus0ToDb(int track);
void ReportKStatus2ToDb(int track);
void ReportPacketRelayAckToDb(int track);

// Data that a unit relays from its terminal, without and with a position.
void ReportRRecordToDb(int track, std::string_view data);
void ReportZRecordToDb(int track, std::string_view data, uint32_t time, int32_t latitude, int32_t longitude,
                       double speed, double value);

// Degrees Celsius.
void ReportTemperatureValueToDb(int track, uint32_t time, double reading, const std::string& text);
void ReportTemperatureToDb(int track, uint32_t time, std::span<const double> readings, const std::string& text);
// Goes before the readings of a log, which may hold none: its number, its counts of records and of sensors, and the
// unit's own flags.
void ReportTemperatureLogToDb(int track, const std::array<uint16_t, 4>& values);

void ReportAnalogToDb(int track, std::span<const float> readings, uint32_t time, int32_t latitude, int32_t longitude,
                      double speed, double value);

// A unit's whole message about its distances by state, without and with a date; and that about a card payment.
void ReportFuelTaxToDb(int track, UnitMessageView message);
void ReportDatedFuelTaxToDb(int track, UnitMessageView message);
void ReportCRecordToDb(int track, UnitMessageView message);

// Tells the database clients and plug-ins the zone offset, date order, clock and distance unit.
void BroadcastRegionSettings();
std::string RegionSettingsLine();

// The operator's time zone.
double ZoneHours();
