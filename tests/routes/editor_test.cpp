// Drawing a route with the mouse, saving and opening it, and the imports.
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapobjects/points/named_points.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/editor/editor.h"
#include "routes/editor/route_editor.h"
#include "routes/route_tools.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tests/support/gateway.h"
#include "tests/support/unit.h"
#include "tracks/locations/trailers.h"

namespace {

enum : int { kAdd = 1204, kDelete, kMove, kStop, kSave = 1020, kDeviation = 1242 };

HWND Editor() {
    return FindDialog("NEWROUTE");
}

void ClickIn(int mode, std::initializer_list<POINT> pixels) {
    ClickItem(Editor(), mode);
    for (const POINT pixel : pixels) Click(gMainWindow, pixel);
}

std::string Columns() {
    std::string text;
    for (const RoutePoint point : gRoutePoints) text += Format("%d ", MapPixelOf(point.lat, point.lon).x);
    return text;
}

void SaveAs(
    const std::string& file, const std::function<void(HWND)>& fill = [](HWND) {}) {
    AnswerNextFileDialog(file);
    WhenDialogOpens("ROUTECONTROL", [&](HWND dialog) {
        fill(dialog);
        ClickItem(dialog, IDOK);
    });
    ClickItem(Editor(), kSave);
}

TEST(RouteEditor, PointsAreAddedInsertedMovedAndDeletedOnlyByClicksWhileItIsOpen) {
    RunningProgram program;
    GiveCommand(kCmdNewRoute);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(Editor(), kSave)));
    ClickIn(kAdd, {{100, 200}, {300, 200}, {500, 200}});
    RightClick(gMainWindow, {200, 202});
    ClickIn(kAdd, {{150, 300}, {250, 300}});
    EXPECT_EQ(Columns(), "100 150 250 300 500 ");
    ShowMapPoint(MapPointAt({400, 400}).lat, MapPointAt({400, 400}).lon);
    ClickIn(kMove, {{700, 500}, {302, 203}, {350, 220}});
    EXPECT_EQ(Columns(), "100 150 250 350 500 ");

    RightClick(gMainWindow, {700, 500});
    ClickIn(kAdd, {});
    RightClick(gMainWindow, {100, 200});
    ClickIn(kDelete, {{100, 200}, {700, 500}, {150, 300}});
    ClickIn(kAdd, {{60, 100}});
    EXPECT_EQ(Columns(), "60 250 350 500 ");
    ClickIn(kDelete, {{500, 200}});  // farther on
    ClickIn(kAdd, {{150, 300}});
    EXPECT_EQ(Columns(), "60 150 250 350 ");

    ClickItem(Editor(), IDOK);
    Click(gMainWindow, {600, 400});
    EXPECT_EQ(Columns(), "60 150 250 350 ");
    ASSERT_TRUE(IsCommandEnabled(kCmdEditRoute));
    GiveCommand(kCmdEditRoute);
    EXPECT_EQ(GetWindowText(Editor()), "Edit Route");
    ClickItem(Editor(), IDCANCEL);
    GiveCommand(kCmdExit);
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>(2, "The route has not been saved. Discard it?"));
    EXPECT_EQ(Columns(), "60 150 250 350 ");
    AnswerNextMessageBox(IDYES);
    ClickItem(Editor(), IDCANCEL);
    EXPECT_FALSE(gRouteShown || IsCommandEnabled(kCmdEditRoute));
}

TEST(RouteEditor, AStopKeepsItsPlaceWhenAPointIsInsertedBeforeIt) {
    RunningProgram program;
    GiveCommand(kCmdNewRoute);
    ClickIn(kAdd, {{100, 200}, {300, 200}, {500, 200}});
    const RoutePoint place = gRoutePoints[1];
    AddCheckPoint(place, NewCheckPoint(0, 7));
    RightClick(gMainWindow, {200, 202});
    ClickIn(kAdd, {{150, 300}});
    EXPECT_EQ(Columns(), "100 150 300 500 ");
    EXPECT_TRUE(FindCheckPointAt(place));
}

