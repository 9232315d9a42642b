// Tracks on the main and the reference map.
#pragma once

#include "platform/types.h"

// The listed live tracks with their tails, trails, symbols, labels and heading arrows.
void DrawTracksOnMap(HDC dc, const RECT& update);
void DrawTracksOnReferenceMap(HDC dc, const RECT& update);

// Every live track, listed or not, for a picture of the map.
void DrawPictureTracks(HDC dc, const RECT& all);

// The span of every replayed track, with its symbol at the cursor.
void DrawTrackHistory(HDC dc, const RECT& update);

// Marks what the track's symbol and label cover at pixel (x, y) of that map for repainting.
void InvalidateTrackOnMap(int track, int x, int y);
void InvalidateTrackOnReferenceMap(int track, int x, int y);

// The same for the two ends of its tail and trail, which are what a new fix changes.
void InvalidateTrackTail(int track);

// After a slow paint the three above hold their marks back for a moment; this, on every tick, makes up for them.
void RepaintPostponedTracks();

// The event circles of the main map, while gRadiusCirclesShown is set.
void DrawRadiusCircles(HDC dc);
// One blink step of the circles' centres and of the tracks inside them.
void BlinkRadiusEvents();

// Shows the live track nearest to the marked point, if there is any.
void ShowNearestTrack();

// Whether the open line diagram keeps the vehicle off the map, as one of another line.
inline bool (*gIsHiddenByLineFilter)(int track) = nullptr;
inline bool IsHiddenByLineFilter(int track) {
    return gIsHiddenByLineFilter && gIsHiddenByLineFilter(track);
}
