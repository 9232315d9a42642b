// What passes between the program and the units about routes, and the windows from which it is sent.
#include <gtest/gtest.h>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/files.h"
#include "gateway/files/exchange.h"
#include "gateway/server_files.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "routes/exchange/blocks.h"
#include "routes/exchange/route_dialogs.h"
#include "routes/exchange/route_load.h"
#include "routes/exchange/route_messages.h"
#include "routes/exchange/selections.h"
#include "routes/lines/bus_lines.h"
#include "routes/local_clock.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "routes/route_tools.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "samples/standin/organisation.h"
#include "samples/standin/unit_answers.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/bus_lines.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitreports/events/event_codes.h"

namespace {

using Texts = std::vector<std::string>;

bool Holds(const std::string& text, const std::string& words) {
    return text.find(words) != text.npos;
}

TEST(RouteLoad, OneThatDoesNotEndIsBegunAgainAndARefusedOneIsRestamped) {
    BusProgram program;
    program.Vehicle("Bus-1").silent = true;
    RestampRouteFileHeader(kOutward);
    const uint32_t saved = FindRoute(kOutward)->header.serial;
    StartSendNewRoute(Live("Bus-1"), "../gone");
    StartSendNewRoute(Live("Bus-1"), kOutward);
    program.Wait(1);
    program.Report("Bus-1", BlockAnswer(kRouteCoordinatesRefusedType, saved, 0));
    EXPECT_GT(FindRoute(kOutward)->header.serial, saved);

    gTrackActivity[Live("Bus-1")].messageQueue.clear();
    program.Vehicle("Bus-1").silent = false;
    program.WaitUntil(At(6, 55));
    ASSERT_TRUE(TickUntil([&] { return !program.Commands(kRouteClosingType).empty(); }));
    EXPECT_TRUE(Holds(FileText("Bus-1.sel"), " ==> Send Retry New RTE, 01201000\r\n"));
    EXPECT_TRUE(Holds(FileText("Bus-1.sel"), "End Send New RTE 01201000 ==> 31/12/24 06:55:"));
    EXPECT_EQ(program.Commands(kRouteClosingType)[0].substr(10, 4), std::string("Out\0", 4));
    program.WaitUntil(At(7, 0));
    EXPECT_EQ(FileText("problems.txt"), "../gone.rte NO ROUTE !!!!!!!\r\n");
    EXPECT_FALSE(FileExists("Bus-2.sel"));
}

TEST(RouteLoad, OneThatGoesSlowlyIsNotBegunAgainAndOneThatIsStoppedLeavesNothing) {
    BusProgram program;
    program.Vehicle("Bus-1").silent = true;
    StartSendNewRoute(Live("Bus-1"), kOutward);
    const auto hasEnded = [] { return Holds(FileText("Bus-1.sel"), "End Send New RTE 01201000"); };
    for (int step = 1; step < 9 && !hasEnded(); ++step) {
        program.WaitUntil(At(6, 50) + 100 * step);
        for (const std::string& command : std::exchange(program.commands, {}))
            program.Report("Bus-1", UnitAnswer(command, program.Vehicle("Bus-1").unit));
    }
    EXPECT_TRUE(hasEnded() && CurrentUnixTime() > At(6, 54));
    EXPECT_FALSE(Holds(FileText("Bus-1.sel"), "Retry"));

    StartSendNewRoute(Live("Bus-1"), kHomeward);
    StopRouteLoad(Live("Bus-1"));
    EXPECT_FALSE(HasParts(FindRoute(kHomeward)->header.serial, Live("Bus-1")));
    StartSendNewRoute(Live("Bus-1"), kHomeward);
    DeleteFile("01202000.rte");
    for (const int minute : {10, 14, 18}) program.WaitUntil(At(7, minute));
    EXPECT_EQ(FileText("problems.txt"), "01202000.rte NO ROUTE !!!!!!!\r\n");
}

TEST(RouteLoad, TimesThatAUnitRefusesAreToldToWhomeverHasSentThemThoughIncomingMessagesAreOff) {
    BusProgram program;
    program.Vehicle("Bus-1").silent = true;
    TakeNote();
    gShowIncomingMessages = kOptionOff;
    const RouteBlock times = RouteTimesBlock(FindRoute(kOutward)->header.serial, {});
    UnitMessage refusal = times.answer;
    refusal[14] = 1;
    program.Report("Bus-1", refusal);
    EXPECT_EQ(TakeNote(), "") << "a colleague has sent them";
    QueueUnitMessage(times.message, times.answer, Live("Bus-1"));
    program.Wait(1);
    program.Report("Bus-1", refusal);
    EXPECT_EQ(TakeNote(), "The New Route checkPoints of Bus-1 were Rejected !!!");
}

// The unit refuses the points, or answers nothing.
class FailingRouteLoad : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Refused, FailingRouteLoad, testing::Bool());

