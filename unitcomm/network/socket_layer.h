// The program's well-known sockets, and the start and end of all networking.
#pragma once

#include "platform/socket.h"

// INVALID_SOCKET while closed.
inline SOCKET gGatewaySocket = INVALID_SOCKET;
inline SOCKET gUnitIpServerSocket = INVALID_SOCKET;
inline SOCKET gBroadcastSocket = INVALID_SOCKET;
inline SOCKET gInMarSatStationSocket = INVALID_SOCKET;

// At start-up: reads "Network.cfg" and "authoriz" and opens the broadcast socket.
void LoadWinsock();
// At shutdown: writes both files and closes the sockets above and those of the tracks; the gateway is sent its
// log-out packet first.
void CloseNetwork();

// Gives what is queued for the socket up to six seconds to leave, closes it and sets the variable to INVALID_SOCKET.
// It never calls HandleGatewaySocketClosed. 0, or SOCKET_ERROR when the close failed.
int CloseSocketGracefully(SOCKET& socket);
