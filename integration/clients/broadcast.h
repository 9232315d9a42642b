// Telling all plug-ins and database clients something.
#pragma once

#include <string>

// Set for the one broadcast that only the clients which asked for the bus-stop information get.
inline bool gBulkBroadcast = false;

// Hands finished lines to every plug-in and every logged-in client; to "DbBackUp.txt" when there is no such client.
// A line that holds a name or a text is to be built with DbLine (fields.h).
void BroadcastDbMessage(const std::string& line);

bool AnyDbClientLoggedIn();