TEST(RouteEditor, ARouteWithItsStopsIsSavedAndComesBack) {
    InstallSampleTown();
    LoggedInProgram program;
    const GeoPoint named = MapPointAt({500, 300});
    AddNamedPointToLayer(1, 1, named.lat, named.lon, "4711");
    const GeoPoint parked = MapPointAt({304, 253});
    HandleTrailerNotification(
        Format("3,Trailer 3,%.2lf,%.2lf,0,", LatitudeToDms(parked.lat), LongitudeToDms(parked.lon)));
    GiveCommand(kCmdNewRoute);
    ClickIn(kAdd, {{100, 200}, {300, 250}, {504, 303}});
    WhenDialogOpens("POINTDATA", [](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(Editor())) << "which could discard the route";
        ClickItem(dialog, IDOK);
        EXPECT_EQ(TakeNote(), "The check point is missing a radius");
        for (const char* radius : {"1024", "99999999999"}) {
            TypeInto(dialog, 1003, radius);
            ClickItem(dialog, IDOK);
            EXPECT_EQ(MessageBoxTexts().back(), "This value cannot be used.");
        }
        for (const auto& [id, text] :
             {std::pair{150, "Market"}, {1003, "80"}, {1239, "60"}, {1048, "120"}, {1049, "30"}})
            TypeInto(dialog, id, text);
        for (const int box : {1082, 1083, 1089, 303}) ClickItem(dialog, box);
        Screenshot(dialog, "route-stop");
        ClickItem(dialog, IDOK);
    });
    ClickIn(kStop, {{302, 251}});
    EXPECT_FALSE(GetCapture());
    EXPECT_EQ(GetActiveWindow(), gMainWindow);
    ClickIn(kMove, {{300, 250}, {310, 280}});
    Screenshot(gMainWindow, "route-edited");
    Screenshot(Editor(), "route-editor");

    AnswerNextFileDialog("missing/12-110.rte");
    WhenDialogOpens("ROUTECONTROL", [](HWND dialog) {
        ClickItem(dialog, IDOK);
        ClickItem(dialog, IDCANCEL);
    });
    ClickItem(Editor(), kSave);
    EXPECT_FALSE(MessageBoxTexts().empty());
    SaveAs("12-110.rte", [](HWND dialog) {
        TypeInto(dialog, 1057, "70000");
        for (const int box : {1093, 1098, 1099}) ClickItem(dialog, box);
        EXPECT_FALSE(IsWindowEnabled(gMainWindow) || IsWindowEnabled(Editor()));
        Screenshot(dialog, "route-save");
    });
    EXPECT_FALSE(Editor());

    const Route route = ReadRouteFile("12-110.rte").value();
    EXPECT_EQ(route.header.name, "12-110");
    EXPECT_EQ(route.header.alertFlags, kDeviationEvent | kDeviationEmergency);
    EXPECT_EQ(route.header.alertDistance, 65535);
    EXPECT_EQ(route.points[2], named);
    ASSERT_EQ(route.stops.size(), 2u);
    const RouteStopRecord& stop = route.stops[0];
    EXPECT_EQ(
        Format("%s %d %d %d %d %d %02x %02x %d", stop.name, stop.pointIndex, stop.radiusZone, stop.arrivalEarliest,
               stop.arrivalLatest, stop.departureLatest, stop.arrivalActionsA, stop.arrivalActionsB, stop.pointFlags),
        "Market 1 80 0 90 0 08 20 1");
    EXPECT_EQ(route.stops[1].stopNumber, 4711);

    GiveCommand(kCmdNewRoute);
    ReplaceFile("short.rte", ReadWholeFile("12-110.rte")->substr(0, 60));
    EXPECT_FALSE(ShowCurrentRoute("short.rte"));
    AnswerNextFileDialog("12-110.rte");
    GiveCommand(kCmdOpenRoute);
    EXPECT_EQ(gRoutePoints, route.points);
    EXPECT_TRUE(GetWindowText(gMainWindow).ends_with(std::string(31, ' ') + "Current Route:  12-110.rte"));
    EXPECT_NEAR(MapPixelOf(named.lat, named.lon).x, gViewWidth * 11 / 12, 6);

    gUserIsAdmin = 0;
    EXPECT_TRUE(ShowCurrentRoute("12-110.rte"));
    Click(gMainWindow, {300, 300});
    EXPECT_FALSE(IsCommandEnabled(kCmdEditRoute));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }) && program.LogIn());
    EXPECT_TRUE(IsCommandEnabled(kCmdEditRoute)) << "he is an administrator now";
    EXPECT_TRUE(GetWindowText(gMainWindow).ends_with("dana" + std::string(31, ' ') + "Current Route:  12-110.rte"));
}

TEST(RouteEditor, ANamedStopIsAStopOnceHoweverOftenItsPointIsDrawn) {
    InstallSampleTown();
    LoggedInProgram program;
    const GeoPoint named = MapPointAt({300, 300});
    AddNamedPointToLayer(1, 1, named.lat, named.lon, "4711");
    GiveCommand(kCmdNewRoute);
    ClickIn(kAdd, {{100, 200}, {300, 300}, {500, 200}});
    ClickIn(kDelete, {{300, 300}});
    ClickIn(kAdd, {});
    RightClick(gMainWindow, {100, 200});
    ClickIn(kAdd, {{300, 300}});
    EXPECT_EQ(Columns(), "100 300 500 ");
    SaveAs("12-110.rte");
    EXPECT_EQ(ReadRouteFile("12-110.rte")->stops.size(), 1u);
}

