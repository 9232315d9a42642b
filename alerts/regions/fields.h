// The fields of the region editor that are plain settings of the record.
#pragma once

#include "alerts/regions/record.h"
#include "platform/types.h"

constexpr int kAlwaysRadio = 423, kByDaysRadio = 424;

// Once, when the dialog opens.
void PrepareRegionFields(HWND dialog);

void ShowRegionFields(HWND dialog, const AlertRegionRecord& record);

void EnableRegionFields(HWND dialog, bool enable);

// Greys the days and hours of a region that always applies.
void EnableScheduleFields(HWND dialog);

// Returns the id of the first field whose content cannot be used, else 0.
int ReadRegionFields(HWND dialog, AlertRegionRecord& record);
