// Departures of the night, at the moments at which clocks and dates go wrong.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "base/files.h"
#include "base/scan.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/zone.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "routes/lines/departures.h"
#include "routes/local_clock.h"
#include "routes/schedules/line_schedule.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "tests/support/bus_lines.h"
#include "tests/support/db_client.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"

namespace {

constexpr int kHour = 3600, kMinute = 60;

struct Night {
    const char* name;
    const char* zone;
    uint32_t evening;  // midnight before it, local time, as universal seconds
    int offset, offsetAfter;
};

const Night kNights[] = {
    {"New Year", "UTC0", 1735603200, 0, 0},
    {"before 29 February", "UTC0", 1709078400, 0, 0},
    {"spring", "CET-1CEST,M3.5.0,M10.5.0/3", 1743206400 - kHour, kHour, 2 * kHour},
    {"autumn", "CET-1CEST,M3.5.0,M10.5.0/3", 1761350400 - 2 * kHour, 2 * kHour, kHour},
};

class HardMoments : public testing::TestWithParam<Night> {
protected:
    ~HardMoments() override { unsetenv("TZ"); }
};

TEST_P(HardMoments, TheNightsDeparturesStandAndAreWatched) {
    const Night& night = GetParam();
    BusProgram program(kServerLevel);
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 120;
    setenv("TZ", night.zone, 1);
    const auto at = [&](int hour, int minute, int second = 0) {
        return night.evening + hour * kHour + minute * kMinute + second;
    };
    SetUnixTime(at(22, 0));
    TakeComputerZone();
    ASSERT_EQ(gTimeZoneOffset, night.offset);
    WriteSchedule(kOutward,
                  {"Bus-2-00:20-00:30-1", "Bus-2-02:30-02:40-1", "Bus-1-03:30-03:40-1", "Bus-1-21:00-21:10-1"});
    const auto next = [] {
        CheckLineDeparturesNow();
        const LineDirection& way = *FindLineDirection(kOutward);
        return std::pair(way.nextDeparture, way.nextVehicle);
    };
    DbClient client;
    client.LogIn();

    for (const uint32_t time : {at(22, 1), at(23, 59, 50), at(24, 0, 10), at(24, 15)}) {
        program.WaitUntil(time);
        EXPECT_EQ(next(), std::pair(int64_t{at(24, 20)}, std::string("Bus-2")));
    }
    program.Report("Bus-2", SelectionAnswer({kOutward, 0, uint32_t(LocalClockNow()), 7, -1}, 1000));
    program.Wait(1);
    EXPECT_TRUE(program.UnitHeard("ScRtSelect,01201000,12,1,0,00,7,01201000,0,00:20,00:30"));
    for (int minute = 16; minute < 24; ++minute) program.WaitUntil(at(24, minute));
    EXPECT_EQ(ItemTexts(FindDialog("ROUTESCHEDALERT"), 2345).size(), 1u);

    // The computer's clock is set back by an hour and forward again.
    for (const int hour : {23, 24}) {
        program.WaitUntil(at(hour, 25));
        next();
        EXPECT_EQ(ItemTexts(FindDialog("ROUTESCHEDALERT"), 2345).size(), 1u);
    }

    // In spring the hour from 02:00 does not come, and in autumn it comes twice, with its buses once.
    const int change = night.offsetAfter - night.offset;
    const std::pair atHalfPastTwo(int64_t{at(26, 30)}, std::string("Bus-2"));
    const std::pair atHalfPastThree(int64_t{at(27, 30) - change}, std::string("Bus-1"));
    client.TakeLines();
    program.WaitUntil(at(25, 50));
    EXPECT_EQ(next(), change > 0 ? atHalfPastThree : atHalfPastTwo);
    program.WaitUntil(at(26, 20) - std::min(change, 0));
    EXPECT_EQ(next(), change == 0 ? atHalfPastTwo : atHalfPastThree);
    EXPECT_EQ(ParseScheduledRun("Bus-2-02:30-02:40-1")->IsOver(), change != 0);
    EXPECT_EQ(gTimeZoneOffset, night.offsetAfter);

    // At 04:00 the next day begins.
    const uint32_t four = at(28, 0) - change;
    program.WaitUntil(four - 1);
    EXPECT_NE(next().first, kNoSchedule);
    program.WaitUntil(four + 5);
    EXPECT_EQ(next().first, kNoSchedule);
    WriteSchedule(kOutward, {"Bus-1-04:30-04:40-1"});
    EXPECT_EQ(next().first, four + 30 * kMinute);
    int told = 0;
    for (const std::string& line : client.TakeLines())
        told += line.starts_with(Format("$SETREGION,%d.00,", night.offsetAfter / kHour));
    EXPECT_EQ(told, night.offset != night.offsetAfter);
}

TEST(NightRuns, OneThatADriverTookIsNotExpectedAgainTheNextNight) {
    BusProgram program(kServerLevel);
    program.WaitUntil(At(24, 30));
    WriteTodaySchedule(Live("Bus-1"), kOutward, LocalClockNow());
    EXPECT_EQ(RunsOfRoute(kOutward)->size(), 1u);
    program.WaitUntil(At(28, 5));
    EXPECT_TRUE(RunsOfRoute(kOutward)->empty());
}

TEST(NightRuns, AScheduleThatArrivesAtNightIsThereInTheMorning) {
    BusProgram program(kServerLevel);
    DbClient client;
    client.LogIn();
    const auto dateTold = [&] {
        std::string line = client.Ask("$ReqRouteSched,0,01201000,F");
        while (!line.starts_with("$RouteSched,")) line = client.NextLine();
        return line.substr(25, 10);
    };
    WriteSchedule(kOutward, {"Bus-1-23:00-23:10-1"});
    program.WaitUntil(At(24, 30));
    EXPECT_EQ(dateTold(), "12-31-2024");
    HandleExpLineSchedText("01201000,Bus-1-02:30-02:40-1,Bus-2-07:00-07:10-1");
    EXPECT_EQ(dateTold(), "01-01-2025");
    for (const auto& [now, next] : {std::pair(At(24, 31), At(26, 30)), {At(28, 5), At(31, 0)}}) {
        program.WaitUntil(now);
        CheckLineDeparturesNow();
        EXPECT_EQ(FindLineDirection(kOutward)->nextDeparture, next);
    }
}

TEST(NightRuns, AScheduleCountsForOperatorsWithEitherOrderOfTheDate) {
    BusProgram program(kServerLevel);
    SetUnixTime(At(24 * 91 + 10, 0));
    WriteTextLines("01201000.sch", {"04/01/25", "Bus-1-11:00-11:10-1"});
    for (const bool monthFirst : {false, true}) {
        gDateOrderAmerican = monthFirst;
        EXPECT_EQ(RunsOfRoute(kOutward)->size(), 1u);
    }
}

INSTANTIATE_TEST_SUITE_P(Nights, HardMoments, testing::ValuesIn(kNights),
                         [](const auto& night) { return std::to_string(night.index); });

}  // namespace
