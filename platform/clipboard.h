// The clipboard, for pictures and texts. It keeps a copy, so what is handed over stays the caller's.
#pragma once

#include <string>
#include <string_view>

#include "platform/types.h"

bool SetClipboardBitmap(HBITMAP bitmap);
bool SetClipboardText(std::string_view text);

// A new bitmap, or null when the clipboard holds no picture.
HBITMAP GetClipboardBitmap();
std::string GetClipboardText();
