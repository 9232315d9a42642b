// One bus's day, as the planner, the unit, the dispatcher and a database client see it.
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "integration/clients/server.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/testing.h"
#include "routes/exchange/route_dialogs.h"
#include "routes/lines/diagram.h"
#include "routes/local_clock.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "routes/schedules/line_schedule.h"
#include "samples/standin/organisation.h"
#include "samples/standin/unit_answers.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "tests/support/bus_lines.h"
#include "tests/support/db_client.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"
#include "unitreports/events/event_codes.h"

namespace {

class BusDay : public testing::Test {
protected:
    BusDay() {
        // Of the unit's answers every third is lost, and every second comes twice.
        program.Vehicle(kBus).silent = true;
        program.server.onUnitMessage = [this](StandInTrack& bus, std::string_view command) {
            program.commands.emplace_back(command);
            const size_t number = program.commands.size();
            for (int copies = number % 3 == 0 ? 0 : 2 - number % 2; copies > 0; --copies)
                program.server.SendUnitMessage(bus, UnitAnswer(command, bus.unit));
        };
        gShowRouteSchedAlerts = 1;
        client.LogIn();
    }

    TrackActivity& Bus() { return gTrackActivity[Live(kBus)]; }

    void WaitForAllAnswers() {
        for (int second = 0; second < 100 && !Bus().messageQueue.empty(); ++second) program.Wait(1);
        ASSERT_TRUE(Bus().messageQueue.empty());
    }

    std::string LastLine(const std::string& start) {
        std::string last;
        for (const std::string& line : client.TakeLines())
            if (line.starts_with(start)) last = line;
        return last;
    }

    // What a unit would put together from the blocks that it got.
    std::vector<GeoPoint> PointsInUnit() {
        std::map<int, GeoPoint> points;
        for (const UnitMessageView block : program.Commands(kRouteCoordinatesType)) {
            GeoPoint point;
            for (int i = 0; i < block.u8(11); ++i) {
                const bool step = block.u8(10) && i > 0;
                point = step ? GeoPoint{point.lat + block.i16(22 + 4 * i), point.lon + block.i16(24 + 4 * i)}
                             : GeoPoint{block.i32(18 + 8 * i), block.i32(22 + 8 * i)};
                points[block.u16(16) + i] = point;
            }
        }
        std::vector<GeoPoint> inOrder;
        for (const auto& point : points) inOrder.push_back(point.second);
        return inOrder;
    }

    std::set<int> BlocksInUnit(uint8_t type) {
        std::set<int> firstIndexes;
        for (const UnitMessageView block : program.Commands(type)) firstIndexes.insert(block.u16(16));
        return firstIndexes;
    }

    void DrawRoute();

