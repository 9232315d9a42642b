// The operator's clock on both sides of a change of summer time.
#include <gtest/gtest.h>

#include <cstdlib>

#include "model/formats.h"
#include "model/options.h"
#include "model/zone.h"
#include "platform/clock.h"
#include "shell/windows/time_picker.h"

namespace {

constexpr uint32_t kOctober = 1792249200, kNovember = 1794744000;  // 17 October 2026, 15:00, and 15 November, 12:00
constexpr uint32_t kFirstHalfPastTwo = 1792888200, kSecondHalfPastTwo = kFirstHalfPastTwo + kSecondsPerHour;

class OperatorsClock : public testing::Test {
protected:
    OperatorsClock() {
        gDateOrderAmerican = gTimeDisplayFlags = 0;
        MoveTo("CET-1CEST,M3.5.0,M10.5.0/3");
        TakeComputerZone();
    }

    static void MoveTo(const char* zone) {
        setenv("TZ", zone, 1);
        SetUnixTime(++now);
        HasComputerZoneChanged();
    }

    static inline uint32_t now = kNovember;
};

TEST_F(OperatorsClock, WhatWasRecordedBeforeTheChangeKeepsItsTime) {
    EXPECT_EQ(FormatHistoryTime(kOctober), "17/10/26 17:00:00 ");
    EXPECT_EQ(FormatHistoryTime(kNovember), "15/11/26 13:00:00 ");
    for (const uint32_t time : {kOctober, kFirstHalfPastTwo, kNovember})
        EXPECT_EQ(ParseHistoryTime(FormatHistoryTime(time)), time);
    EXPECT_EQ(FormatHistoryTime(kFirstHalfPastTwo), FormatHistoryTime(kSecondHalfPastTwo));
    EXPECT_EQ(ParseHistoryTime(FormatHistoryTime(kSecondHalfPastTwo), true), kSecondHalfPastTwo);
    EXPECT_EQ(FormatHistoryTime(*ParseHistoryTime("29/03/26 02:30:00")), "29/03/26 3:30:00 ");

    MoveTo("GMT0BST,M3.5.0/1,M10.5.0");
    TakeComputerZone();
    EXPECT_EQ(FormatTimeOfDay(kOctober, true), "16:00:00 ;") << "the columns of a report stay below each other";
    EXPECT_EQ(FormatTimeOfDay(kNovember, true), "12:00:00 ;GMT");
}

TEST_F(OperatorsClock, AnOffsetOfHisOwnHoldsForAllTimes) {
    gTimeZoneOffset = 3 * kSecondsPerHour;
    for (const uint32_t time : {kOctober, kNovember}) {
        EXPECT_EQ(ZoneOffsetAt(time), gTimeZoneOffset);
        EXPECT_EQ(ParseHistoryTime(FormatHistoryTime(time)), time);
    }
}

TEST_F(OperatorsClock, ACaptionIsReadAsItWasWrittenUntilTheNewZoneIsTaken) {
    const std::string caption = FormatHistoryTime(kNovember);
    MoveTo("EST5EDT,M3.2.0,M11.1.0");
    EXPECT_EQ(ParseHistoryTime(caption), kNovember);
    TakeComputerZone();
    EXPECT_EQ(FormatHistoryTime(kNovember), "15/11/26 7:00:00 ");
}

}  // namespace
