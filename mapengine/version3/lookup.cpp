// Name searches on a version-3 map: from the name file over the links to the polylines.
#include "mapengine/version3/lookup.h"

#include <cstdlib>
#include <set>

#include "base/text.h"
#include "mapengine/city_codes.h"
#include "mapengine/name_order.h"
#include "mapengine/streets/geometry.h"

namespace {

constexpr size_t kFirstNameOffset = 1;
constexpr size_t kLinkSize = 7;  // u32 offset in ".streets", 24-bit offset in ".names"
constexpr size_t kMaxHouseSuffix = 7;
constexpr double kNominalViewPixels = 800;

struct StreetLink {
    uint32_t offset = 0;
    MapIndexRecord chunk;
};

size_t SeekNameLowerBound(ByteSpan names, std::string_view key) {
    return FirstNameNotBelow(names, kFirstNameOffset,
                             [&](std::string_view name) { return CompareNamesNoCase(name, key) < 0; });
}

size_t SeekLinksForName(ByteSpan links, size_t nameOffset) {
    return kLinkSize * FirstRecordNotBelow(links.size() / kLinkSize, [&](size_t number) {
               return ByteReader(links, number * kLinkSize + sizeof(uint32_t)).U24() < nameOffset;
           });
}

struct SearchFiles {
    explicit SearchFiles(const std::string& basePath)
        : names(OpenMapFile(basePath + ".names")),
          links(OpenMapFile(basePath + ".links")),
          streets(OpenMapFile(basePath + ".streets")),
          index(OpenMapFile(basePath + ".index")) {}

    bool Complete() const { return names && links && streets && index.Valid(); }

    // None when the map has no street of that name.
    std::optional<std::vector<StreetLink>> LinksOf(const std::string& street) const {
        const size_t nameOffset = SeekNameLowerBound(names.Bytes(), street);
        const std::string_view name = StreetNameAt(names.Bytes(), nameOffset);
        if (name.empty() || CompareNamesNoCase(name, street) != 0) return std::nullopt;
        std::vector<StreetLink> found;
        for (ByteReader reader(links.Bytes(), SeekLinksForName(links.Bytes(), nameOffset));;) {
            const uint32_t offset = reader.U32();
            if (reader.U24() != nameOffset) return found;
            if (const auto chunk = index.FindIndexRecordForOffset(offset)) found.push_back({offset, *chunk});
        }
    }

    std::vector<StreetPart> PartsOf(const StreetLink& link) const {
        return ReadStreetPolyline(streets.Bytes(), link.chunk, link.offset);
    }

    MapFile names, links, streets;
    MapIndex index;
};

bool InPostalArea(const StreetLink& link, uint32_t postalCode) {
    return postalCode == 0 || std::ranges::count(link.chunk.postalCodes, postalCode) > 0;
}

bool InCities(const StreetLink& link, std::span<const uint32_t> cityCodes) {
    return cityCodes.empty() || std::ranges::find_first_of(cityCodes, link.chunk.cities) != cityCodes.end();
}

struct StreetErrors {
    GeocodeError unknown, notInCity, notInPostalArea;
};
constexpr StreetErrors kStreetErrors{kStreetUnknown, kStreetNotInCity, kStreetNotInPostalArea};
constexpr StreetErrors kCrossStreetErrors{kCrossStreetUnknown, kCrossStreetNotInCity, kCrossStreetNotInPostalArea};

// A search inside a city and a postal area. The first failure stays in gGeocodeError and ends it.
class AddressSearch {
public:
    AddressSearch(const std::string& basePath, const std::string& city, const std::string& postal)
        : files(basePath), postalCode_(ParsePostalCode(postal)) {
        gGeocodeError = files.Complete() ? kGeocodeOk : kMapFileMissing;
        if (gGeocodeError == kGeocodeOk) cityCodes_ = FindCityCodes(basePath, city);
    }

    std::vector<StreetLink> LinksOf(const std::string& street, const StreetErrors& errors) const {
        if (gGeocodeError != kGeocodeOk) return {};
        std::optional<std::vector<StreetLink>> links = files.LinksOf(street);
        if (!links || links->empty()) return Fail(errors.unknown);
        std::erase_if(*links, [&](const StreetLink& link) { return !InPostalArea(link, postalCode_); });
        if (links->empty()) return Fail(errors.notInPostalArea);
        std::erase_if(*links, [&](const StreetLink& link) { return !InCities(link, cityCodes_); });
        if (links->empty()) return Fail(errors.notInCity);
        return *links;
    }

