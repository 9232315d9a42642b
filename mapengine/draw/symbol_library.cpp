// A library is an index of 9-byte records (u32 offset, u8 width, u8 height, 2 spare bytes, u8 code) and a data file
// with the pictures: rows of whole bytes, high bit leftmost, a set bit being ink.
#include "mapengine/draw/symbol_library.h"

#include "base/byte_reader.h"
#include "platform/draw.h"
#include "platform/file.h"

namespace {

constexpr size_t kIndexRecordSize = 9;

struct Picture {
    int width = 0;
    int height = 0;
    uint8_t code = 0;
    std::vector<uint8_t> rows{};

    int RowBytes() const { return (width + 7) / 8; }
    bool IsInk(int x, int y) const { return rows[y * RowBytes() + x / 8] & 0x80 >> x % 8; }
};

std::vector<Picture> ReadPictures(const std::string& indexPath, const std::string& dataPath) {
    const std::string indexBytes = ReadWholeFile(indexPath).value_or(""), data = ReadWholeFile(dataPath).value_or("");
    std::vector<Picture> pictures;
    for (ByteReader index(indexBytes); index.Remaining() >= kIndexRecordSize && pictures.size() < kNoPicture;) {
        const uint32_t offset = index.U32();
        Picture picture{index.U8(), index.U8(), index.Skip(2).U8()};
        const ByteSpan rows = ByteReader(data, offset).Bytes(picture.RowBytes() * picture.height);
        picture.rows.assign(rows.begin(), rows.end());
        if (offset != 0 && !rows.empty()) pictures.push_back(std::move(picture));
    }
    return pictures;
}

// With `margin` 1 the picture grows by a pixel on every side.
HBITMAP MakeBitmap(const Picture& picture, int margin) {
    const int width = picture.width + 2 * margin, height = picture.height + 2 * margin,
              rowBytes = (width + 15) / 16 * 2;
    std::vector<uint8_t> bits(rowBytes * height, 0xFF);
    const auto inkBlockAt = [&](int left, int top) {
        for (int y = top; y <= top + 2 * margin; ++y)
            for (int x = left; x <= left + 2 * margin; ++x) bits[y * rowBytes + x / 8] &= ~(0x80 >> x % 8);
    };
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            if (picture.IsInk(x, y)) inkBlockAt(x, y);
    return CreateBitmap(width, height, 1, 1, bits.data());
}

bool TilesWell(const Picture& pattern) {
    return (pattern.width >= 8 && pattern.height >= 8) || (pattern.width % 4 == 0 && pattern.height % 4 == 0);
}

size_t IndexOf(const PictureCodeMap& codes, int code) {
    return code >= 0 && code < std::ssize(codes) && codes[code] != kNoPicture ? codes[code] : SIZE_MAX;
}

}  // namespace

const SymbolBitmapPair* FindSymbol(int code) {
    const size_t index = IndexOf(gSymbolCodeMap, code);
    return index < gSymbolBitmaps.size() ? &gSymbolBitmaps[index] : nullptr;
}

HBITMAP FindPattern(int code) {
    const size_t index = IndexOf(gPatternCodeMap, code);
    return index < gPatternBitmaps.size() ? gPatternBitmaps[index] : nullptr;
}

std::vector<SymbolBitmapPair> LoadSymbolLibrary(const std::string& indexPath, const std::string& dataPath,
                                                PictureCodeMap& codes) {
    codes = {};
    std::vector<SymbolBitmapPair> symbols;
    for (const Picture& picture : ReadPictures(indexPath, dataPath)) {
        codes[picture.code] = static_cast<uint8_t>(symbols.size());
        symbols.push_back({MakeBitmap(picture, 0), MakeBitmap(picture, 1)});
    }
    return symbols;
}

std::vector<HBITMAP> LoadPatternLibrary(const std::string& indexPath, const std::string& dataPath,
                                        PictureCodeMap& codes) {
    codes = {};
    const std::vector<Picture> pictures = ReadPictures(indexPath, dataPath);
    if (pictures.empty()) return {};
    std::vector<HBITMAP> patterns(1);
    for (const Picture& picture : pictures) {
        if (!TilesWell(picture) || patterns.size() == kNoPicture) continue;
        codes[picture.code] = static_cast<uint8_t>(patterns.size());
        patterns.push_back(MakeBitmap(picture, 0));
    }
    codes[kHollowPatternCode] = 0;
    return patterns;
}

void LoadPictureLibraries() {
    FreePictureLibraries();
    gSymbolBitmaps = LoadSymbolLibrary("symbols", "symbols.dat", gSymbolCodeMap);
    gPatternBitmaps = LoadPatternLibrary("patterns", "patterns.dat", gPatternCodeMap);
    gDefaultSymbol = {LoadBitmap("DefaultSym"), LoadBitmap("DefaultSymMask")};
}

void FreePictureLibraries() {
    gSymbolBitmaps.push_back(gDefaultSymbol);
    for (const SymbolBitmapPair& symbol : gSymbolBitmaps) {
        DeleteObject(symbol.image);
        DeleteObject(symbol.mask);
    }
    for (const HBITMAP pattern : gPatternBitmaps) DeleteObject(pattern);
    gSymbolBitmaps.clear();
    gPatternBitmaps.clear();
    gDefaultSymbol = {};
    gSymbolCodeMap = gPatternCodeMap = {};
}
