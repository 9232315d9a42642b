// Bus lines with their schedules, and what clients, signs and plug-ins are told of them.
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>

#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/exchange.h"
#include "gateway/login.h"
#include "integration/clients/server.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/unit_message_types.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/departures.h"
#include "routes/lines/diagram.h"
#include "routes/lines/stop_signs.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "routes/schedules/adherence.h"
#include "routes/schedules/line_schedule.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "samples/standin/unit_answers.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/bus_lines.h"
#include "tests/support/db_client.h"
#include "tests/support/plugins.h"
#include "tests/support/program.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "tracks/position.h"
#include "unitreports/events/event_codes.h"

namespace {

using Texts = std::vector<std::string>;

Texts LinesWith(DbClient& client, const std::string& start) {
    Texts lines = client.TakeLines();
    std::erase_if(lines, [&](const std::string& line) { return !line.starts_with(start); });
    return lines;
}

// "next/following" for each stop.
std::string Estimates(const char* route) {
    CheckLineDeparturesNow();
    std::string text;
    for (const LineStopRecord& stop : FindLineDirection(route)->stops)
        text += Format("%d/%d ", stop.nextArrival, stop.followingArrival);
    return text;
}

TEST(BusLines, AreLoadedAtTheLogInAndAnnounced) {
    WriteTextLines(kAllLinesFile, {"7", "five,fields,are,too,few", ",no,name,,,", "03403000,Town,,Ring,,"});
    WriteRouteFile("03403000.rte", StraightRoute("03403000"));
    WriteTextLines("stopSigns.txt", {"0", "104,by the school"});
    WriteTextLines("ivrExceptions.txt", {kHomeward});
    BusProgram program;
    ASSERT_EQ(gBusLines.size(), 2u);
    EXPECT_EQ(Texts({"03403000", kOutward, kHomeward}), AllRouteNames());
    EXPECT_TRUE(FindBusLineByName("012") == 1 && FindBusLineByName(kHomeward) == 1 && FindBusLineByName("0120") < 0);
    EXPECT_TRUE(gBusLines[1].ivrException && !gBusLines[0].ivrException);
    const std::vector<LineStopRecord>& stops = gBusLines[1].Direction(kForward).stops;
    EXPECT_TRUE(stops[3].flags == kAnnouncedStop && stops[1].flags == 0 && stops[4].share == 100);
    EXPECT_TRUE(program.ServerHeard("ExpLineSchedReq,01202000,5"));

    DbClient client;
    client.LogIn();
    AppendTextLine(kAllLinesFile, "01202000,Town,,The same line again,,");
    HandleRouteUpdated();
    EXPECT_EQ(LinesWith(client, "$"),
              (Texts{"$LineStops,03403000,5,101,102,103,104,105,", "$RouteInfo,03403000,Town,,Ring,,",
                     "$LineStops,01201000,5,101,102,103,104,105,", "$LineStops,01201000,5,201,202,203,204,205,",
                     "$RouteInfo,01201000,Town,three,Harbour line,five,six", "$RouteUpdated"}));
    EXPECT_EQ(FileText(kShownLinesFile), FileText(kAllLinesFile));
}

TEST(BusLines, ADispatcherWhoStaysOverNightGetsTheNewSchedules) {
    BusProgram program(5);
    EXPECT_TRUE(program.ServerHeard("ExpLineSchedReq"));
    gTimeZoneOffset = 1800;
    const auto requests = [&] {
        return std::ranges::count_if(program.Received(PacketType::TextCommand), [](const std::string& packet) {
            return packet.find("ExpLineSchedReq") != packet.npos;
        });
    };
    const auto before = requests();
    program.WaitUntil(At(29, 30));  // the computer has slept at four
    EXPECT_EQ(requests(), 2 * before);
    program.Wait(2);
    EXPECT_EQ(requests(), 2 * before);
    EXPECT_EQ(gTimeZoneOffset, 1800) << "the operator has set that himself";
}

TEST(BusLines, WhoLogsInAgainTheNextDayEndsNoRouteOfThatDay) {
    BusProgram program;
    program.Wait(1);
    LogoutFromGateway();
    SetUnixTime(At(24 + 8, 0));
    // Its terminal tells a stop while the files are still to come.
    const std::string text = Format("StAr,%s,F,2,a,b,0,0", kOutward);
    const UnitMessage stop = Report(216).U32(CurrentUnixTime()).Zeros(24).U16(text.size()).U8(0).Bytes(text).bytes;
    program.server.intercept = [&](std::string_view packet) {
        if (packet.find("Trucktyp") != packet.npos)
            program.server.SendUnitMessage(program.Vehicle("Bus-1"), AsText(stop));
        return false;
    };
    ASSERT_TRUE(program.LogIn());
    program.server.intercept = nullptr;
    program.Wait(1);
    EXPECT_FALSE(program.UnitHeard("TriggerEndOfRoute"));
    EXPECT_EQ(gTrackActivity[Live("Bus-1")].routeActive, 1);
}

TEST(BusLines, AreThereThoughTheServerDoesNotSendTheVehicleTypes) {
    BusProgram program;
    LogoutFromGateway();
    ASSERT_TRUE(gBusLines.empty());
    program.server.intercept = [](std::string_view packet) { return packet.find("Trucktyp") != packet.npos; };
    program.BeginLogIn();
    RunFor(32000, 500);
    EXPECT_EQ(gBusLines.size(), 1u);
}

TEST(BusLines, ARouteThatBeginsWhileTheLinkComesBackGoesOnAndALateStartChangesNothing) {
    BusProgram program;
    program.StartAndDrive("Bus-1", kOutward, North(600));
    for (const bool late : {true, false}) {
        program.server.intercept = [&](std::string_view packet) {
            StandInTrack& bus = program.Vehicle("Bus-1");
            UnitFix fix = bus.unit.fix;
            if (late) fix.time -= 600;
            if (packet.find("Trucktyp") != packet.npos)
                program.server.SendEvent(bus, UnitEventReport(0, kRouteStart, kHomeward, fix));
            return false;
        };
        program.server.DropClients();
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }) && TickUntil(IsLoginComplete));
        program.Wait(1);
        EXPECT_EQ(gTrackActivity[Live("Bus-1")].routeName, late ? kOutward : kHomeward);
    }
}