TEST(RouteEditor, DeviationSettingsGoIntoTheFileThatWasOpened) {
    RunningProgram program;
    CreateDirectory("plans");
    const Route route{{"RingRoad", 0, 1, 50}, {MapPointAt({100, 200}), MapPointAt({500, 200})}, {}};
    for (const char* path : {"RingRoad.rte", "RingRoad12.rte", "plans/RingRoad.rte"}) WriteRouteFile(path, route);
    for (const char* path : {"RingRoad12.rte", "plans/RingRoad.rte"}) {
        AnswerNextFileDialog(path);
        GiveCommand(kCmdOpenRoute);
        GiveCommand(kCmdEditRoute);
        ClickIn(kAdd, {{600, 200}});
        WhenDialogOpens("ROUTECONTROL", [](HWND dialog) { ClickItem(dialog, IDOK); });
        ClickItem(Editor(), kDeviation);
        EXPECT_EQ(ReadRouteFile(path)->points.size(), 3u) << path;
    }
    EXPECT_EQ(ReadRouteFile("RingRoad.rte")->points.size(), 2u);
}

TEST(RouteEditor, BeginsWithTheFileAsItIsNowAndKeepsWhatIsNotSaved) {
    RunningProgram program;
    Route route{{"12-110", 0, 1}, {MapPointAt({100, 200}), MapPointAt({500, 200})}, {}};
    const auto write = [&](POINT added) {
        route.points.push_back(MapPointAt(added));
        WriteRouteFile("12-110.rte", route);
    };
    write({600, 200});
    EXPECT_TRUE(ShowCurrentRoute("12-110.rte"));
    write({700, 200});  // a colleague's version, from the server
    GiveCommand(kCmdEditRoute);
    EXPECT_EQ(gRoutePoints, route.points);
    ClickIn(kAdd, {{300, 300}});
    ClickItem(Editor(), IDOK);
    const std::vector<RoutePoint> unsaved = gRoutePoints;
    write({800, 200});
    GiveCommand(kCmdEditRoute);
    EXPECT_EQ(gRoutePoints, unsaved);
}

TEST(RouteEditor, ARouteThatPassesItsPointsTwiceStaysTheSameWhenItIsOpenedAndSaved) {
    RunningProgram program;
    struct Case {
        const char* way;
        std::vector<uint16_t> stops;
    };
    for (const Case& row : {Case{"ABCA", {0, 1, 3}},  // a ring
                            {"ABCA", {3}},
                            {"ABCBD", {0, 1, 2, 3, 4}},  // a piece out and back
                            {"ABCBD", {3}},              // served on the way back only
                            {"ABACA", {0, 1, 3, 4}},
                            {"ABCABC", {0, 2, 4}}}) {
        SCOPED_TRACE(testing::Message() << row.way << " with " << row.stops.size() << " stops");
        Route route{{"12-130", 0, 1}};
        for (const char point : std::string(row.way))
            route.points.push_back(MapPointAt({100 * (point - 'A' + 1), point % 2 ? 200 : 300}));
        for (const uint16_t index : row.stops)
            route.stops.push_back({{.radiusZone = 50, .name = Format("Stop %d", index)}, index});
        WriteRouteFile("12-130.rte", route);
        const std::string before = *ReadWholeFile("12-130.rte");
        for (int save = 0; save < 2; ++save) {
            EXPECT_TRUE(ShowCurrentRoute("12-130.rte"));
            GiveCommand(kCmdEditRoute);
            SaveAs("12-130.rte");
        }
        constexpr size_t kHeader = 20;  // the serial is a new one
        EXPECT_EQ(ReadWholeFile("12-130.rte")->substr(kHeader), before.substr(kHeader));
    }
}