TEST_P(FailingRouteLoad, IsToldOnceAndTriedEveryTwoMinutes) {
    BusProgram program;
    program.Vehicle("Bus-1").silent = true;
    StartSendNewRoute(Live("Bus-1"), kOutward);
    Texts told;
    int loads = 0;
    for (int second = 0; second < 400; ++second) {
        program.Wait(1);
        for (const std::string& command : std::exchange(program.commands, {})) {
            const UnitMessageView sent(command.data(), command.size());
            if (GetParam() && sent.type() == kRouteHeaderType) {
                ++loads;
                program.Report("Bus-1", UnitAnswer(command, program.Vehicle("Bus-1").unit));
            }
            if (GetParam() && sent.type() == kRouteCoordinatesType)
                program.Report("Bus-1", BlockAnswer(kRouteCoordinatesRefusedType, sent.u32(12), sent.u16(16)));
        }
        if (const std::string note = TakeNote(); Holds(note, "Bus-1 has ")) told.push_back(note);
    }
    EXPECT_EQ(told,
              Texts{GetParam() ? "Bus-1 has refused route 01201000" : "Bus-1 has not acknowledged route 01201000"});
    EXPECT_LT(loads, 6) << "it would go out without pause";
}

// The answers of the units name a route by it.
TEST(RouteSerials, AreHigherThanBeforeAndGivenOnce) {
    const uint32_t ahead = CurrentUnixTime() + 1000, first = NextRouteSerial(ahead), second = NextRouteSerial(0);
    EXPECT_GT(first, ahead);
    EXPECT_GT(second, first);
    EXPECT_GT(NextRouteSerial(first), second);
}

// Else each would have it stamped anew for the other, without pause.
TEST(RouteLoad, IsStampedAnewOnceForTwoUnitsThatRefuseIt) {
    BusProgram program;
    std::vector<std::pair<std::string, std::string>> sent;
    program.server.onUnitMessage = [&](StandInTrack& bus, std::string_view command) {
        sent.emplace_back(bus.name, command);
    };
    std::set<uint32_t> stamps;
    for (const char* bus : {"Bus-1", "Bus-2"}) {
        program.Vehicle(bus).silent = true;
        StartSendNewRoute(Live(bus), kOutward);
    }
    for (int second = 0; second < 100; ++second) {
        program.Wait(1);
        for (const auto& [bus, command] : std::exchange(sent, {})) {
            const UnitMessageView message(command.data(), command.size());
            if (message.type() == kRouteHeaderType) program.Report(bus, UnitAnswer(command, program.Vehicle(bus).unit));
            if (message.type() != kRouteCoordinatesType) continue;
            stamps.insert(message.u32(12));
            program.Report(bus, BlockAnswer(kRouteCoordinatesRefusedType, message.u32(12), message.u16(16)));
        }
    }
    EXPECT_EQ(stamps.size(), 2u);
}

TEST(RouteLoad, IsStampedAnewForAUnitThatRefusesItAfterALongSilence) {
    BusProgram program;
    program.Vehicle("Bus-1").silent = true;
    const uint32_t refused = FindRoute(kOutward)->header.serial;
    StartSendNewRoute(Live("Bus-1"), kOutward);
    program.Wait(300);
    program.commands.clear();
    for (int second = 0; second < 200; ++second) {
        program.Wait(1);
        for (const std::string& command : std::exchange(program.commands, {})) {
            const UnitMessageView sent(command.data(), command.size());
            if (sent.type() == kRouteCoordinatesType && sent.u32(12) == refused)
                program.Report("Bus-1", BlockAnswer(kRouteCoordinatesRefusedType, refused, sent.u16(16)));
            else
                program.Report("Bus-1", UnitAnswer(command, program.Vehicle("Bus-1").unit));
        }
    }
    EXPECT_TRUE(Holds(FileText("Bus-1.sel"), "End Send New RTE 01201000"));
}

TEST(RouteLoad, OneThatIsChosenAgainBeginsAnewAndTheOthersGoOn) {
    BusProgram program;
    const int bus = Live("Bus-1");
    program.Vehicle("Bus-1").silent = true;
    SendRoutesToUnit(bus, {kOutward});
    const std::vector<UnitMessageNode> all = gTrackActivity[bus].messageQueue;
    program.Wait(1);
    program.Report("Bus-1", all.at(0).ackPattern);
    ASSERT_EQ(gTrackActivity[bus].messageQueue.size(), all.size() - 1);
    SendRoutesToUnit(bus, {kOutward});
    ASSERT_EQ(gTrackActivity[bus].messageQueue.size(), all.size());
    for (size_t i = 0; i < all.size(); ++i) EXPECT_EQ(gTrackActivity[bus].messageQueue[i].message, all[i].message) << i;

    SendRoutesToUnit(bus, {kHomeward});
    program.Vehicle("Bus-1").silent = false;
    EXPECT_TRUE(TickUntil([&] {
        const std::vector<RouteSendState>& routes = gTrackActivity[bus].routeLoad.routes;
        return routes.size() == 2 && std::ranges::all_of(routes, &RouteSendState::finished);
    }));
}

