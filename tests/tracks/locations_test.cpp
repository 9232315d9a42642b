// The tables of locations, areas, stays and bus lines, fed by the gateway.
#include "tracks/locations/locations.h"

#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/files/exchange.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/unit_message.h"
#include "platform/file.h"
#include "platform/process.h"
#include "platform/resource.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/locations/areas.h"
#include "tracks/locations/still_in_alerts.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kList = 155, kFirstColumn = 1349, kFirstName = 1601;
constexpr POINT kDepot{200, 200}, kHarbour{500, 200}, kNowhere{350, 450};
const std::string kDegrees = {'\xB0', 'C'};

Texts Column(HWND window, size_t column) {
    Texts cells;
    for (const std::string& row : ItemTexts(window, kList)) cells.push_back(SplitFields(row, '\t').at(column));
    return cells;
}

class Tables : public testing::Test {
protected:
    explicit Tables(bool hebrew = false) : program((InstallSampleTown(), SmallOrganisation()), {.hebrew = hebrew}) {
        gDistanceUnit = 'K';
        for (const auto& [name, centre] : {std::pair("Zone 10", kDepot), {"Zone 9", kHarbour}}) {
            const double radius = PixelsToMetres(gMainView, gViewWidth, gViewHeight, 60);
            AlertRegion region = MakeAlertRegion(name, 'C', CirclePoints(MapPointAt(centre), radius));
            region.record.stillMinutes = 600;
            AddAlertRegion(region);
        }
    }

    UnitFix FixAt(POINT pixel, uint8_t speed) {
        const GeoPoint point = MapPointAt(pixel);
        return {CurrentUnixTime() + ++sent_, point.lat, point.lon, speed};
    }

    void Await(const char* name, const UnitFix& fix) {
        ASSERT_TRUE(TickUntil([&] { return ReadHistory(name).back().time == fix.time; }));
    }

    void Drive(const char* name, POINT pixel, uint8_t speed = 0) {
        const UnitFix fix = FixAt(pixel, speed);
        program.server.MoveTrack(program.Vehicle(name), fix);
        Await(name, fix);
        gTrackActivity[Live(name)].speed = speed;
    }

    void SendPositionBlock(const char* name, POINT pixel, uint8_t speed = 0, uint32_t secondsLate = 0) {
        UnitFix fix = FixAt(pixel, speed);
        fix.time -= secondsLate;
        program.Vehicle(name).unit.fix = fix;
        UnitMessage block = BlankUnitMessage(231, 38);
        PutField<uint32_t>(block, 10, fix.time);
        PutField<int32_t>(block, 18, fix.latitude);
        PutField<int32_t>(block, 22, fix.longitude);
        block[26] = speed;
        block[32] = 4;
        program.server.SendUnitMessage(program.Vehicle(name), std::string(block.begin(), block.end()));
        Await(name, fix);
    }

    LoggedInProgram program;

private:
    uint32_t sent_ = 0;
};

TEST_F(Tables, LocationsAreSortedExportedAndRewrittenByPositionBlocks) {
    Drive("Truck1", kHarbour, 20);
    Drive("Car2", kDepot, 70);
    Drive("Car1", kNowhere, 50);
    ClickItem(gToolBarWindow, kToolLocations);
    const HWND window = FindDialog("LOCATIONSENG");
    EXPECT_EQ(Column(window, 2), (Texts{"", "Zone 10", "Zone 9"}));
    EXPECT_EQ(Column(window, 3), (Texts{"50 KM/H", "70 KM/H", "20 KM/H"}));
    EXPECT_FALSE(gTrackActivity[Live("Car1")].messageQueue.empty()) << "all are asked where they are";
    for (const auto& [button, order] : {std::pair(1404, Texts{"Truck1", "Car2", "Car1"}),
                                        {1405, {"Car1", "Truck1", "Car2"}},
                                        {1406, {"Car2", "Car1", "Truck1"}}}) {
        ClickItem(window, button);
        EXPECT_EQ(Column(window, 0), order) << button;
    }
    EnterHistoryView();
    ClickItem(window, 1404);
    EXPECT_EQ(Column(window, 0).size(), 3u) << "the vehicles drive on while a history is looked at";
    EndReplayMode();
    ClickItem(window, 1406);
    AddAlertRegion(MakeAlertRegion(FromUtf8("מחסן"), 'C', CirclePoints(MapPointAt(kNowhere), 100)));
    const auto& started = RecordStartedPrograms();
    ClickItem(window, 1556);
    EXPECT_EQ(ReadTextLines("LocationList.txt"), ItemTexts(window, kList));
    EXPECT_EQ(started.size(), 1u);
    EXPECT_TRUE(ReadWholeFile("LocationList.txt")->starts_with(kUtf8Mark)) << "an editor opens it";

    SendPositionBlock("Car1", kDepot, 200);
    EXPECT_EQ(Column(window, 2)[1], "Zone 10");
    EXPECT_EQ(Column(window, 3)[1], "*(KM/H)");
    SendPositionBlock("Car1", kHarbour, 30, 600);
    EXPECT_EQ(Column(window, 2)[1], "Zone 10") << "not where it was ten minutes ago";
    gDistanceUnit = 'M';
    SendPositionBlock("Car2", kDepot, 64);
    const Texts updated = Column(window, 3);
    ClickItem(window, 1406);
    EXPECT_EQ(updated[0], "40 (MPH)");
    EXPECT_EQ(Column(window, 3)[1], updated[0]) << "one speed is written in one way";
    DoubleClickRow(window, kList, 2);
    EXPECT_EQ(gMapCentreLon, gTrackActivity[Live("Truck1")].CurrentFix().longitude);

    GiveCommand(kCmdDisconnect);
    RunTrackCommand(1116);
    EXPECT_FALSE(gLocationsWindow) << "it goes with the log-in, and does not open without one";
}