TEST(BusLines, ADamagedRouteIsNamedAndTheOtherLinesWork) {
    WriteBusLine("03401000");
    BusProgram program;
    GiveCommand(kCmdLineDiagram);
    program.StartAndDrive("Bus-1", "03401000", North(1500));
    WriteSchedule("03401000", {"Bus-1-07:00-07:10-1;:1;0;0;2;60;5;3;60;5;4;60;5;5;60;5;"});

    Route route = StraightRoute("03401000");
    route.points[3] = {};
    WriteRouteFile("03401000.rte", route);
    LoadBusLines();
    route = StraightRoute("03401000");
    route.stops[2].pointIndex = 21;
    WriteRouteFile("03401000.rte", route);
    LoadBusLines();
    ReplaceFile("03401000.rte", "cut");
    LoadBusLines();
    PumpMessages();
    Texts boxes = MessageBoxTexts();
    std::ranges::sort(boxes);
    EXPECT_EQ(boxes, (Texts{"Problem in file,03401000.rte,", "Problem in file,03401000.rte, CheckCoord=2,",
                            "Problem in file,03401000.rte, Coord=3,"}));
    WriteRouteFile("03401000.rte", StraightRoute("03401000"));
    TakeNote();
    AppendTextLine("03401000.sch", "Bus-1-07:x0-07:30-1");
    LoadBusLines();
    PumpMessages();
    EXPECT_EQ(TakeNote(), "");

    // The boxes stay in the queue, which nobody reads.
    for (const char* path : {"03401000.rte", "03401000.sch", kAllLinesFile}) {
        const std::string whole = FileText(path);
        const size_t own = path == kAllLinesFile ? whole.find('\r') : whole.size();
        for (size_t i = 0; i < 2 * own; ++i) {
            std::string damaged = whole;
            i % 2 ? void(damaged[i / 2] ^= char(0x80 | i)) : void(damaged.erase(i / 2, own - i / 2));
            File(path, FileMode::Create).Write(damaged);
            LoadBusLines();
            CheckTrackOnRoute(Live("Bus-1"), North(1600).lat, North(1600).lon, 1, "03401000");
            if (i % 16 == 1) UpdateWindow(GetDlgItem(gDiagramWindow, 2053));
            ASSERT_EQ(FindLineDirection(kHomeward)->stops.size(), 5u) << path << i;
        }
        ReplaceFile(path, whole);
    }
}

