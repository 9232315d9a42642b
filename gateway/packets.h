// The table that hands each packet of the gateway server to its handler.
#pragma once

#include <string_view>

#include "gateway/protocol.h"

// Gets the whole packet, header included, which is at least as long as the fixed part of its type.
using GatewayPacketHandler = void (*)(std::string_view packet);

// Fills the row of a packet type. A packet whose row has no handler is dropped.
void SetGatewayPacketHandler(PacketType type, GatewayPacketHandler handler);
bool HasGatewayPacketHandler(PacketType type);
