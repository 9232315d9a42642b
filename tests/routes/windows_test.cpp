// The line diagram with its windows, the alert windows, and the routes on the map.
#include <gtest/gtest.h>

#include <algorithm>

#include "app/map_tips.h"
#include "base/files.h"
#include "base/geo/angles.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "gateway/login.h"
#include "gateway/protocol.h"
#include "mapengine/draw/palette.h"
#include "mapobjects/map_places.h"
#include "mapobjects/points/parked_trailers.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "platform/testing.h"
#include "routes/editor/route_editor.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/diagram.h"
#include "routes/lines/stop_window.h"
#include "routes/route_file.h"
#include "routes/schedules/late_lines.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "samples/standin/unit_answers.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/ui/notes.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tests/support/bus_lines.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kRows = 2053;

std::vector<POINT> PixelsInRow(COLORREF colour, int top, int bottom) {
    PumpMessages();
    const HWND rows = GetDlgItem(gDiagramWindow, kRows);
    std::vector<POINT> pixels;
    const HDC dc = GetDC(rows);
    for (int y = top; y < bottom; ++y)
        for (int x = 0; x < RectWidth(ScreenRectOf(rows)); ++x)
            if (GetPixel(dc, x, y) == colour) pixels.push_back({x, y});
    ReleaseDC(rows, dc);
    return pixels;
}

int CountInRow(COLORREF colour, int top, int bottom) {
    return int(PixelsInRow(colour, top, bottom).size());
}

// Of the first row's forward rail.
POINT OnForwardRail(double percent, int y) {
    RECT row{};
    SendDlgItemMessage(gDiagramWindow, kRows, LB_GETITEMRECT, 0, &row);
    return {row.right - 50 - int((RectWidth(row) - 100) * percent / 100), row.top + y};
}

class Diagram : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Languages, Diagram, testing::Bool());