TEST(RouteLoad, OneThatWasSentByHandArrivesThoughItsFileIsStampedAnewMeanwhile) {
    BusProgram program;
    const int bus = Live("Bus-1");
    program.Vehicle("Bus-1").silent = true;
    SendRoutesToUnit(bus, {kOutward});
    program.Wait(1);
    RestampRouteFileHeader(kOutward);
    program.Report("Bus-1", UnitMessage(gTrackActivity[bus].messageQueue.at(0).ackPattern));
    program.Vehicle("Bus-1").silent = false;
    EXPECT_TRUE(TickUntil([&] { return gTrackActivity[bus].routeLoad.routes.at(0).finished; }));
    EXPECT_EQ(gTrackActivity[bus].routeLoad.routes.at(0).serial, FindRoute(kOutward)->header.serial);
}

TEST(RouteLoad, ANewVersionLeavesTheDriversTextsAndAnswersInTheQueue) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-07:10-07:20-1"});
    program.Vehicle("Bus-1").silent = true;
    QueuePacketRelayText(Live("Bus-1"), "Call the office");
    program.Report("Bus-1", SelectionAnswer({kOutward, 0, ClockAt(6, 49), 7, -1}, 999));
    program.Vehicle("Bus-1").silent = false;
    ASSERT_TRUE(TickUntil([&] { return !program.Commands(kRouteClosingType).empty(); }));
    for (const char* text : {"Call the office", "AFCRtSelect,01201000", "ScRtSelect,01201000"})
        EXPECT_TRUE(program.UnitHeard(text)) << text;
    EXPECT_EQ(gTrackActivity[Live("Bus-1")].routeDepartureTime, ClockAt(7, 10));
}

TEST(RouteLoad, GoesOnWhenTheUnitTellsAgainThatItLacksTheRoute) {
    BusProgram program;
    const int bus = Live("Bus-1");
    program.Vehicle("Bus-1").silent = true;
    const auto lackIt = [&] { program.Report("Bus-1", SelectionAnswer({kOutward, 0, ClockAt(7, 0), 1, 1}, 0)); };
    lackIt();
    for (int answer = 0; answer < 2; ++answer) {  // to the header and to the first points
        program.Wait(1);
        program.Report("Bus-1", UnitMessage(gTrackActivity[bus].messageQueue.at(0).ackPattern));
    }
    const size_t done = gTrackActivity[bus].routeLoad.routes.at(0).pointsDone;
    EXPECT_GT(done, 0u);
    lackIt();
    EXPECT_EQ(gTrackActivity[bus].routeLoad.routes.at(0).pointsDone, done);
    RestampRouteFileHeader(kOutward);
    lackIt();
    EXPECT_EQ(gTrackActivity[bus].routeLoad.routes.at(0).pointsDone, 0u) << "that is another version";
    program.Wait(60);  // until it is given up
    program.commands.clear();
    lackIt();
    program.Wait(1);
    EXPECT_EQ(program.Commands(kRouteHeaderType).size(), 1u);
}

TEST(DriversChoice, IsAnsweredByWhatTheScheduleSays) {
    BusProgram program(kSupervisorLevel, {.hebrew = true});
    gShowRouteSchedAlerts = 1;
    WriteSchedule(kOutward, {"Bus-1-06:00-06:10-1", "Bus-1-07:10-07:20-1"});
    WriteSchedule(kHomeward, {"Bus-1-06:55-07:05-2;***17-4"});
    const auto choose = [&](const char* bus, const char* route) {
        program.commands.clear();
        program.Report(bus, SelectionAnswer({route, 0, ClockAt(6, 49), 7, -1}, 1000));
        TickUntil([&] { return gTrackActivity[Live(bus)].messageQueue.empty(); });
    };

    choose("Bus-1", kOutward);  // but the return comes first
    EXPECT_TRUE(program.UnitHeard("AFCRtSelect,01201000,12,1,0,00,7"));
    EXPECT_TRUE(program.UnitHeard("ScRtSelect,01201000,12,1,0,00,7,01202000,4,06:55,07:05"));
    EXPECT_TRUE(program.UnitHeard("RunId,17,4,01202000,202412310655"));
    EXPECT_EQ(ReadRouteSelection(program.Commands(kDeleteSelectionType).at(0)),
              (RouteSelection{.route = kOutward, .time = ClockAt(6, 49)}));
    EXPECT_EQ(ReadRouteSelection(program.Commands(kSelectRouteType).at(0)),
              (RouteSelection{kHomeward, 0, ClockAt(6, 55), North(4000).lat, North(4000).lon}));
    EXPECT_EQ(gTrackActivity[Live("Bus-1")].routeDepartureTime, ClockAt(6, 55));
    EXPECT_TRUE(HasRouteAlert(Live("Bus-1"), kOtherLineAlert));
    choose("Bus-1", kHomeward);
    EXPECT_FALSE(HasRouteAlert(Live("Bus-1"), kOtherLineAlert));

    choose("Bus-2", kOutward);
    EXPECT_TRUE(program.UnitHeard("ErrRtNum,01201000,12,1,0,00,7,2") &&
                HasRouteAlert(Live("Bus-2"), kUnscheduledLineAlert));
    choose("Bus-2", "../../ab");
    EXPECT_TRUE(program.UnitHeard("ErrRtNum,../../ab,0,0,/,ab,7,1") &&
                program.Commands(kDeleteSelectionType).size() == 1);
    EXPECT_TRUE(Holds(FileText("Bus-2.sel"), " ==> Illegal Route Name 31/12/24   6:49:00  ==> ../../ab\r\n"));
    EXPECT_EQ(FindFiles("*.schAfc"), Texts{});
}

