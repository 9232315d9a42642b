// Whatever report brings a fix: only the latest place moves the vehicle. And what another station has asked a vehicle
// changes nothing here.
#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tests/support/unit_line.h"
#include "tracks/locations/still_in_alerts.h"

namespace {

class LateFixes : public ReportingUnit {
protected:
    GeoPoint East(int metres) const { return {fix.latitude, fix.longitude + int32_t(metres * kUnitsPerMetre)}; }

    UnitFix At(int metres, int secondsAgo, uint8_t speed) const {
        return {CurrentUnixTime() - secondsAgo, East(metres).lat, East(metres).lon, speed, 30};
    }
};

struct FixReport {
    const char* name;
    UnitMessage (*build)(const UnitFix& fix);
};

UnitMessage WithFix(uint8_t type, size_t length, size_t time, size_t latitude, const UnitFix& fix) {
    UnitMessage report = BlankUnitMessage(type, length);
    PutField<uint32_t>(report, time, fix.time);
    PutField<int32_t>(report, latitude, fix.latitude);
    PutField<int32_t>(report, latitude + 4, fix.longitude);
    return report;
}

UnitMessage WarningEvent(const UnitFix& fix) {
    UnitMessage report = UnitMessageView(UnitEventReport(1, 3, "Yard", fix)).copy();
    report[0] = 195;
    return report;
}

UnitMessage RelayedText(const UnitFix& fix) {
    UnitMessage report = WithFix(216, 45, 10, 14, fix);
    PutField<uint16_t>(report, 38, 4);
    PutBytes(report, 41, "Beep");
    return report;
}

constexpr FixReport kReports[] = {
    {"live position", [](const UnitFix& fix) { return UnitMessageView(UnitPositionReport(fix)).copy(); }},
    {"position off schedule", [](const UnitFix& fix) { return SingleFixMessage(110, 26, fix); }},
    {"loaded position", [](const UnitFix& fix) { return SingleFixMessage(231, 36, fix); }},
    {"event", [](const UnitFix& fix) { return UnitMessageView(UnitEventReport(0, 17, "", fix)).copy(); }},
    {"warning event", WarningEvent},
    {"emergency", [](const UnitFix& fix) { return WithFix(134, 32, 10, 18, fix); }},
    {"driver's text", [](const UnitFix& fix) { return WithFix(132, 84, 52, 56, fix); }},
    {"inputs", [](const UnitFix& fix) { return WithFix(199, 42, 14, 18, fix); }},
    {"analogue readings", [](const UnitFix& fix) { return WithFix(199, 52, 12, 16, fix); }},
    {"relayed record", [](const UnitFix& fix) { return WithFix(215, 120, 92, 96, fix); }},
    {"terminal's text", RelayedText},
    {"engine event", [](const UnitFix& fix) { return WithFix(234, 46, 18, 10, fix); }},
    {"engine fault", [](const UnitFix& fix) { return WithFix(234, 38, 18, 10, fix); }},
};

}  // namespace

TEST_F(LateFixes, MoveNeitherADrivingNorAParkedVehicle) {
    gWatchStillInRegion = kOptionOn;
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints(East(0), 300));
    yard.record.stillMinutes = 10;
    AddAlertRegion(yard);
    for (const auto& [speed, quietSeconds] : {std::pair<uint8_t, int>{60, 1}, {0, 20}})
        for (const FixReport& report : kReports) {
            SCOPED_TRACE(std::string(report.name) + (speed > 0 ? ", driving" : ", parked"));
            Send(UnitPositionReport(At(0, 0, speed)));
            AdvanceClock(quietSeconds * 1000);
            const UnitFix newer = At(100, 0, speed);
            Send(report.build(newer));
            const PositionFix current = Activity().CurrentFix();
            EXPECT_EQ(current, (PositionFix{newer.time, newer.latitude, newer.longitude}));
            ASSERT_EQ(Activity().stays.size(), 1u);

            const auto [shownSpeed, heading] = std::pair(Activity().speed, Activity().heading);
            const uint32_t since = Activity().stays[0].since;
            const size_t alerts = ItemTexts(FindDialog("TRACKALERT"), 402).size();
            const UnitFix late = At(5000, 3600, 90);
            UnitFix lost = At(0, 0, 90);
            lost.latitude = lost.longitude = 0;
            for (const UnitFix& fix : {late, lost}) {
                Send(report.build(fix));
                EXPECT_EQ(Activity().CurrentFix(), current);
                EXPECT_EQ(std::pair(Activity().speed, Activity().heading), std::pair(shownSpeed, heading));
                ASSERT_EQ(Activity().stays.size(), 1u);
                EXPECT_EQ(Activity().stays[0].since, since);
                EXPECT_EQ(ItemTexts(FindDialog("TRACKALERT"), 402).size(), alerts);
            }
            EXPECT_GT(std::ranges::count(ReadHistory("Car1"), late.time, &PositionFix::time), 0) << "but they are kept";
            AdvanceClock(2000);
        }
}