TEST(Schedules, GiveTheNextTwoDeparturesOfToday) {
    BusProgram program;
    struct Case {
        Texts lines;
        int64_t next, following;
        uint32_t now = At(6, 50);
    };
    const std::string today = "12/31/24";
    const Case cases[] = {
        {{"12/30/24", "Bus-1-07:00-07:10-1"}, kNoSchedule, kNoSchedule},
        {{today, "Bus-1-06:00-06:10-1"}, kNoFurtherRun, kNoFurtherRun},
        {{"31/12/24", "Bus-1-07:00-07:10-1"}, At(7, 0), kNoFurtherRun},
        {{today, "***5-6-06:55-07:10-1", "Nobody-06:56-07:10-1", "Bus-2-06:57-07:10-2",
          "Bus-1-7:00-07:10-1[" + std::string(20000, 'x'), "Bus-2-07:20-07:30-1", "Bus-2-07:40-07:50-1"},
         At(7, 0),
         At(7, 20)},
        {{today, "Bus-1-07:00-07:10-1", "01/01/25", "Bus-1-07:20-07:30-1"}, At(7, 0), kNoFurtherRun},
        {{today, "Bus-1-23:50-00:10-1", "Bus-1-00:20-00:30-1"}, At(23, 50), At(24, 20), At(23, 0)},
        {{today, "Bus-1-00:20-00:30-1", "Bus-1-23:50-00:10-1"}, At(23, 50), At(24, 20), At(23, 0)},
    };
    gDateOrderAmerican = 1;
    for (const Case& row : cases) {
        SetUnixTime(row.now);
        WriteTextLines("01201000.sch", row.lines);
        CheckLineDeparturesNow();
        const LineDirection& way = *FindLineDirection(kOutward);
        EXPECT_EQ(std::pair(way.nextDeparture, way.followingDeparture), std::pair(row.next, row.following))
            << &row - cases;
    }

    SetUnixTime(At(6, 50));
    gTimeZoneOffset += 7200;
    CheckLineDeparturesNow();
    EXPECT_EQ(FindLineDirection(kOutward)->nextDeparture, At(21, 50));
    HandleExpLineSchedText("01202000,Bus-1-09:00-09:10-2;:1;-1;5;2;600;610;9;1;1;4;0;0;5;7;-1;,Bus-2-09:30-09:40-2");
    const LineDirection& back = *FindLineDirection(kHomeward);
    EXPECT_EQ(std::pair(back.nextDeparture, back.nextVehicle), std::pair(int64_t{At(7, 0)}, std::string("Bus-1")));
    std::string times;
    for (const LineStopRecord& stop : back.stops) times += Format("%d+%d ", stop.times.travel, stop.times.dwell);
    EXPECT_EQ(times, "0+5 600+610 120+30 120+30 7+30 ");
    EXPECT_EQ(FileText(kBadRulesFile), "Problem in 01202000 rule number 3\r\n");

    WriteTextLines("01202000.sch", {"12/30/24", "Bus-1-09:00-09:10-2"});
    WriteTextLines("01201000.sch", {today, "Bus-1-09:00-09:10-1", "Bus-2-09:20-09:30-2"});
    CheckLineDeparturesNow();
    EXPECT_EQ(back.nextVehicle, "Bus-2");
}

TEST(Schedules, TheServersRequestMakesALineBetweenTwoRegions) {
    BusProgram program;
    AddAlertRegion(MakeAlertRegion("001", 'C', CirclePoints(North(0), 50)));
    AddAlertRegion(MakeAlertRegion("102", 'C', CirclePoints(North(900), 50)));
    ReplaceFile(kAllLinesFile, Trimmed(FileText(kAllLinesFile)));  // without its last line end
    const std::string onServer = program.ServerFile(kAllLinesFile);
    ReplaceFile(onServer, "09901000,,Theirs,,,,\r\n");  // by another station
    for (const char* text :
         {"x,00110-07:00-07:10-1", "x,001103-07:00-07:10-1", "x,001102-07:00-07:10-1,Bus-1-07:20-07:30-1",
          "x,001102-07:00-07:10-1,Bus-1-07:30-07:40-1"})
        HandleExpLineSchedText(text);
    EXPECT_EQ(ReadTextLines(kAllLinesFile)->back(), "00101102,,Velmora,001102,,,");
    ASSERT_EQ(gBusLines.size(), 2u);
    EXPECT_NEAR(gBusLines[1].Direction(kForward).stops.at(1).distance, 900, 1);
    EXPECT_EQ(gBusLines[1].Direction(kForward).nextDeparture, At(7, 30));
    EXPECT_TRUE(TickUntil([&] { return FileExists(program.ServerFile("00101102.sch")) && !AreUploadsWaiting(); }));
    const std::string lines = FileText(onServer);
    EXPECT_TRUE(lines.find("Theirs") != lines.npos && lines.find("00101102,") != lines.npos) << lines;
}

TEST(Schedules, ANewLineLeavesADispatcherTheOthers) {
    BusProgram program(5);
    AddAlertRegion(MakeAlertRegion("001", 'C', CirclePoints(North(0), 50)));
    AddAlertRegion(MakeAlertRegion("102", 'C', CirclePoints(North(900), 50)));
    HandleExpLineSchedText("x,001102-07:00-07:10-1");
    EXPECT_EQ(gBusLines.size(), 2u);
}

TEST(Estimates, OfABusThatLeavesHaveNoGap) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:10-1", "Bus-2-07:20-07:30-1"});
    program.StartAndDrive("Bus-1", kOutward, North(5));
    program.WaitUntil(At(7, 0, 5));
    for (const int metres : {40, 60, 90, 110}) {
        program.Move("Bus-1", North(metres));
        CheckLineDeparturesNow();
        const LineStopRecord& stop = FindLineDirection(kOutward)->stops[1];
        EXPECT_EQ(std::pair(stop.nextArrival, stop.followingArrival), std::pair(2, 22)) << metres;
    }
}