TEST(DriversChoice, GetsTheNextRunByTimeAndNotTheOneThatHasJustEnded) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-09:00-09:10-1", "Bus-1-07:30-07:40-1", "Bus-1-07:00-07:10-2;***17-4"});
    const auto choose = [&](const char* route) {
        program.Report("Bus-1", SelectionAnswer({route, 0, uint32_t(LocalClockNow()), 7, -1}, 1000));
        program.Wait(1);
    };
    choose(kHomeward);
    EXPECT_TRUE(program.UnitHeard("ScRtSelect,01202000,12,2,0,00,7,01202000,4,07:00,07:10"));
    for (int step = 1; step < 7; ++step) program.WaitUntil(At(6, 51, 9 * step));
    EXPECT_EQ(std::ranges::count_if(program.commands, [](const std::string& text) { return Holds(text, "RunId,17"); }),
              1);

    program.WaitUntil(At(7, 0));
    program.StartAndDrive("Bus-1", kHomeward, North(3000));
    program.WaitUntil(At(7, 9));
    program.Event("Bus-1", kRouteEnd, kHomeward);
    choose(kOutward);
    EXPECT_TRUE(program.UnitHeard("ScRtSelect,01201000,12,1,0,00,7,01201000,0,07:30,07:40"));
}

TEST(DriversChoice, ARunThatTheUnitStartsIsEnteredOnceBesideTheOthers) {
    BusProgram program;
    gScheduleFilesInUse = gSignTextsInUse = true;
    WriteSchedule(kOutward, {"Bus-2-07:10-07:20-1"});
    WriteTextLines("frontSign.txt", {"01202000,Depot,", "01201000-a,12#Harbour^old,more"});
    WriteTextLines("specialText.txt", {"Happy*new year;"});
    for (int i = 0; i < 2; ++i) program.Report("Bus-1", SelectionAnswer({kOutward, 16, ClockAt(6, 50), 1, 1}, 1000));
    program.Wait(1);
    EXPECT_EQ(FileText("01201000.sch"), "12/31/24\r\nBus-2-07:10-07:20-1\r\nBus-1-06:50-06:58-1;\r\n");
    const TrackActivity& bus = gTrackActivity[Live("Bus-1")];
    EXPECT_TRUE(bus.routeActive == 1 && bus.routeName == kOutward && bus.lineName == "012F");
    EXPECT_TRUE(program.UnitHeard("FS,,12#Harbour#Happy#new year"));
    EXPECT_TRUE(program.Commands(kRouteHeaderType).empty());

    program.Report("Bus-1", SelectionAnswer({kOutward, kDailySelection, 3600, 1, 1}, 999));  // an older version
    program.Wait(1);
    EXPECT_EQ(program.Commands(kRouteHeaderType).size(), 1u);
    EXPECT_TRUE(Holds(FileText("daily.txt"), "Route Selection Time Ack 3600 Daily = 1 ==> Bus-1, 01201000"));
}

TEST(DriversChoice, ARunThatTheUnitStartsLeavesThePlannedOnesAsTheyAre) {
    BusProgram program;
    gScheduleFilesInUse = true;
    WriteSchedule(kOutward, {"Bus-1-07:00-07:10-1", "Bus-2-07:40-07:50-2"});
    program.Report("Bus-1", SelectionAnswer({kOutward, 16, ClockAt(7, 0), 1, 1}, 1000));
    program.Report("Bus-1", SelectionAnswer({kHomeward, 16, ClockAt(7, 20), 1, 1}, 1000));
    const auto vehicles = [](const char* route) {
        Texts names;
        const std::vector<ScheduledRun> runs = RunsOfRoute(route).value();
        for (const ScheduledRun& run : runs) names.push_back(run.vehicle);
        return names;
    };
    EXPECT_EQ(vehicles(kHomeward), (Texts{"Bus-1", "Bus-2"}));
    EXPECT_EQ(vehicles(kOutward), Texts{"Bus-1"});
    EXPECT_EQ(gTrackActivity[Live("Bus-1")].runs.begun, ClockAt(7, 20));
}

