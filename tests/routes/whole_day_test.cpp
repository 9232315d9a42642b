// A day and its night on one line, many times as fast: buses that are early, late, missing and on the wrong line, and a
// link that is lost. What the operators, the clients and the route log are told of it, they are told once.
#include <gtest/gtest.h>

#include <map>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/server.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "routes/lines/departures.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "samples/standin/unit_answers.h"
#include "tests/support/bus_lines.h"
#include "tests/support/db_client.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"
#include "unitreports/events/event_codes.h"

namespace {

using Counts = std::map<std::string, int>;

class WholeDay : public testing::Test {
protected:
    WholeDay() {
        gShowRouteSchedAlerts = gLateDepartureAlerts = 1;
        gLateDepartureAlertSeconds = 120;
        client.emplace().LogIn();
    }

    // Lets the time pass in steps, and looks at the lists after each.
    void Until(int hour, int minute) {
        while (CurrentUnixTime() < At(hour, minute)) {
            program.WaitUntil(std::min(At(hour, minute), CurrentUnixTime() + 30));
            Look();
        }
    }

    // Counts the rows that have come. They are known by what they say before the minutes.
    void Look() {
        Counts now;
        for (const auto& [window, list] : {std::pair("ROUTESCHEDALERT", 2345),
                                           {"ROUTESCHEDALERT", 2361},
                                           {"ROUTESCHEDALERT", 2364},
                                           {"DEPARTUREALERT", 2345}})
            if (FindDialog(window))
                for (const std::string& row : ItemTexts(FindDialog(window), list))
                    ++now[Format("%c%d %s", window[0], list, Trimmed(row.substr(0, row.find('('))))];
        for (const auto& [row, count] : now) shown[row] += count - std::min(count, before[row]);
        before = now;
    }

    void Leave(const std::string& bus, const std::string& route) {
        program.StartAndDrive(bus, route, North(route == kOutward ? 600 : 3400));
        Look();
    }

    void Arrive(const std::string& bus, const std::string& route) {
        program.Move(bus, North(route == kOutward ? 4000 : 0));
        program.Event(bus, kRouteEnd, route);
        Look();
    }

    // And again, before the vehicles are back.
    void LoseTheLink() {
        const uint32_t time = CurrentUnixTime();
        for (int loss = 0; loss < 2; ++loss) {
            ASSERT_TRUE(TickUntil([] { return gGatewayLoggedIn; }));
            program.server.DropClients();
            ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
        }
        ASSERT_TRUE(TickUntil(IsLoginComplete));
        SetUnixTime(time);
        program.Wait(1);
        client.emplace().LogIn();
    }