TEST(RouteEditor, ARingRouteKeepsTheStopAtItsEndWhenItsStartIsMovedOrDeleted) {
    RunningProgram program;
    const GeoPoint ends = MapPointAt({100, 200});
    const auto stop = [](uint16_t index, int number) { return RouteStopRecord{{.stopNumber = number}, index}; };
    const Route ring{
        {"12-130", 0, 1}, {ends, MapPointAt({300, 100}), MapPointAt({300, 300}), ends}, {stop(0, 1), stop(3, 2)}};
    const auto stopsAfter = [&](int mode) {
        WriteRouteFile("12-130.rte", ring);
        EXPECT_TRUE(ShowCurrentRoute("12-130.rte"));
        GiveCommand(kCmdEditRoute);
        ClickIn(mode, {MapPixelOf(ends.lat, ends.lon)});
        if (mode == kMove) Click(gMainWindow, {60, 60});
        SaveAs("12-130.rte");
        const Route saved = ReadRouteFile("12-130.rte").value();
        std::string stops;
        for (const RouteStopRecord& stop : saved.stops) stops += Format("%d:%d ", stop.pointIndex, stop.stopNumber);
        return stops;
    };
    EXPECT_EQ(stopsAfter(kMove), "0:1 3:2 ");
    EXPECT_EQ(stopsAfter(kDelete), "2:2 ");
}

TEST(RouteEditor, AStopWhereARingBeginsStandsAtItsEndTooAndNoOtherWindowTakesTheRouteFromItsBox) {
    RunningProgram program;
    const GeoPoint ends = MapPointAt({100, 200});
    WriteRouteFile("12-130.rte", {{"12-130", 0, 1}, {ends, MapPointAt({300, 100}), ends}, {}});
    WriteRouteFile("12-140.rte", {{"12-140", 0, 1}, {ends}, {}});
    EXPECT_TRUE(ShowCurrentRoute("12-130.rte"));
    GiveCommand(kCmdEditRoute);
    for (const char* radius : {"50", "60"}) {
        WhenDialogOpens("POINTDATA", [&](HWND dialog) {
            ShowCurrentRoute("12-140.rte");
            TypeInto(dialog, 1003, radius);
            ClickItem(dialog, IDOK);
        });
        ClickIn(kStop, {MapPixelOf(ends.lat, ends.lon)});
    }
    SaveAs("12-130.rte");
    const Route saved = ReadRouteFile("12-130.rte").value();
    std::string stops;
    for (const RouteStopRecord& stop : saved.stops) stops += Format("%d:%d ", stop.pointIndex, stop.radiusZone);
    EXPECT_EQ(stops, "0:60 2:60 ");

    GiveCommand(kCmdEditRoute);
    WhenDialogOpens("POINTDATA", [](HWND dialog) { ClickItem(dialog, 4); });
    ClickIn(kStop, {MapPixelOf(ends.lat, ends.lon)});
    EXPECT_TRUE(gCheckPoints.empty());
}

// Units load a route again when its serial is higher than that of theirs.
TEST(RouteEditor, AChangedRouteIsNewerThanTheOneOfAStationWhoseClockIsAhead) {
    RunningProgram program;
    const uint32_t ahead = CurrentUnixTime() + 600;
    const RouteStopRecord stop{{}, 1};
    WriteRouteFile("12-110.rte", {{"12-110", 0, ahead}, {MapPointAt({100, 200}), MapPointAt({500, 200})}, {stop}});
    ASSERT_TRUE(ShowCurrentRoute("12-110.rte"));
    GiveCommand(kCmdEditRoute);
    ClickIn(kAdd, {{600, 200}});
    SaveAs("12-110.rte");
    const uint32_t changed = ReadRouteFile("12-110.rte")->header.serial;
    EXPECT_GT(changed, ahead);
    RestampRouteFileHeader("12-110");
    const uint32_t stamped = ReadRouteFile("12-110.rte")->header.serial;
    EXPECT_GT(stamped, changed);
    WriteTextLines("export.txt", {"12;1;1;0;-1000000;51000000;", "12;1;1;0;-999000;51001000;"});
    AnswerNextFileDialog("export.txt");
    GiveCommand(kCmdSaveRoute);
    EXPECT_TRUE(TickUntil([&] { return ReadRouteFile("12-110.rte")->header.serial > stamped; }));

    AnswerNextFileDialog("export.txt");
    GiveCommand(kCmdSaveRoute);
    GiveCommand(kCmdEditRoute);
    SaveAs("12-110.rte");
    RunTicks(3);
    EXPECT_EQ(ReadRouteFile("12-110.rte")->points, gRoutePoints) << "which was saved behind the import";
}

