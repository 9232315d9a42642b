// What a unit on a wire reports: every form of position, late and damaged messages, silence and noise.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "model/options.h"
#include "platform/file.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tests/support/unit_line.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"

namespace {

TEST_F(UnitLine, EveryFormOfPositionAnswersTheRequestAndMovesTheTrack) {
    const std::string two = UnitPositionReport(FixAt(50, 50, 60)) + UnitPositionReport(FixAt(90, 50, 50)).substr(10);
    const UnitFix single = FixAt(150, 50, 40), loaded = FixAt(200, 50, 30);
    UnitMessage block = SingleFixMessage(231, 36, loaded);
    const std::pair<UnitMessage, UnitFix> cases[] = {
        {UnitMessageView(two + "rest").copy(), FixAt(90, 50, 50)},
        {SingleFixMessage(110, 26, single), single},
        {BlankUnitMessage(110, 14), single},
        {block, loaded},
        {SingleFixMessage(231, 37, FixAt(250, 50, 20)), loaded},  // no body of that length
        {SingleFixMessage(231, 36, FixAt(250, 50, 99)), loaded},  // from the past
    };
    for (const auto& [message, expected] : cases) {
        QueueUnitMessage(std::string("?"), AckPattern('n', 32), track);
        Deliver(message);
        EXPECT_TRUE(IsAt(expected)) << message.size();
        EXPECT_TRUE(Activity().messageQueue.empty());
    }
    EXPECT_EQ(ReadHistory(gTracks[track].name).size(), 5u);
}

TEST_F(UnitLine, LoadedBlocksCarryScheduleSignalAndAge) {
    gNoContactMinutes = 15;
    UnitMessage schedule = SingleFixMessage(231, 36, FixAt(50, 50));
    schedule[32] = 3;
    const struct {
        int seconds, minutes, flag, age, link;
    } cases[] = {{89, 1, 0, 901, kLinkLost},
                 {270, 5, 1, 900, kLinkOnLine},
                 {-269, -4, 0, 0, kLinkOnLine},
                 {-270, -5, 2, 0, kLinkOnLine}};
    for (const auto& row : cases) {
        PutField<int16_t>(schedule, 34, row.seconds);
        PutField<int32_t>(schedule, 14, row.age);
        Deliver(schedule);
        EXPECT_EQ(Activity().minutesOffSchedule, row.minutes);
        EXPECT_EQ(Activity().offScheduleFlag, row.flag);
        EXPECT_EQ(Activity().linkState, row.link);
    }
    UnitMessage signal = SingleFixMessage(231, 38, {CurrentUnixTime(), 11520123, 12601234});
    PutBytes(signal, 32, "\x04\xB5\x07");
    Deliver(signal);
    EXPECT_TRUE(ReadWholeFile("Skelmar.txt").value_or("").ends_with(";7;-75;11520123;12601234\r\n"));
}

TEST_F(UnitLine, RarerPositionsMoveTheTrackToo) {
    const UnitFix relayed = FixAt(50, 50, 10), radio = FixAt(150, 50);
    UnitMessage record = BlankUnitMessage(215, 120);
    PutBytes(record, 92, UnitPositionReport(relayed).substr(10, 12));
    Deliver(record);
    EXPECT_TRUE(IsAt(relayed));

    gPortSetup[1].deviceCode = kDeviceMap27;
    UnitMessage position = BlankUnitMessage(110, 18);
    position[1] = 'n';
    PutBytes(position, 10, UnitPositionReport(radio).substr(14));
    for (const auto& [time, word] : {std::pair{0u, ":No position"}, {radio.time, ":->New"}, {radio.time, ":->Old"}}) {
        PutField<uint32_t>(position, 2, time);
        DispatchUnitMessage(1, position, track);
        EXPECT_NE(Log().find(word), std::string::npos) << Log();
    }
    EXPECT_TRUE(IsAt(radio));
}

TEST_F(UnitLine, SetupRepliesFillTheTracksWindow) {
    for (const auto& [length, password] : {std::pair{112, 90}, {134, 112}}) {
        UnitMessage reply(length, 'u');
        PutBytes(reply, 0, Bytes(141) + HexBytes("2A 00"));
        PutBytes(reply, password, std::string(18, 'p') + "\xC0\xA8\x01\x0A");
        Activity().awaited.questions.set();
        Deliver(reply);
        const HWND window = FindDialog("GPRSSETTINGS");
        EXPECT_EQ(GetDlgItemText(window, 1051), "0042");
        EXPECT_EQ(GetDlgItemText(window, 1411), std::string(password - 72, 'u'));
        EXPECT_EQ(GetDlgItemText(window, 1706), std::string(18, 'p'));
        EXPECT_EQ(GetDlgItemText(window, 1707), "192.168.1.10");
    }
    Activity().awaited.questions.set();
    Deliver(Bytes(141, 42));
    EXPECT_EQ(unit.Count('j'), 1);
}

TEST_F(UnitLine, ASilentUnitIsLostUntilAFreshFixComes) {
    gNoContactMinutes = 1;
    unit.state.fix = FixAt(50, 50);
    unit.reportsEverySecond = true;
    unit.Run(2000);
    unit.reportsEverySecond = false;
    unit.Run(59000);
    EXPECT_EQ(Activity().linkState, kLinkOnLine);
    EXPECT_EQ(Activity().fixSource, kReceiverSilent);
    unit.Run(3000);
    EXPECT_EQ(Activity().linkState, kLinkLost);
    const PositionFix last = Activity().CurrentFix();
    Deliver(UnitPositionReport({last.time, last.latitude, last.longitude}));
    EXPECT_EQ(Activity().linkState, kLinkLost);
    Deliver(UnitPositionReport(FixAt(150, 50)));
    EXPECT_EQ(Activity().linkState, kLinkOnLine);
    EXPECT_FALSE(Activity().silent);
}

TEST_F(UnitLine, TypeAndLengthChooseTheLogWord) {
    Activity().awaited.questions.set(kEngineType);
    const std::tuple<uint8_t, size_t, const char*> cases[] = {
        {101, 10, "(101)Own vehicle "},      {149, 124, " Event list"},         {149, 125, " New Event list"},
        {149, 491, " Ex Event list"},        {110, 13, " Bad position"},        {110, 18, " Q57 Live Position Block"},
        {234, 40, " New Engine Config Msg"}, {234, 40, " Engine Readings Msg"}, {235, 11, " Engine Readings Msg"},
        {231, 1, "(231)Own vehicle "},       {186, 10, " Ack Cycle GPS"},
    };
    for (const auto& [type, length, ending] : cases) {
        Deliver(Bytes(type, length));
        EXPECT_TRUE(Log().ends_with(ending)) << Log();
    }
    EXPECT_EQ(TakeNote(), "The GPS in the Own vehicle unit was Cycled!!");
}

TEST_F(UnitLine, AMessageWithoutAWholeHeadIsOnlyLogged) {
    ShowTrackStatusPanel(track);
    TakeNote();
    Queue(Bytes(166, 1));
    for (const uint8_t type : {166, 186}) Deliver(Bytes(type, type == 166 ? 1 : 9));
    EXPECT_NE(Log().find("Ack Cycle GPS"), std::string::npos);
    EXPECT_EQ(TakeNote().find("Cycled"), std::string::npos);
    EXPECT_TRUE(FindQueuedUnitMessage(Bytes(166, 1), track));
}

TEST_F(UnitLine, ALateFixOnlyJoinsTheHistoryAndARepeatedBlockNotEvenThat) {
    const UnitFix first = FixAt(100, 100, -1), second = FixAt(200, 100, -2), late = FixAt(300, 100, 60);
    const size_t recorded = ReadHistory(gTracks[track].name).size();
    const std::string block = UnitPositionReport(first) + UnitPositionReport(second).substr(10);
    for (const std::string& report : {block, block, UnitPositionReport(late)}) Deliver(report);
    EXPECT_TRUE(IsAt(second));
    EXPECT_EQ(ReadHistory(gTracks[track].name).size(), recorded + 3);

    // One fix from a wrong clock does not make all that follow late.
    Deliver(UnitPositionReport(FixAt(100, 300, -7200)));
    UnitFix sound;
    for (int minute = 0; minute <= 5; ++minute, AdvanceClock(60'000))
        Deliver(UnitPositionReport(sound = FixAt(400, 100, -3)));
    EXPECT_TRUE(IsAt(sound));
}

TEST_F(UnitLine, WithoutAContactTimeNoUnitIsLost) {
    gNoContactMinutes = 0;
    UnitMessage block = SingleFixMessage(231, 34, FixAt(100, 100));
    PutField<int32_t>(block, 14, 5000);
    Deliver(block);
    EXPECT_EQ(Activity().linkState, kLinkOnLine);
}

TEST_F(UnitLine, NoTypeOrLengthDoesHarm) {
    for (int type = 99; type <= 238; ++type)
        for (const size_t length : {1, 2, 9, 10, 11, 12, 14, 18, 26, 33, 36, 38, 42, 86, 112, 120, 134, 599}) {
            UnitMessage message(length, 0xFF);
            message[0] = uint8_t(type);
            DispatchUnitMessage(0, message, track);
        }
    const UnitFix fix = FixAt(50, 50);
    Deliver(UnitPositionReport(fix));
    EXPECT_TRUE(IsAt(fix));
}

TEST_F(UnitLine, NoiseIsToldEveryHalfMinuteButNotTheFirstTime) {
    for (const auto& [wait, told] : {std::pair{0, false}, {29000, false}, {1000, true}, {1000, false}}) {
        AdvanceClock(wait);
        unit.SendRaw("noise");
        unit.Run(100);
        EXPECT_EQ(TakeNote(), told ? "Expecting ZPU-2000 data; don't understand data" : "");
    }
}

}  // namespace
