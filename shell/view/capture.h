// Copies and prints what a window shows.
#pragma once

#include "platform/types.h"

// The middle of the page: a picture is enlarged by a whole factor, which keeps it sharp, or reduced to fit.
RECT PlaceOnPage(SIZE picture, SIZE page);
