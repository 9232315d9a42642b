// Copies and prints what a window shows.
#pragma once

#include "platform/types.h"

// Lets the operator drag the rectangle that is to be copied; does nothing while another tool waits.
void BeginCopyRegion();

// Copies a part of the main window's client area, or with null the whole window.
void CopyMapToClipboard(const RECT* part);

// The middle of the page: a picture is enlarged by a whole factor, which keeps it sharp, or reduced to fit.
RECT PlaceOnPage(SIZE picture, SIZE page);

void PrintScreen();
void PrintWindowImage(HWND window);