TEST_P(Diagram, ShowsBusesAndStopsAndLeadsToThemOnTheMap) {
    constexpr COLORREF kBus = RGB(0xFB, 0xBF, 0x24), kLateLabel = RGB(220, 0, 0), kSoon = RGB(134, 239, 172);
    BusProgram program(kServerLevel, {.hebrew = GetParam()});
    WriteBusLine("03401000", "\xF7\xE5 34");
    WriteBusLine("056-10-1", "Not for the diagram");
    WriteSchedule(kOutward, {"Bus-2-07:00-07:10-1", "Bus-1-07:20-07:30-1"});
    WriteSchedule(kHomeward, {"Bus-1-07:05-07:15-2"});
    program.StartAndDrive("Bus-1", kOutward, North(1500));
    program.StartAndDrive("Bus-2", kHomeward, North(1200));
    program.Report("Bus-1", UnitLatenessReport(program.Vehicle("Bus-1").unit.fix, 7 * 60));
    GiveCommand(kCmdLineDiagram);
    const HWND rows = GetDlgItem(gDiagramWindow, kRows);
    const RECT diagram = ScreenRectOf(gDiagramWindow), list = ScreenRectOf(gTrackListWindow);
    RECT both;
    EXPECT_FALSE(IntersectRect(&both, &diagram, &list)) << "the states of the vehicles stay in sight";
    EXPECT_EQ(ItemTexts(gDiagramWindow, kRows), (Texts{kOutward, "03401000"}));
    EXPECT_TRUE(CountInRow(kBus, 0, 65) > 50 && CountInRow(kBus, 65, 130) > 50 && CountInRow(kBus, 130, 260) == 0);
    EXPECT_GT(CountInRow(kLateLabel, 45, 57), 200);
    EXPECT_EQ(CountInRow(kSoon, 0, 130), 0);
    for (const int id : {1168, 2084}) ClickItem(gDiagramWindow, id);
    EXPECT_GT(CountInRow(kSoon, 0, 130), 0);
    Screenshot(gDiagramWindow, GetParam() ? "diagram-he" : "diagram-en");
    for (const int id : {1169, 2084, 2084}) ClickItem(gDiagramWindow, id);
    Screenshot(gDiagramWindow, GetParam() ? "diagram-all-he" : "diagram-all-en");

    Click(rows, OnForwardRail(75, 60));
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), North(3000));
    Click(rows, OnForwardRail(38, 52));
    EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), North(1500));
    const POINT stop = OnForwardRail(25, 60);
    InjectMouse(rows, WM_MOUSEMOVE, stop);
    RunFor(600);
    EXPECT_TRUE(std::ranges::any_of(ChildWindows(gDiagramWindow),
                                    [](HWND child) { return GetWindowText(child) == "Mill Lane 1(KM)"; }));

    const auto hidden = [] {
        return Format("%d%d%d", IsHiddenByLineFilter(Live("Bus-1")), IsHiddenByLineFilter(Live("Bus-2")),
                      IsHiddenByLineFilter(Live("Car1")));
    };
    EXPECT_EQ(hidden(), "000");
    const PositionFix car = gTrackActivity[Live("Car1")].CurrentFix();
    const POINT at = MapPixelOf(car.latitude, car.longitude);
    const auto isHit = [&] {
        gMarkedPointX = at.x;
        gMarkedPointY = at.y;
        return FindTrackAtMark(TrackFilter::OnLine) == Live("Car1");
    };
    EXPECT_TRUE(isHit());
    ClickItem(gDiagramWindow, 466);
    EXPECT_EQ(hidden(), "001");
    EXPECT_FALSE(isHit()) << "what is not drawn takes no click";
    ClickItem(gDiagramWindow, 2283);
    EXPECT_EQ(hidden(), "101");
    EXPECT_TRUE(CountInRow(kBus, 0, 65) == 0 && CountInRow(kBus, 65, 130) > 50);

    ClickItem(gDiagramWindow, 2284);
    const int oneBus = CountInRow(kBus, 0, 65);
    program.StartAndDrive("Bus-2", kOutward, North(1300));
    RedrawDiagram();
    EXPECT_EQ(CountInRow(kBus, 0, 65), 2 * oneBus);
    Screenshot(gDiagramWindow, GetParam() ? "diagram-crowded-he" : "diagram-crowded-en");
    program.Move("Bus-1", North(2000));
    program.Wait(10);
    EXPECT_GT(CountInRow(kSoon, 45, 57), 50) << "in front of the bus at the stop";
    Screenshot(gDiagramWindow, GetParam() ? "diagram-at-stop-he" : "diagram-at-stop-en");
    program.StartAndDrive("Bus-2", kHomeward, North(1200));
    ClickItem(gDiagramWindow, 2283);

    ClickItem(gDiagramWindow, 2055);
    EXPECT_EQ(ItemTexts(FindDialog("ROUTESCHEDULE"), 155), (Texts{FormatDate(At(7, 0)), "07:05-07:15   Bus-1"}));
    Screenshot(FindDialog("ROUTESCHEDULE"), "ROUTESCHEDULE");
    ClickItem(gDiagramWindow, 2330);
    const HWND stops = FindDialog("ROUTESTOPLIST");
    EXPECT_EQ(ItemTexts(stops, 155).at(1), "2**: 202 - School");
    ChooseRow(stops, 155, 1);
    EXPECT_TRUE(FindLineDirection(kHomeward)->stops[1].flags & kNamedInDiagram);
    ClickItem(stops, 1556);
    EXPECT_EQ(ReadTextLines("01202000-stops.txt")->size(), 5u);
    EXPECT_TRUE(FileText("01202000-stops.txt").starts_with(kUtf8Mark)) << "an editor opens it";

    ClickItem(gDiagramWindow, 2085);
    EXPECT_TRUE(
        FileText("routeStops.txt")
            .starts_with("========================\r\n01201000.rte\r\n========================\r\n\r\n101 ,Depot, 4"));
    EXPECT_EQ(FindRoute(kHomeward)->header.serial, 900u);
    ClickItem(gDiagramWindow, 2333);
    EXPECT_TRUE(TickUntil([] { return FindRoute(kHomeward)->header.serial > FindRoute(kOutward)->header.serial; }));
    ClickItem(gDiagramWindow, IDCANCEL);
    EXPECT_EQ(hidden(), "000");
}

