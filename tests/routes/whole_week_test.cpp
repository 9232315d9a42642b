// A week of buses, and of a lorry that crosses a region, by the clocks of a town that has summer time. Each of its days
// must bring the same alerts and departures at the same local times, whatever night lies in it.
#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <map>
#include <set>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/zone.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "routes/schedules/late_lines.h"
#include "samples/standin/unit_answers.h"
#include "tests/support/bus_lines.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"
#include "tracks/locations/still_in_alerts.h"
#include "unitreports/events/event_codes.h"

namespace {

using Counts = std::map<std::string, int>;

constexpr int kDays = 7;
constexpr int kDispatcherLevel = 3;
constexpr uint8_t kTerminalText = 216;
constexpr char kLorry[] = "Truck1";

struct FirstDay {
    const char* name;
    int year, month, day;
};

void PrintTo(const FirstDay& week, std::ostream* out) {
    *out << week.name;
}

class WholeWeek : public testing::TestWithParam<std::tuple<FirstDay, int>> {
protected:
    WholeWeek() : program(std::get<int>(GetParam())) {
        setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
        gShowRouteSchedAlerts = gLateDepartureAlerts = gShowLateEarlyWindow = 1;
        gLateDepartureAlertSeconds = 480;  // a dispatcher is told no earlier
        gWatchStillInRegion = kOptionOn;
        AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints(North(0, 9000), 300));
        yard.record.stillMinutes = 60;
        AddAlertRegion(yard);
        WriteTextLines("server/schedules.txt",
                       {Format("%s,Bus-2-04:30-04:40-1,Bus-1-07:00-07:10-1,Bus-1-23:50-23:59-1,Bus-2-00:20-00:30-1,"
                               "Bus-2-03:30-03:40-1",
                               kOutward),
                        Format("%s,Bus-2-07:30-07:40-2,Bus-1-03:05-03:15-2", kHomeward)});
        SetUnixTime(TimeOf(0, 3, 50));
        TakeComputerZone();
    }

    ~WholeWeek() override { unsetenv("TZ"); }

    static uint32_t TimeOf(int day, int hour, int minute) {
        const FirstDay& first = std::get<FirstDay>(GetParam());
        std::tm local{};
        local.tm_year = first.year - 1900;
        local.tm_mon = first.month - 1;
        local.tm_mday = first.day + day;
        local.tm_hour = hour;
        local.tm_min = minute;
        local.tm_isdst = -1;
        return uint32_t(std::mktime(&local));
    }

    // Lets the time pass. All vehicles report, and each time there also comes what the lorry sent from far away an hour
    // ago.
    void Until(int hour, int minute) {
        const uint32_t end = TimeOf(day, hour, minute);
        while (CurrentUnixTime() < end) {
            program.WaitUntil(std::min(end, CurrentUnixTime() + 1800));
            for (const char* name : {"Bus-1", "Bus-2", kLorry}) {
                UnitFix fix = program.Vehicle(name).unit.fix;
                fix.time = CurrentUnixTime();
                program.server.MoveTrack(program.Vehicle(name), fix);
            }
            program.Report(kLorry, UnitPositionReport({CurrentUnixTime() - 3600, North(0).lat, North(0).lon}));
            Look();
        }
    }

    // Ten minutes on the way.
    void Drive(int hour, int minute, const std::string& bus, const std::string& route) {
        const bool out = route == kOutward;
        Until(hour, minute);
        program.StartAndDrive(bus, route, North(out ? 600 : 3400));
        program.WaitUntil(CurrentUnixTime() + 10);
        Look();
        Until(hour, minute + 5);
        const UnitFix fix = program.Vehicle(bus).unit.fix;
        const std::string text = Format("x,Late Departure,%s,%c,1,a,b,0,6", route, out ? 'F' : 'R');
        program.Report(bus, Report(kTerminalText)
                                .U32(fix.time)
                                .U32(fix.latitude)
                                .U32(fix.longitude)
                                .F64(0)
                                .F64(0)
                                .U16(text.size())
                                .U8(0)
                                .Bytes(text)
                                .bytes);
        Look();
        Until(hour, minute + 9);
        Move(bus, North(out ? 4000 : 0));
        program.Event(bus, kRouteEnd, route);
        Look();
    }

    void Move(const std::string& vehicle, GeoPoint place) {
        program.Move(vehicle, place);
        Look();
    }

