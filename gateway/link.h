// The TCP link to the gateway server. It says when it has ended; gateway/connecting.cpp acts on that.
#pragma once

#include <string_view>

#include "platform/socket.h"

// INVALID_SOCKET while closed.
inline SOCKET gGatewaySocket = INVALID_SOCKET;
inline SOCKET gBroadcastSocket = INVALID_SOCKET;
inline bool gHandlingPackets = false;  // a handler may open a dialog, whose loop runs the tick again

// Makes a connected socket the gateway link.
void OpenGatewayLink(SOCKET socket);
// Closes it; what was received and not yet handled is dropped.
void CloseGatewayLink();

// LinkTick reads, and keeps the link alive; HandleLinkEvent takes what the system says of the socket. Both hand each
// whole packet to its handler, and return false when the link has ended and what came before that is handled.
[[nodiscard]] bool LinkTick();
[[nodiscard]] bool HandleLinkEvent(int event);

// Queues a whole packet. False when the link is down.
bool SendPacket(std::string_view packet);
// Sends as much as the socket takes now.
void FlushGatewaySocket();
void SendToGateway(std::string_view bytes);
