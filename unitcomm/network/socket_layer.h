// The program's well-known sockets, and the start and end of all networking.
#pragma once

#include "platform/socket.h"

inline SOCKET gUnitIpServerSocket = INVALID_SOCKET;
inline SOCKET gInMarSatStationSocket = INVALID_SOCKET;

// At start-up: reads "Network.cfg" and "authoriz" and opens the broadcast socket.
void LoadWinsock();
// At shutdown: writes both files and closes the sockets above and those of the tracks; the gateway is sent its
// log-out packet first.
void CloseNetwork();