TEST_F(Tables, TheFormsWithSensorsShowReadingsAndTheCoolingListItsLimits) {
    TrackActivity& car = gTrackActivity[Live("Car1")];
    car.temperatures[0] = {-18.5, 45};
    car.temperatures[1] = {4, 127};
    car.coolingStatus = 102;
    gTrackActivity[Live("Truck1")].linkState = 5;
    gTempSensorCount = 2;
    RunTrackCommand(1116);
    EXPECT_EQ(Column(gLocationsWindow, 4), (Texts{"Loaded + thermo", LoadResString(1225)}));
    EXPECT_EQ(Column(gLocationsWindow, 5), (Texts{"-18.5" + kDegrees + " (45%)", ""}));
    EXPECT_EQ(Column(gLocationsWindow, 6)[0], "4.0" + kDegrees);
    ClickItem(gLocationsWindow, IDCANCEL);

    gOrvelLogin = true;
    gUserLevel = kServerLevel;
    const std::string folder = GetCurrentDirectory();
    CreateDirectory("ktz_Ferrin");
    CreateDirectory("data");
    ReplaceFile("ktz_Ferrin/Orvel_Sidur.ini", "[x]\r\nminTmpDriver=-20\r\nhighTmpDriver=8\r\n");
    SetCurrentDirectory("data");
    RunTrackCommand(1116);
    SetCurrentDirectory(folder);
    EXPECT_EQ(ItemTexts(gLocationsWindow, kList), (Texts{"Car1", "Car2"}));
    RecordStartedPrograms();
    ClickItem(gLocationsWindow, 1556);
    EXPECT_NE(ReadTextLines("LocationList.txt").value().at(0).find("\t-18.5"), std::string::npos);
    SendPositionBlock("Truck1", kDepot);
    EXPECT_EQ(ItemTexts(gLocationsWindow, kList).size(), 3u);
    const auto sent = [&](PacketType type, const char* text) {
        return std::ranges::any_of(program.Received(type),
                                   [&](auto& packet) { return packet.find(text) != packet.npos; });
    };
    EXPECT_TRUE(sent(PacketType(42), "Dravik,CoolStatusDravikRequest,Truck1"));
    EXPECT_TRUE(sent(PacketType(41), "-20,999,8"));
}