TEST(BusInTheDiagram, IsSelectedByAClickOnItsLabel) {
    constexpr COLORREF kLate = RGB(220, 0, 0), kEarly = RGB(0, 0, 220);
    BusProgram program;
    const std::tuple<const char*, int, int, COLORREF> buses[] = {{"Bus-1", 1500, 7, kLate},
                                                                 {"Bus-2", 1400, -7, kEarly}};
    for (const auto& [bus, metres, minutes, colour] : buses) {
        program.StartAndDrive(bus, kOutward, North(metres));
        program.Report(bus, UnitLatenessReport(program.Vehicle(bus).unit.fix, minutes * 60));
    }
    GiveCommand(kCmdLineDiagram);
    for (const auto& [bus, metres, minutes, colour] : buses) {
        const std::vector<POINT> label = PixelsInRow(colour, 10, 57);
        ASSERT_FALSE(label.empty()) << bus;
        Click(GetDlgItem(gDiagramWindow, kRows), label[0]);
        EXPECT_EQ(SelectedTrack(), Live(bus));
        EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), North(metres));
    }
}

TEST(RouteOnTheMap, FollowsTheDiagramButNotWhileAnotherIsDrawn) {
    BusProgram program;
    GiveCommand(kCmdLineDiagram);
    ChooseRow(gDiagramWindow, kRows, 0);
    ClickItem(gDiagramWindow, 467);
    EXPECT_EQ(gRoutePoints.size(), 21u);
    GiveCommand(kCmdNewRoute);
    Click(gMainWindow, {100, 200});
    ChooseRow(gDiagramWindow, kRows, 0);
    EXPECT_EQ(gRoutePoints.size(), 1u);
}

TEST(LinesDialog, AnOperatorChoosesHisLinesFromACluster) {
    WriteBusLine("03401000");
    WriteBusLine("03411000");
    AppendTextLine(kAllLinesFile, "05601000,\xEC\xE0 \xE1\xF9\xF8\xE5\xFA,,Out of service,,");
    BusProgram program(3);
    ReplaceFile(program.ServerFile("03411000.sch"), "12/31/24\r\nBus-1-09:00-09:10-1\r\n");
    GiveCommand(kCmdLineDiagram);
    WhenDialogOpens("ROUTELINES", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 1329), (Texts{"00-All", "034-Town", "012-Town"}));
        ChooseRow(dialog, 1329, 1);
        EXPECT_EQ(ItemTexts(dialog, 155).size(), 2u);
        SendDlgItemMessage(dialog, 155, LB_SETSEL, false, 0);
        Screenshot(dialog, "ROUTELINES");
        ClickItem(dialog, IDOK);
    });
    ClickItem(gDiagramWindow, 1211);
    EXPECT_EQ(FileText(kShownLinesFile), "34\r\n03411000,Town,three,Harbour line,five,six,,Out,Home\r\n");
    EXPECT_EQ(ItemTexts(gDiagramWindow, kRows), Texts{"03411000"});
    program.Wait(11);
    EXPECT_EQ(gBusLines[0].Direction(kForward).nextDeparture, At(9, 0));
}

TEST(LinesDialog, SurvivesTheDailyJobAndTheDiagramSurvivesALostLink) {
    BusProgram program;
    GiveCommand(kCmdLineDiagram);
    WhenDialogOpens("ROUTELINES", [&](HWND dialog) {
        AnswerNextMessageBox(IDYES);
        ClickItem(dialog, 1595);
        program.WaitUntil(At(28, 0, 30));
        EXPECT_FALSE(IsWindow(dialog));
    });
    ClickItem(gDiagramWindow, 1211);
    EXPECT_EQ(ReadTextLines("StopNames.lst")->at(6), "P(5),202,School");
    EXPECT_TRUE(IsWindowEnabled(gDiagramWindow) && IsWindowEnabled(gMainWindow));
    ClickItem(gDiagramWindow, 2330);
    ChooseRow(FindDialog("ROUTESTOPLIST"), 155, 1);
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_EQ(ItemTexts(gDiagramWindow, kRows), Texts{kOutward});
    ASSERT_TRUE(program.LogIn() && TickUntil(IsLoginComplete));
    program.Wait(1);
    EXPECT_EQ(ItemTexts(gDiagramWindow, kRows), Texts{kOutward});
    EXPECT_TRUE(FindLineDirection(kOutward)->stops[1].flags & kNamedInDiagram);
}

