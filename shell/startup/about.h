// The product's name and version, as the about box and the progress window show them.
#pragma once

#include "platform/controls.h"

inline constexpr char kProductTitle[] = "KTZ Zephalonix Web ";
inline constexpr double kProgramVersion = 1.0;

void DrawVersionText(const DRAWITEMSTRUCT& item);
