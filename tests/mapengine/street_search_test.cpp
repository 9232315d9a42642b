// Addresses from points and points from addresses, on maps of both versions.
#include <gtest/gtest.h>

#include <cmath>

#include "base/byte_writer.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/version2/cities.h"
#include "mapengine/version2/lookup.h"
#include "mapengine/version3/lookup.h"
#include "mapengine/version3/map_image.h"
#include "mapengine/version3/reverse_lookup.h"
#include "platform/file.h"
#include "samples/mapwriter/map_style.h"
#include "samples/mapwriter/map_writer.h"

namespace {

// High St runs east along the equator over a cell border at 60,000, then on through another city. Cross Rd leaves it
// at its start; Bridge Rd passes over it. An unnamed lane and a railway lie to the north. 325 units are 100 m.
Town SmallTown() {
    return {{{.name = "High St",
              .houses = {{{1, 21}, {2, 22}}},
              .cities = {"Ash", "Birch Hill"},
              .postalCodes = {"1234", "1234"},
              .points = {{0, 59'500}, {0, 60'500}}},
             {.name = "High St",
              .cities = {"Cedar", "Cedar"},
              .postalCodes = {"", "K1a"},
              .points = {{0, 60'500}, {0, 62'000}}},
             {.name = "Cross Rd", .oneWay = 1, .cities = {"Ash", "Ash"}, .points = {{0, 59'500}, {-2000, 59'500}}},
             {.name = "Bridge Rd", .cities = {"Cedar", "Cedar"}, .points = {{500, 61'000}, {-500, 61'200}}},
             {.points = {{1000, 59'000}, {1000, 59'900}}},
             {.roadClass = RoadClass::Railway, .name = "North Line", .points = {{1300, 59'000}, {1300, 59'900}}}},
            {{AreaKind::Park, "Green", {{-100, 59'400}, {100, 59'400}, {100, 59'800}, {-100, 59'800}}}}};
}

std::optional<StreetAddressRecord> AddressAt(int version, const std::string& map, GeoPoint point, double radius = 60) {
    return version == 2 ? FindAddressAtPointV2(map, point.lat, point.lon, radius)
                        : FindAddressAtPoint(map, point.lat, point.lon, radius, kInstalledLegend, false);
}

MergedNameEntry StreetV2(const std::string& map, const std::string& name) {
    return MergedNameWalk({map}, name).Next().value();
}

std::vector<std::string> Names(std::optional<StreetCity> (*next)()) {
    std::vector<std::string> names;
    while (const auto city = next()) names.push_back(city->name);
    return names;
}

using Texts = std::vector<std::string>;

}  // namespace