TEST(Estimates, ComeFromTheScheduleAndFromTheBusesUnderWay) {
    BusProgram program;
    EXPECT_EQ(Estimates(kOutward), "9999/10000 9999/10000 9999/10000 9999/10000 9999/10000 ");
    WriteSchedule(kOutward, {"Bus-1-07:00-07:10-1", "Bus-2-07:20-07:30-1"});
    program.StartAndDrive("Bus-1", kOutward, North(80));
    SetUnixTime(At(6, 50));
    EXPECT_EQ(Estimates(kOutward), "10/30 12/32 15/35 17/37 20/40 ");

    program.Wait(5);
    program.Move("Bus-1", North(500));
    program.StartAndDrive("Bus-2", kOutward, North(2750));
    SetUnixTime(At(6, 50));
    EXPECT_EQ(Estimates(kOutward), "10/30 1/12 4/15 1/6 3/9 ");
    const std::vector<LineStopRecord>& stops = FindLineDirection(kOutward)->stops;
    EXPECT_EQ(std::pair(stops[2].nextBus, stops[2].followingBus), std::pair(Live("Bus-1"), -1));
    EXPECT_EQ(std::pair(stops[3].nextBus, stops[3].followingBus), std::pair(Live("Bus-2"), Live("Bus-1")));
    gTrackActivity[Live("Bus-2")].stopTimes.assign(5, {720, 0});
    EXPECT_EQ(Estimates(kOutward), "10/30 1/12 4/15 3/6 15/9 ");

    DbClient client;
    client.LogIn();
    gDbClients[0].busStopInfo = gStopInfoToClients = true;
    WriteTextLines("lineDestName.txt", {"01202000,Old^Depot"});
    program.WaitUntil(At(6, 51));
    EXPECT_EQ(
        LinesWith(client, "$BusStopInfo"),
        (Texts{
            Format(
                "$BusStopInfo,103,Harbour line,Harbour,Pier 2,065500,070500,01201000,,0,Bus-1,01201000,%d,,Bus-1,1,1",
                At(7, 0)),
            "$BusStopInfo,203,Harbour line,Old,Depot,240000,,01202000,0,,,,,,,2,0"}));
    program.WaitUntil(At(6, 52));
    const Texts status = LinesWith(client, "$RouteStatus");
    ASSERT_EQ(status.size(), 2u);
    EXPECT_TRUE(status[0].starts_with("$RouteStatus,0,01201000,F,2,Bus-1,12.")) << status[0];
    EXPECT_EQ(status[1], "$RouteStatus,0,01202000,B,0");
}

TEST(Estimates, GoToTheSignsAtTheStops) {
    constexpr uint32_t kAfcSwitch = 1 << 4;
    BusProgram program(kServerLevel, {}, kAfcSwitch);
    program.server.Organisation().tracks.push_back({.name = "102", .truckType = 1, .subTerritory = 11});
    program.server.SetLinkState(program.Vehicle("102"), kLinkOnLine);
    ASSERT_TRUE(TickUntil([] { return Live("102") >= 0; }));
    HandleRouteUpdated();
    program.WaitUntil(At(6, 55));
    EXPECT_TRUE(program.Commands(kPacketRelayType).back().ends_with("Harbour,Pier 2,,")) << "no departure is planned";
    WriteSchedule(kOutward, {"Bus-1-07:30-07:40-1"});
    HandleRouteUpdated();
    program.WaitUntil(At(7, 0));
    const std::string sent = program.Commands(kPacketRelayType).back();
    EXPECT_EQ(sent.substr(0, 11), std::string("\xA6"
                                              "102\0\0\0\0\0\0",
                                              10) +
                                      char(sent.size() - 11));
    EXPECT_TRUE(sent.substr(11).starts_with("BusStop,RouteInfo,Harbour line,Harbour,Pier 2,07150")) << sent.substr(11);
    program.WaitUntil(At(7, 26));
    program.Wait(1);
    EXPECT_TRUE(program.UnitHeard("AFCT,RouteSelectAlert,01201000,202412310730")) << "the driver is reminded";
    EXPECT_NE(FileText("vorplax.txt").find(" 01201000,BusStop,RouteInfo,Harbour line,102,Harbour,Pier 2,07150"),
              std::string::npos);

    gTrackActivity[Live("102")].lineAssigned = true;  // no sign, but a bus whose name is a number
    const auto textsForSigns = [&] {
        return std::ranges::count_if(program.Commands(kPacketRelayType),
                                     [](const std::string& text) { return text.find("BusStop,") != text.npos; });
    };
    const auto before = textsForSigns();
    program.Wait(30);
    EXPECT_EQ(textsForSigns(), before);
}

TEST(Departures, OneThatHasPassedIsReportedByWhereItsBusIs) {
    InstallPlugin("Probe");
    BusProgram program;
    struct Case {
        const char* route;
        GeoPoint place;
        int minutesAfter;
        const char* told;
    };
    const Case cases[] = {{kOutward, North(40), 5, "Late Departure:1,01201000,Bus-1,"},
                          {kOutward, North(80), 5, "Late Departure:3,01201000,Bus-1,"},
                          {kHomeward, North(2000), 5, "Late Departure:2,01201000,Bus-1,"},
                          {kOutward, North(40), 8, nullptr}};
    for (const Case& row : cases) {
        const int hour = 7 + int(&row - cases);
        program.WaitUntil(At(hour, 0));
        HandleExpLineSchedText(Format("%s,Bus-1-%02d:30-%02d:40-1", kOutward, hour, hour));
        program.StartAndDrive("Bus-1", row.route, row.place);
        TakePluginCalls();
        SetUnixTime(At(hour, 30 + row.minutesAfter));
        CheckLineDeparturesNow();
        Texts calls = TakePluginCalls();
        std::erase_if(calls, [](const std::string& call) { return call.find("Late Departure") == call.npos; });
        ASSERT_EQ(calls.size(), row.told ? 1u : 0u) << hour;
        if (!row.told) continue;
        EXPECT_NE(calls[0].find(Format("%s%d:30:00 ,5", row.told, hour)), std::string::npos) << calls[0];
        EXPECT_TRUE(program.ServerHeard(Format("RouteSched,2,01201000, Bus-1, %d:30:00 , (5)", hour)));
    }
}

