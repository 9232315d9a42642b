// Symbols with their labels: tracks, history points, icons, landmarks and the samples in pickers.
#pragma once

#include <string>

#include "platform/controls.h"

constexpr int kStopMarkSymbol = -100;

inline bool gSmallTrackSymbols = false;  // every symbol is drawn small, and track labels thin
inline int gSelectedListTrack = -1;      // ringed on the map: the last track chosen in the list
inline int gWidestLabel = 0;             // pixels; only ever raised
inline int gDrawnSymbolCount = 0;

// A dark symbol gets a light outline, any other a dark one.
constexpr bool IsDarkColour(COLORREF colour) {
    return GetRValue(colour) + GetGValue(colour) + GetBValue(colour) < 128;
}

// The picture of kStopMarkSymbol.
void LoadStopMark();
void FreeStopMark();

// Draws the symbol centred on (x, y) and the label, in the selected font, below it. A label that
// names a gateway track brings that track's state colour, marks and label text. `track` is the
// track being drawn, -1 for everything else.
void DrawLabelledSymbol(HDC dc, int x, int y, COLORREF colour, int symbol, const std::string& label = {},
                        int track = -1);

// The plain variant for landmarks; the name (may be empty) takes the colours of `dc`.
void DrawLandmarkSymbol(HDC dc, int x, int y, COLORREF colour, int symbol, const std::string& name);

// The track's name and the live values that the label options ask for; empty for no track.
std::string BuildTrackLabelText(int track);
bool LabelsShowValues();

// The size of a symbol with its outline.
SIZE GetTrackBitmapSize(int symbol);

// Owner drawing for pickers: a colour sample; a list row whose text is a symbol number; a button
// whose caption is one.
void DrawColourSwatchItem(const DRAWITEMSTRUCT& item, COLORREF colour);
void DrawOwnerListItem(const DRAWITEMSTRUCT& item, COLORREF colour);
void DrawOwnerListBackground(const DRAWITEMSTRUCT& item, COLORREF colour);