TEST_F(Tables, VehiclesMoveBetweenTheColumnsOfTheirAreas) {
    ReplaceFile(program.ServerFile("Areas8", "dana"), "Zone 10\r\n\r\nZone 9");
    Drive("Truck1", kDepot);
    ClickItem(gToolBarWindow, kToolAreas);
    const auto column = [](int index) { return ItemTexts(gAreasWindow, kFirstColumn + index); };
    ASSERT_TRUE(TickUntil([&] { return column(0) == Texts{"Truck1"}; })) << "once the names have come";
    EXPECT_EQ(GetDlgItemText(gAreasWindow, kFirstName + 2), "Zone 9");

    Drive("Car2", kDepot);
    EXPECT_EQ(column(0), (Texts{"Car2", "Truck1"}));
    EXPECT_EQ(GetDlgItemText(gAreasWindow, 1410), "2");
    SendPositionBlock("Truck1", kHarbour);
    const UnitFix fix = FixAt(kHarbour, 0);
    program.server.SendEvent(program.Vehicle("Car1"), UnitEventReport(15, 0, "", fix));
    Await("Car1", fix);
    EXPECT_EQ(column(0), Texts{"Car2"});
    EXPECT_EQ(column(2), (Texts{"Car1", "Truck1"}));
    EXPECT_EQ(GetDlgItemText(gAreasWindow, 1413), "2");

    TypeInto(gAreasWindow, 1411, "truck1");
    PressKey(VK_RETURN);
    EXPECT_EQ(SendDlgItemMessage(gAreasWindow, kFirstColumn + 2, LB_GETCURSEL), 1);
    TypeInto(gAreasWindow, 1411, "Truck");
    PressKey(VK_RETURN);
    EXPECT_EQ(TakeNote(), "No Car found !!!");

    const std::string onServer = program.ServerFile("Areas16", "dana");
    ReplaceFile(onServer, "Yard\r\nZone 10\r\n");
    WhenDialogOpens("AREACONFIG", [](HWND dialog) {
        for (const int id : {1404, 1796, IDOK}) ClickItem(dialog, id);
    });
    ClickItem(gAreasWindow, 1784);
    ASSERT_EQ(gAreasWindow, FindDialog("AREAS16"));
    EXPECT_FALSE(FindDialog("AREAS8"));
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    TypeInto(gAreasWindow, kFirstName + 1, "Zone 9");
    ReplaceFile(onServer, "Dock\r\nZone 10\r\n");  // by another station
    RefreshServerFile("Areas16");
    ASSERT_TRUE(TickUntil([] { return ReadTextLines("Areas16")->at(0) == "Dock"; }));
    ClickItem(gAreasWindow, 1785);
    EXPECT_EQ(column(1).size(), 2u);
    ASSERT_TRUE(TickUntil([&] { return ReadTextLines(onServer)->size() == 16u; }));
    EXPECT_EQ(std::pair(ReadTextLines(onServer)->at(0), ReadTextLines(onServer)->at(1)),
              std::pair(std::string("Dock"), std::string("Zone 9")));
    EXPECT_EQ(GetDlgItemText(gAreasWindow, kFirstName), "Dock");
}

TEST_F(Tables, TheAreasFollowTheRegionsAndLoseAVehicleThatStops) {
    ReplaceFile(program.ServerFile("Areas8", "dana"), "Zone 10");
    for (const char* name : {"Car1", "Car2"}) Drive(name, kDepot);
    ClickItem(gToolBarWindow, kToolAreas);
    const auto column = [] { return ItemTexts(gAreasWindow, kFirstColumn); };
    ASSERT_TRUE(TickUntil([&] { return column() == Texts{"Car1", "Car2"}; }));
    DeactivateTrack(Live("Car1"));
    EXPECT_EQ(column(), Texts{"Car2"});
    EXPECT_EQ(GetDlgItemText(gAreasWindow, 1410), "1");
    const AlertRegion zone = *FindAlertRegionByName("Zone 10");
    DeleteAlertRegion("Zone 10");
    EXPECT_EQ(column(), Texts{});
    AddAlertRegion(zone);
    EXPECT_EQ(column(), Texts{"Car2"});
}

TEST_F(Tables, TheAreasHaveOnlyTheVehiclesThatTheOperatorHasChosen) {
    ReplaceFile(program.ServerFile("Areas8", "dana"), "Zone 10");
    for (const char* name : {"Car1", "Truck1"}) Drive(name, kDepot);
    ClickItem(gToolBarWindow, kToolAreas);
    const auto column = [] { return ItemTexts(gAreasWindow, kFirstColumn); };
    ASSERT_TRUE(TickUntil([&] { return column() == Texts{"Car1", "Truck1"}; }));
    ChooseRow(gTrackListWindow, kTerritoryCombo, 2);
    EXPECT_EQ(column(), Texts{"Truck1"});
    ChooseRow(gTrackListWindow, kTerritoryCombo, 0);
    EXPECT_EQ(column(), (Texts{"Car1", "Truck1"}));
    gTrackActivity[Live("Car1")].pluginFilterMatch = 1;
    RefillTrackList();
    Drive("Car1", kHarbour);
    EXPECT_EQ(column(), Texts{"Truck1"}) << "it is not there any more";

    ChooseRow(gTrackListWindow, kStatusCombo, 1);
    program.server.SetLinkState(program.Vehicle("Truck1"), kLinkLost);
    ASSERT_TRUE(TickUntil([] { return !gTrackActivity[Live("Truck1")].listed; }));
    Drive("Truck1", kDepot);
    EXPECT_EQ(column(), Texts{"Truck1"}) << "its report has brought it back";
}

