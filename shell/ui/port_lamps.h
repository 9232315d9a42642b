// The tool bar's port selector and its two lamps, which show the traffic of the chosen serial port.
#pragma once

#include <bitset>

#include "model/track_types.h"
#include "platform/controls.h"

inline constexpr int kPortSelector = 1286;
enum PortLamp : int { kTransmitLamp = 1276, kReceiveLamp = 1277 };

// They are on the tool bar only while a port is open.
bool ArePortLampsShown();

// Bytes have passed: the lamp is green for two seconds, when the selector shows this port.
void LightPortLamp(int port, PortLamp lamp);

// At every tick: follows the ports that open and close, and turns idle lamps red.
void WatchPortLamps(const std::bitset<kPortCount>& open);

void OnPortLampCommand(int id, int notification);
void DrawPortLamp(const DRAWITEMSTRUCT& item);
