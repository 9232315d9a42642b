// The product's logo over the whole screen, as a ground for the station's log-in.
#pragma once

#include "platform/types.h"

inline HWND gLogoWindow = nullptr;
inline bool gLogoShown = false;  // ever, in this run

void ShowLogoWindow();