// An ordinary dispatcher, whom no route operator tells any more, must see for himself.
class LateThreshold : public testing::TestWithParam<int> {};

TEST_P(LateThreshold, MayBeLongerThanTheBoardsWait) {
    BusProgram program(GetParam());
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 600;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:10-1"});
    for (int minute = 0; minute < 12; ++minute) {
        program.WaitUntil(At(7, minute));
        EXPECT_EQ(HasRouteAlert(Live("Bus-1"), kLateDepartureAlert), minute >= 10) << minute;
    }
    EXPECT_EQ(FindLineDirection(kOutward)->nextDeparture, kNoFurtherRun);
}

// Each list has a threshold of its own.
TEST(Departures, OfABusThatHasNotFinishedItsLineAreWaitedForAsLongAsTheirThresholdSays) {
    BusProgram program;
    gLateDepartureAlerts = 1;
    gLateDepartureAlertSeconds = 120;
    gNextTripDelaySeconds = 600;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:40-1"});
    WriteSchedule(kHomeward, {"Bus-1-07:20-07:50-2"});
    program.WaitUntil(At(7, 0));
    program.StartAndDrive("Bus-1", kOutward, North(600));
    for (int minute = 20; minute < 32; ++minute) {
        program.WaitUntil(At(7, minute));
        EXPECT_EQ(FindDialog("DEPARTUREALERT") != nullptr, minute >= 30) << minute;
    }
}

TEST(Departures, AreMissedByABusOnTheWrongLineThoughThatHasARunForItLater) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 120;
    WriteSchedule(kOutward, {"Bus-1-09:00-09:20-1"});
    WriteSchedule(kHomeward, {"Bus-1-07:30-07:50-2"});
    program.WaitUntil(At(7, 20));
    program.StartAndDrive("Bus-1", kOutward, North(600));
    for (int minute = 30; minute < 33; ++minute) program.WaitUntil(At(7, minute));
    EXPECT_TRUE(HasRouteAlert(Live("Bus-1"), kLateDepartureAlert));
}

TEST(Departures, ThatWereDrivenAreNotLateWhenTheNextRunHasEnded) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 1800;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:10-1", "Bus-1-07:15-07:25-1", "Bus-2-07:28-07:38-1"});
    for (const int minute : {0, 15}) {
        program.WaitUntil(At(7, minute));
        program.StartAndDrive("Bus-1", kOutward, North(600));
        program.WaitUntil(At(7, minute + 10));
        program.Event("Bus-1", kRouteEnd, kOutward);
    }
    program.WaitUntil(At(7, 28));
    program.StartAndDrive("Bus-2", kOutward, North(600));
    for (const int second : {0, 15, 30}) program.WaitUntil(At(7, 30) + second);
    EXPECT_FALSE(HasRouteAlert(Live("Bus-1"), kLateDepartureAlert));
}

TEST(Departures, OfABusThatStandsAreLateAlsoWhenItsStartIsToldTwice) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 120;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:10-1", "Bus-1-07:20-07:30-1"});
    program.WaitUntil(At(7, 0));
    program.Move("Bus-1", North(0));
    for (int copy = 0; copy < 2; ++copy) program.Event("Bus-1", kRouteStart, kOutward);
    for (int minute = 1; minute < 4; ++minute) program.WaitUntil(At(7, minute));
    EXPECT_TRUE(HasRouteAlert(Live("Bus-1"), kLateDepartureAlert));
}

// The schedule may change meanwhile, and is read anew then.
class EarlyRun : public testing::TestWithParam<bool> {};

TEST_P(EarlyRun, CountsForNothingAndItsDepartureIsOfferedAndCalledLate) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 60;
    Texts runs = {"Bus-1-07:00-07:05-1", "Bus-2-07:00-07:05-1"};
    WriteSchedule(kOutward, runs);
    program.WaitUntil(At(6, 53));
    program.StartAndDrive("Bus-1", kOutward, North(600));
    program.StartAndDrive("Bus-2", kOutward, North(0));
    program.WaitUntil(At(6, 58));
    for (const char* bus : {"Bus-1", "Bus-2"}) program.Event(bus, kRouteEnd, kOutward);
    runs.push_back("Bus-2-08:00-08:20-1");
    if (GetParam()) WriteSchedule(kOutward, runs);
    program.WaitUntil(At(6, 59));
    EXPECT_EQ(FindLineDirection(kOutward)->nextDeparture, At(7, 0));
    for (const char* bus : {"Bus-1", "Bus-2"}) EXPECT_NE(gTrackActivity[Live(bus)].selection.runEnd, 0) << bus;
    for (int minute = 0; minute < 4; ++minute) program.WaitUntil(At(7, minute));
    for (const char* bus : {"Bus-1", "Bus-2"}) EXPECT_TRUE(HasRouteAlert(Live(bus), kLateDepartureAlert)) << bus;
    program.Event("Bus-1", kRouteStart, kOutward);
    EXPECT_EQ(gTrackActivity[Live("Bus-1")].runs.begun, ClockAt(7, 0)) << "it leaves late";
}

