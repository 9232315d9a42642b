// Reads the overlay packets, and names a point by the streets among them.
#include "mapobjects/places/overlay_records.h"

#include <cmath>

#include "mapengine/draw/polygon_geometry.h"
#include "mapengine/map_file.h"
#include "mapengine/streets/geometry.h"
#include "mapobjects/places/overlays.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kNearPixels = 10, kNearMetres = 60;

// Both packets begin with u16 type, u32 length and i16 number of points. Gives that number.
std::optional<size_t> ReadHead(ByteReader& reader) {
    const uint32_t length = reader.Skip(2).U32();
    const int count = reader.I16();
    if (length != reader.Size() || count < 0) return std::nullopt;
    return count;
}

// A street without a text of its own has that of the last one before it.
using StreetTexts = std::array<const std::string*, 3>;

struct Nearest {
    const OverlayStreet* street = nullptr;
    size_t segmentEnd = 0;
    SegmentDistance distance;
    StreetTexts texts{};
};

Nearest FindNearestStreet(GeoPoint point, double metres) {
    Nearest nearest{.distance = {.metres = metres}};
    StreetTexts texts{};
    for (const OverlayStreet& street : gOverlayStreets) {
        for (size_t i = 0; i < texts.size(); ++i)
            if (street.texts[i]) texts[i] = &*street.texts[i];
        for (size_t end = 1; end < street.points.size(); ++end) {
            const SegmentDistance distance = DistanceToSegment(point, street.points[end - 1], street.points[end]);
            if (distance.metres < nearest.distance.metres) nearest = {&street, end, distance, texts};
        }
    }
    return nearest;
}

// A range whose ends are both odd or both even keeps that parity.
int64_t HouseNumber(const Nearest& nearest, OverlayHouseRange range) {
    const std::vector<GeoPoint>& points = nearest.street->points;
    double before = 0, total = 0;
    for (size_t end = 1; end < points.size(); ++end) {
        const double metres = GeoDistance(points[end - 1].lat, points[end - 1].lon, points[end].lat, points[end].lon);
        if (end == nearest.segmentEnd) before = total + metres * nearest.distance.fraction;
        total += metres;
    }
    const int64_t span = int64_t{range.to} - range.from;
    const double along = total > 0 ? span * before / total : 0;
    return range.from + static_cast<int64_t>(span % 2 != 0 ? std::floor(along + 0.5) : 2 * std::floor((along + 1) / 2));
}

}  // namespace

std::optional<OverlayArea> ReadOverlayArea(ByteSpan packet) {
    ByteReader reader(packet);
    const std::optional<size_t> count = ReadHead(reader);
    if (!count) return std::nullopt;
    OverlayArea area{reader.U8(), reader.U8(), reader.U8(), ReadGeoPoints(reader, *count), reader.CString()};
    return reader.Ok() ? std::optional(std::move(area)) : std::nullopt;
}

std::optional<OverlayStreet> ReadOverlayStreet(ByteSpan packet) {
    ByteReader reader(packet);
    const std::optional<size_t> count = ReadHead(reader);
    if (!count) return std::nullopt;
    const uint8_t line = reader.U8(), centre = reader.U8(), style = reader.U8(), present = reader.U8();
    OverlayStreet street{
        line, centre, u8(style & 7), u8(style >> 3 & 7), u8(style >> 6), ReadGeoPoints(reader, *count)};
    int bit = 0;
    for (auto& range : street.houses)
        if (present >> bit++ & 1) range = OverlayHouseRange{reader.I32(), reader.I32()};
    for (auto& text : street.texts)
        if (present >> bit++ & 1) text = reader.CString();
    return reader.Ok() ? std::optional(std::move(street)) : std::nullopt;
}

void FreeOverlayObjects() {
    gOverlayAreas.clear();
    gOverlayStreets.clear();
}

std::optional<std::string> GetStreetNameAt(int32_t lat, int32_t lon) {
    if (gOverlayStreets.empty()) return std::nullopt;
    const int reach = std::max(PixelsToMetres(gMainView, gViewWidth, gViewHeight, kNearPixels), kNearMetres);
    const Nearest nearest = FindNearestStreet({lat, lon}, reach);
    if (!nearest.street) return std::nullopt;

    std::string text;
    for (const OverlayArea& area : gOverlayAreas)
        if (!area.name.empty() && PointInPolygon(lat, lon, area.points)) text = area.name + ": ";
    if (const auto& range = nearest.street->houses[nearest.distance.side])
        text += std::to_string(HouseNumber(nearest, *range)) + " ";
    text += nearest.texts[0] ? *nearest.texts[0] : "Unnamed Street";
    for (const std::string* place : {nearest.texts[1], nearest.texts[2]})
        if (place && !place->empty()) text += ", " + *place;
    return text;
}
