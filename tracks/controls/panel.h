// What the files of the controls panel share among themselves.
#pragma once

#include <string>

#include "platform/dialog.h"

INT_PTR TrackControlsDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam);

// For a track that belongs to a plug-in, which then answers in the program's place. False for any other track.
bool ShowPluginControlsOf(int track);
bool ShowPluginStatusOf(int track);
bool QueryThroughPlugin(int track);

// Starts the schedule planner on a "vehicle", a "block" or a "route".
void StartPlanner(const char* subject, const std::string& which);