TEST(DriversChoice, ThatTheUnitTellsAgainRaisesNoFinishedAlertAgain) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    WriteSchedule(kHomeward, {"Bus-1-06:55-07:05-2"});
    const std::tuple<const char*, RouteAlertCode, int> choices[] = {{"Bus-1", kOtherLineAlert, 2372},
                                                                    {"Bus-2", kUnscheduledLineAlert, 1335}};
    for (const auto& [bus, code, finish] : choices) {
        const auto choose = [&](int minute) {
            program.Report(bus, SelectionAnswer({kOutward, 0, ClockAt(6, minute), 7, -1}, 1000));
            program.Wait(2);
            return HasRouteAlert(Live(bus), code);
        };
        EXPECT_TRUE(choose(50));
        const HWND window = FindDialog("ROUTESCHEDALERT");
        ChooseRow(window, code == kOtherLineAlert ? 2361 : 2360, 0);
        ClickItem(window, finish);
        EXPECT_FALSE(choose(50));
        EXPECT_TRUE(choose(51));
    }
}

TEST(DriversChoice, AStartThatIsToldAgainLeavesTheBusWhereItIs) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-06:51-07:00-1", "Bus-1-07:30-07:40-1"});
    const auto tellStart = [&](int hour, int minute) {
        program.Report("Bus-1", SelectionAnswer({kOutward, 16, ClockAt(hour, minute), 1, 1}, 1000));
    };
    const TrackActivity& bus = gTrackActivity[Live("Bus-1")];
    tellStart(6, 51);
    program.StartAndDrive("Bus-1", kOutward, North(1500));
    tellStart(6, 51);
    EXPECT_GT(bus.routeTravelled[0], 1400);
    EXPECT_EQ(bus.runs.begun, ClockAt(6, 51));
    tellStart(7, 30);  // the end of the run was not heard
    EXPECT_EQ(bus.routeTravelled[0], 0);
    program.StartAndDrive("Bus-1", kOutward, North(1500));
    tellStart(6, 51);  // late, from the unit's memory
    EXPECT_GT(bus.routeTravelled[0], 1400);
}

TEST(Selections, ABusThatDoesNotAnswerWhenItsRunIsOfferedIsNoFailedTextOfTheOperators) {
    BusProgram program;
    WriteSchedule(kOutward, {"Bus-1-06:52-07:00-1"});
    program.Vehicle("Bus-1").silent = true;
    std::string notes;
    for (int second = 0; second < 180; ++second) {
        program.Wait(1);
        notes += TakeNote();
    }
    EXPECT_TRUE(program.UnitHeard("AFCT,RouteSelectAlert,01201000,202412310652"));
    EXPECT_FALSE(Holds(notes, "has not acknowledged")) << notes;
}

TEST(Selections, ThatOfNoRouteIsNoIllegalChoiceOfTheDrivers) {
    BusProgram program;
    const RouteSelection none{.route = "00000000", .time = ClockAt(6, 50)};
    QueueRouteSelection(Live("Bus-1"), none);
    for (int copy = 0; copy < 2; ++copy) program.Report("Bus-1", SelectionAnswer(none, 0));
    program.Wait(1);
    EXPECT_FALSE(program.UnitHeard("ErrRtNum"));
    EXPECT_EQ(program.Commands(kDeleteSelectionType), Texts{});
    EXPECT_FALSE(FileExists("problems.txt")) << "it has no file that could be loaded";
}

TEST(Selections, TheFilterHoldsTheMessageBackButNotTheLog) {
    BusProgram program;
    gRouteSelectionFilter = gFareCollection = true;
    WriteTextLines("filterRouteSelection.txt", {"012"});
    SendFilteredRouteSelection(Live("Bus-1"), {kOutward, 0, ClockAt(7, 0), 1, 2}, "Bus-1-07:00-07:10-1:-x;5;6");
    SendFilteredRouteSelection(Live("Bus-2"), {"03401000", 0, ClockAt(7, 0), 1, 2}, "");
    program.Wait(1);
    ASSERT_EQ(program.Commands(kSelectRouteType).size(), 1u);
    EXPECT_EQ(ReadRouteSelection(program.Commands(kSelectRouteType)[0]).route, "03401000");
    EXPECT_TRUE(program.UnitHeard("AFCT,RouteSelectAlert,01201000,202412310700,5,6"));
    EXPECT_EQ(FileText("Bus-1.sel"), "Send Route Selection 12/31/24   7:00:00  ==> 01201000\r\n");
}

