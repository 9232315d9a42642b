// What the windows of routes and lines do with their lists and their places on the screen.
#pragma once

#include <string>
#include <vector>

#include "model/track_types.h"
#include "platform/controls.h"
#include "platform/draw.h"
#include "platform/types.h"

void DeleteRowsByData(HWND list, LPARAM data);

// An owner-drawn row: its text in bold.
void DrawBoldRow(const DRAWITEMSTRUCT& item);
inline constexpr int kBoldRowFont = 17, kBoldRowHeight = 20;

// The flags of DrawText for one line that begins at the edge from which the interface is read.
UINT RowTextFormat();

// Puts a window where it last stood, when that is known and on a screen.
void RestoreWindowRect(HWND window, const RECT& kept);

// Centres the map on the vehicle and asks it where it is.
void ShowAndPollVehicle(int track);

// For a vehicle's name and minutes: green, red, blue, or violet once it has left its route.
COLORREF ScheduleColour(const TrackActivity& activity);