    // Notes what is new, with its local time. The rows are known by what they say before the minutes and the date.
    void Look() {
        Counts now;
        const auto count = [&](HWND window, int list, const char* end) {
            if (!window) return;
            for (const std::string& row : ItemTexts(window, list)) ++now[Trimmed(row.substr(0, row.find(end)))];
        };
        for (const int list : {156, 2345, 2360, 2361, 2363, 2364}) count(FindDialog("ROUTESCHEDALERT"), list, ", (");
        for (const int list : {156, 2345}) count(FindDialog("DEPARTUREALERT"), list, ", (");
        count(FindDialog("TRACKALERT"), 402, " at ");
        count(gLateLinesWindow, 155, " Line");
        count(gStillInAlertsWindow, 155, "\t");

        const std::time_t time = CurrentUnixTime();
        std::tm local{};
        localtime_r(&time, &local);
        for (const auto& [row, number] : now)
            if (number > before[row])
                seen[Format("%02d:%02d %s", local.tm_hour, local.tm_min, row)] += number - before[row];
        before = now;
        for (const std::string& command : program.commands)
            if (const size_t at = command.find("RouteSelectAlert"); at != command.npos)
                offered.insert(command.substr(at, 38));
        program.commands.clear();
    }

    BusProgram program;
    int day = 0;
    Counts seen, before;
    std::set<std::string> offered;
};

TEST_P(WholeWeek, HasTheSameAlertsAndDeparturesOnEachDay) {
    for (day = 0; day < kDays; ++day) {
        Until(4, 29);
        Drive(4, 30, "Bus-2", kOutward);
        Until(6, 59);
        Drive(7, 0, "Bus-1", kOutward);
        Until(7, 29);
        Until(7, 38);
        Drive(7, 40, "Bus-2", kHomeward);

        Until(22, 30);
        Move(kLorry, North(0, 9000));
        Until(23, 49);
        Drive(23, 50, "Bus-1", kOutward);
        Until(24, 19);
        Until(24, 28);  // and nobody drives

        Until(27, 4);
        Drive(27, 5, "Bus-1", kHomeward);
        Move(kLorry, North(0, 5000));
        Until(27, 29);
        Until(27, 38);
        Drive(27, 40, "Bus-2", kOutward);
    }

    const bool isDispatcher = std::get<int>(GetParam()) == kDispatcherLevel;
    Counts expected, runs;
    for (const char* late :
         {"07:38 01202000, Bus-2, 7:30:00", "00:28 01201000, Bus-2, 0:20:00", "03:38 01201000, Bus-2, 3:30:00"})
        expected[late] = 2 * kDays;  // in two windows
    for (const char* report : {"04:35 Bus-2 ==> 4:35:00", "07:05 Bus-1 ==> 7:05:00", "07:45 Bus-2 ==> 7:45:00",
                               "23:55 Bus-1 ==> 23:55:00", "03:10 Bus-1 ==> 3:10:00", "03:45 Bus-2 ==> 3:45:00"})
        expected[report] = kDays;
    expected["23:30 Truck1"] = kDays;  // it has stayed for an hour
    if (isDispatcher) expected["22:30 Truck1 entered Yard"] = expected["03:14 Truck1 exited Yard"] = kDays;
    EXPECT_EQ(seen, expected);

    for (const std::string& run : offered) ++runs[run.substr(17, 9) + run.substr(34)];
    Counts allRuns;
    for (const char* run : {"01201000,0430", "01201000,0700", "01202000,0730", "01201000,2350", "01201000,0020",
                            "01202000,0305", "01201000,0330"})
        allRuns[run] = kDays;
    EXPECT_EQ(runs, isDispatcher ? Counts() : allRuns);
}

INSTANTIATE_TEST_SUITE_P(Weeks, WholeWeek,
                         testing::Combine(testing::Values(FirstDay{"usual", 2025, 5, 12},
                                                          FirstDay{"spring", 2025, 3, 26},
                                                          FirstDay{"autumn", 2025, 10, 22}),
                                          testing::Values(kServerLevel, kDispatcherLevel)),
                         [](const auto& week) {
                             return std::string(std::get<FirstDay>(week.param).name) +
                                    (std::get<int>(week.param) == kDispatcherLevel ? "Dispatcher" : "Server");
                         });

}  // namespace
