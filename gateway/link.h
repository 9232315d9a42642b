// The TCP link to the gateway server: what the main window and the socket layer call.
#pragma once

#include <string_view>

#include "platform/socket.h"

// INVALID_SOCKET while closed.
inline SOCKET gGatewaySocket = INVALID_SOCKET;
inline SOCKET gBroadcastSocket = INVALID_SOCKET;

// The gateway's share of the 50 ms tick: reading, keep-alive and reconnection; then time-outs of files, and uploads.
void GatewayTick();
void GatewayFilesTick();

// What the system says of its socket. When the peer has closed it, or sending failed, the log-in ends once the packets
// received before are handled.
void HandleGatewayEvent(int event);

// Reads what waits on the gateway socket and hands each whole packet to its handler.
void ReceiveGatewayPackets();

void SendToGateway(std::string_view bytes);
