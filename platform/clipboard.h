// The clipboard, for pictures. It keeps a copy, so what is handed over stays the caller's.
#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"

bool SetClipboardBitmap(HBITMAP bitmap);

// A new bitmap, or null when the clipboard holds no picture.
HBITMAP GetClipboardBitmap();