TEST(Selections, OfLaterRunsOutlastTheEndOfARunOfTheSameRoute) {
    BusProgram program;
    const int bus = Live("Bus-1");
    program.Vehicle("Bus-1").silent = true;
    gTrackActivity[bus].routeName = kOutward;
    const RouteSelection over{.route = kOutward, .time = ClockAt(6, 40)},
        later{.route = kOutward, .time = ClockAt(7, 40)},
        daily{.route = kOutward, .flags = kDailySelection, .time = 6 * 3600};
    for (const RouteSelection& selection : {over, later, daily}) QueueRouteSelection(bus, selection);
    ResetTrackRouteState(bus);
    std::vector<RouteSelection> left;
    for (const UnitMessageNode& order : gTrackActivity[bus].messageQueue)
        left.push_back(ReadRouteSelection(order.message));
    EXPECT_EQ(left, (std::vector{later, daily}));
}

TEST(Selections, TheEndOfRouteHandlerStartsOnlyTheRunThatIsDueAndEndsRoutesInTurns) {
    constexpr uint32_t kHandlerSwitch = 1 << 7;
    BusProgram program(kServerLevel, {}, kHandlerSwitch);
    WriteSchedule(kOutward, {"Bus-1-06:45-07:00-1;***17-4", "Bus-2-18:00-18:10-1"});
    for (const int minute : {51, 52, 53}) program.WaitUntil(At(6, minute));
    EXPECT_EQ(program.Commands(kSelectRouteType).size(), 1u);
    EXPECT_TRUE(program.UnitHeard("RunId,17,4,01201000,202412310645"));
    EXPECT_TRUE(FileText("Bus-1.sel").starts_with("Send Route Selection 12/31/24   6:51:"));
    const RouteSelection sent = ReadRouteSelection(program.Commands(kSelectRouteType)[0]);
    for (int copy = 0; copy < 2; ++copy) program.Report("Bus-1", SelectionAnswer(sent, 1000));
    program.Wait(1);
    EXPECT_TRUE(program.Commands(kDeleteSelectionType).empty()) << "that was no choice of the driver's";

    for (const char* bus : {"Bus-1", "Bus-2"}) program.StartAndDrive(bus, kOutward, North(3990));
    Texts ended;
    program.server.onUnitMessage = [&](StandInTrack& track, std::string_view command) {
        if (command.ends_with("TriggerEndOfRoute")) ended.push_back(track.name);
    };
    gEndOnProgress = true;
    for (const int minute : {55, 56}) program.WaitUntil(At(6, minute));
    program.Wait(1);
    EXPECT_EQ(ended, (Texts{"Bus-1", "Bus-2"}));
}

TEST(RouteEnds, ABusThatStaysAtItsLastStopIsToldAfterTwentyMinutes) {
    constexpr uint32_t kAfcSwitch = 1 << 4;
    BusProgram program(kServerLevel, {}, kAfcSwitch);
    program.StartAndDrive("Bus-1", kOutward, North(1500));
    for (const int metres : {3000, 3990}) program.Move("Bus-1", North(metres));
    program.WaitUntil(At(7, 9));
    EXPECT_FALSE(program.UnitHeard("TriggerEndOfRoute"));
    program.WaitUntil(At(7, 11));
    program.Wait(1);
    EXPECT_TRUE(program.UnitHeard("TriggerEndOfRoute"));
}

TEST(RouteEnds, WithWideToleranceTheDayEndsBeforeMidnightAndTheServerGetsTheSchedules) {
    constexpr uint32_t kWideSwitch = 1 << 6;
    BusProgram program(kServerLevel, {}, kWideSwitch);
    WriteSchedule(kOutward, {"Bus-1-07:00-07:10-1"});
    program.WaitUntil(At(7, 1));
    EXPECT_TRUE(TickUntil([&] { return FileExists(program.ServerFile("01201000.sch")); }));

    program.StartAndDrive("Bus-1", kOutward, North(1500));
    const TrackActivity& bus = gTrackActivity[Live("Bus-1")];
    program.WaitUntil(At(23, 29));
    EXPECT_TRUE(bus.routeActive == 1 && bus.routeProgress > 0);
    program.WaitUntil(At(23, 34));  // something has held it up
    EXPECT_TRUE(bus.routeActive == 0 && bus.routeProgress == 0 && bus.routeName == kOutward);
}