    static std::vector<StreetLink> Fail(GeocodeError error) {
        if (gGeocodeError == kGeocodeOk) gGeocodeError = error;
        return {};
    }

    const SearchFiles files;

private:
    uint32_t postalCode_;
    std::vector<uint32_t> cityCodes_;
};

bool MatchBuildingRange(const HouseNumberBlock& block, const HouseNumber& house) {
    if (!EqualsNoCase(block.prefix, house.prefix) || !EqualsNoCase(block.suffix, house.suffix)) return false;
    if (block.numbering == (house.number % 2 == 0 ? kOddNumbers : kEvenNumbers)) return false;
    return house.number >= std::min(block.first, block.second) && house.number <= std::max(block.first, block.second);
}

GeoPoint InterpolateHousePosition(const StreetPart& part, int side, int64_t number) {
    const std::span<const GeoPoint> points = part.Points();
    std::vector<double> lengths;
    double remaining = 0;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        lengths.push_back(GeoDistance(points[i].lat, points[i].lon, points[i + 1].lat, points[i + 1].lon));
        remaining += lengths.back();
    }
    if (remaining == 0) return points.front();
    const double first = part.sides[side]->first, second = part.sides[side]->second;
    remaining *= first == second ? 0 : (number - first) / (second - first);

    size_t i = 0;
    for (; i + 1 < lengths.size() && (lengths[i] < remaining || lengths[i] == 0); ++i) remaining -= lengths[i];
    const GeoPoint from = points[i], to = points[i + 1];
    const double fraction = lengths[i] > 0 ? std::min(remaining / lengths[i], 1.0) : 0;
    const GeoPoint place{from.lat + NearestInt(fraction * (to.lat - from.lat)),
                         from.lon + NearestInt(fraction * (to.lon - from.lon))};
    return BesideStreet(place, from, to, side);
}

// The places where other streets can meet these: the ends of their parts.
std::vector<GeoPoint> PartVertices(const SearchFiles& files, const std::vector<StreetLink>& links) {
    std::vector<GeoPoint> vertices;
    for (const StreetLink& link : links) {
        for (const StreetPart& part : files.PartsOf(link)) {
            if (part.startsPolyline) vertices.push_back(part.Points().front());
            vertices.push_back(part.Points().back());
        }
    }
    return vertices;
}

}  // namespace

HouseNumber SplitHouseNumber(const std::string& text) {
    constexpr const char* kDigits = "0123456789";
    const size_t last = text.find_last_of(kDigits);
    if (last == std::string::npos) return {};
    const size_t first = text.find_last_not_of(kDigits, last) + 1;
    return {text.substr(0, first), std::strtoll(text.c_str() + first, nullptr, 10),
            text.substr(last + 1, kMaxHouseSuffix)};
}

uint32_t ParsePostalCode(const std::string& text) {
    if (text.size() != 3) return std::strtoul(text.c_str(), nullptr, 10);
    return kPostalLetters | ByteReader(ToUpperCase(text)).U24();
}

std::vector<uint32_t> FindCityCodes(const std::string& basePath, const std::string& city) {
    if (city.empty()) return {};
    const MapFile file = OpenCityFile(basePath);
    std::vector<uint32_t> exact, byFirstWords;
    for (const CityCodeRecord& record : ReadCityRecords(file.Bytes())) {
        if (EqualsNoCase(record.name, city)) exact.push_back(record.code);
        if (StartsWithNoCase(record.name, city + ' ')) byFirstWords.push_back(record.code);
    }
    if (exact.empty() && byFirstWords.empty()) gGeocodeError = file ? kCityUnknown : kMapFileMissing;
    return exact.empty() ? byFirstWords : exact;
}

std::optional<GeoPoint> LocateAddress(const std::string& basePath, const std::string& city, const std::string& postal,
                                      const std::string& street, const std::string& house) {
    const AddressSearch search(basePath, city, postal);
    const std::vector<StreetLink> links = search.LinksOf(street, kStreetErrors);
    const HouseNumber number = SplitHouseNumber(house);
    if (number.number < 0 && !Trimmed(house).empty()) {
        search.Fail(kHouseTextWithoutNumber);
        return std::nullopt;
    }
    for (const StreetLink& link : links) {
        for (const StreetPart& part : search.files.PartsOf(link)) {
            if (number.number < 0) return part.Points().front();
            for (int side : {kLeftSide, kRightSide}) {
                if (part.sides[side] && MatchBuildingRange(*part.sides[side], number)) {
                    return InterpolateHousePosition(part, side, number.number);
                }
            }
        }
    }
    search.Fail(kHouseNumberNotOnStreet);
    return std::nullopt;
}

