// Colouring the tracks by their territory, their office or their type.
#pragma once

#include <cstdint>

#include "platform/types.h"

// Gives every live track the colour of its group, by gTrackColorMode and gGroupColors.
void UpdateGroupColors();

INT_PTR TrackColorDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Lets the operator change an index of the palette.
void ChoosePaletteColour(HWND owner, int32_t& index);
