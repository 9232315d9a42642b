// Writes the places of a town: its cities as place tags, everything else as landmarks.
#include <stdexcept>

#include "base/text.h"
#include "mapobjects/places/landmarks.h"
#include "mapobjects/places/tags.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"

namespace {

// By PlaceClass.
constexpr std::string_view kCityKinds[] = {"city", "town", "village", "suburb"};

struct LandmarkKind {
    const char* name;
    uint8_t symbol;  // of samples/symbols
    COLORREF colour;
};

// A kind's place in the table is its type.
constexpr LandmarkKind kLandmarkKinds[] = {
    {"Hospital", 31, RGB(254, 178, 178)},     {"Police", 33, RGB(165, 200, 255)},
    {"Fire station", 34, RGB(253, 186, 116)}, {"Station", 30, RGB(186, 230, 253)},
    {"Depot", 32, RGB(221, 200, 255)},        {"Fuel", 36, RGB(167, 235, 190)},
    {"School", 35, RGB(253, 230, 138)},       {"Town hall", 37, RGB(241, 245, 249)},
    {"Market", 38, RGB(251, 207, 232)},
};

std::vector<LandmarkTypeEntry> StandardLandmarkTypes() {
    constexpr uint16_t kShownBelow = 20, kNamedBelow = 6, kSmallFrom = 10;
    constexpr uint8_t kSmallSymbol = 39;
    std::vector<LandmarkTypeEntry> types;
    for (const auto& [name, symbol, colour] : kLandmarkKinds) {
        types.push_back(
            {uint8_t(types.size()), kShownBelow, kNamedBelow, symbol, colour, kSmallFrom, kSmallSymbol, colour, name});
    }
    return types;
}

LandmarkRecord LandmarkOf(const TownPlace& place) {
    const auto kind =
        std::ranges::find_if(kLandmarkKinds, [&](auto& known) { return EqualsNoCase(known.name, place.kind); });
    if (kind == std::end(kLandmarkKinds)) throw std::runtime_error("no kind of place: " + place.kind);
    LandmarkRecord landmark{
        .latitude = place.point.lat, .longitude = place.point.lon, .type = uint8_t(kind - kLandmarkKinds)};
    SetFieldText(landmark.name, place.name);
    return landmark;
}

template <class Record>
bool HasRecordAt(const RecordTable<Record>& table, GeoPoint point) {
    return std::ranges::any_of(table, [&](const Record& record) {
        return GeoPoint{record.latitude, record.longitude} == point;
    });
}

}  // namespace

void InstallPlaces(const std::vector<TownPlace>& places) {
    LoadPlaceTags();
    RecordTable<LandmarkRecord> landmarks = LoadMapLandmarks("");
    bool written = true;
    for (const TownPlace& place : places) {
        const auto city = std::ranges::find(kCityKinds, place.kind);
        if (HasRecordAt(landmarks, place.point) || HasRecordAt(gPlaceTags, place.point)) continue;
        if (city == std::end(kCityKinds))
            InsertRecordSorted(landmarks, LandmarkOf(place));
        else
            written &= AddPlaceTag(place.point.lat, place.point.lon, place.name, PlaceClass(city - kCityKinds));
    }
    written &= SavePlaceTags();
    if (!landmarks.empty()) {
        written &= SaveRecordTable(landmarks, kLandmarkFile);
        written &= FileExists(kLandmarkTypesFile) || SaveLandmarkTypes(StandardLandmarkTypes());
    }
    if (!written) throw std::runtime_error("cannot write the places");
}
