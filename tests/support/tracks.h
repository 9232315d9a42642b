// Tracks for tests, without a gateway.
#pragma once

#include <string>
#include <vector>

#include "model/track_tables.h"

// A listed, recording track as the gateway would have set it up. Also opens the two gates that the log-in opens,
// without which no track is listed or drawn. Call RefillTrackList when the list's rows matter.
int AddActiveTrack(const std::string& name, char kind = kGatewayTrack, int port = kGatewaySource);

// The index of the gateway's track of that name; -1 when there is none.
int Live(const char* name);

// The fix that the main map shows at a pixel, and the same given to a track.
PositionFix FixAtPixel(int x, int y, uint32_t time);
PositionFix MoveTrackTo(int track, int x, int y, uint32_t time);

// "<name>.bin"
void WriteHistory(const std::string& name, const std::vector<PositionFix>& fixes);
std::vector<PositionFix> ReadHistory(const std::string& name);

// What the main map shows once the waiting messages have been handled: all of it, and whether a colour is near a pixel.
std::vector<COLORREF> MapPixels();
bool IsShownNear(COLORREF colour, POINT pixel, int distance = 8);
