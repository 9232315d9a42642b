// The list of the vehicles that are late, early, or far from the first stop of their next run.
#pragma once

#include <cstdint>

#include "platform/types.h"

inline HWND gLateLinesWindow{};

// Nothing happens while it is open.
void ShowLateLines();

// A vehicle has told how late it is. With gShowLateEarlyWindow its row follows, and the window comes forward for a new
// one, or when the vehicle was early before.
void UpdateLateLinesRow(int track, uint32_t fixTime, bool changed);

void RemoveLateLinesRows(int track);
