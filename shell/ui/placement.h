// Where a window appears over the main map.
#pragma once

#include "platform/types.h"

enum class MapPlace { TopLeft, Top, TopRight, Left, Middle, Right, BottomLeft, Bottom, BottomRight };

// Moves the window to that place of the map as it is now, or as near to it as other windows and the followed vehicle
// leave room. The top of the map stays free for the passing note and the replay strip.
void PlaceOverMap(HWND window, MapPlace place);

// Puts a window where it last stood, when that is known and on a screen.
void RestoreWindowRect(HWND window, const RECT& kept);

// Into sight, without taking the keyboard: a key meant for another window must not close this one. While the program is
// minimised, the option gShowPopupsMinimised decides whether any but a topmost window waits until it is restored.
void BringForward(HWND window);
void BringWaitingForward();  // in each tick

// Windows that are placed later rather cover any other than this one.
void KeepInSight(HWND window);