class RouteAlerts : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Languages, RouteAlerts, testing::Bool());

TEST_P(RouteAlerts, AreListedByTheSettingsAndHandledByTheOperator) {
    BusProgram program(kServerLevel, {.hebrew = GetParam()});
    const int bus = Live("Bus-1");
    WriteTextLines("student.txt", {"01201990"});
    GiveCommand(kCmdLineDiagram);
    WhenDialogOpens("ROUTEALERTS", [](HWND dialog) {
        for (const int id : {1171, 1172, 1173}) ClickItem(dialog, id);
        TypeInto(dialog, 275, "10");
        TypeInto(dialog, 276, "2");
        TypeInto(dialog, 281, "45");
        ChooseRow(dialog, 1329, 1);
        Screenshot(dialog, "ROUTEALERTS");
        ClickItem(dialog, IDOK);
    });
    ClickItem(gDiagramWindow, 2362);

    const std::pair<const char*, bool> cases[] = {{"2,01201000, Bus-1, 7:00:00, (9)", false},
                                                  {"2,01201000, Bus-1, 7:00:00, (10)", true},
                                                  {"1,Bus-1, 01201000, 7:00:00, (2)", true},
                                                  {"6,01201000, Bus-1, 7:00:00, (44)", false},
                                                  {"6,01201000, Bus-1, 7:00:00, (45)", true},
                                                  {"7,03401000, Bus-1,  07:00:00", false},
                                                  {"4,01201990, 01201000, Bus-1,  07:00:00", false},
                                                  {"7,****01201000, Bus-1,  07:00:00", true},
                                                  {"9,01201000", false},
                                                  {"2,01201000, Bus-1, 7:00:00, (12)", true}};
    for (const auto& [text, listed] : cases) {
        ShowRouteSchedAlert(bus, std::string("RouteSched,") + text);
        EXPECT_EQ(HasRouteAlert(bus, text[0] - '0'), listed) << text;
    }
    const HWND window = FindDialog("ROUTESCHEDALERT");
    EXPECT_EQ(ItemTexts(window, 2345), Texts{"01201000, Bus-1, 7:00:00, (12)"});
    gHistoryMode = true;
    RefillTrackList();
    ShowRouteSchedAlert(Live("Bus-2"), "RouteSched,2,01201000, Bus-2, 7:10:00, (11)");
    ChooseRow(window, 2345, 1);
    ClickItem(window, 1340);
    EXPECT_EQ(ItemTexts(window, 2345).at(1), "****01201000, Bus-2, 7:10:00, (11)");
    Screenshot(window, "ROUTESCHEDALERT");
    ClickItem(window, 2369);
    EXPECT_FALSE(HasRouteAlert(Live("Bus-2"), kLateDepartureAlert));
    program.Wait(1);
    EXPECT_EQ(program.Received(PacketType::TextMessage).size(), 2u);
    for (const int hour : {6, 7}) {  // the end of the run before leaves the row alone
        RemoveAlertsOfRun(bus, ClockAt(hour, 0));
        EXPECT_EQ(HasRouteAlert(bus, kLateDepartureAlert), hour == 6);
    }

    gNextTripDelaySeconds = 0;  // without it the other threshold counts
    for (const int minutes : {9, 10}) {
        ShowDepartureAlert(bus, Format("RouteSched,1,01201000, Bus-1, 7:00:00, (%d)", minutes));
        EXPECT_EQ(FindDialog("DEPARTUREALERT") != nullptr, minutes == 10);
    }
    EXPECT_EQ(ItemTexts(FindDialog("DEPARTUREALERT"), 156).size(), 1u);
    Screenshot(FindDialog("DEPARTUREALERT"), "DEPARTUREALERT");
    program.StartAndDrive("Bus-1", kOutward, North(500));
    program.Report("Bus-1", UnitLatenessReport(program.Vehicle("Bus-1").unit.fix, -5 * 60));
    UpdateLateLinesRow(bus, At(7, 0), false);
    EXPECT_NE(ToUtf8(ItemTexts(gLateLinesWindow, 155).at(0)).find(" 5 "), std::string::npos);
    Screenshot(gLateLinesWindow, "late-lines");
    RemoveAlertsOfRun(bus, ClockAt(8, 0));
    EXPECT_TRUE(ItemTexts(gLateLinesWindow, 155).empty()) << "a bus that has arrived is no longer late";
    LogoutFromGateway();
    EXPECT_FALSE(IsWindow(window) || gLateLinesWindow || FindDialog("DEPARTUREALERT"));
}

