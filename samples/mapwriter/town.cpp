// Reads the text form of a town.
#include "samples/mapwriter/town.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <sstream>
#include <stdexcept>

#include "base/files.h"
#include "platform/file.h"
#include "platform/resource.h"

namespace {

using Columns = std::vector<std::string>;

Columns Split(const std::string& text, char separator) {
    Columns columns;
    std::istringstream stream(text);
    for (std::string column; std::getline(stream, column, separator);) columns.push_back(column);
    return columns;
}

GeoPoint ParsePoint(const std::string& latitude, const std::string& longitude) {
    const double lat = std::stod(latitude), lon = std::stod(longitude);
    if (!(std::abs(lat) < 90 && std::abs(lon) <= 180)) throw std::range_error(latitude);
    return {NearestInt(lat * kUnitsPerDegree), WrapLongitude(NearestInt(lon * kUnitsPerDegree))};
}

std::vector<GeoPoint> ParsePoints(const std::string& text) {
    std::vector<GeoPoint> points;
    for (const std::string& pair : Split(text, ' ')) points.push_back(ParsePoint(pair, Split(pair, ',').at(1)));
    if (points.size() < 2) throw std::length_error(text);
    return points;
}

HouseRange ParseHouses(const std::string& text) {
    if (text.empty()) return {};
    return {uint32_t(std::stoul(text)), uint32_t(std::stoul(Split(text, '-').at(1)))};
}

TownBlock ParseBlock(const Columns& columns) {
    const auto roadClass = RoadClass(std::stoi(columns.at(0)));
    if (roadClass < RoadClass::Path || roadClass > RoadClass::Railway) throw std::range_error(columns[0]);
    return {roadClass,
            columns.at(1),
            columns.at(2),
            std::stoi(columns.at(3)),
            {ParseHouses(columns.at(4)), ParseHouses(columns.at(5))},
            {columns.at(6), columns.at(7)},
            {columns.at(8), columns.at(9)},
            ParsePoints(columns.at(10))};
}

TownArea ParseArea(const Columns& columns) {
    static const Columns kKinds = {"residential", "industrial", "forest", "park", "water"};
    const auto kind = std::ranges::find(kKinds, columns.at(0));
    if (kind == kKinds.end()) throw std::range_error(columns[0]);
    return {AreaKind(kind - kKinds.begin()), columns.at(1), ParsePoints(columns.at(2))};
}

// False when the file is missing.
bool ForEachRow(const std::string& path, const std::function<void(const Columns&)>& take) {
    const std::optional<std::string> file = ReadWholeFile(path);
    if (!file) return false;
    std::string_view rest = *file;
    if (rest.starts_with(kUtf8Mark)) rest.remove_prefix(kUtf8Mark.size());
    int number = 0, changed = 0, firstChanged = 0;
    for (std::string line; ReadTextLine(rest, line);) {
        ++number;
        if (line.empty() || line.front() == '#') continue;
        const std::string text = FromUtf8(line);
        if (ToUtf8(text) != line && ++changed == 1) firstChanged = number;
        try {
            take(Split(text, '\t'));
        } catch (const std::exception&) {
            throw std::runtime_error(path + ", line " + std::to_string(number) + ": not understood");
        }
    }
    if (changed > 0)
        std::fprintf(stderr, "%s, line %d: letters that the program does not have became '?' (lines in all: %d)\n",
                     ToUtf8(path).c_str(), firstChanged, changed);
    return true;
}

}  // namespace

Town ReadTown(const std::string& basePath) {
    Town town;
    if (!ForEachRow(basePath + ".streets", [&](const Columns& row) { town.blocks.push_back(ParseBlock(row)); })) {
        throw std::runtime_error("cannot read " + basePath + ".streets");
    }
    ForEachRow(basePath + ".areas", [&](const Columns& row) { town.areas.push_back(ParseArea(row)); });
    ForEachRow(basePath + ".places", [&](const Columns& row) {
        town.places.push_back({row.at(0), row.at(1), ParsePoint(row.at(2), row.at(3))});
    });
    return town;
}

Town SampleTown() {
    return ReadTown(FromUtf8(SAMPLE_TOWN));
}
