// Which track the status panel and other windows with a list of tracks show.
#pragma once

#include <string>

#include "platform/types.h"

inline HWND gSensorStatusPanel = nullptr;  // the panel: SENSORSTATUS

// The track chosen in the status panel; -1 when there is none or the panel is closed.
int SensorStatusTrack();

constexpr int kTrackCombo = 150;

// -1 without a window or a choice.
int ChosenComboTrack(HWND dialog);

// The gateway's vehicle whose name stands in the field, if need be without the blanks around it; -1 when there is none.
int TrackInField(HWND dialog, int field);
// When the field named this vehicle, it gets the new name.
void RenameInField(HWND dialog, int field, int track, const std::string& oldName);
