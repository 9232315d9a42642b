// The table of place tags and the file of their names.
#include "mapobjects/places/tags.h"

#include "base/text.h"
#include "mapengine/store/heap_file.h"
#include "mapengine/streets/geometry.h"

namespace {

constexpr char kTableFile[] = "tags.db", kNamesFile[] = "tags.nam";
constexpr double kFarthestPlaceMetres = 99999;

File gNames;
bool gUnsaved = false;

}  // namespace

void LoadPlaceTags() {
    gPlaceTags = LoadRecordTable<PlaceTagRecord>(kTableFile).value_or(RecordTable<PlaceTagRecord>());
    gNames = File(kNamesFile, FileMode::Read);
    gUnsaved = false;
}

bool SavePlaceTags() {
    if (gUnsaved && SaveRecordTable(gPlaceTags, kTableFile)) gUnsaved = false;
    return !gUnsaved;
}

std::string PlaceTagName(const PlaceTagRecord& tag) {
    return ReadDataText(gNames, tag.nameOffset, kMaxPlaceName);
}

const PlaceTagRecord* FindPlaceTagByName(const std::string& name) {
    const auto tag =
        std::ranges::find_if(gPlaceTags, [&](const auto& one) { return EqualsNoCase(PlaceTagName(one), name); });
    return tag == gPlaceTags.end() || name.empty() ? nullptr : &*tag;
}

const PlaceTagRecord* FindNearestPlaceTag(int32_t latitude, int32_t longitude) {
    const MapBounds box = BoxAround({latitude, longitude}, kFarthestPlaceMetres * 1.01);
    const PlaceTagRecord* nearest = nullptr;
    double best = kFarthestPlaceMetres;
    ForEachRecordInRange(gPlaceTags, box.south, box.west, box.north, box.east, [&](PlaceTagRecord tag, int index) {
        const double metres = GeoDistance(latitude, longitude, tag.latitude, tag.longitude);
        if (metres >= best) return;
        best = metres;
        nearest = &gPlaceTags[index];
    });
    return nearest;
}

bool AddPlaceTag(int32_t latitude, int32_t longitude, const std::string& name, PlaceClass placeClass) {
    File names = OpenOrCreateDataFile(kNamesFile);
    const uint32_t offset = StoreDataText(names, name.substr(0, kMaxPlaceName));
    if (offset == 0) return false;
    gNames = std::move(names);
    InsertRecordSorted(gPlaceTags, PlaceTagRecord{latitude, longitude, offset, 0, placeClass});
    gUnsaved = true;
    return SavePlaceTags();
}

// The name's room is given back last: a table on the disk must never point at another tag's name.
bool DeletePlaceTag(int index) {
    const uint32_t offset = gPlaceTags[index].nameOffset;
    DeleteRecord(gPlaceTags, index);
    gUnsaved = true;
    if (!SavePlaceTags()) return false;
    if (File names(kNamesFile, FileMode::Update); names) FreeDataBlock(names, offset);
    return true;
}