TEST(RouteDialogs, SendASelectionAndRoutes) {
    BusProgram program;
    gTimeZoneOffset += 7200;
    WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
    WhenDialogOpens("SELECTROUTE", [&](HWND dialog) {
        ChooseRow(dialog, 155, 1);
        ClickItem(dialog, 1216);
        HWND selection = FindDialog("SELECTROUTESELECTION");
        Screenshot(selection, "SELECTROUTESELECTION");
        EXPECT_EQ(GetWindowText(selection), "Route selection: Bus-1");
        TypeInto(selection, 1227, "0");
        ClickItem(selection, IDOK);
        ClickItem(dialog, 1216);
        selection = FindDialog("SELECTROUTESELECTION");
        for (const int id : {1223, 1224, 1227}) TypeInto(selection, id, "0");
        ClickItem(selection, IDOK);
        ClickItem(dialog, 1216);
        selection = FindDialog("SELECTROUTESELECTION");
        ChooseRow(dialog, 155, 0);
        for (const int id : {1215, 1228, 1230}) ClickItem(selection, id);
        for (const int id : {2222, 1226, 1227}) TypeInto(selection, id, "70");
        ClickItem(selection, IDOK);
        ClickItem(dialog, 3);
        ClickItem(dialog, IDCANCEL);
    });
    ShowSelectRouteDialog(Live("Bus-1"));
    program.Wait(1);
    const Texts sent = program.Commands(kSelectRouteType);
    ASSERT_EQ(sent.size(), 3u);
    EXPECT_EQ(ReadRouteSelection(sent[0]),
              (RouteSelection{kHomeward, 0, ClockAt(8, 50), North(4000).lat, North(4000).lon}));
    EXPECT_EQ(ReadRouteSelection(sent[1]).time, ClockAt(8, 50) - 365 * 86400) << "the first of January";
    EXPECT_EQ(ReadRouteSelection(sent[2]), (RouteSelection{kHomeward, 7, 86399, North(0).lat, North(0).lon}));

    const HWND list = FindDialog("SELECTROUTELIST");
    SendDlgItemMessage(list, 155, LB_SETSEL, true, -1);
    SendDlgItemMessage(list, 156, LB_SETSEL, true, 0);
    ClickItem(list, 265);
    EXPECT_TRUE(TickUntil([&] { return ItemTexts(list, 181)[0] == "Bus-1\t2/2\t42/42\t10/10\t10/10"; }))
        << ItemTexts(list, 181)[0];
    Screenshot(list, "SELECTROUTELIST");
}

TEST(RouteDialogs, ASelectionThatTheUnitHasNotTakenIsTold) {
    BusProgram program(3);
    program.Vehicle("Bus-1").silent = true;
    for (const bool answered : {true, false}) {
        ShowSelectRouteSelection(gMainWindow, Live("Bus-1"), kOutward);
        ClickItem(FindDialog("SELECTROUTESELECTION"), IDOK);
        program.Wait(1);
        const RouteSelection sent = ReadRouteSelection(program.Commands(kSelectRouteType).back());
        if (answered) program.Report("Bus-1", SelectionAnswer(sent, 1000));
        TakeNote();
        std::string notes;
        for (int second = 0; second < 55; ++second) {
            program.Wait(1);
            notes += TakeNote();
        }
        EXPECT_EQ(notes, answered ? "" : "Bus-1 has not acknowledged the selection of route 01201000");
    }
    ShowSelectRouteSelection(gMainWindow, Live("Bus-1"), kOutward);
    gTrackActivity[Live("Bus-1")].sourcePort = -1;
    ClickItem(FindDialog("SELECTROUTESELECTION"), IDOK);
    EXPECT_EQ(TakeNote(), "The vehicle is not active.");
    EXPECT_TRUE(FindDialog("SELECTROUTESELECTION"));
}

TEST(RouteDialogs, ListAUnitsSelectionsAndDeleteTheOneThatItNames) {
    BusProgram program;
    program.Vehicle("Bus-1").silent = true;
    const auto entry = [](uint32_t number) {
        return RouteSelection{kOutward, uint8_t(number), number * 3600, North(0).lat, North(0).lon};
    };
    const auto page = [&](int first, int count) {
        ByteWriter bytes{BlankUnitMessage(185)};
        bytes.U8(first).U8(count);
        for (int i = 0; i < 5; ++i)
            bytes.Bytes(ByteSpan(RouteSelectionMessage(0, entry(first + i))).subspan(kUnitMessageHead));
        program.Report("Bus-1", bytes.bytes);
    };
    gUserIsAdmin = 1;
    const HWND entities = CreateRegisteredDialog("REGIONMENAGEMENT", gMainWindow, Live("Bus-1"));
    WhenDialogOpens("ROUTESELECTIONLIST", [&](HWND dialog) {
        WhenDialogOpens("ROUTESELECTIONLIST", [](HWND) { ADD_FAILURE() << "a second one"; });
        ClickItem(entities, 1234);
        page(5, 5);
        page(0, 5);
        page(0, 5);
        ClickItem(dialog, 1161);
        page(5, 1);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, 1161)));
        EXPECT_EQ(ItemTexts(dialog, 155).size(), 6u);
        EXPECT_TRUE(ItemTexts(dialog, 155)
                        .back()
                        .starts_with("Bus-1-->01201000 5:00:00  Daily        backwars        arrival"));
        Screenshot(dialog, "ROUTESELECTIONLIST");
        ChooseRow(dialog, 155, 1);
        ClickItem(dialog, 1925);
        ChooseRow(dialog, 155, 4);
        program.Report("Bus-1", RouteSelectionMessage(kSelectionDeletedType, entry(1)));
        ChooseRow(dialog, 155, 1);
        ClickItem(dialog, 1925);
        program.Wait(1);
        EXPECT_EQ(ReadRouteSelection(program.Commands(kDeleteSelectionType).back()), entry(2));
        program.Report("Bus-1", RouteSelectionMessage(kSelectionDeletedType, {}));
        EXPECT_EQ(ItemTexts(dialog, 155), Texts{});
        ClickItem(dialog, IDCANCEL);
    });
    ClickItem(entities, 1234);
    EXPECT_EQ(program.Commands(184).back()[10], 5);
}

