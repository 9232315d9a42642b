// Route files, the progress along a route, and the blocks in which a route goes to a unit.
#include <gtest/gtest.h>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/file.h"
#include "routes/exchange/blocks.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "routes/schedules/schedule_file.h"
#include "tests/support/bus_lines.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"

namespace {

RouteStopRecord Stop(uint16_t point, const char* name, uint8_t flags = 0) {
    return {{.radiusZone = 100, .pointFlags = flags, .name = name}, point};
}

std::string Sketch(const std::vector<RouteStopRecord>& stops) {
    std::string text;
    for (const RouteStopRecord& stop : stops)
        text += Format("%s@%d/%d ", stop.name, stop.pointIndex, stop.radiusZone >> kRadiusBits);
    return text;
}

TEST(RouteFile, HasItsBytesAndIsReadWholeOrNotAtAll) {
    const Route route{
        {"LongerThan8", 0x88, 0x01020304, 200}, {{1, -2}}, {{{3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 5, "A", 77}, 0}}};
    ASSERT_TRUE(WriteRouteFile("a.rte", route));
    const std::string bytes = FileText("a.rte");
    EXPECT_EQ(bytes, std::string("LongerTh\0", 9) +
                         HexBytes("88 04 03 02 01 C8 00 01 00 01 00 01 00 00 00 FE FF FF FF") +
                         HexBytes("00 00 03 00 04 00 05 00 06 00 07 00 08 00 09 00 0A 0B 0C 0D 05 41") +
                         std::string(29, 0) + HexBytes("4D 00 00 00"));
    ASSERT_TRUE(WriteRouteFile("b.rte", ReadRouteFile("a.rte").value()));
    EXPECT_EQ(FileText("b.rte"), bytes);
    for (size_t length = 0; length < bytes.size(); ++length) {
        ReplaceFile("b.rte", bytes.substr(0, length));
        EXPECT_FALSE(ReadRouteFile("b.rte")) << length;
    }
}

TEST(RouteFile, StopsFollowTheirPointsAndALoopDoesNotMultiplyThem) {
    const GeoPoint a = North(0), b = North(100), c = North(100, 100);
    Route route{{}, {a, b, a, c, a}, {Stop(4, "Last"), Stop(3, "C", kNewZone), Stop(9, "off"), Stop(0, "First")}};
    for (int save = 0; save < 3; ++save) {
        route.stops = ArrangedStops(SoundStops(route));
        EXPECT_EQ(Sketch(route.stops), "First@0/0 C@3/1 Last@4/1 ");
    }
}

TEST(RouteFile, AChangedFileIsNoticedAndNoNameLeavesTheFolder) {
    Route route = StraightRoute(kOutward);
    WriteRouteFile("r.rte", route);
    EXPECT_NEAR(FindRoute("r")->Length(), 4000, 1);
    route.points.resize(11);
    WriteRouteFile("other", route);
    MoveFile("other", "r.rte");
    EXPECT_NEAR(FindRoute("r")->Length(), 2000, 1);
    CreateDirectory("sub");
    CopyFile("r.rte", "sub/r.rte");
    EXPECT_FALSE(FindRoute("sub/r") || FindRoute("sub/../r") || WriteSchedule("sub/r", {}));
    DeleteFile("r.rte");
    EXPECT_FALSE(FindRoute("r"));
}

TEST(RouteProgress, KeepsTheBestThatAVehicleHasReached) {
    const RunningProgram program;
    const int track = AddActiveTrack("Bus");
    TrackActivity& bus = gTrackActivity[track];
    struct Case {
        const char* route;
        bool afc;
        std::vector<GeoPoint> places;
        int segment, metres;
        bool near, atEnd;
    };
    const Case cases[] = {
        {kOutward, false, {North(300)}, 1, 300, true, false},
        {kOutward, false, {North(400)}, 2, 400, true, false},  // on a point: the later segment
        {kHomeward, false, {North(3100, 60)}, 4, 900, true, false},
        {"01203000", false, {North(300)}, 1, 300, true, false},
        {kOutward, false, {North(300, 200)}, 0, 0, true, false},
        {kOutward, false, {North(300, 600)}, 0, 0, false, false},
        {kOutward, false, {North(900), North(900, 600)}, 0, 900, true, false},
        {kOutward, false, {North(900), North(820)}, 4, 900, true, false},
        {kOutward, false, {North(3980), North(3990)}, 19, 3980, true, true},
        {kOutward, true, {North(2500)}, 12, 0, true, false},
        {kOutward, true, {North(300, 200)}, 0, 0, false, false},
        {"012", false, {North(300)}, 0, 0, false, false},
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(&row - cases);
        WriteRouteFile(RouteFileName(row.route), StraightRoute(row.route));
        EndTrip(bus);
        bus.routeActive = 1;
        gAfcMode = row.afc;
        for (const GeoPoint place : row.places) CheckTrackOnRoute(track, place.lat, place.lon, 1, row.route);
        const int side = DirectionOfLine(row.route) == kReturn;
        EXPECT_EQ(bus.routeSegment[side], row.segment);
        EXPECT_NEAR(bus.routeTravelled[side], row.metres, 1);
        EXPECT_NEAR(bus.routeProgress, row.metres / 40.0, 0.1);
        EXPECT_EQ(std::pair(bus.routeNear, bus.routeEndReached), std::pair(row.near, row.atEnd));
    }
    EXPECT_NEAR(ProjectRouteDistance(North(50, 30), North(0), North(100)), 30, 0.5);
    EXPECT_NEAR(ProjectRouteDistance(North(140, 30), North(0), North(100)), 50, 0.5);
    EXPECT_NEAR(ProjectRouteDistance({322, 0}, {0, kFullTurn - 500}, {0, 500}), 100, 0.5);
}

TEST(RouteBlocks, PointsGoAsStepsWhereMoreFitSo) {
    const auto blocks = [](size_t count, size_t jumpAt = SIZE_MAX) {
        Route route;
        for (size_t i = 0; i < count; ++i)
            route.points.push_back({int32_t(1000 - 10 * i + (i >= jumpAt ? 40000 : 0)), int32_t(i)});
        std::string sketch;
        for (size_t first = 0; first < count;) {
            const UnitMessage block = CoordinatesBlock(route, first).message;
            const UnitMessageView view(block);
            sketch += Format("%s%d:%d ", view.u8(10) ? "steps" : "whole", view.u8(11), block.size());
            EXPECT_EQ(std::pair(view.u16(16), view.i32(18)), std::pair(uint16_t(first), route.points[first].lat));
            EXPECT_TRUE(!view.u8(10) || (view.i16(26) == -10 && view.i16(28) == 1));
            first += EntriesOfBlock(block);
        }
        return sketch;
    };
    EXPECT_EQ(blocks(13), "whole13:122 ");
    EXPECT_EQ(blocks(14), "steps14:126 ");
    EXPECT_EQ(blocks(40, 4), "whole13:122 steps26:126 whole1:122 ");

    // Stops without windows get some.
    const UnitMessage checkPoints = CheckPointsBlock(StraightRoute(kOutward), 1).message;
    EXPECT_EQ(UnitMessageView(checkPoints).bytes(10, 20),
              HexBytes("04 00 E8 03 00 00 01 00 05 00 64 00 3C 00 64 00 00 00 14 00"));
}

TEST(LineNames, AreShownAsTheOrganisationWishes) {
    struct Case {
        const char* name;
        bool kinds, second;
        const char* shown;
    };
    for (const Case& row : {Case{"10502000", false, false, "105R"},
                            {"10501A00", false, false, "105F-A"},
                            {"10503007", true, false, "SOR"},
                            {"10501A25", true, true, "105(A)x-A[v2]"},
                            {"10", false, false, "10"}}) {
        gLineKindsNamed = row.kinds;
        gSecondLineNaming = row.second;
        EXPECT_EQ(FormatLineName(row.name, true), row.shown);
    }
}

}  // namespace
