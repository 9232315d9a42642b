// The mouse and the keyboard on the main map.
#pragma once

#include "platform/types.h"

void LoadEdgePanCursors();

// Returns whether the main window's message was one of them.
bool HandleMapInput(UINT message, WPARAM wParam, LPARAM lParam);

// Once a tick: shows the help for what the pointer rests on, and takes it away when the pointer moves on.
void WatchRestingPointer();
