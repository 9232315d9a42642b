// Streets and their labels as they appear, on sound maps and on damaged ones.
#include <gtest/gtest.h>

#include "mapengine/draw/polygon_layer.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/streets/labels.h"
#include "mapengine/streets/markers.h"
#include "mapengine/version2/cities.h"
#include "mapengine/version2/lookup.h"
#include "mapengine/version3/lookup.h"
#include "mapengine/version3/reverse_lookup.h"
#include "platform/file.h"
#include "samples/mapwriter/map_style.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/main_window.h"
#include "tests/support/map_canvas.h"
#include "tests/support/program.h"

namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255), kCasing = RGB(200, 0, 0), kCentre = RGB(0, 200, 0);
constexpr GeoPoint kMiddle{30'000, 60'000};  // on a cell border

GeoPoint At(int metresEast, int metresNorth) {
    return {kMiddle.lat + NearestInt(metresNorth * kUnitsPerMetre),
            kMiddle.lon + NearestInt(metresEast * kUnitsPerMetre)};
}

std::string InstallStreets(std::vector<TownBlock> blocks, int version, StreetStyleRecord style) {
    const std::string map = InstallMap({std::move(blocks), {}}, "test", version);
    style.lineColour = kCasing;
    style.centreColour = kCentre;
    WriteLegend(kInstalledLegend, {{StreetStyle(RoadClass::Residential), {style}}});
    return map;
}

// Dark pixels are letters.
int Ink(const MapCanvas& canvas) {
    int count = 0;
    for (int y = 0; y < canvas.drawing.height; ++y) {
        for (int x = 0; x < canvas.drawing.width; ++x) {
            const COLORREF colour = GetPixel(canvas.drawing.dc, x, y);
            count += GetRValue(colour) < 70 && GetGValue(colour) < 70 && GetBValue(colour) < 70;
        }
    }
    return count;
}

}  // namespace

TEST(StreetDrawing, BandsJoinAtCrossingsAndLinesAreThin) {
    for (int version : {2, 3}) {
        SCOPED_TRACE(version);
        const std::string map = InstallStreets(
            {{.points = {At(-90, 0), At(90, 0)}}, {.points = {At(30, -40), At(30, 40)}}}, version, {.widthCode = 3});
        MapCanvas canvas(200, 100, kMiddle, 200);
        canvas.Draw(map, kInstalledLegend);
        const COLORREF band = version == 2 ? kWhite : kCentre;
        for (int east : {-80, 0, 24, 36}) EXPECT_EQ(canvas.ColourAt(At(east, 0)), band);
        EXPECT_EQ(canvas.ColourAt(At(30, 0), 6), band);
        EXPECT_EQ(canvas.ColourAt(At(-50, 0), 6), kCasing);
        EXPECT_EQ(canvas.ColourAt(At(-50, 0), 8), kWhite);

        canvas.drawing.wide = false;
        canvas.Draw(map, kInstalledLegend);
        for (int down : {0, 1, 2})
            EXPECT_EQ(canvas.ColourAt(At(-50, 0), down), (std::array{kCentre, kCasing, kWhite}[down]));
    }
}

TEST(StreetDrawing, AStyleLosesItsNamesAndThenItself) {
    const std::string map = InstallStreets({{.name = "Long Lane", .points = {At(10, 0), At(2000, 0)}}}, 3,
                                           {.switchOffLimit = 9, .visibility = kVisibleBelowLimit, .streetClass = 5});
    for (int metresPerPixel : {2, 3, 8, 9}) {
        MapCanvas canvas(200, 40, kMiddle, 200 * metresPerPixel);
        canvas.Draw(map, kInstalledLegend);
        EXPECT_EQ(canvas.CountPixels(kCentre) > 0, metresPerPixel < 9) << metresPerPixel;
        EXPECT_EQ(Ink(canvas) > 0, metresPerPixel < 3) << metresPerPixel;
    }
}