TEST(RouteDialogs, CarryRoutesToTheServerAndBack) {
    BusProgram program;
    WhenDialogOpens("SENDRTE", [](HWND) { PressKey(VK_ESCAPE); });
    GiveCommand(kCmdSendRoutes);
    program.Wait(1);
    EXPECT_FALSE(FileExists(program.ServerFile(kAllLinesFile)));
    WhenDialogOpens("SENDRTE", [](HWND dialog) {
        ClickItem(dialog, 2);
        SendDlgItemMessage(dialog, 155, LB_SETSEL, true, -1);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdSendRoutes);
    ASSERT_TRUE(TickUntil([] { return !AreUploadsWaiting(); }));

    gUserLevel = 1;
    const std::string lines = FileText(kAllLinesFile), onServer = program.ServerFile(kAllLinesFile);
    ReplaceFile(kShownLinesFile, "12\r\n01201000,the operator's own choice,,,,\r\n");
    ReplaceFile(program.ServerFile(kShownLinesFile), "another");
    MoveFile(onServer, onServer + "~");
    WhenDialogOpens("FETCHRTE", [&](HWND dialog) {
        program.Wait(1);
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(kCmdFetchRoutes);
    EXPECT_EQ(FileText(kAllLinesFile), lines) << "a server without the list takes nothing away";
    EXPECT_TRUE(FileText(kShownLinesFile).starts_with("12\r\n"));
    MoveFile(onServer + "~", onServer);

    for (const char* file : {kAllLinesFile, kShownLinesFile, "01202000.rte"}) DeleteFile(file);
    WhenDialogOpens("FETCHRTE", [&](HWND dialog) {
        program.Wait(1);
        EXPECT_EQ(ItemTexts(dialog, 155), (Texts{kOutward, kHomeward}));
        SendDlgItemMessage(dialog, 155, LB_SETSEL, true, 1);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdFetchRoutes);
    EXPECT_TRUE(TickUntil([] { return FindRoute(kHomeward) != nullptr; }));
}

TEST(RouteDialogs, ADownloadAsksBeforeItReplacesWhatWasChangedHere) {
    BusProgram program;
    const auto press = [](const char* name, int command) {  // for all routes; how many stay chosen
        LRESULT chosen = 0;
        WhenDialogOpens(name, [&](HWND dialog) {
            SendDlgItemMessage(dialog, 155, LB_SETSEL, true, -1);
            ClickItem(dialog, IDOK);
            chosen = SendDlgItemMessage(dialog, 155, LB_GETSELCOUNT);
            EndDialog(dialog, 0);
        });
        GiveCommand(command);
        EXPECT_TRUE(TickUntil([] { return !AreUploadsWaiting() && IsLoginComplete(); }));
        return chosen;
    };
    press("SENDRTE", kCmdSendRoutes);
    RestampRouteFileHeader(kOutward);
    press("FETCHRTE", kCmdFetchRoutes);
    EXPECT_EQ(MessageBoxTexts(), Texts{});
    EXPECT_EQ(FindRoute(kOutward)->header.serial, 1000u);

    Route changed = *FindRoute(kOutward);
    const auto addPoint = [](Route& route) { route.points.push_back(North(5000)); };
    const auto moveStop = [](Route& route) { ++route.stops[1].pointIndex; };
    for (void (*const change)(Route&) : {+addPoint, +moveStop}) {
        MessageBoxTexts().clear();
        QueueFileUploadAs("01201000.rte", "");
        change(changed);  // while it is being sent as it was
        WriteRouteFile("01201000.rte", changed);
        EXPECT_TRUE(TickUntil([] { return !AreUploadsWaiting(); }));
        EXPECT_EQ(press("FETCHRTE", kCmdFetchRoutes), 1);
        EXPECT_EQ(MessageBoxTexts().size(), 1u);
        EXPECT_EQ(FindRoute(kOutward)->points, changed.points);
        EXPECT_EQ(FindRoute(kOutward)->stops, changed.stops);
    }
}

}  // namespace
