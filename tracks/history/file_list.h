// For the dialogs that work on a choice of history files and a time.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

constexpr int kHistoryList = 155;

// Fills the list with the names of the vehicles that have a file in the folder ("" or with its separator).
std::vector<std::string> ListHistories(HWND dialog, const std::string& folder = {});

// Chooses that of the vehicle chosen in the track list.
void ChooseHistoryOfSelectedTrack(HWND dialog);

// The selected names, from the top.
std::vector<std::string> ChosenHistories(HWND dialog);

// A time on the operator's calendar and clock as the files hold it; `isEnd` as in FromLocalClock.
int64_t StoredTime(int year, int month, int day, int hour, int minute, int second, bool isEnd = false);