TEST(Departures, StandOnTheBoardsThoughAnExtraTripLookedLikeTheRun) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 60;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:15-1"});
    WriteSchedule(kHomeward, {"Bus-2-07:05-07:18-2", "Bus-1-07:20-07:35-2", "Bus-2-07:40-07:55-2"});
    program.WaitUntil(At(6, 51));
    program.StartAndDrive("Bus-1", kHomeward, North(2000));
    program.WaitUntil(At(6, 58));
    program.Event("Bus-1", kRouteEnd, kHomeward);
    program.WaitUntil(At(7, 0));
    program.StartAndDrive("Bus-1", kOutward, North(600));
    program.WaitUntil(At(7, 5));
    program.StartAndDrive("Bus-2", kHomeward, North(2000));
    program.WaitUntil(At(7, 14));
    program.Event("Bus-1", kRouteEnd, kOutward);
    EXPECT_EQ(FindLineDirection(kHomeward)->nextDeparture, At(7, 20));
    program.WaitUntil(At(7, 22));
    EXPECT_TRUE(HasRouteAlert(Live("Bus-1"), kLateDepartureAlert));
}

TEST(Departures, OfTwoThatABusHasMissedTheLaterOneIsListed) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 60;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:02-1"});
    WriteSchedule(kHomeward, {"Bus-1-07:03-07:20-2"});
    for (int minute = 0; minute < 6; ++minute) program.WaitUntil(At(7, minute));
    const Texts rows = ItemTexts(FindDialog("ROUTESCHEDALERT"), 2345);
    EXPECT_TRUE(rows.size() == 1 && rows[0].find("7:03:00") != std::string::npos) << testing::PrintToString(rows);
}

TEST(Departures, ThatABusDoesNotTakeAreOfferedToItForTenMinutes) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:40-1"});
    program.WaitUntil(At(7, 0, 5));
    for (const int minute : {1, 9, 12}) {
        program.commands.clear();
        program.WaitUntil(At(7, minute, 5));
        EXPECT_EQ(program.UnitHeard("AFCT,RouteSelectAlert,01201000"), minute < 10) << minute;
    }
}

TEST(Departures, OneThatHasFallenOutIsWaitedForUntilItsEndAndGivesWayToTheLineThatTheDriverChooses) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:20-1"});
    WriteSchedule(kHomeward, {"Bus-1-07:30-07:50-2"});
    const auto isWaitedFor = [] {
        const TrackActivity& bus = gTrackActivity[Live("Bus-1")];
        return bus.lineAssigned && bus.routeDirection == kDepartureAnnounced;
    };
    for (const uint32_t time : {At(6, 56), At(6, 57), At(7, 12)}) program.WaitUntil(time);
    EXPECT_TRUE(isWaitedFor());
    program.Report("Bus-1", SelectionAnswer({kHomeward, 0, ClockAt(7, 12), 7, -1}, 1000));
    program.Wait(1);
    EXPECT_TRUE(program.UnitHeard("ScRtSelect,01202000,12,2,0,00,7,01202000,0,07:30,07:50"));
    EXPECT_FALSE(HasRouteAlert(Live("Bus-1"), kOtherLineAlert));
    program.WaitUntil(At(7, 21));
    EXPECT_FALSE(isWaitedFor());
}

// Whenever a colleague logs in, all hear it once more; for a station that has just come it is the first time.
TEST(Departures, StandOnTheBoardsThoughTheStartOfTheRunBeforeIsToldAgain) {
    BusProgram program;
    WriteSchedule(kOutward,
                  {"Bus-1-07:00-07:20-1", "Bus-2-07:00-07:20-1", "Bus-1-07:24-07:44-1", "Bus-2-07:25-07:45-1"});
    program.WaitUntil(At(7, 0));
    program.StartAndDrive("Bus-1", kOutward, North(600));
    program.WaitUntil(At(7, 14));
    for (const char* bus : {"Bus-1", "Bus-2"}) {
        program.Move(bus, North(2000));
        for (int copy = 0; copy < 2; ++copy) program.Event(bus, kRouteStart, kOutward);
        EXPECT_GT(TravelledDistance(gTrackActivity[Live(bus)], kForward), 1900) << bus;
    }
    program.WaitUntil(At(7, 20));
    for (const char* bus : {"Bus-1", "Bus-2"}) program.Event(bus, kRouteEnd, kOutward);
    program.WaitUntil(At(7, 21));
    const LineDirection& way = *FindLineDirection(kOutward);
    EXPECT_EQ(std::pair(way.nextDeparture, way.followingDeparture), std::pair(int64_t{At(7, 24)}, int64_t{At(7, 25)}));
}

