// What a bus's terminal and its events say about routes: choices, adherence, departures, and the route log.
#include "base/files.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/switches.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/local_clock.h"
#include "routes/schedules/late_lines.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/windows.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitreports/events/event_codes.h"

namespace {

// The operator keeps the route logs. One line with four stops each way, 1,000 m apart; its first stop is at the fix.
struct RouteTexts : ReportingUnit {
    RouteTexts() {
        gUserLevel = kSupervisorLevel;
        gTimeZoneOffset = 7200;
        BusLineRecord& line = gBusLines.emplace_back();
        line.name = "10521000";
        line.Direction(kReturn).alias = "Home";
        for (LineDirection& direction : line.directions)
            for (int index = 0; index < 4; ++index) {
                LineStopRecord& stop = direction.stops.emplace_back();
                stop.number = std::to_string(500 + index);
                stop.distance = 1000.5 * index;
                stop.share = 100.0 * index / 3;
                stop.latitude = fix.latitude + 3250 * index;
                stop.longitude = fix.longitude;
            }
    }

    UnitMessage Microphone(bool isOn) {
        UnitMessage event = UnitMessageView(UnitEventReport(kInputsClass, 0, "", fix)).copy();
        PutField<uint32_t>(event, 13, 1 << 5);
        PutField<uint32_t>(event, 16, isOn << 5 | 1 << 24);
        return event;
    }
    std::string RouteLog() { return ReadWholeFile("Car1.sel").value_or(""); }
    Texts Queued() {
        Texts queued;
        for (const UnitMessageNode& node : std::exchange(Activity().messageQueue, {}))
            queued.emplace_back(UnitMessageView(node.message).bytes());
        return queued;
    }
    std::string Selection(const char* route, int32_t latitude, int32_t longitude) {
        return std::string(AsText(Report(178).Text(route, 10).U32(fix.time + 7200).U32(latitude).U32(longitude).bytes));
    }
    std::string Digits(int64_t universal) {
        const std::tm time = ClockParts(ToLocalClock(universal));
        return Format("%02d%02d%02d%02d%02d%02d", time.tm_mon + 1, time.tm_mday, time.tm_year % 100, time.tm_hour,
                      time.tm_min, time.tm_sec);
    }
};

TEST_F(RouteTexts, ChoicesAreLoggedAndAnswered) {
    const std::pair<const char*, const char*> logged[] = {
        {"FSACK,1", " ==> FSACK,1 ==> "},
        {"LineNumber:5", " ==> LineNumber:5 ==> "},
        {"AFCT,Dulcamar,1,5", " ==> AFCT,Dulcamar,1,5, "},
        {"pollo,logout,", " ==> Pollo,LogOut, "},
        {"TripType,1,M,0000,4,5,6,7,8,9,10,11", "TripType,1,M"},
        {"TripType,1,MA,0000,4,5,6,7,8,9,10,11,12,13", "TripType,1,MA"},
        {"RouteEnded,TripType,1,A,0000,4,5,6,7,8,9,10,11,12", " ==>  RouteEnded,"}};
    for (const auto& [text, line] : logged) {
        SendText(text);
        EXPECT_TRUE(HoldInOrder({RouteLog()}, {line}));
        EXPECT_TRUE(HoldInOrder(GatewayTexts(), {line}));
    }
    EXPECT_EQ(Queued(), (Texts{Selection("00000000", 0, -1),
                               std::string(AsText(Report(166).U8(17).Bytes("TriggerEndOfRoute").bytes))}));
    EXPECT_FALSE(Activity().routeSelectAcked);
    SendText("TripType,1,MA,0000,4,5,6,7,8,9,10,11,12");
    EXPECT_TRUE(Activity().routeSelectAcked && Queued().size() == 1);

    gLogRouteNicknames = true;
    SendText("AFCT,NewNickName,Home");
    EXPECT_TRUE(HoldInOrder({RouteLog()}, {"New Nick Name ", " ==> Home, 10522000"}));
    EXPECT_TRUE(FileExists("10522000.schAfc"));

    gDbTrafficLog = 1;
    QueuePacketRelayText(track, "To the driver");
    gUserLevel = 500;
    QueuePacketRelayText(track, "Not logged");
    SendText("FSACK,2");
    EXPECT_TRUE(RouteLog().ends_with(" ==> To the driver\r\n"));
}

TEST_F(RouteTexts, TheShuttleStartsOnlyAtItsTerminal) {
    const int32_t atStop = fix.latitude;
    fix.latitude += 1630;
    for (const char* text : {"OVK,Route,Terminal3", "OVK,Terminal1"}) SendText(text);
    EXPECT_EQ(Queued(), Texts{});
    fix.latitude -= 40;
    SendText("OVK,Route,Terminal3");
    EXPECT_EQ(Queued(), Texts{Selection("00103000", atStop, fix.longitude)});
    EXPECT_TRUE(Activity().routeActive == 1 && Activity().routeName == "00103000" && FileExists("00103000.sch"));

    gUserLevel = kServerLevel;
    gScheduleFilesInUse = true;
    for (const char* text : {"OVK,Terminal1,Pickup", "OVK,Terminal1"}) {
        SendText(text);
        EXPECT_EQ(Queued().size(), text[13] == 0);
    }
}

TEST_F(RouteTexts, ALateBusIsListedUntilItIsOnTime) {
    gShowLateEarlyWindow = 1;
    SendText("x,Late Departure,10521000,F,7,a,b,0,12");
    EXPECT_TRUE(Activity().routeDirection == 1 && Activity().stopIndex == 8 && Activity().offScheduleFlag == 1);
    EXPECT_TRUE(HoldInOrder(ItemTexts(gLateLinesWindow, 155), {"Car1", "12 minutes Late."}));
    SendText("x,Early Arrival,10522000,R,1,a,b,0");
    EXPECT_EQ(Activity().minutesOffSchedule, 12);
    SendText("x,On Time Arrival,10522000,R,1,a,b,0,0");
    EXPECT_TRUE(Activity().routeDirection == 2 && Activity().offScheduleFlag == 0);
    EXPECT_EQ(ItemTexts(gLateLinesWindow, 155), Texts{});
}

TEST_F(RouteTexts, ATripFromItsStartOverItsStopsToItsEnd) {
    gShowRouteSchedAlerts = 1;
    const uint32_t start = fix.time;
    SendText("StRt,10521000,F," + Digits(start));
    EXPECT_TRUE(Activity().lineAssigned && Activity().routeDepartureTime == start + 7200);
    EXPECT_TRUE(HoldInOrder(PluginLines(), {"Start Of Route:Car1,10521000"}));

    fix.time -= 60;
    SendText("StAr,10521000,F,3,a,b,0,1");
    EXPECT_EQ(Activity().stopIndex, -1) << "that text is a late one";
    fix.time += 60;
    for (const int stop : {-1, 9, 1}) SendText(Format("StAr,10521000,F,%d,a,b,0,1,4711,0,c,%s", stop, Digits(start)));
    EXPECT_TRUE(Activity().routeTravelled[0] == 1000 && Activity().routeProgress == 33 && Activity().dwellStop == 1);
    EXPECT_TRUE(ReadWholeFile("10521000.trp").value().starts_with("4711,Car1,"));

    const auto depart = [&](int stop, int secondsLate) {
        SendText(Format("StDp,10521000,F,%d,a,b,0,1,4711,0,c,%s,%d", stop, Digits(fix.time - secondsLate), 500 + stop));
        return GatewayTexts();
    };
    Activity().routeTravelled[0] = 1015;
    EXPECT_TRUE(
        HoldInOrder(depart(0, 179), {"RouteSched,2,", "(2)", "RouteSched,2,", "Late Departure:3,10521000,Car1,"}));
    EXPECT_TRUE(HoldInOrder(depart(1, -90), {"RouteSched,6,10521000, Car1, ", ", (90)"})) << "it is a bit beyond";
    EXPECT_FALSE(HoldInOrder(depart(1, -90), {"RouteSched"})) << "that has been told";
    EXPECT_FALSE(HoldInOrder(depart(2, 179), {"RouteSched"})) << "its late departure was that from the first stop";
    SendText("OpenDoors,x,0,3,503");
    EXPECT_EQ(Activity().routeTravelled[0], 3002);

    EXPECT_TRUE(HasRouteAlert(track, kLateDepartureAlert));
    SendText("EnRt,10521000,F,0,0,0," + Digits(fix.time));
    EXPECT_FALSE(HasRouteAlert(track, kLateDepartureAlert));
    EXPECT_FALSE(Activity().routeActive || Activity().lineAssigned);
    EXPECT_TRUE(HoldInOrder(PluginLines(), {"End Of Route:Car1"}));
}

// Whoever logs in is told the start again; and the end of the run before may not have been heard.
TEST_F(RouteTexts, AStartBeginsANewRunOnlyWithAnotherDeparture) {
    WriteSchedule("10521000", {"Car1-07:00-07:30-1", "Car1-09:00-09:30-1"});
    const std::vector<ScheduledRun> runs = RunsOfVehicle(track, "10521000");
    ASSERT_EQ(runs.size(), 2u);
    const auto start = [&](int run) {
        SendText("StRt,10521000,F," + Digits(FromLocalClock(runs[run].Start())));
        return std::pair(Activity().runs.begun - runs[run].Start(), Activity().routeTravelled[0]);
    };
    EXPECT_EQ(start(0), std::pair(int64_t{0}, 0));
    fix.latitude += 3250;
    SendText("StAr,10521000,F,1,a,b,0,1");
    EXPECT_EQ(start(0), std::pair(int64_t{0}, 1000));
    EXPECT_EQ(start(1), std::pair(int64_t{0}, 0));
    SendText("StAr,10521000,F,1,a,b,0,1");
    EXPECT_EQ(start(0), std::pair(runs[1].Start() - runs[0].Start(), 1000)) << "that run has ended";
    EXPECT_EQ(Activity().routeDepartureTime, runs[1].Start());
}

TEST_F(RouteTexts, WhatComesLateFromTheRunBeforeLeavesThisOneAlone) {
    gShowRouteSchedAlerts = 1;
    gUserLevel = kServerLevel;
    gScheduleFilesInUse = true;
    SendText("StRt,10521000,F," + Digits(fix.time));
    Queued();
    fix.time -= 600;
    const std::string lateDeparture = Format("StDp,10521000,F,3,a,b,0,1,4711,0,c,%s,503", Digits(fix.time - 300));
    for (const std::string& text :
         {std::string("pollo,logout,"), std::string("AFCT,Dulcamar,1,5"), std::string("AFCT,NewNickName,Home"),
          std::string("TripType,1,M,0000,4,5,6,7,8,9,10,11"), std::string("OVK,Route,Terminal3"),
          std::string("OVK,Terminal1"), std::string("mendor,trip,"), std::string("OpenDoors,x,0,3,503"),
          lateDeparture}) {
        SendText(text);
        EXPECT_EQ(Queued(), Texts{}) << text;
        EXPECT_TRUE(Activity().routeActive == 1 && Activity().routeName == "10521000") << text;
        EXPECT_EQ(std::pair(Activity().departedStop, Activity().routeTravelled[0]), std::pair(-1, 0)) << text;
    }
    EXPECT_TRUE(HoldInOrder({RouteLog()}, {"Pollo,LogOut,", "AFCT,Dulcamar", "TripType,"})) << "but it is logged";
    Send(UnitEventReport(4, 5, "10521000", fix));
    EXPECT_EQ(Activity().offScheduleFlag, kOnTime);
}

TEST_F(RouteTexts, LeavingTheRouteAlertsUnlessALearnerDrives) {
    WriteTextLines("student.txt", {"10521009"});
    for (const char* route : {"10521009", "10521000"}) {
        Send(UnitEventReport(4, 5, route, fix));
        EXPECT_EQ(bool(HoldInOrder(GatewayTexts(), {"RouteSched,7,"})), route[7] == '0');
    }
    Send(UnitEventReport(4, 34, "10521000", fix));
    EXPECT_TRUE(Activity().lineAssigned && Activity().lineName == FormatLineName("10521000"));
}

TEST_F(RouteTexts, AnAlertThatIsFinishedDoesNotComeBackWithARepeatedReport) {
    constexpr int kLists[] = {2362, 2364, 2365}, kFinished[] = {1341, 2370, 1333};
    gShowRouteSchedAlerts = 1;
    Send(UnitEventReport(0, kRouteStart, "10521000", fix));
    fix.time += 30;
    const UnitMessage microphone = Microphone(true);
    const ByteWriter idling = Report(kEngineType).U32(fix.latitude).U32(fix.longitude).U32(fix.time).U8(0).U8(0).U8(3);
    const auto report = [&] {
        Send(UnitEventReport(0, kRouteLeft, "10521000", fix));
        Send(microphone);
        Send(Padded(idling, 46));
    };
    const auto rows = [](int list) { return ItemTexts(FindDialog("ROUTESCHEDALERT"), list).size(); };
    report();
    for (size_t i = 0; i < std::size(kLists); ++i) {
        ASSERT_EQ(rows(kLists[i]), 1u);
        ChooseRow(FindDialog("ROUTESCHEDALERT"), kLists[i], 0);
        ClickItem(FindDialog("ROUTESCHEDALERT"), kFinished[i]);
    }
    AdvanceClock(5000);
    report();
    for (const int list : kLists) EXPECT_EQ(rows(list), 0u) << list;
}

TEST_F(RouteTexts, EventsThatAreRepeatedOrLateLeaveWhatTheTerminalHasToldSince) {
    gShowRouteSchedAlerts = 1;
    const std::string left = UnitEventReport(0, kRouteLeft, "10521000", fix);
    Send(left);
    fix.time += 30;
    const std::string back = UnitEventReport(0, kRouteRegained, "10521000", fix);
    fix.time += 30;
    SendText("x,Late Departure,10521000,F,1,a,b,0,12");
    Send(left);
    EXPECT_EQ(Activity().offScheduleFlag, kLate);
    EXPECT_EQ(Activity().lastEventCode, 14);
    EXPECT_TRUE(HasRouteAlert(track, kLeftRouteAlert));
    Send(back);
    EXPECT_FALSE(HasRouteAlert(track, kLeftRouteAlert));
}

TEST_F(RouteTexts, ALongPressIsAnAlertAlsoWhenItsTwoEventsComeTogether) {
    gShowRouteSchedAlerts = 1;
    Send(UnitEventReport(0, kRouteStart, "10521000", fix));
    Send(Microphone(true));
    fix.time += 90;
    Send(Microphone(false));
    EXPECT_TRUE(HasRouteAlert(track, kMicrophoneAlert));
}

// He has heard the same microphone, and what he tells of one press may come behind the next.
TEST_F(RouteTexts, AColleaguesNoticesNeitherBringBackAnAlertNorEndTheNext) {
    gShowRouteSchedAlerts = 1;
    Send(UnitEventReport(0, kRouteStart, "10521000", fix));
    const auto press = [&](bool isOn) {
        ++fix.time;
        Send(Microphone(isOn));
        const Texts rows = ItemTexts(FindDialog("ROUTESCHEDALERT"), 2362);
        return RouteAlertText(kMicrophoneAlert, rows.empty() ? "" : rows[0]);
    };
    const std::string first = press(true);
    EXPECT_TRUE(HasRouteAlert(track, kMicrophoneAlert));
    press(false);
    ShowRouteSchedAlert(track, first);
    EXPECT_FALSE(HasRouteAlert(track, kMicrophoneAlert));
    const std::string second = press(true);
    TakeFinishedAlert(track, std::to_string(kMicrophoneAlert));
    ShowRouteSchedAlert(track, second);
    EXPECT_TRUE(HasRouteAlert(track, kMicrophoneAlert));
}

}  // namespace