TEST(StreetDrawing, ANameIsLeftOutRatherThanCoveringAnotherOrOverhangingItsStreet) {
    MapCanvas canvas(300, 100, At(150, 0), 300);
    const auto ink = [&](std::vector<TownBlock> blocks) {
        canvas.Draw(InstallStreets(std::move(blocks), 3, {}), kInstalledLegend);
        return Ink(canvas);
    };
    const TownBlock first{.name = "Harbour Road West", .points = {At(90, 0), At(210, 0)}};
    const int alone = ink({first});
    EXPECT_GT(alone, 0);
    EXPECT_EQ(ink({first, {.name = "Another Long Name", .points = {At(100, 5), At(200, 5)}}}), alone);
    EXPECT_GT(ink({first, {.name = "Another Long Name", .points = {At(100, 20), At(200, 20)}}}), alone);
    EXPECT_EQ(ink({{.name = "Harbour Road West", .points = {At(140, 0), At(160, 0)}}}), 0);
}

TEST(StreetDrawing, TheNameOfARailwayStandsBesideIt) {
    MapCanvas canvas(300, 100, At(150, 0), 300);
    for (const RoadClass road : {RoadClass::Residential, RoadClass::Railway}) {
        const std::string map =
            InstallMap({{{.roadClass = road, .name = "Harbour Line", .points = {At(10, 0), At(290, 0)}}}, {}}, "test");
        canvas.Draw(map, kInstalledLegend);
        ASSERT_EQ(gStreetLabelCache.size(), 1u);
        ASSERT_EQ(gStreetLabelCache[0].texts.size(), 1u);
        const Footprint text = gStreetLabelCache[0].texts[0];
        EXPECT_EQ(text.y + text.halfHeight <= canvas.PixelOf(At(150, 0)).y, road == RoadClass::Railway);
    }
}

TEST(StreetDrawing, TheNameOfAnAreaKeepsClearOfStreetNames) {
    const TownArea park{AreaKind::Park, "Town Green", {At(50, -40), At(250, -40), At(250, 40), At(50, 40)}};
    const std::string map = InstallMap({{{.name = "Park Lane", .points = {At(90, 0), At(210, 0)}}}, {park}}, "test");
    MapCanvas canvas(300, 100, At(150, 0), 300);
    const StreetDrawing& to = canvas.drawing;
    const auto inkOfAreaName = [&] {
        const int before = Ink(canvas);
        DrawPolygonLayers(map, to.dc, {}, to.view, to.width, to.height, to.update, kInstalledLegend, kDrawAreaNames,
                          to.window);
        return Ink(canvas) - before;
    };
    FillSolidRect(to.dc, to.update, kWhite);
    const int alone = inkOfAreaName();
    EXPECT_GT(alone, 0);
    canvas.Draw(map, kInstalledLegend);
    EXPECT_EQ(inkOfAreaName(), alone);
}

TEST(StreetDrawing, RailwayTicksKeepTheirSpacingOverJoints) {
    RailwayTicks ticks;
    std::vector<POINT> ends;
    ticks.Add({0, 0}, {12, 0}, ends);
    ticks.Add({12, 0}, {12, 20}, ends);
    EXPECT_EQ(ends, (std::vector<POINT>{{5, -3}, {5, 3}, {15, 13}, {9, 13}}));
}

TEST(StreetLabels, WhichNamesBecomeShields) {
    LoadRoadShields();
    const std::pair<const char*, bool> cases[] = {{"I 95", true},     {"5th ave", false}, {"Belt Pkwy", true},
                                                  {"Main St", false}, {"\xEB 4", false},  {"A 1, B 2", false}};
    for (const auto& [name, shield] : cases) EXPECT_EQ(IsRouteShield(name, 1, MapVersion::Three), shield) << name;
    for (int streetClass : {0, 6, 7}) EXPECT_FALSE(IsRouteShield("I 95", streetClass, MapVersion::Three));
}