TEST(Departures, StandOnTheBoardsAfterALongLossDuringTheRunBefore) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:30-1", "Bus-1-07:40-08:00-1"});
    program.WaitUntil(At(7, 0));
    program.StartAndDrive("Bus-1", kOutward, North(600));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    SetUnixTime(At(7, 25));
    ASSERT_TRUE(program.LogIn() && TickUntil(IsLoginComplete));
    program.Wait(1);
    program.Move("Bus-1", North(2000));
    program.StartAndDrive("Bus-1", kOutward, North(2200));  // is told again to whoever logs in
    program.WaitUntil(At(7, 30));
    program.Event("Bus-1", kRouteEnd, kOutward);
    program.WaitUntil(At(7, 31));
    EXPECT_EQ(FindLineDirection(kOutward)->nextDeparture, At(7, 40));
}

// By its schedule the run in which the log-in finds it would be over.
TEST(Departures, OfABusThatWasLateAtTheLogInAreWaitedFor) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 60;
    WriteSchedule(kOutward, {"Bus-1-06:35-06:45-1", "Bus-1-07:00-07:10-1"});
    program.WaitUntil(At(6, 52));
    program.Move("Bus-1", North(3500));
    program.StartAndDrive("Bus-1", kOutward, North(3700));
    program.WaitUntil(At(6, 54));
    program.Event("Bus-1", kRouteEnd, kOutward);
    for (int minute = 0; minute < 3; ++minute) program.WaitUntil(At(7, minute, 5));
    EXPECT_EQ(FindLineDirection(kOutward)->nextDeparture, At(7, 0));
    EXPECT_TRUE(HasRouteAlert(Live("Bus-1"), kLateDepartureAlert));
}

TEST(Departures, ThatABusHasMissedAreNoLongerOfferedWhenItHasDrivenALaterOne) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:20-1", "Bus-1-07:30-07:40-1"});
    WriteSchedule(kHomeward, {"Bus-1-07:15-07:25-2"});
    program.WaitUntil(At(7, 0));
    program.StartAndDrive("Bus-1", kOutward, North(600));
    for (const int minute : {15, 16, 17}) program.WaitUntil(At(7, minute, 5));
    program.WaitUntil(At(7, 30));
    program.Event("Bus-1", kRouteEnd, kOutward);
    program.StartAndDrive("Bus-1", kOutward, North(600));
    program.WaitUntil(At(7, 40));
    program.Event("Bus-1", kRouteEnd, kOutward);
    program.commands.clear();
    program.Wait(30);
    EXPECT_FALSE(program.UnitHeard("AFCT,RouteSelectAlert,01202000"));
}

INSTANTIATE_TEST_SUITE_P(Levels, LateThreshold, testing::Values(kServerLevel, 5));
INSTANTIATE_TEST_SUITE_P(Schedules, EarlyRun, testing::Bool());

TEST(Adherence, ASetUpWithAMistakeIsRefusedWithItsLine) {
    BusProgram program(3);
    const std::pair<Texts, const char*> cases[] = {
        {{"9"}, "1 - not enough tracks "},
        {{"1"}, "2 - expecting another new route"},
        {{"1", "Bus-1 2"}, "2 - expecting start of route record"},
        {{"1", "Bus-1 2 L", "A 0700", "B  0710"}, "4 - expecting another position record"},
        {{"1", "Bus-1 2 L", "A 0730", "B 0730"}, "4 - invalid time"},
        {{"1", "Bus-1 1 L", "A 1260"}, "3 - invalid time"},
        {{"0", "more"}, "2 - extra records in file"},
    };
    for (const auto& [lines, error] : cases) {
        WriteTextLines("day.rtg", lines);
        EXPECT_FALSE(LoadScheduleSetup("day.rtg"));
        EXPECT_EQ(Trimmed(MessageBoxTexts().back()), Trimmed(Format("Format Error on line:%s", error)));
    }
}

TEST(Adherence, LatenessGoesOverMidnight) {
    BusProgram program(3);
    for (const int stop : {1, 2})
        AddAlertRegion(MakeAlertRegion(std::string(1, char('@' + stop)), 'C', CirclePoints(North(1000 * stop), 20)));
    SetUnixTime(At(7, 0));
    WriteTextLines("day.rtg", {"1", "Bus-1 2 L12", "A 2355", "B 2400"});
    ASSERT_TRUE(LoadScheduleSetup("day.rtg"));
    DbClient client;
    client.LogIn();
    const std::tuple<uint32_t, int, Texts> checks[] = {
        {At(8, 0), 0, {}},
        {At(24, 10), 1000, {"$X,Bus-1,R,L12,T,0,A,2355,0"}},
        {At(24, 40), 1000, {"$X,Bus-1,R,L12,O,1,B,2400,0040"}},
        {At(48, 5),  // it has skipped a day
         2000,
         {"$X,Bus-1,R,L12,X,0,A,2355,0", "$X,Bus-1,R,L12,T,1,B,2400,0"}}};
    for (const auto& [time, metres, lines] : checks) {
        SetUnixTime(time);
        program.Move("Bus-1", North(metres));
        CheckScheduleAdherence();
        EXPECT_EQ(LinesWith(client, "$X"), lines);
    }
}

