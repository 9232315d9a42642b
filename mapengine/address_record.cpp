// Boxes and the bitmap of a map's cells.
#include "mapengine/address_record.h"

#include <algorithm>
#include <optional>

namespace {

std::optional<size_t> BitOfCell(const MapCellBitmap& bitmap, int latCell, int lonCell) {
    const int row = latCell - MapCellOf(bitmap.south), column = lonCell - MapCellOf(bitmap.west);
    const int columns = bitmap.bytesPerRow * 8;
    if (row < 0 || row >= bitmap.rows || column < 0 || column >= columns) return std::nullopt;
    return row * columns + column;
}

}  // namespace

void MapBounds::Widen(const MapBounds& other) {
    north = std::max(north, other.north);
    south = std::min(south, other.south);
    east = std::max(east, other.east);
    west = std::min(west, other.west);
}

void MapCellBitmap::SetCell(int latCell, int lonCell) {
    if (const auto bit = BitOfCell(*this, latCell, lonCell)) bits[*bit / 8] |= 1 << *bit % 8;
}

bool MapCellBitmap::Contains(int32_t lat, int32_t lon) const {
    const auto bit = BitOfCell(*this, MapCellOf(lat), MapCellOf(lon));
    return bit && (bits[*bit / 8] >> *bit % 8 & 1);
}
