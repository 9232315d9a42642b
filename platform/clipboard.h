// The clipboard, for pictures. It keeps a copy, so what is handed over stays the caller's.
#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"

bool SetClipboardBitmap(HBITMAP bitmap);

// A new bitmap, or null when the clipboard holds no picture.
HBITMAP GetClipboardBitmap();

// At the end of the program: the desktop keeps what it has copied, if it has something to keep it in.
void LeaveClipboard();
