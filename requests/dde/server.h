// The DDE service "KTZ-Map", through which other applications feed positions, drive the map and ask about it.
#pragma once

#include <string>

#include "platform/dde.h"

// Whether the program works with the companion database application. Without it there is no DDE at all. Start-up
// leaves it off, whatever "ktz.cfg" says.
inline bool gCompanionEnabled = false;

// The one instance of all conversations, as a client and as the server; 0 while there is none.
inline DWORD gDdeInstance = 0;

// Cleared by a partner while it shows a report.
inline bool gCloseAllowed = true;

void RegisterDdeServer(bool offerService = true);
void UnregisterDdeServer();

// A conversation of one poke. False when nobody takes it up.
bool PokeDdeItem(const std::string& service, const std::string& topic, const std::string& item,
                 const std::string& text);

// Runs a command of the topic "Map"; unknown ones are ignored.
void HandleDdeExecute(const std::string& command);

// The answer to a request on that topic; nothing for an unknown item.
DdeAnswer AnswerDdeRequest(const std::string& item);

// True, after the operator was told, when the program must not be left now.
bool ConfirmExitWithPreview();