TEST(Adherence, AVehicleThatHasStoodAtItsFirstStopOverNightIsOnTime) {
    BusProgram program(3);
    for (const int stop : {1, 2})
        AddAlertRegion(MakeAlertRegion(std::string(1, char('@' + stop)), 'C', CirclePoints(North(1000 * stop), 20)));
    SetUnixTime(At(22, 0));
    program.Move("Bus-1", North(1000));
    SetUnixTime(At(24 + 6, 50));
    WriteTextLines("day.rtg", {"1", "Bus-1 2 L12", "A 0700", "B 0710"});
    ASSERT_TRUE(LoadScheduleSetup("day.rtg"));
    DbClient client;
    client.LogIn();
    CheckScheduleAdherence();
    EXPECT_EQ(LinesWith(client, "$X"), Texts{"$X,Bus-1,R,L12,T,0,A,0700,0"});
}

TEST(Adherence, FollowsARenamedVehicle) {
    BusProgram program(3);
    AddAlertRegion(MakeAlertRegion("A", 'C', CirclePoints(North(1000), 20)));
    WriteTextLines("day.rtg", {"1", "Bus-1 1 L12", "A 0700"});
    ASSERT_TRUE(LoadScheduleSetup("day.rtg"));
    RenameTrack(Live("Bus-1"), "Bus-9");
    gTrackActivity[Live("Bus-9")].scheduleConfig = -1;  // as after a log-in
    program.Wait(1);
    UpdateTrackPosition(Live("Bus-9"), North(1000).lat, North(1000).lon, CurrentUnixTime(), {});
    DbClient client;
    client.LogIn();
    CheckScheduleAdherence();
    EXPECT_EQ(LinesWith(client, "$X"), Texts{"$X,Bus-9,R,L12,T,0,A,0700,0"});
}

TEST(Adherence, FollowsAVehicleFromStopToStop) {
    BusProgram program(3);
    for (int i = 0; i < 5; ++i)
        AddAlertRegion(MakeAlertRegion(std::string(1, char('A' + i)), 'C', CirclePoints(North(1000 * i + 1000), 20)));
    WriteTextLines("day.rtg", {"2", "Bus-1 7 L12", "A 0600", "B 0700", "B 0705", "None 0710", "C 0800", "D 0900",
                               "E 1200", "Ghost 0 L1"});
    AnswerNextFileDialog("day.rtg");
    GiveCommand(kCmdCurrentSchedule);
    ASSERT_TRUE(GetWindowText(gMainWindow).ends_with("Current Schedule:  day.rtg"));
    EXPECT_TRUE(IsCommandEnabled(kCmdEndSchedule) && !IsCommandEnabled(kCmdCurrentSchedule));
    EXPECT_EQ(Trimmed(MessageBoxTexts().back()), "Ghost track is not in setup");
    std::optional<DbClient> client;
    client.emplace().LogIn();
    const auto check = [&](int hour, int minute, double metres) {
        SetUnixTime(At(hour, minute));
        program.Move("Bus-1", North(metres, 50));
        gAdherenceTickCounter = kAdherenceSeconds;
        program.Wait(2);
        return LinesWith(*client, "$X");
    };
    EXPECT_EQ(check(7, 10, 2000), Texts{"$X,Bus-1,R,L12,T,1,B,0700,0"});
    EXPECT_EQ(check(8, 40, 3000), (Texts{"$X,Bus-1,R,L12,X,1,B,0700,0", "$X,Bus-1,R,L12,L,2,C,0800,0040"}));
    EXPECT_EQ(TakeNote(), "$X,Bus-1,R,L12,X,1,B,0700,0\n$X,Bus-1,R,L12,L,2,C,0800,0040");
    LogoutFromGateway();
    ASSERT_TRUE(program.LogIn() && TickUntil(IsLoginComplete));
    client.emplace().LogIn();
    EXPECT_EQ(check(10, 0, 3000), Texts{});
    EXPECT_EQ(check(10, 21, 3000), Texts{"$X,Bus-1,R,L12,O,3,D,0940,0041"});
    EXPECT_EQ(check(10, 30, 5000), (Texts{"$X,Bus-1,R,L12,X,2,C,0800,0", "$X,Bus-1,R,L12,J,4,E,1240,0210"}));
    EXPECT_EQ(gTrackActivity[Live("Bus-1")].scheduleConfig, -1);
    GiveCommand(kCmdEndSchedule);
    EXPECT_EQ(gAdherenceTickCounter, 0);
    EXPECT_FALSE(GetWindowText(gMainWindow).ends_with("day.rtg") || IsCommandEnabled(kCmdEndSchedule));
}

}  // namespace