    BusProgram program;
    std::optional<DbClient> client;
    Counts shown, before;
};

TEST_F(WholeDay, EachAlertComesOnce) {
    WriteSchedule(kOutward, {"Bus-1-23:50-23:59-1", "Bus-2-00:20-00:30-1",  // the night
                             "Bus-1-07:00-07:10-1", "Bus-2-07:30-07:40-1", "Bus-1-08:00-08:10-1", "Bus-2-09:00-09:10-1",
                             "Bus-1-10:00-10:10-1", "Bus-2-11:00-11:10-1", "Bus-1-12:00-12:10-1"});
    WriteSchedule(kHomeward, {"Bus-1-07:20-07:30-2", "Bus-2-07:45-07:55-2", "Bus-1-08:30-08:40-2",
                              "Bus-2-09:08-09:18-2", "Bus-1-10:30-10:40-2"});

    // In time, and late.
    Until(7, 0);
    Leave("Bus-1", kOutward);
    Until(7, 10);
    Arrive("Bus-1", kOutward);
    Until(7, 20);
    Leave("Bus-1", kHomeward);
    Until(7, 29);
    Arrive("Bus-1", kHomeward);
    Until(7, 36);
    Leave("Bus-2", kOutward);
    Until(7, 46);
    Arrive("Bus-2", kOutward);  // behind the time of its next departure
    Until(7, 50);
    Leave("Bus-2", kHomeward);
    Until(7, 59);
    Arrive("Bus-2", kHomeward);

    // Nobody drives, either way. The operator finishes the first alert.
    Until(8, 4);
    const HWND alerts = FindDialog("ROUTESCHEDALERT");
    for (int row = 0; row < std::ssize(ItemTexts(alerts, 2345)); ++row)
        if (ItemTexts(alerts, 2345)[row].find("8:00") != std::string::npos) ChooseRow(alerts, 2345, row);
    ClickItem(alerts, 2369);
    Until(8, 36);

    // Early, and at the next stop there is a driver who has the wrong line. His unit says so twice.
    Until(8, 58);
    Leave("Bus-2", kOutward);
    Until(9, 7);
    Arrive("Bus-2", kOutward);
    program.commands.clear();
    for (int copy = 0; copy < 2; ++copy)
        program.Report("Bus-2", SelectionAnswer({kOutward, 0, ClockAt(9, 7), 7, -1}, 1000));
    program.Wait(1);
    Look();
    EXPECT_TRUE(program.UnitHeard("ScRtSelect,01201000,12,1,0,00,7,01202000,0,09:08,09:18"));
    Until(9, 8);
    Leave("Bus-2", kHomeward);
    UnitFix old = program.Vehicle("Bus-2").unit.fix;
    old.time = At(9, 7);
    program.server.SendEvent(program.Vehicle("Bus-2"), UnitEventReport(0, kRouteEnd, kOutward, old));
    program.Wait(1);
    EXPECT_EQ(gTrackActivity[Live("Bus-2")].routeActive, 1) << "that was the end of the run before";
    client->TakeLines();
    program.Event("Bus-2", kRouteLeft, kHomeward);
    Look();
    program.Event("Bus-2", kRouteRegained, kHomeward);
    program.Wait(1);
    const auto count = [](const std::vector<std::string>& lines, const char* words) {
        return std::ranges::count_if(lines, [&](const std::string& line) { return line.find(words) != line.npos; });
    };
    EXPECT_EQ(count(client->TakeLines(), "Leave Event"), 1);
    EXPECT_EQ(count(ReadTextLines("Bus-2.sel").value_or(std::vector<std::string>()), "Leave Event"), 1);
    Until(9, 17);
    Arrive("Bus-2", kHomeward);

    // The link is lost while one bus is under way and the other late.
    Until(10, 0);
    Leave("Bus-1", kOutward);
    Until(10, 3);
    LoseTheLink();
    EXPECT_GT(gTrackActivity[Live("Bus-1")].routeProgress, 0) << "it is still under way";
    EXPECT_TRUE(HasRouteAlert(Live("Bus-2"), kOtherLineAlert)) << "and that has not been finished";
    Until(10, 10);
    Arrive("Bus-1", kOutward);
    Until(10, 30);
    Leave("Bus-1", kHomeward);
    Until(10, 39);
    Arrive("Bus-1", kHomeward);
    program.Move("Bus-2", North(0));
    Until(11, 3);
    LoseTheLink();
    program.Move("Bus-2", North(0));
    Until(11, 8);
    Leave("Bus-2", kOutward);
    Until(11, 18);
    Arrive("Bus-2", kOutward);
    Until(12, 0);
    Leave("Bus-1", kOutward);
    Until(12, 9);
    Arrive("Bus-1", kOutward);

    // The night: late over midnight, and missing.
    SetUnixTime(At(23, 40));
    program.Move("Bus-1", North(0));
    Until(24, 2);
    Leave("Bus-1", kOutward);
    Until(24, 12);
    Arrive("Bus-1", kOutward);
    Until(24, 40);

    Counts expected{{"R2361 01201000, 01202000, Bus-2,  09:07:00", 1}, {"R2364 01202000, Bus-2,  09:08:01", 1}};
    for (const char* run : {"01201000, Bus-2, 7:30:00", "01202000, Bus-2, 7:45:00", "01201000, Bus-1, 8:00:00",
                            "01202000, Bus-1, 8:30:00", "01201000, Bus-2, 11:00:00", "01201000, Bus-1, 23:50:00",
                            "01201000, Bus-2, 0:20:00"})
        for (const char* list : {"R2345 ", "D2345 "}) expected[list + std::string(run) + " ,"] = 1;
    EXPECT_EQ(shown, expected);
}

}  // namespace
