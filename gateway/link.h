// The TCP link to the gateway server: what the main window and the socket layer call.
#pragma once

// The gateway's share of the 50 ms tick: reading, keep-alive, reconnection, time-outs and uploads.
void GatewayTick();

// The main window's socket message.
void HandleSocketNotification(int socket, int event);

// Reads what waits on the gateway socket and hands each whole packet to its handler.
void ReceiveGatewayPackets();

// The peer closed the socket, or sending failed. The log-in ends once the packets received before are handled,
// never inside this call, so the caller's tables stay as they are.
void HandleGatewaySocketClosed(int socket);
