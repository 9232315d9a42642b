// Ways of working that only some organisations have. Neither a window nor the server sets them, so they are off.
#pragma once

#include <cstdint>

#include "platform/types.h"

inline bool gEventMessageLogOff = false;    // emergencies are not recorded among the event messages
inline bool gEmergencyTextStands = false;   // there is an emergency text for all units ...
inline bool gEmergencyTextAtHello = false;  // ... and it goes out again when one says hello
inline bool gHidePoweredOffUnits = false;
inline bool gLogListMessages = false;    // in "DbTicket.txt"
inline bool gLogRouteNicknames = false;  // in the route log
inline bool gJzrTerminals = false;       // else the operator's code is WMB

// A window that sends texts over a link which is to be closed once the unit has acknowledged them.
struct LinkWait {
    HWND window = nullptr;
    uint8_t lastNumber = 0;  // of the distress texts
};
inline LinkWait gLinkWait;
