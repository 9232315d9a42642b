// Reads the text form of a town.
#include "samples/mapwriter/town.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <sstream>
#include <stdexcept>

#include "base/files.h"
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
    const auto lines = ReadTextLines(path);
    for (size_t number = 0; lines && number < lines->size(); ++number) {
        const std::string& line = (*lines)[number];
        try {
            if (!line.empty() && line.front() != '#') take(Split(FromUtf8(line), '\t'));
        } catch (const std::exception&) {
            throw std::runtime_error(path + ", line " + std::to_string(number + 1) + ": not understood");
        }
    }
    return lines.has_value();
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
