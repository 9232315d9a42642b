// The pages of the vehicle set-up that ask for a unit's address on its link.
#pragma once

#include "platform/types.h"

// Ends a page or the choice of the link, and opens the next of them over the vehicle set-up.
void GoToSetUpPage(HWND from, const char* next);
