// The commands by which dispatchers, database clients and plug-ins give units their settings, texts and lists.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "unitcommands/texts/text_commands.h"

// These are sent at once.

// Sends the 17 bytes of a unit's settings in the three forms that the models of units know.
void SendUnitConfigCommand(int track, std::string_view settings);

// A numbered text of several lines, and of one. The operator is told when lines beyond kMostListLines are dropped.
void SendUnitListCommand(int track, const std::vector<std::string>& texts, const DisplayBlock& display);
void SendUnitListEntry(int track, const std::string& text, const DisplayBlock& display);

// At most 255 bytes for the vehicle's printer.
void SendPrinterDataCommand(int track, uint32_t number, uint8_t count, std::string_view data);

void RequestTemperatureLog(int track, uint16_t number);

// The last distress text, if there is one, to every active unit.
void SendEmergencyText();

// These are queued: an entry of the unit's message list, and of its list of responses to tickets. A list begins with
// index 0 and is closed by an empty text. False, and nothing is queued, for a text above kOneLineTextLength.
bool SendDbListEntryToUnit(int track, uint8_t index, uint8_t value, uint8_t secondValue, std::string_view text);
bool SendTicketListCommand(int track, uint8_t index, uint8_t value, uint8_t secondValue, std::string_view text);
