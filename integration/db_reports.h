// The lines that go out to the plug-ins and the database clients.
#pragma once

#include <cstdint>
#include <string>

// Hands a finished line to every plug-in and every logged-in client.
void BroadcastDbMessage(const std::string& line);

bool AnyDbClientLoggedIn();

// A text that the operator has sent to a unit; the gateway is told too.
void SendBaseMessageToDb(int track, const std::string& text);

// Queries about a track, or about a place.
void ReportCrystalTextToDb(int track, int32_t latitude, int32_t longitude);
void ReportCrystalPlaceToDb(int32_t latitude, int32_t longitude);
