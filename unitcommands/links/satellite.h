// What the operator can ask of a unit by satellite.
#pragma once

#include "platform/types.h"

// The entries of the "D+" box, from 1 on: the monitor, the four plain commands, and the windows of the others.
void OpenInMarSatMonitor(HWND owner, int track, int item);
