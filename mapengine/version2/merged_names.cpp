// Merges the name files of version-2 maps, and walks the cities of one street.
#include "mapengine/version2/merged_names.h"

#include <algorithm>

#include "mapengine/name_order.h"
#include "mapengine/version2/map_files2.h"

namespace {

size_t gNextSegment = 0;

bool IsVersion2Map(const std::string& basePath) {
    return MapCellIndex(OpenMapFile(basePath + ".idx")).Multiplier() == 1;
}

size_t LowerBoundNamUpper(ByteSpan names, std::string_view text) {
    return FirstNameNotBelow(names, kMapHeaderSize,
                             [&](std::string_view name) { return CompareUpperCase(name, text) < 0; });
}

}  // namespace

MergedNameWalk::MergedNameWalk(const std::vector<std::string>& basePaths, const std::string& start) {
    for (const std::string& basePath : basePaths) {
        if (!IsVersion2Map(basePath)) continue;
        const MapFile names = OpenMapFileOrCopyHere(basePath + ".nam");
        files_.push_back({basePath, names, LowerBoundNamUpper(names.Bytes(), start.empty() ? " " : start)});
    }
}

std::optional<MergedNameEntry> MergedNameWalk::Next() {
    NameFile* first = nullptr;
    for (NameFile& file : files_) {
        if (!file.Exhausted() && (!first || CompareUpperCase(file.Name(), first->Name()) < 0)) first = &file;
    }
    if (!first) return std::nullopt;
    const MergedNameEntry entry{uint32_t(first->offset), first->basePath, std::string(first->Name())};
    first->offset += TextAt(first->names.Bytes(), first->offset).size() + 1;
    return entry;
}

uint32_t NextStreetCityV2(bool& restart, const std::string& basePath, uint32_t streetKey,
                          std::span<const uint32_t> cityCodes, int stateCode) {
    if (restart) gNextSegment = 0;
    restart = false;
    const std::vector<LinkedSegment> segments = ReadStreetSegments(basePath, streetKey);
    while (gNextSegment < segments.size()) {
        const MapSegment& segment = segments[gNextSegment++].segment;
        if (segment.stateCode == stateCode && std::ranges::count(cityCodes, segment.cityCode) > 0)
            return segment.cityCode;
    }
    return 0;
}