TEST_F(LateFixes, AClockOfThisComputerThatIsWrongChangesNothing) {
    gWatchStillInRegion = kOptionOn;
    gNoContactMinutes = 10;
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints(East(0), 300));
    yard.record.stillMinutes = 30;
    AddAlertRegion(yard);
    uint32_t now = CurrentUnixTime();
    const auto report = [&](int metres, int secondsAgo) {
        Send(UnitPositionReport({now - secondsAgo, East(metres).lat, East(metres).lon, 60, 30}));
        return ItemTexts(FindDialog("TRACKALERT"), 402).size();
    };
    for (const int secondsAhead : {0, -360, 900, 3600, -3600}) {
        SCOPED_TRACE(secondsAhead);
        SetUnixTime(now + secondsAhead);
        RunFor(2000, 500);
        EXPECT_EQ(Activity().linkState, kLinkOnLine) << "it has not been silent";
        const size_t alerts = report(5000, 0);
        for (const auto& [metres, secondsAgo, expected] : {std::tuple(0, 0, 1u), {5000, 60, 1u}, {10, 0, 1u}}) {
            AdvanceClock(10'000);
            now += 10;
            EXPECT_EQ(report(metres, secondsAgo), alerts + expected) << metres;
        }
        EXPECT_FALSE(LongStayOf(track));
        Activity().linkState = kLinkLost;
        AdvanceClock(10'000);
        report(20, -10);
        now += 10;
        EXPECT_EQ(Activity().linkState, kLinkOnLine);
    }
}

TEST_F(LateFixes, AnswersToAnotherStationOpenNothingAndAreNotGoneOnWith) {
    const int other = Live("Car2");
    ReplaceFile("messages", "0,Loaded\r\n");
    const HWND events = OpenUnitWindow(other, "EVENTLIST");
    const auto page = [&](uint8_t type, size_t length, uint8_t count) {
        UnitMessage report = BlankUnitMessage(type, length);
        report[10] = count;
        for (size_t at = 12; at + 4 <= length; at += 4) PutField<uint32_t>(report, at, fix.time);
        return report;
    };
    Settle();
    for (const uint8_t type : {120, 129, 146, 150}) Commands(type);
    for (const UnitMessage& answer : {page(149, 124, 8), page(149, 12 + 17 * 28, 17), page(149, 14 + 17 * 36, 17),
                                      page(151, 126, 0), page(136, 124, 8), page(122, 120, 9), page(117, 48, 1),
                                      page(199, 42, 1), page(234, 40, 1), page(233, 14, 0)}) {
        SCOPED_TRACE(int(answer[0]));
        Send(answer);
        for (const uint8_t type : {120, 129, 146, 150}) EXPECT_TRUE(Commands(type).empty()) << int(type);
        for (const char* name : {"MESSAGELIST", "ZPUREGIONSTATUS", "INPUTSTATUS", "INPUT4000STATUS", "ENGINECONFIG1708",
                                 "TEMPLOG", "FETCHFINISH"})
            EXPECT_FALSE(FindDialog(name)) << name;
        EXPECT_TRUE(ItemTexts(events, 155).empty());
    }
}
