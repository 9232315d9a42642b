// Scanned maps. Only the rows and columns in view are read, and every pixel of the window looks up its own place in the
// picture, so that streets and tracks lie right on it at any enlargement.
#include "mapengine/draw/raster_map.h"

#include <cmath>

#include "base/byte_reader.h"
#include "base/files.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/primitives.h"
#include "platform/file.h"

namespace {

constexpr size_t kDefinitionSize = 32;
constexpr size_t kMapHeaderBytes = 6, kBmpHeaderBytes = 14 + 40;
constexpr int kRowsPerCopy = 50;

// The ".def" file.
struct Placement {
    double latUnitsPerRow = 0;
    double lonUnitsPerColumn = 0;
    int32_t north = 0;
    int32_t west = 0;
    int width = 0;
    int height = 0;
};

// The first three are the kinds of a ".map" file.
enum PictureKind { kCubeColours = 2, kMonochrome = 3, kGreys = 4, kWindowsBitmap };

struct Picture {
    File file;
    int kind = 0;
    int width = 0;
    int height = 0;
    int bits = 8;
    i64 rowBytes = 0;
    i64 firstRow = 0;  // where the rows begin: the top one, but the bottom one in a ".bmp"
    std::array<COLORREF, 256> colours{};
};

// The columns of the picture that fall on a pixel of the window.
struct Columns {
    int x = 0;
    int first = 0;
    int count = 0;
};

std::optional<Placement> ReadPlacement(const std::string& imagePath) {
    const std::string path = WithoutExtension(imagePath) + ".def";
    const std::string bytes = ReadWholeFile(FileExists(path) ? path : FileNamePart(path)).value_or("");
    ByteReader reader(bytes);
    const Placement place{reader.F64(), reader.F64(), reader.I32(), reader.I32(), reader.Skip(4).I16(), reader.I16()};
    const auto sound = [](double units, int pixels) { return pixels > 0 && units > 0 && units * pixels <= kFullTurn; };
    if (bytes.size() != kDefinitionSize) return std::nullopt;
    if (!sound(place.latUnitsPerRow, place.height) || !sound(place.lonUnitsPerColumn, place.width)) return std::nullopt;
    return place;
}

std::vector<uint8_t> ReadBytes(const File& file, i64 offset, size_t count) {
    std::vector<uint8_t> bytes(count);
    bytes.resize(file.ReadAt(offset, bytes.data(), count));
    return bytes;
}

std::optional<Picture> OpenMapPicture(const std::string& path) {
    Picture picture{File(path, FileMode::Read)};
    const std::vector<uint8_t> bytes = ReadBytes(picture.file, 0, kMapHeaderBytes);
    ByteReader header(bytes);
    picture.width = header.U16();
    picture.height = header.U16();
    picture.kind = header.U16();
    picture.bits = picture.kind == kMonochrome ? 1 : 8;
    picture.rowBytes = (picture.width * picture.bits + 7) / 8;
    picture.firstRow = kMapHeaderBytes;
    if (picture.kind < kCubeColours || picture.kind > kGreys) return std::nullopt;
    if (picture.file.Size() != picture.firstRow + picture.rowBytes * picture.height) return std::nullopt;
    for (int index = 0; index < 256; ++index) picture.colours[index] = PaletteColor(index);
    if (picture.kind == kMonochrome) picture.colours = {kBlack, kWhite};
    return picture;
}

std::optional<Picture> OpenBmpPicture(const std::string& path) {
    Picture picture{File(path, FileMode::Read), kWindowsBitmap};
    const std::vector<uint8_t> bytes = ReadBytes(picture.file, 0, kBmpHeaderBytes + 256 * sizeof(RGBQUAD));
    ByteReader header(bytes);
    if (header.Text(2) != "BM") return std::nullopt;
    const uint32_t pixelOffset = header.Seek(10).U32(), infoSize = header.U32();
    picture.width = header.I32();
    picture.height = header.I32();
    const int bits = picture.bits = header.Skip(2).U16();
    const uint32_t compression = header.U32(), coloursUsed = header.Skip(12).U32();
    if (infoSize != sizeof(BITMAPINFOHEADER) || compression != BI_RGB || picture.width <= 0 || picture.height <= 0)
        return std::nullopt;
    if ((bits != 1 && bits != 4 && bits != 8 && bits != 24) || coloursUsed > picture.colours.size())
        return std::nullopt;

    header.Seek(kBmpHeaderBytes);
    for (uint32_t i = 0; i < (coloursUsed != 0 || bits == 24 ? coloursUsed : 1u << bits); ++i)
        picture.colours[i] = static_cast<COLORREF>(header.BigEndian(4) >> 8);
    picture.rowBytes = DibRowBytes(picture.width, bits);
    picture.firstRow = std::max<i64>(pixelOffset, header.Position());
    if (!header.Ok() || picture.rowBytes > picture.file.Size() / picture.height) return std::nullopt;
    return picture;
}

std::optional<Picture> OpenPicture(const std::string& imagePath) {
    return HasExtension(imagePath, ".bmp") ? OpenBmpPicture(imagePath)
                                           : OpenMapPicture(WithoutExtension(imagePath) + ".map");
}

// `bit` counts from the start of `bytes`.
COLORREF ColourAt(const Picture& picture, const std::vector<uint8_t>& bytes, size_t bit) {
    const uint8_t* at = &bytes[bit / 8];
    if (picture.bits == 24) return RGB(at[2], at[1], at[0]);
    return picture.colours[*at >> (8 - picture.bits - bit % 8) & ((1 << picture.bits) - 1)];
}

// Where several pixels of a ".map" of colours or greys fall on one, it gets the palette's nearest to their mean.
COLORREF ShrunkColour(const Picture& picture, const std::vector<uint8_t>& bytes, size_t bit, int count) {
    if (count == 1 || (picture.kind != kCubeColours && picture.kind != kGreys)) return ColourAt(picture, bytes, bit);
    int red = 0, green = 0, blue = 0;
    for (int i = 0; i < count; ++i) {
        const COLORREF colour = picture.colours[bytes[bit / 8 + i]];
        red += GetRValue(colour), green += GetGValue(colour), blue += GetBValue(colour);
    }
    const int step = picture.kind == kGreys ? 11 : 51;
    const auto level = [&](int sum) { return (2 * sum + count * step) / (2 * count * step); };
    if (picture.kind == kGreys) return picture.colours[kPaletteGreyStart + level(green)];
    return picture.colours[kPaletteCubeStart + 36 * level(red) + 6 * level(green) + level(blue)];
}

// Without a gap, from left to right.
std::vector<Columns> VisibleColumns(const Placement& place, int pictureWidth, const MapView& view, int width) {
    const int limit = std::min(place.width, pictureWidth);
    double westOffset = WrapLongitude(int64_t{view.westLon} - place.west);
    if (westOffset >= limit * place.lonUnitsPerColumn) westOffset -= kFullTurn;
    const auto columnAt = [&](double x) {
        return std::floor((westOffset + x * view.lonUnitsPerPixel) / place.lonUnitsPerColumn + 1e-9);
    };
    std::vector<Columns> columns;
    for (int x = 0; x < width; ++x) {
        const double first = columnAt(x), end = std::min<double>(columnAt(x + 1), limit);
        if (first >= 0 && first < limit) columns.push_back({x, int(first), std::max(1, int(end - first))});
    }
    return columns;
}

// As 32-bit pixels. False when the file ends before the row.
bool ReadRow(const Picture& picture, int row, const std::vector<Columns>& columns, std::vector<RGBQUAD>& pixels) {
    const size_t firstByte = size_t(columns.front().first) * picture.bits / 8;
    const size_t size = (size_t(columns.back().first + columns.back().count) * picture.bits + 7) / 8 - firstByte;
    const i64 stored = picture.kind == kWindowsBitmap ? picture.height - 1 - row : row;
    const std::vector<uint8_t> bytes =
        ReadBytes(picture.file, picture.firstRow + stored * picture.rowBytes + firstByte, size);
    if (bytes.size() != size) return false;
    pixels.clear();
    for (const Columns& source : columns) {
        const COLORREF colour =
            ShrunkColour(picture, bytes, size_t(source.first) * picture.bits - firstByte * 8, source.count);
        pixels.push_back({u8(GetBValue(colour)), u8(GetGValue(colour)), u8(GetRValue(colour))});
    }
    return true;
}

}  // namespace

