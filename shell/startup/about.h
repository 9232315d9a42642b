// The product's name and version, as the about box and the progress window show them.
#pragma once

#include "platform/controls.h"

void DrawVersionText(const DRAWITEMSTRUCT& item);
