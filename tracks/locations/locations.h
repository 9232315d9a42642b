// The table of where every vehicle was last seen. Which of its six forms opens depends on the number of temperature
// sensors; one of them is the cooling list of organisations whose server handles the drivers' log-ins.
#pragma once

#include <string>

#include "model/track_types.h"
#include "platform/controls.h"

inline HWND gLocationsWindow = nullptr;

// Degrees at which the cooling list marks a loaded vehicle as cold, warm and too warm.
struct CoolingLimits {
    int minimum = -999;
    int maximum = 999;
    int high = 999;
};
inline CoolingLimits gCoolingLimits;

// Opens and fills it, and asks the vehicles where they are now. An open one comes to the front.
void OpenLocationsWindow();

// A position block has come: the track's row shows it. Only the cooling list takes in a track that has no row.
void UpdateLocationsRow(int track, const PositionFix& fix);

// The cooling list shows live values: repaints the track's row, or with -1 all of them.
void RedrawLocationsRow(int track);
// For every tick: keeps its alarm minutes up to date.
void RefreshLocationsOnMinute();

// For TrackActivity::coolingStatus; empty for an unknown code.
std::string CoolingStateText(int code);

// What is special about the cooling list: its heads, which are filled in when it asks the server for the state of every
// vehicle, and its rows.
constexpr int kFirstSensorHead = 1411;
void PrepareCoolingList(HWND dialog);
void DrawCoolingRow(const DRAWITEMSTRUCT& item);