TEST_F(Tables, AStayInARegionIsListedUntilTheVehicleLeaves) {
    SendPositionBlock("Car1", kDepot);
    const HWND focus = GetFocus();
    uint32_t& since = gTrackActivity[Live("Car1")].stays.at(0).since;
    since -= 599 * 60;
    ListLongStay(Live("Car1"));
    EXPECT_FALSE(gStillInAlertsWindow);
    since -= 66 * 60;
    for (int twice = 0; twice < 2; ++twice) ListLongStay(Live("Car1"));
    EXPECT_EQ(GetFocus(), focus);
    SendPositionBlock("Car1", kDepot);
    EXPECT_EQ(Column(gStillInAlertsWindow, 3), Texts{" (11:05)"});
    SendPositionBlock("Car1", kNowhere);
    EXPECT_FALSE(gStillInAlertsWindow);
}

TEST_F(Tables, ALinesRunsAndVehiclesAreListedAndOneIsTakenOffItsRoute) {
    ReplaceFile("qel.lin", "12\r\n1");
    ReplaceFile("1.opr", "Bus\t1-A\t7:00\t7:40\t3");
    RunTrackCommand(1125);
    ChooseRow(FindDialog("ROUTEOPERATION"), 1713, 1);
    EXPECT_EQ(Column(FindDialog("ROUTEOPERATION"), 4), Texts{"3"});

    gTimeZoneOffset = 7200;
    gTimeDisplayFlags = 0;
    for (const auto& [name, route] : {std::pair("Car1", "12-A"), {"Car2", "12A-1"}, {"Truck1", "12"}}) {
        gTrackActivity[Live(name)].routeName = route;
        gTrackActivity[Live(name)].routeActive = 1;
        gTrackActivity[Live(name)].routeDepartureTime = 1'600'344'000;  // noon on the local clock
    }
    RunTrackCommand(1124);
    const HWND window = FindDialog("ROUTESTATUS");
    ChooseRow(window, 1713, 0);
    Screenshot(window, "ROUTESTATUS");
    ASSERT_EQ(Column(window, 0), Texts{"Car1"});
    EXPECT_TRUE(Column(window, 2)[0].ends_with(" 12:00:00 "));
    ChooseRow(window, kList, 0);
    ClickItem(window, 1930);
    ChooseRow(window, 1713, 0);
    EXPECT_TRUE(ItemTexts(window, kList).empty() && !gTrackActivity[Live("Car1")].routeActive);
}

class TablesInBothLanguages : public Tables, public testing::WithParamInterface<bool> {
protected:
    TablesInBothLanguages() : Tables(GetParam()) {}
};

TEST_P(TablesInBothLanguages, KeepTheirListFittedAndTheirPlace) {
    constexpr int kSmallScreen = 1024;
    MoveWindow(gMainWindow, 0, 0, kSmallScreen, 700);
    Drive("Car1", kDepot, 45);
    Drive("Car2", kHarbour, 112);
    TrackActivity& car = gTrackActivity[Live("Car1")];
    car.driverName = "Alexander Levi";
    car.temperatures.fill({-18.5, 45});
    car.coolingStatus = 102;
    car.coolingAlarmLetter = 'H';
    car.stateSince = CurrentUnixTime() - 600;
    for (const int sensors : {0, 2, 4, 7, -2}) {
        gTempSensorCount = std::abs(sensors);
        gOrvelLogin = sensors < 0;
        for (const int widthAtOtherStation : {1012, 2500}) {
            DestroyWindow(gLocationsWindow);
            gLocationsRect = {0, 40, widthAtOtherStation, 340};
            RunTrackCommand(1116);
            PumpMessages();
            for (const int id : {IDCANCEL, 1802, 1805}) {
                const RECT control = ScreenRectOf(GetDlgItem(gLocationsWindow, id));
                EXPECT_TRUE(control.left >= 0 && control.right <= kSmallScreen) << sensors << ": " << id;
            }
        }
        Screenshot(gLocationsWindow, Format("locations%d_%d", sensors, GetParam()));
        MoveWindow(gLocationsWindow, 20, 40, 700, 300);
        const RECT list = ScreenRectOf(GetDlgItem(gLocationsWindow, kList)),
                   head = ScreenRectOf(GetDlgItem(gLocationsWindow, 1403));
        EXPECT_TRUE(list.right == 720 && list.bottom == 340 && head.left > 20 && head.right < 720) << sensors;
        ClickItem(gLocationsWindow, IDCANCEL);
        EXPECT_EQ(gLocationsRect, (RECT{20, 40, 720, 340}));
    }
}
INSTANTIATE_TEST_SUITE_P(Hebrew, TablesInBothLanguages, testing::Bool());

}  // namespace
