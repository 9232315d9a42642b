// The monochrome symbols of tracks and icons and the fill patterns of shapes, found by a code of one byte.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/types.h"

// The symbol is the 0 bits. The mask is the image grown by a pixel on every side.
struct SymbolBitmapPair {
    HBITMAP image{};
    HBITMAP mask{};
};

constexpr uint8_t kNoPicture = 255;  // in a code map
constexpr int kHollowPatternCode = 200;

struct PictureCodeMap : std::array<uint8_t, 256> {
    PictureCodeMap() { fill(kNoPicture); }
};

inline PictureCodeMap gSymbolCodeMap;                 // code to index
inline std::vector<SymbolBitmapPair> gSymbolBitmaps;  // empty: no library
inline SymbolBitmapPair gDefaultSymbol;               // the picture "DefaultSym"

inline PictureCodeMap gPatternCodeMap;
inline std::vector<HBITMAP> gPatternBitmaps;  // the first is null and belongs to kHollowPatternCode; empty: no library

// Null when the library has none of that code.
const SymbolBitmapPair* FindSymbol(int code);
HBITMAP FindPattern(int code);

// Empty when a file is missing or holds no picture.
std::vector<SymbolBitmapPair> LoadSymbolLibrary(const std::string& indexPath, const std::string& dataPath,
                                                PictureCodeMap& codes);
std::vector<HBITMAP> LoadPatternLibrary(const std::string& indexPath, const std::string& dataPath,
                                        PictureCodeMap& codes);

// Fills the variables above from "symbols", "patterns" and their ".dat" files in the current folder, and empties them.
void LoadPictureLibraries();
void FreePictureLibraries();