std::optional<MapBounds> RasterMapBounds(const std::string& imagePath) {
    const std::optional<Placement> place = ReadPlacement(imagePath);
    if (!place) return std::nullopt;
    const int32_t south = TruncateInt(place->north - std::trunc(place->height * place->latUnitsPerRow));
    const int32_t across = TruncateInt(place->width * place->lonUnitsPerColumn);
    if (across == kFullTurn) return MapBounds{place->north, south, kFullTurn, 0};  // a picture of the whole earth
    return MapBounds{place->north, south, WrapLongitude(int64_t{place->west} + across), place->west};
}

double RasterUnitsPerPixel(const std::string& imagePath) {
    return ReadPlacement(imagePath).value_or(Placement()).latUnitsPerRow;
}

bool CanDrawRasterMap(const std::string& imagePath) {
    return ReadPlacement(imagePath) && OpenPicture(imagePath);
}

int DrawRasterMap(const std::string& imagePath, const MapView& view, int width, int height, HDC dc, const RECT& update,
                  HDC second) {
    const std::optional<Placement> place = ReadPlacement(imagePath);
    const std::optional<Picture> picture = OpenPicture(imagePath);
    if (!place || !picture) return 0;
    const std::vector<Columns> columns = VisibleColumns(*place, picture->width, view, width);
    const auto rowAt = [&](int y) {
        return std::floor((double(place->north) - view.southLat - (height - y - 0.5) * view.latUnitsPerPixel) /
                          place->latUnitsPerRow);
    };
    const int rows = std::min(place->height, picture->height);
    const double rowsInView = std::min<double>(rowAt(height - 1), rows - 1) - std::max(rowAt(0), 0.0) + 1;
    if (columns.empty() || rowsInView < 1) return 0;

    const int left = columns.front().x, count = static_cast<int>(columns.size());
    const BITMAPINFO form{{.biWidth = count, .biHeight = 1, .biBitCount = 32}};
    const int top = std::max(update.top, 0), bottom = std::min(update.bottom, height);
    std::vector<RGBQUAD> pixels;
    double rowRead = -1;
    for (int y = top; y < bottom; ++y) {
        if (const int stop = CheckMapAbort()) return stop;
        const double row = rowAt(y);
        if (row >= 0 && row < rows && (row == rowRead || ReadRow(*picture, int(row), columns, pixels))) {
            rowRead = row;
            StretchDIBits(dc, left, y, count, 1, 0, 0, count, 1, pixels.data(), &form, DIB_RGB_COLORS, SRCCOPY);
        }
        const int waiting = (y - top) % kRowsPerCopy + 1;
        if (waiting == kRowsPerCopy || y + 1 == bottom)
            BlitRect(dc, second, {left, y + 1 - waiting, left + count, y + 1});
    }
    return 0;
}
