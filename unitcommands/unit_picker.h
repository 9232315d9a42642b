// The dialogs that list the units which can be commanded now, and send one command to those the operator chooses.
#pragma once

#include <functional>

#include "platform/window.h"

constexpr int kUnitPickerList = 155;

// A gateway track that is served, on line, in touch with the gateway and within the track list's group filters.
bool IsActiveUnit(int track);

// Runs the modal picker of this template. Each press of OK calls `send` for every chosen unit. A unit that
// acknowledges (kUnitAcknowledgedMessage) loses its selection, and the picker closes with the last one.
void PickUnits(const char* templateName, HWND owner, std::function<void(int track)> send);