TEST(StreetLabels, WhoGivesWay) {
    StreetLabelCollector labels(MapVersion::Three, "map", {.width = 4000, .height = 100, .names = true});
    const std::vector<StreetLabelEntry>& entries = gStreetLabelCache.at(0).entries;
    const auto offer = [&](uint32_t name, uint8_t streetClass, int x, int halfLength = 5) {
        labels.AddStreetLabel({name, streetClass, kStreetPlain, 0, {x - halfLength, 50}, {x + halfLength, 50}});
        return std::ranges::any_of(
            entries, [&](const StreetLabelEntry& entry) { return entry.nameOffset == name && entry.Middle().x == x; });
    };
    EXPECT_FALSE(offer(10, 1, 9));
    EXPECT_TRUE(offer(10, 1, 20));
    EXPECT_FALSE(offer(11, 1, 29));
    EXPECT_FALSE(offer(10, 1, 22));
    EXPECT_TRUE(offer(10, 1, 22, 6));
    EXPECT_TRUE(offer(1, kPathClass, 22));
    for (uint32_t name = 100; entries.size() < kMaxStreetLabels; ++name) ASSERT_TRUE(offer(name, 2, name * 10));
    EXPECT_FALSE(offer(2, kPathClass, 100));
    EXPECT_TRUE(offer(50, 1, 100));
    EXPECT_FALSE(offer(51, 1, 200));
    EXPECT_TRUE(std::ranges::is_sorted(entries, {}, &StreetLabelEntry::nameOffset));
}

TEST(StreetDrawing, WithoutNamesOnlyShieldsAreCollectedAndTheHookBreaksOff) {
    for (int version : {2, 3}) {
        const std::string map = InstallSampleTown(version);
        MapCanvas canvas(500, 400, {14'712'998, 102'975'172}, 6000);
        canvas.drawing.labelLevel = 0;
        SetMapYieldHook(nullptr);
        EXPECT_EQ(canvas.Draw(map, kInstalledLegend), 0);
        std::vector<std::string_view> names;
        const StreetLabelNode& node = gStreetLabelCache.at(0);
        for (const StreetLabelEntry& entry : node.entries)
            names.push_back(StreetNameAt(node.names.Bytes(), entry.nameOffset));
        EXPECT_EQ(names, (std::vector<std::string_view>{"I 61", "Route 24", "US 9"}));

        SetMapYieldHook([] { return 2; });
        EXPECT_EQ(canvas.Draw(map, kInstalledLegend), 2);
    }
}

TEST(StreetDrawing, TheProgramStartsOnTheSampleTown) {
    InstallSampleTown();
    RunningProgram program({.hebrew = true});
    RunTicks();
    Screenshot(gMainWindow, "sample_town");
    ASSERT_EQ(gStreetLabelCache.size(), 1u);
    EXPECT_GT(gStreetLabelCache[0].entries.size(), 15u);
}