TEST(RouteImports, AnExportBecomesRouteFilesAndLeavesTheEditorAlone) {
    RunningProgram program;
    GiveCommand(kCmdNewRoute);
    ClickIn(kAdd, {{100, 200}});
    WriteTextLines("export.txt", {"12;1;1;0;-1000000;51000000;0;1;0;0;0;", "rubbish", "12;1;1;0;-999000;51001000;",
                                  "12;1;1;0;-998000;51002000;0;999;60;120;30;", "13;2;1;5;1000000;52000000;"});
    AnswerNextFileDialog("export.txt");
    GiveCommand(kCmdSaveRoute);
    ASSERT_TRUE(TickUntil([] { return FileExists("13-215.rte"); }));
    const Route first = ReadRouteFile("12-110.rte").value(), second = ReadRouteFile("13-215.rte").value();
    EXPECT_EQ(first.points[0], (RoutePoint{18'360'000, 129'240'000}));
    ASSERT_EQ(first.stops.size(), 2u);
    EXPECT_EQ(first.stops[0].departureActionsB, 0x55);
    const RouteStopRecord& last = first.stops[1];
    EXPECT_EQ(Format("%d %d %d %d %02x", last.pointIndex, last.arrivalEarliest, last.arrivalLatest, last.departureTime,
                     last.arrivalActionsB),
              "2 0 90 0 50");
    EXPECT_EQ(second.header.serial, first.header.serial + 1);
    EXPECT_EQ(Columns(), "100 ");
    EXPECT_TRUE(ShowCurrentRoute("13-215.rte"));  // of one point
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"The route has not been saved. Discard it?"});
    EXPECT_EQ(Columns(), "100 ");
    AnswerNextMessageBox(IDYES);
    EXPECT_TRUE(ShowCurrentRoute("13-215.rte"));
    EXPECT_EQ(gRoutePoints, second.points);
    EXPECT_GT(gMainView.latUnitsPerPixel, 0);
}

TEST(RouteImports, WriteAllRoutesThatTheyCanAlsoWhenTheProgramEnds) {
    RunningProgram program;
    const auto import = [](int line) {
        WriteTextLines("export.txt", {Format("%d;1;1;0;0;0;", line), Format("%d;1;1;1;0;0;", line)});
        AnswerNextFileDialog("export.txt");
        GiveCommand(kCmdSaveRoute);
    };
    CreateDirectory("12-110.rte");
    import(12);
    ASSERT_TRUE(TickUntil([] { return FileExists("12-111.rte"); }));
    EXPECT_EQ(TakeNote(), "12-110.rte could not be written");
    import(13);
    program.Stop();
    EXPECT_TRUE(FileExists("13-110.rte") && FileExists("13-111.rte"));
}

TEST(RouteImports, StopsAndTheirNamesJoinTheCurrentRoute) {
    RunningProgram program;
    GiveCommand(kCmdNewRoute);
    ClickIn(kAdd, {{100, 200}, {500, 200}});
    SaveAs("123-10.rte");
    GiveCommand(kCmdEditRoute);
    for (const int nothingToRead : {2133, 2134}) ClickItem(Editor(), nothingToRead);
    EXPECT_FALSE(gRouteEdit.changed);
    const auto line = [](int number, POINT pixel) {
        return Format("%d,%.2lf,%.2lf", number, LongitudeToDms(MapPointAt(pixel).lon),
                      LatitudeToDms(MapPointAt(pixel).lat));
    };
    WriteTextLines("123.txt", {line(7, {300, 203}), line(2007, {400, 200}), line(8, {450, 200}), line(9, {302, 201})});
    WriteTextLines("123-10.stp", {"Only diagram stop"});
    ClickItem(Editor(), 2133);
    EXPECT_TRUE(gRouteEdit.changed);
    EXPECT_EQ(Columns(), "100 302 300 450 500 ");
    ClickIn(kAdd, {{600, 200}});
    EXPECT_EQ(Columns(), "100 302 300 450 500 600 ");
    ASSERT_EQ(gCheckPoints.size(), 2u);
    EXPECT_EQ(gCheckPoints[0].name, "Only diagram stop");
    WriteTextLines("123-10.checkPointsInfo", {"9,Mill,0", "8,Dock 12(b)"});
    ClickItem(Editor(), 2134);
    EXPECT_EQ(Format("%s %d %s %d", gCheckPoints[0].name, gCheckPoints[0].arrivalTime, gCheckPoints[1].name,
                     gCheckPoints[1].arrivalTime),
              "Mill 1 Dock 12(b) 12");
}

TEST(RouteImports, AListOfSavedLocationsBecomesARoute) {
    WriteTextLines("custom.loc", {"Depot,100,200,Main St,", "Dock,300,400,,"});
    WriteTextLines("tour.msl", {"Dock", "Nowhere", "Depot"});
    ConvertMslToRoute();
    EXPECT_EQ(ReadRouteFile("tour.rte").value().points, (std::vector<RoutePoint>{{300, 400}, {100, 200}}));
    EXPECT_FALSE(FileExists("tour.msl"));
}

}  // namespace
