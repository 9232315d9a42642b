// Symbols with their labels: tracks, history points, icons, landmarks and the samples in pickers.
#pragma once

#include <optional>
#include <string>

#include "model/track_types.h"
#include "platform/controls.h"

constexpr int kStopMarkSymbol = -100;
constexpr int kNeverATrack = -2;  // as the track of a label that is plain text, whatever it says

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

// The same in steps, for a crowded map on which much is hidden: what would be drawn where, and its two parts.
struct SymbolBitmapPair;
struct LabelledSymbol {
    POINT at{};
    const SymbolBitmapPair* picture = nullptr;
    COLORREF colour = 0;
    bool ringed = false;
    bool overCapacity = false;
    RECT box{};  // around the symbol and its marks

    std::string text;
    bool rightToLeft = false;
    COLORREF face = 0;
    RECT plate{};  // of the label, which hides all beneath it; empty for no label
};
std::optional<LabelledSymbol> LayOutLabelledSymbol(HDC dc, POINT at, COLORREF colour, int symbol,
                                                   const std::string& label, int track);
void DrawSymbolAndMarks(HDC dc, const LabelledSymbol& symbol);
void DrawSymbolLabel(HDC dc, const LabelledSymbol& symbol);

// The plain variant for landmarks, and for whoever chooses a symbol: it is shown as it is, also while the map has small
// ones. The name takes the colours of `dc`.
void DrawLandmarkSymbol(HDC dc, int x, int y, COLORREF colour, int symbol, const std::string& name = {});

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

// The arrow from the middle of a live track's symbol: radians clockwise from east, nothing when none is shown.
constexpr int kHeadingLength = 20;
std::optional<double> HeadingAngle(const TrackActivity& activity);

// Whether vehicles at that place are parked and not idle. The alert regions know.
inline bool (*gIsParkingPlace)(int32_t latitude, int32_t longitude) = nullptr;
