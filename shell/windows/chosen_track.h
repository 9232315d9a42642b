// Which track the status panel and other windows with a list of tracks show.
#pragma once

#include "platform/types.h"

inline HWND gSensorStatusPanel = nullptr;  // the panel: SENSORSTATUS

// The track chosen in the status panel; -1 when there is none or the panel is closed.
int SensorStatusTrack();

constexpr int kTrackCombo = 150;

// -1 without a window or a choice.
int ChosenComboTrack(HWND dialog);
