// The DDE service "KTZ-Map", through which other applications feed positions, drive the map and ask about it.
#pragma once

#include <string>

#include "platform/dde.h"

void RegisterDdeServer();
void UnregisterDdeServer();

// Runs a command of the topic "Map"; unknown ones are ignored.
void HandleDdeExecute(const std::string& command);

// The answer to a request on that topic; nothing for an unknown item.
DdeAnswer AnswerDdeRequest(const std::string& item);

// At the start, when the companion application belongs to this installation.
void StartCompanion();
