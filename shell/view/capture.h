// Copies and prints what a window shows.
#pragma once

#include "platform/types.h"

// Copies a part of the main window's client area, or with null the whole window.
void CopyMapToClipboard(const RECT* part);

// The middle of the page: a picture is enlarged by a whole factor, which keeps it sharp, or reduced to fit.
RECT PlaceOnPage(SIZE picture, SIZE page);

void PrintScreen();
void PrintWindowImage(HWND window);
