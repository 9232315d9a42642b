// The message loop, and what it does with a key before a window gets it.
#pragma once

#include "platform/messages.h"

inline HACCEL gAccelerators{};  // of the main window
int RunMessageLoop();           // until the main window is gone; returns the exit code

// One turn of the message loop: dialog keys, accelerators, dispatch.
void HandleMessage(MSG& message);

// Takes one waiting key message for the map out of the queue: 2 for Esc, 1 for Space, else 0. Long drawings ask it.
int PollAbortKey();
