// What the TSIP reader hands to the almanac exchange.
#pragma once

#include <string_view>

// Forgets a read that was under way, and the pages seen.
void ResetAlmanacExchange(int port);
bool IsAlmanacWindowOpen(int port);

// The receiver has collected the page of a satellite. With the last of them the almanac is stored unasked.
void NoteAlmanacPage(int port, int satellite);
// The data of report 58: operation, data type, satellite, length, and so many bytes.
void HandleSatelliteData(int port, std::string_view data);