namespace {

const Town kTownToDamage{
    {{.roadClass = RoadClass::Railway, .points = {At(-90, 30), At(-10, 35)}},
     {.name = "Ash St",
      .oneWay = 1,
      .houses = {{{1, 9}, {2, 10}}},
      .cities = {"Ash", "Elm"},
      .points = {At(-90, 0), At(-70, 5), At(90, 0)}},
     {.roadClass = RoadClass::Primary, .name = "Elm St", .route = "US 1", .points = {At(90, 0), At(80, -40)}}},
    {{AreaKind::Park, "Green", {At(-50, -20), At(50, -20), At(0, 20)}}}};

void UseInEveryWay(MapCanvas& canvas, const std::string& map, int version) {
    canvas.Draw(map, kInstalledLegend);
    DrawPolygonLayers(map, canvas.drawing.dc, {}, canvas.drawing.view, canvas.drawing.width, canvas.drawing.height,
                      canvas.drawing.update, kInstalledLegend, kDrawAreas | kDrawAreaNames);
    FindAreaPolygonAtPoint(map, kMiddle.lat, kMiddle.lon, kInstalledLegend);
    ReadAreaLegendText(0, StreetStyle(RoadClass::Primary), kInstalledLegend);
    if (version == 3) {
        ReadMapIndexHeader(map), MapBoundsFromBnd(map), PointInMapIndex(map, kMiddle.lat, kMiddle.lon);
        FindAddressAtPoint(map, kMiddle.lat, kMiddle.lon, 24'960, kInstalledLegend, false);
        LocateAddress(map, "Ash", "", "Ash St", "4"), LocateIntersection(map, "", "", "Ash St", "Elm St");
        EnumerateMapStreets(map, kInstalledLegend, BoxAround(kMiddle, 30'000), 100, [](auto&&...) { return false; });
        StreetNameWalk walk(map, "a");
        while (const auto name = walk.Next()) CollectBuildingRanges(map, "", "", *name);
        return;
    }
    ReadMapIdxHeader(map), MapBoundsFromIdx(map), PointInMapIdx(map, kMiddle.lat, kMiddle.lon);
    FindAddressAtPointV2(map, kMiddle.lat, kMiddle.lon, 24'960);
    MergedNameWalk walk({map}, "");
    while (const auto street = walk.Next())
        LocateAddressV2(4, *street), LocateIntersectionV2(*street, *street), FindStreetCities(*street);
}

constexpr int kParts = 4;  // of the files: together they take long
class DamagedMapFiles : public testing::TestWithParam<std::tuple<int, int>> {};
INSTANTIATE_TEST_SUITE_P(VersionAndPart, DamagedMapFiles,
                         testing::Combine(testing::Values(2, 3), testing::Range(0, kParts)));

// Every file is cut at every length, and every byte of it is changed in three ways.
TEST_P(DamagedMapFiles, NeitherCrashNorHang) {
    const auto [version, part] = GetParam();
    const std::string map = InstallMap(kTownToDamage, "test", version);
    MapCanvas canvas(100, 50, kMiddle, 200);
    const std::vector<std::string> names = FindFiles("maps/*");
    for (size_t file = part; file < names.size(); file += kParts) {
        const std::string path = "maps/" + names[file], sound = ReadWholeFile(path).value();
        const auto tryWith = [&](std::string_view content) {
            File(path, FileMode::Create).Write(content);
            UseInEveryWay(canvas, map, version);
        };
        for (size_t at = 0; at < std::min<size_t>(sound.size(), 260); ++at) {
            tryWith(sound.substr(0, at));
            for (int flip : {0x01, 0x80, 0xFF}) tryWith(std::string(sound).replace(at, 1, 1, sound[at] ^ flip));
        }
        tryWith(std::string(sound.size() + 100, 'x'));
        DeleteFile(path);
        UseInEveryWay(canvas, map, version);
        tryWith(sound);
    }
}

}  // namespace

TEST(DamagedMaps, TheRestIsStillDrawn) {
    // The damage hits the first street of the files, west of the cell border, or the last, east of it.
    const struct {
        int version;
        const char* file;
        size_t at;  // the byte to spoil, or with `cut` how many to take off the end
        bool cut;
    } cases[] = {{3, ".index", 33, false}, {3, ".index", 39, false}, {3, ".streets", 8, false},
                 {3, ".streets", 1, true}, {3, ".index", 1, true},   {2, ".idx", 37, false},
                 {2, ".cst", 13, false},   {2, ".ccr", 1, true},     {2, ".cst", 1, true},
                 {2, ".idx", 8, true}};
    for (const auto& [version, file, at, cut] : cases) {
        const std::string map = InstallStreets({{.points = {At(-90, 0), At(90, 0)}}}, version, {});
        std::string content = ReadWholeFile(map + file).value();
        ReplaceFile(map + file, cut ? content.erase(content.size() - at) : content.replace(at, 1, "\x7F"));
        MapCanvas canvas(200, 20, kMiddle, 200);
        canvas.drawing.wide = false;
        canvas.Draw(map, kInstalledLegend);
        EXPECT_EQ(canvas.ColourAt(At(cut ? -50 : 50, 0)), kCasing) << file << " " << at;
    }
}