TEST(StopsOnTheMap, ListTheirLinesWithTheSoonestArrivalAndOfferTheirArrivals) {
    WriteBusLine("01201100");
    BusProgram program(kServerLevel, {.hebrew = true});
    WriteSchedule(kOutward, {"Bus-1-07:30-07:40-1"});
    WriteSchedule("01201100", {"Bus-2-07:10-07:20-1"});
    const GeoPoint market = North(2000);
    ReplaceFile("stopList.txt", Format("103,%.2f,%.2f,Market,YES,01201000;01201100;;01202000;03401000;01201008\r\n",
                                       LatitudeToDms(market.lat), LongitudeToDms(market.lon)));
    GiveCommand(kCmdAllStops);
    program.WaitUntil(At(7, 0));
    RecentreMap(market.lat, market.lon);
    Click(gMainWindow, MapPixelOf(market.lat, market.lon));
    EXPECT_EQ(ItemTexts(gStopInfoWindow, 155), (Texts{"Market - 103", "012F (15)", "012R", "034F"}));
    program.WaitUntil(At(7, 2));
    EXPECT_EQ(ItemTexts(gStopInfoWindow, 155).at(1), "012F (13)");
    Screenshot(gStopInfoWindow, "STOPINFO");
    DoubleClickRow(gStopInfoWindow, 155, 1);
    EXPECT_EQ(gCurrentRouteFile, "01201000.rte");
    Click(gMainWindow, {100, 100});
    EXPECT_FALSE(gStopInfoWindow);

    GiveCommand(kCmdAllStops);
    AnswerNextPopupMenu(0);
    RightClick(gMainWindow, MapPixelOf(market.lat, market.lon));
    SetMarkedPoint(market.lat + 9000, market.lon, MarkedBy::Program);  // while the menu is open
    GiveCommand(kCmdSignInfo);
    program.WaitUntil(At(7, 3));
    EXPECT_EQ(GetDlgItemText(FindDialog("SIGNINFO"), 2373) + ' ' + GetDlgItemText(FindDialog("SIGNINFO"), 2374),
              "Bus-2 Bus-1");
    SetDlgItemText(FindDialog("SIGNINFO"), 2373, "");
    gUserLevel = 1;  // an ordinary dispatcher, who publishes nothing
    program.WaitUntil(At(7, 4));
    EXPECT_EQ(GetDlgItemText(FindDialog("SIGNINFO"), 2373), "Bus-2");
    gUserLevel = kServerLevel;

    program.StartAndDrive("Bus-1", kOutward, market);
    gTrackActivity[Live("Bus-1")].lineName = "012F";
    gTrackActivity[Live("Bus-1")].passengerCount = 31;
    SetActiveWindow(gMainWindow);
    const POINT bus = MapPixelOf(market.lat, market.lon);
    ShowTrackTip({bus.x + 8, bus.y});
    EXPECT_FALSE(gPostItWindow);
    ShowTrackTip({bus.x + 7, bus.y - 7});
    EXPECT_EQ(GetWindowText(gPostItWindow), "012F 0 - P(31)");
    gTrackActivity[Live("Bus-1")].lineName.clear();
    gTrackActivity[Live("Bus-1")].passengerCount = 0;
    ShowPostItMessage("King St", gMainWindow);
    ShowTrackTip(bus);
    EXPECT_EQ(GetWindowText(gPostItWindow), "King St");
}

