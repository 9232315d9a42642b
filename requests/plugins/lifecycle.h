// The plug-ins from their loading to the end of the program.
#pragma once

#include "platform/types.h"

// What the plug-ins say of a pixel of the map, in its tool tip.
void ShowPluginContextInfo(POINT pixel);

// At the start and at the end of the program.
void LoadPlugins();

// The libraries stay loaded: one may have left a thread or an exit handler behind.
void CleanUpPlugins();
