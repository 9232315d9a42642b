// The buttons whose caption is the start or end time of a history, and the picker that changes it.
#pragma once

#include <cstdint>
#include <ctime>
#include <functional>
#include <optional>
#include <string>

#include "platform/types.h"

// Between a stored time and its caption, in the operator's zone, date order and clock. `isEnd` as in FromLocalClock.
std::string FormatHistoryTime(uint32_t time);
std::optional<uint32_t> ParseHistoryTime(const std::string& caption, bool isEnd = false);

// Makes a change to the zone or the formats, and gives the open windows their captions anew: the old ones would be read
// as other times.
void ChangeTimeFormat(const std::function<void()>& change);

// The same for date and time fields; one field may hold both.
void SetPickerTime(HWND dialog, int id, uint32_t time);
uint32_t PickedTime(HWND dialog, int dateId, int timeId, bool isEnd = false);
std::tm PickedClock(HWND dialog, int dateId, int timeId);  // as it reads, for whoever goes by the clock himself

// Lets the operator choose a new caption for the button.
void PickHistoryTime(HWND dialog, int button, bool isStart);