TEST(MarkedPoint, PutsDownTheTrailerInHandUnlessAPositionHasMovedIt) {
    BusProgram program(3);
    gTrailers = {{1, "T-1", 5, 5, false, ""}};
    gPendingTrailer = "T-1";
    LocateOnNextFix(Live("Bus-1"));
    program.Move("Bus-1", North(20));
    ShowMapPoint(North(300).lat, North(300).lon);  // as from an alarm
    EXPECT_EQ(gPendingTrailer, "T-1");
    Click(gMainWindow, {200, 200});
    const GeoPoint place = MapPointAt({200, 200});
    EXPECT_TRUE(gPendingTrailer.empty() && gTrailers[0].latitude == place.lat);
    EXPECT_TRUE(program.ServerHeard(Format("Client,TrailerUpdate,T-1,%.2f,-", LatitudeToDms(place.lat))));
}

TEST(ShownRoutes, AreDrawnInTheirColoursUntilTheyAreSwitchedOff) {
    constexpr COLORREF kColour = RGB(255, 153, 0);
    BusProgram program;
    RecentreMap(North(100).lat, North(100).lon);
    const POINT onRoute = MapPixelOf(North(150).lat, North(150).lon);
    WriteTextLines("showroutes.txt", {"1,1,46", "-1,1,46", "0,3,46", "0,1,256", "0,1"});
    GiveCommand(kCmdShowSelectedRoutes);
    const HWND dialog = FindDialog("SHOWALLROUTES");
    EXPECT_EQ(ItemTexts(dialog, 155), (Texts{"012F", "012R"}));
    EXPECT_EQ(SendDlgItemMessage(dialog, 155, LB_GETSELCOUNT), 0);
    ChooseRow(dialog, 155, 1);
    AnswerNextColorDialog(kColour);
    ClickItem(dialog, 277);
    Screenshot(dialog, "SHOWALLROUTES");
    ClickItem(dialog, 1020);
    EXPECT_EQ(FileText("showroutes.txt"), Format("0,2,%d,%s\r\n", NearestPaletteIndex(kColour), gBusLines[0].name));
    EXPECT_TRUE(IsShownNear(kColour, onRoute, 20) && IsCommandEnabled(kCmdSelectRoutes));
    const std::string before = FileText(kAllLinesFile);
    DeleteFile(kAllLinesFile);
    WriteBusLine("00901000", "Another in front");
    ReplaceFile(kAllLinesFile, FileText(kAllLinesFile) + before);
    LoadBusLines();
    EXPECT_EQ(gBusLines.size(), 2u);
    EXPECT_TRUE(IsShownNear(kColour, onRoute, 20));
    GiveCommand(kCmdSelectRoutes);
    const HWND again = FindDialog("SHOWALLROUTES");
    for (const int row : SelectedIndices(GetDlgItem(again, 155))) EXPECT_EQ(ItemTexts(again, 155)[row], "012R");
    EXPECT_EQ(SendDlgItemMessage(again, 155, LB_GETSELCOUNT), 1);
    ClickItem(again, IDCANCEL);

    GiveCommand(kCmdShowSelectedRoutes);  // answered with No
    EXPECT_TRUE(IsCommandChecked(kCmdShowSelectedRoutes));
    AnswerNextMessageBox(IDYES);
    GiveCommand(kCmdShowSelectedRoutes);
    EXPECT_FALSE(IsShownNear(kColour, onRoute, 20) || FileExists("showroutes.txt") ||
                 IsCommandEnabled(kCmdSelectRoutes));
}

}  // namespace