std::optional<GeoPoint> LocateIntersection(const std::string& basePath, const std::string& city,
                                           const std::string& postal, const std::string& street,
                                           const std::string& crossStreet) {
    const AddressSearch search(basePath, city, postal);
    const std::vector<GeoPoint> vertices = PartVertices(search.files, search.LinksOf(street, kStreetErrors));
    std::set<std::pair<int32_t, int32_t>> crossVertices;
    for (GeoPoint vertex : PartVertices(search.files, search.LinksOf(crossStreet, kCrossStreetErrors))) {
        crossVertices.emplace(vertex.lat, vertex.lon);
    }
    for (GeoPoint vertex : vertices) {
        if (crossVertices.contains({vertex.lat, vertex.lon})) return vertex;
    }
    search.Fail(kStreetsDoNotCross);
    return std::nullopt;
}

std::vector<BuildingRangeEntry> CollectBuildingRanges(const std::string& basePath, const std::string& city,
                                                      const std::string& postal, const std::string& street) {
    const AddressSearch search(basePath, city, postal);
    const GeocodeError notThere = city.empty() ? kStreetNotInPostalArea : kStreetNotInCity;
    std::vector<BuildingRangeEntry> ranges;
    for (const StreetLink& link : search.LinksOf(street, {kStreetUnknown, notThere, notThere})) {
        for (const StreetPart& part : search.files.PartsOf(link)) {
            for (const std::optional<HouseNumberBlock>& block : part.sides) {
                if (!block) continue;
                ranges.push_back({part.Points().front(), link.chunk.cities, link.chunk.postalCodes,
                                  std::string(block->prefix), std::string(block->suffix), block->first, block->second,
                                  "EOM "[block->numbering]});
            }
        }
    }
    return ranges;
}

std::vector<uint32_t> FindStreetSegments(const std::string& basePath, const std::string& street) {
    std::set<uint32_t> codes;
    if (const auto links = SearchFiles(basePath).LinksOf(street)) {
        for (const StreetLink& link : *links) codes.insert(link.chunk.cities.begin(), link.chunk.cities.end());
    }
    codes.erase(0);
    return {codes.begin(), codes.end()};
}

bool StreetInCities(const std::string& basePath, const std::string& street, std::span<const uint32_t> cityCodes,
                    uint32_t postalCode) {
    const auto links = SearchFiles(basePath).LinksOf(street);
    return links && std::ranges::any_of(*links, [&](const StreetLink& link) {
               return InPostalArea(link, postalCode) && InCities(link, cityCodes);
           });
}

StreetNameWalk::StreetNameWalk(const std::string& basePath, const std::string& start)
    : names_(OpenMapFile(basePath + ".names")), offset_(SeekNameLowerBound(names_.Bytes(), start)) {}

std::optional<std::string> StreetNameWalk::Next(const std::string& containing) {
    while (offset_ < names_.Bytes().size()) {
        const std::string_view name = StreetNameAt(names_.Bytes(), offset_);
        offset_ += TextAt(names_.Bytes(), offset_).size() + 1;
        if (!name.empty() && FindTextNoCase(name, containing) != std::string::npos) return std::string(name);
    }
    return std::nullopt;
}

void EnumerateMapStreets(const std::string& basePath, const std::string& legendPath, const MapBounds& box,
                         double viewWidthMetres, const MapStreetVisitor& visit) {
    const SearchFiles files(basePath);
    const MapFile cities = OpenCityFile(basePath);
    const Legend legend(legendPath);
    StreetPart part;
    for (size_t number = 0; const auto chunk = files.index.NextIndexRecord(number, box);) {
        const StreetStyleRecord style = legend.Style(chunk->style);
        if (!style.VisibleAt(TruncateInt(viewWidthMetres / kNominalViewPixels))) continue;
        const std::string city = FindCityName(cities.Bytes(), chunk->cities[0]);
        for (StreetPartReader reader(files.streets.Bytes(), *chunk); reader.Next(part);) {
            if (!BoxesOverlap(part.box, box)) continue;
            if (visit(StreetNameAt(files.names.Bytes(), part.nameOffset), city, part, style)) return;
        }
    }
}