    static constexpr char kBus[] = "Bus-1";
    BusProgram program{kServerLevel, {.hebrew = true}};
    DbClient client;
};

// 29 points, every second of them a stop with a sign, a minute from the one before.
void BusDay::DrawRoute() {
    SetMapScale(4800);
    GiveCommand(kCmdNewRoute);
    const HWND editor = FindDialog("NEWROUTE");
    const auto pixelOf = [](int point) { return POINT{60 + 30 * point, 300}; };
    for (int point = 0; point < 29; ++point) Click(gMainWindow, pixelOf(point));
    ClickItem(editor, 1207);
    for (int stop = 0; stop < 15; ++stop) {
        WhenDialogOpens("POINTDATA", [=](HWND dialog) {
            TypeInto(dialog, 150, Format("Stop %d", stop + 1));
            for (const auto& [id, number] : {std::pair(1009, 101 + stop), {1003, 50}, {1239, stop > 0 ? 60 : 0}})
                TypeInto(dialog, id, std::to_string(number));
            for (const int id : {303, 1330, IDOK}) ClickItem(dialog, id);
        });
        Click(gMainWindow, pixelOf(2 * stop));
    }
    Screenshot(gMainWindow, "bus-day-route");
    AnswerNextFileDialog("01201000.rte");
    WhenDialogOpens("ROUTECONTROL", [](HWND dialog) { ClickItem(dialog, IDOK); });
    ClickItem(editor, 1020);
    ASSERT_EQ(FindRoute(kOutward)->stops.size(), 15u);
}

TEST_F(BusDay, FromThePlannersDeskToTheNextMorning) {
    ASSERT_NO_FATAL_FAILURE(DrawRoute());
    const std::vector<GeoPoint> points = FindRoute(kOutward)->points;
    GiveCommand(kCmdLineDiagram);
    HandleExpLineSchedText("01201000,Bus-1-07:00-07:14-1;***17-4");
    WriteTextLines("01201000.trp", {"17,"});
    program.Move(kBus, points[0]);

    // The planner sends it, and the unit gets it whole.
    WhenDialogOpens("SELECTROUTE", [](HWND dialog) {
        ClickItem(dialog, 3);
        ClickItem(dialog, IDCANCEL);
    });
    ShowSelectRouteDialog(Live(kBus));
    const HWND sender = FindDialog("SELECTROUTELIST");
    for (const int list : {155, 156}) ChooseRow(sender, list, 0);
    WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
    ClickItem(sender, 265);
    ASSERT_NO_FATAL_FAILURE(WaitForAllAnswers());
    EXPECT_EQ(PointsInUnit(), points);
    EXPECT_EQ(BlocksInUnit(kCheckPointsType), (std::set{0, 6, 12}));
    EXPECT_EQ(BlocksInUnit(kBusStopsType), (std::set{0, 10}));
    EXPECT_EQ(ItemTexts(sender, 181)[0], "Bus-1\t1/1\t29/29\t15/15\t15/15");
    ClickItem(sender, IDCANCEL);

    // Five minutes before the departure the diagram shows the bus; at two the driver is reminded, and chooses the
    // route.
    program.WaitUntil(At(6, 56));
    EXPECT_TRUE(Bus().lineAssigned && Bus().routeDirection == kDepartureAnnounced);
    program.WaitUntil(At(6, 58, 30));
    ASSERT_NO_FATAL_FAILURE(WaitForAllAnswers());
    EXPECT_TRUE(program.UnitHeard("AFCT,RouteSelectAlert,01201000,202412310700,"));
    program.Report(
        kBus, SelectionAnswer({kOutward, 0, uint32_t(LocalClockNow()), 0, -1}, FindRoute(kOutward)->header.serial));
    ASSERT_NO_FATAL_FAILURE(WaitForAllAnswers());
    EXPECT_TRUE(program.UnitHeard("ScRtSelect,01201000,") && program.UnitHeard("RunId,17,4,01201000,202412310700"));
    EXPECT_EQ(Bus().routeDepartureTime, ClockAt(7, 0));

    // He leaves two minutes late.
    program.Event(kBus, kRouteStart, kOutward);
    program.WaitUntil(At(7, 2));
    const HWND alerts = FindDialog("ROUTESCHEDALERT");
    ASSERT_EQ(ItemTexts(alerts, 2345).size(), 1u);
    program.Move(kBus, points[3]);
    program.Wait(10);
    EXPECT_EQ(ItemTexts(alerts, 2345)[0], "01201000, Bus-1, 7:00:00 , (2)");
    EXPECT_EQ(FindLineDirection(kOutward)->nextDeparture, kNoFurtherRun);

    // At the sixth stop it is six minutes, which the dispatcher sees and the passengers at the tenth are told.
    program.WaitUntil(At(7, 11));
    program.Move(kBus, points[10]);
    program.Report(kBus, UnitLatenessReport(program.Vehicle(kBus).unit.fix, 6 * 60));
    gDbClients[0].busStopInfo = true;
    program.WaitUntil(At(7, 11, 25));
    EXPECT_EQ(LastLine("$BusStopInfo,110,"),
              Format("$BusStopInfo,110,Harbour line,Stop 15,,071500,,01201000,%d,6,Bus-1,,,,,1,1", At(7, 0)));
    RECT row{};
    SendDlgItemMessage(gDiagramWindow, 2053, LB_GETITEMRECT, 0, &row);
    const int x = row.right - 55 - (RectWidth(row) - 100) * 10 / 28;
    EXPECT_EQ(ShownPixel(GetDlgItem(gDiagramWindow, 2053), x + 24, row.top + 47), RGB(220, 0, 0));
    Screenshot(gDiagramWindow, "bus-day");
    program.WaitUntil(At(7, 12));
    const std::string status = LastLine("$RouteStatus,0,01201000");
    EXPECT_TRUE(status.starts_with("$RouteStatus,0,01201000,F,1,Bus-1,35.") && status.ends_with(",L,6")) << status;

    program.Move(kBus, points.back());
    EXPECT_NEAR(Bus().routeProgress, 100, 0.01);
    program.Event(kBus, kRouteEnd, kOutward);
    program.WaitUntil(At(7, 21));
    EXPECT_EQ(LastLine("$RouteStatus,0,01201000"), "$RouteStatus,0,01201000,F,0");

    // At four the day is cleared away, once.
    program.commands.clear();
    program.Vehicle(kBus).silent = false;
    int ends = 0;
    program.server.onUnitMessage = [&](StandInTrack& track, std::string_view command) {
        ends += track.name == kBus && command.ends_with("TriggerEndOfRoute");
    };
    program.WaitUntil(At(28, 0, 5));
    program.Wait(3);
    EXPECT_EQ(ends, 1);
    EXPECT_TRUE(Bus().routeName.empty() && Bus().routeDepartureTime == 0 && ItemTexts(alerts, 2345).empty());
    EXPECT_FALSE(FileExists("01201000.trp"));
    EXPECT_TRUE(gDiagramWindow && FindLineDirection(kOutward)->nextDeparture == kNoSchedule);
}

}  // namespace
