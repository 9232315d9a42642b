// What is special about the cooling list among the forms of the locations window.
#pragma once

#include <string>

#include "model/track_types.h"
#include "platform/controls.h"

constexpr int kFirstSensorHead = 1411;

// Fills in its heads, and asks the server for the state of every vehicle.
void PrepareCoolingList(HWND dialog);
void DrawCoolingRow(const DRAWITEMSTRUCT& item);
