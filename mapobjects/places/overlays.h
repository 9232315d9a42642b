// Areas and streets that the gateway sends to be drawn over the base map, and the street names they give.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/byte_reader.h"

// Gateway packets 32 and 33, whole, with their type and length. One that does not hold together is dropped.
void DrawProjectedPolygon(ByteSpan packet);
void DrawOverlayMarkers(ByteSpan packet);

void FreeOverlayObjects();

// For every tick: on a wide map the streets are drawn together, a moment after the first of them came.
void RedrawPendingOverlays();

// "Area: 12 Street, Place, Place" of the nearest street that was sent; none when no street is near.
std::optional<std::string> GetStreetNameAt(int32_t lat, int32_t lon);

// Asks for overlays of a view that no vector map covers; the scale is the view's width in metres.
void SendGatewayPacket31(int32_t south, int32_t west, int32_t north, int32_t east, int32_t scale);
