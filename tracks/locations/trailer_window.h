// The window that lists the organisation's trailers, free and hitched.
#pragma once

#include "platform/types.h"

inline HWND gTrailerInfoWindow{};

// Fills both lists anew from gTrailers; does nothing while the window is closed.
void FillTrailerLists();

void RegisterTrailerWindow();