TEST(StreetSearch, NearestStreetAndNumber) {
    const struct {
        GeoPoint point;
        const char* street;
        uint32_t number;
    } cases[] = {{{50, 59'700}, "High St", 5},    {{-50, 59'700}, "High St", 6}, {{0, 60'300}, "High St", 17},
                 {{-190, 60'500}, "High St", 22}, {{50, 61'800}, "High St", 0},  {{-1000, 59'450}, "Cross Rd", 0},
                 {{990, 59'500}, "", 0},          {{-200, 60'300}, nullptr, 0}};
    for (int version : {2, 3}) {
        const std::string map = InstallMap(SmallTown(), "small", version);
        for (const auto& [point, street, number] : cases) {
            SCOPED_TRACE(testing::Message() << version << ": " << point.lat << "," << point.lon);
            const auto address = AddressAt(version, map, point);
            ASSERT_EQ(address.has_value(), street != nullptr);
            if (!address) continue;
            EXPECT_EQ(address->street, street);
            EXPECT_EQ(address->houseNumber, number);
        }
        const StreetAddressRecord address = AddressAt(version, map, {65, 59'700}).value();
        EXPECT_EQ(address.city, "Ash");
        EXPECT_EQ(address.secondCity, version == 3 ? "Birch Hill" : "");
        EXPECT_EQ(address.postalCode, version == 3 ? "01234" : "");
        EXPECT_NEAR(address.distance, 20, 0.5);
        EXPECT_FALSE(AddressAt(version, map, {65, 59'700}, address.distance));
        EXPECT_EQ(AddressAt(version, map, {-50'000, 59'500}, 24'960).value().street, "Cross Rd");
    }
}

TEST(StreetSearch, NamedOnlyHiddenStylesAndTies) {
    Town town = SmallTown();
    town.blocks.push_back({.roadClass = RoadClass::Path, .points = {{2, 61'500}, {2, 62'000}}});
    const std::string map = InstallMap(town, "small");
    EXPECT_EQ(FindAddressAtPoint(map, 1200, 59'600, 500, kInstalledLegend, false)->street, "North Line");
    EXPECT_EQ(FindAddressAtPoint(map, 1200, 59'600, 500, kInstalledLegend, true)->street, "High St");
    EXPECT_EQ(FindAddressAtPoint(map, 30, 61'800, 60, kInstalledLegend, false)->postalCode, "K1A");
    WriteLegend("blank.lgd", {});
    EXPECT_FALSE(FindAddressAtPoint(map, 0, 59'600, 60, "blank.lgd", false));
    EXPECT_TRUE(FindAddressAtPoint(map, 0, 59'600, 60, "", false));
    DeleteFile(map + ".streets");
    EXPECT_FALSE(FindAddressAtPoint(map, 0, 59'600, 60, "", false));
}

TEST(StreetSearch, FindsTheNearestStreetFromFarOutsideTheMap) {
    const Town town = SampleTown();
    const std::string map = InstallMap(town, "town");
    const GeoPoint start = town.blocks[0].points[0];
    for (int i = 1; i <= 40; ++i) {
        const GeoPoint point{start.lat + int(1500 * i * std::sin(i)), start.lon + int(1500 * i * std::cos(i))};
        double nearest = HUGE_VAL;
        for (const TownBlock& block : town.blocks)
            for (size_t at = 0; at + 1 < block.points.size(); ++at)
                nearest = std::min(nearest, DistanceToSegment(point, block.points[at], block.points[at + 1]).metres);
        EXPECT_NEAR(FindAddressAtPoint(map, point.lat, point.lon, 24'960, "", false).value().distance, nearest, 2) << i;
    }
}

TEST(StreetSearch, FindsAStreetAcrossLongitudeZero) {
    for (int version : {2, 3}) {
        const std::string map = InstallMap(
            {{{.name = "West St", .points = {{0, kFullTurn - 50}, {900, kFullTurn - 50}}}}, {}}, "west", version);
        EXPECT_NEAR(AddressAt(version, map, {400, 80}).value().distance, 40, 0.5);
    }
}

// Written by hand, so that reader and writer cannot share a mistake: one polyline of a short and a long part.
TEST(StreetSearch, ReadsTheBytesOfVersion3) {
    ByteWriter streets, index;
    streets.U32(1 | 1 << 24 | 2u << 30).U16(1000).U16(1000).U8(0x21).U8(0).U8(100).U8(-20).U8(0);
    streets.U8(0x80).U16(980).U16(2100).Bytes(std::string_view("\x01\x00\xA0\x00\x00\x8A", 6)).Bytes("NWb");
    index.CString("KTZ Vector Map3").U32(61'000).U32(60'980).U32(122'100).U32(121'000);
    index.U16(1).U16(2).U8(7).U32(5u << 29).Zeros(16).U16(1).U16(2).U8(7).U32(streets.Size() | 5u << 29).Zeros(16);
    ReplaceFile("m.index", AsText(index.bytes));
    ReplaceFile("m.streets", AsText(streets.bytes));
    ReplaceFile("m.names", std::string_view("\0Elm\0", 5));
    ReplaceFile("m.links", AsText(ByteWriter().U32(0).U24(1).bytes));

    const StreetAddressRecord address = FindAddressAtPoint("m", 60'950, 121'600, 60, "", true).value();
    EXPECT_EQ(address.prefix + std::to_string(address.houseNumber) + address.suffix + " " + address.street, "NW6b Elm");
    EXPECT_EQ(std::tuple(address.styleHigh, address.styleLow, address.streetKind), std::tuple(5, 7, 2));
    EXPECT_EQ(address.segmentStart, (GeoPoint{60'980, 121'100}));
    EXPECT_EQ(LocateAddress("m", "", "", "elm", "nw10B"), (GeoPoint{60'955, 122'100}));
    EXPECT_FALSE(LocateAddress("m", "", "", "elm", "NW10"));
    EXPECT_EQ(CollectBuildingRanges("m", "", "", "Elm").at(0).numbering, 'M');
}

// The same for one numbered segment of class 5, subtype 7 in state 6, whose offsets count from 1.
TEST(StreetSearch, ReadsTheBytesOfVersion2) {
    ByteWriter index, segment, points;
    index.CString("KTZ Vector Map").U8(0).U32(61'000).U32(61'000).U32(122'000).U32(121'000);
    index.U32(0).U16(1).U16(2).U32(20).U16(540).U16(2160);
    segment.U32(32 | 5 << 26 | 2 << 29).U32(4).U32(77).U16(2).U8(3).U8(3).U8(7).U8(3).U8(6).U8(7);
    points.Zeros(4).U16(1001).U16(1001).U32(1).U32(2).U16(1001).U16(2001).U32(9).U32(10);
    ReplaceFile("m.idx", AsText(index.bytes));
    ReplaceFile("m.cst", AsText(segment.bytes));
    ReplaceFile("m.ccr", AsText(points.bytes));
    ReplaceFile("m.nam", AsText(ByteWriter().Zeros(32).CString("Elm").bytes));
    ReplaceFile("m.lnk", AsText(ByteWriter().Zeros(32).U32(32).U32(0).bytes));
    ReplaceFile("citycode.CA", AsText(ByteWriter().U32(77).Text("Ash", 52).bytes));

    const StreetAddressRecord address = FindAddressAtPointV2("m", 60'950, 121'400, 60).value();
    EXPECT_EQ(std::tuple(address.houseNumber, address.street, address.city), std::tuple(6u, "Elm", "Ash"));
    EXPECT_EQ(std::tuple(address.styleHigh, address.styleLow, address.streetKind), std::tuple(5, 7, 2));
    EXPECT_EQ(address.segmentStart, (GeoPoint{61'000, 121'000}));
    EXPECT_EQ(LocateAddressV2(3, StreetV2("m", "elm")), (GeoPoint{61'025, 121'250}));
}

TEST(StreetSearch, LocatesOrSaysWhyNot) {
    const std::string map = InstallMap(SmallTown(), "small");
    EXPECT_EQ(LocateAddress(map, "birch", "01234", "HIGH ST", "18"), (GeoPoint{-25, 60'300}));
    EXPECT_EQ(LocateAddress(map, "", "k1a", "High St", ""), (GeoPoint{0, 60'500}));
    EXPECT_EQ(LocateIntersection(map, "Ash", "", "High St", "Cross Rd"), (GeoPoint{0, 59'500}));
    const struct {
        const char *city, *postal, *street, *house, *cross;
        int error;
    } cases[] = {{"Bir", "", "High St", "1", nullptr, kCityUnknown},
                 {"", "", "High", "1", nullptr, kStreetUnknown},
                 {"", "", "", "", nullptr, kStreetUnknown},
                 {"", "", "High St", "", "Zoo Rd", kCrossStreetUnknown},
                 {"", "", "High St", "x", nullptr, kHouseTextWithoutNumber},
                 {"Cedar", "", "Cross Rd", "", nullptr, kStreetNotInCity},
                 {"Cedar", "", "High St", "", "Cross Rd", kCrossStreetNotInCity},
                 {"", "", "High St", "23", nullptr, kHouseNumberNotOnStreet},
                 {"", "", "High St", "", "Bridge Rd", kStreetsDoNotCross},
                 {"", "9999", "High St", "1", nullptr, kStreetNotInPostalArea},
                 {"", "1234", "High St", "", "Cross Rd", kCrossStreetNotInPostalArea}};
    for (const auto& [city, postal, street, house, cross, error] : cases) {
        EXPECT_FALSE(cross ? LocateIntersection(map, city, postal, street, cross)
                           : LocateAddress(map, city, postal, street, house));
        EXPECT_EQ(gGeocodeError, error);
    }
    DeleteFile("maps/citycode.small");
    EXPECT_FALSE(LocateAddress(map, "Ash", "", "High St", "1"));
    EXPECT_EQ(gGeocodeError, kMapFileMissing);
}

TEST(StreetSearch, NamesCitiesAndRangesOfVersion3) {
    const std::string map = InstallMap(SmallTown(), "small");
    Texts names;
    StreetNameWalk walk(map, "c");
    while (const auto name = walk.Next("R")) names.push_back(*name);
    EXPECT_EQ(names, (Texts{"Cross Rd", "North Line"}));
    EXPECT_EQ(FindStreetSegments(map, "High St"), (std::vector<uint32_t>{1, 2, 3}));
    EXPECT_TRUE(StreetInCities(map, "High St", FindCityCodes(map, "Ash"), 1234));
    EXPECT_FALSE(StreetInCities(map, "High St", FindCityCodes(map, "Cedar"), 1234));

    std::string ranges;
    for (const BuildingRangeEntry& range : CollectBuildingRanges(map, "", "", "High St")) {
        ranges += range.numbering + std::to_string(range.first) + "-" + std::to_string(range.second);
    }
    EXPECT_EQ(ranges, "O1-11E2-12O11-21E12-22");
}

TEST(StreetSearch, CellsAndBoundsSouthOfTheEquator) {
    const std::string two = InstallMap(SmallTown(), "two", 2), three = InstallMap(SmallTown(), "three", 3);
    for (const auto& bounds : {MapBoundsFromIdx(two), MapBoundsFromBnd(three)})
        EXPECT_EQ(bounds, (MapBounds{1300, -2000, 62'000, 59'000}));
    for (const auto& bitmap : {ReadMapIdxHeader(two), ReadMapIndexHeader(three)}) {
        EXPECT_TRUE(bitmap->Contains(-1, 0) && bitmap->Contains(59'999, 60'000));
        EXPECT_FALSE(bitmap->Contains(60'000, 0) || bitmap->Contains(0, 120'000) || bitmap->Contains(-60'001, 0));
    }
    EXPECT_TRUE(PointInMapIdx(two, -2000, 59'000) && PointInMapIndex(three, -2000, 59'000));
    EXPECT_FALSE(PointInMapIdx(two, -2001, 59'000) || PointInMapIndex(three, -2001, 59'000));
    EXPECT_FALSE(ReadMapIdxHeader(three) || ReadMapIndexHeader(two));
    EXPECT_EQ(MapBoundsFromIdx(three), (MapBounds{100, -100, 59'800, 59'400}));  // the areas alone
}

TEST(StreetSearch, MergesTheNamesOfVersion2Maps) {
    const Texts maps = {
        InstallMap(SmallTown(), "one", 2), InstallMap(SmallTown(), "new", 3),
        InstallMap(
            {{{.name = "cross rd", .points = {{0, 0}, {9, 9}}}, {.name = "\xE0", .points = {{0, 0}, {9, 9}}}}, {}},
            "two", 2)};
    const auto list = [](const Texts& paths, const char* start) {
        Texts names;
        MergedNameWalk walk(paths, start);
        while (const auto entry = walk.Next()) names.push_back(entry->name);
        return names;
    };
    EXPECT_EQ(list(maps, "cr"), (Texts{"Cross Rd", "cross rd", "High St", "North Line", "\xE0"}));
    EXPECT_EQ(list({maps[2]}, ""), (Texts{"cross rd", "\xE0"}));
    EXPECT_EQ(list({maps[1]}, ""), Texts{});
}

TEST(StreetSearch, AnOlderMapOfThatNameInTheDataFolderIsNotMixedIn) {
    const std::string old = InstallMap({{{.name = "High St", .points = {{0, 0}, {0, 9}}}}, {}}, "ca", 2);
    for (const char* extension : {".idx", ".nam"}) MoveFile(old + extension, std::string("ca") + extension);
    Town town = SmallTown();
    town.blocks.push_back({.name = "Abbey Rd", .points = {{9000, 60'000}, {9000, 60'500}}});
    const std::string map = InstallMap(town, "ca", 2);
    EXPECT_EQ(LocateAddressV2(18, StreetV2(map, "High")), (GeoPoint{-25, 60'300}));
    EXPECT_EQ(MapBoundsFromIdx(map)->north, 9000);
    MoveFile(map + ".idx", "ca.idx");
    EXPECT_EQ(MapBoundsFromIdx(map)->north, 9000) << "it stands in for one that is missing";
}

TEST(StreetSearch, LocatesOnVersion2) {
    const std::string map = InstallMap(SmallTown(), "ca", 2);
    MergedNameEntry high = StreetV2(map, "High");
    EXPECT_EQ(LocateAddressV2(18, high), (GeoPoint{-25, 60'300}));
    EXPECT_FALSE(LocateAddressV2(23, high));
    EXPECT_EQ(LocateIntersectionV2(high, StreetV2(map, "Bridge")), (GeoPoint{0, 61'100}));
    EXPECT_EQ(LocateIntersectionV2(high, StreetV2(map, "Cross")), (GeoPoint{0, 59'500}));
    EXPECT_FALSE(LocateIntersectionV2(high, StreetV2(map, "North")));
    high.stateCode = FindStateCode("ca");
    high.cityCode = FindCityCodesByName(map, high.stateCode, "ced").at(0);
    EXPECT_EQ(LocateAddressV2(0, high), (GeoPoint{0, 60'500}));
    EXPECT_FALSE(LocateAddressV2(18, high));

    const uint32_t cedar[] = {uint32_t(high.cityCode)};
    EXPECT_TRUE(StreetInCitiesV2(high, cedar));
    EXPECT_FALSE(StreetInCitiesV2(StreetV2(map, "Cross"), cedar));
    bool restart = true;
    for (uint32_t city : {cedar[0], 0u, 0u})
        EXPECT_EQ(NextStreetCityV2(restart, map, high.streetKey, cedar, high.stateCode), city);
}

TEST(StreetSearch, CitiesOfVersion2) {
    const std::string map = InstallMap(SmallTown(), "small", 2);
    ASSERT_TRUE(FindStreetCities(StreetV2(map, "High")));
    EXPECT_EQ(Names(NextStreetMatch), (Texts{"Ash", "Cedar"}));
    EXPECT_EQ(MarkStreetCities(StreetV2(map, "Bridge")), 1);
    EXPECT_EQ(Names(NextStreetMatch), Texts{"Cedar"});
    EXPECT_EQ(Names(NextMapCity), (Texts{"Ash", "Birch Hill"}));

    EXPECT_FALSE(SelectCityCodeFile({"maps/smaller", map}, "SM"));
    EXPECT_TRUE(SelectCityCodeFile({"maps/smaller", map}, "SMALL"));
    EXPECT_EQ(Names(NextMapCity).size(), 3u);

    ReplaceFile("maps/citycode.06",
                AsText(ByteWriter().U32(0).Text("None", 52).U32(1).Text("First", 52).U32(1).Text("Alias", 52).bytes));
    EXPECT_EQ(LookupCityNameV2(map, 6, 1), "First");
    EXPECT_EQ(LookupCityNameV2(map, 6, 0), "");
    EXPECT_EQ(LookupCityNameV2(map, 8, 1), "Ash");
}

TEST(StreetSearch, ImageDescribesAPosition) {
    const std::string map = InstallMap(SmallTown(), "small");
    const MapImage image = LoadMapImage(map, kInstalledLegend).value();
    std::string text = DescribeImageLocation(image, 0.5, 957.0, 60, true);
    std::ranges::replace(text, '\xFF', '|');
    EXPECT_EQ(text, "Green|5|High St|Ash;Birch Hill|small");
    DeleteFile(map + ".ply");
    EXPECT_FALSE(LoadMapImage(map, kInstalledLegend));
}

TEST(StreetSearch, EveryHouseOfTheSampleTownIsFoundAndDescribedBack) {
    Town town = SampleTown();
    // At a level crossing the railway can be nearer than the street.
    std::erase_if(town.blocks, [](const TownBlock& block) { return block.roadClass == RoadClass::Railway; });
    const std::string two = InstallMap(town, "two", 2), three = InstallMap(town, "three", 3);
    for (const TownBlock& block : town.blocks) {
        for (const HouseRange& range : block.houses) {
            if (range.last < range.first + 8) continue;  // a corner house may be nearer to the other street
            const uint32_t number = range.first + (range.last - range.first) / 4 * 2;
            SCOPED_TRACE(block.name + " " + std::to_string(number));
            const StreetAddressRecord found[] = {
                AddressAt(2, two, LocateAddressV2(number, StreetV2(two, block.name)).value()).value(),
                AddressAt(3, three,
                          LocateAddress(three, block.cities[0], "", block.name, std::to_string(number)).value())
                    .value()};
            for (const StreetAddressRecord& address : found) {
                EXPECT_EQ(address.street, block.name);
                EXPECT_NEAR(address.houseNumber, number, 2);
                EXPECT_EQ(address.houseNumber % 2, number % 2);
            }
        }
    }
}
