// The windows that show a unit's inputs, and those that set which of their changes it reports. Units have 8, 17 or 24
// inputs, the last of which is the ignition.
#pragma once

#include "model/language.h"
#include "model/organisation.h"
#include "model/unit_message.h"

// What the organisation calls that state of an input, counted from 0.
SwitchText InputText(int input, int count, bool active, StringLoader load = LoadResString);

// In place of the window of another unit.
void ShowInputStatusWindow(int track, int count);
// Shows the track's inputs anew when the window is the track's.
void RefreshInputStatusWindow(int track);
