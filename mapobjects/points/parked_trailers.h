// The trailers that no vehicle pulls, where they stand on the map, and the one that the operator moves.
#pragma once

#include <string>

#include "platform/types.h"

// He has taken it off the map, and puts it down with his next click on the map; empty for none.
inline std::string gPendingTrailer;

void DrawParkedTrailers(HDC dc, const RECT& update);

// At the marked point. False when there is no trailer.
bool ShowTrailerPopupMenu();
void TakeUpOfferedTrailer();

void PlacePendingTrailer();
