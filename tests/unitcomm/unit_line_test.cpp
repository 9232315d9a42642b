// A unit on a wire: hello, positions, commands and their acknowledgements.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "alerts/events/popups.h"
#include "gateway/link.h"
#include "model/options.h"
#include "platform/file.h"
#include "platform/sound.h"
#include "shell/view/main_map.h"
#include "shell/windows/traffic_log.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/ports/binding.h"
#include "unitcommands/texts/message_out.h"

namespace {

using Texts = std::vector<std::string>;

std::string Bytes(uint8_t type, size_t length = 10) {
    return char(type) + std::string(length - 1, '\0');
}

UnitFix FixAt(int x, int y, int secondsAgo = 0) {
    const PositionFix fix = FixAtPixel(x, y, CurrentUnixTime() - secondsAgo);
    return {fix.time, fix.latitude, fix.longitude, 50, 45};
}

UnitMessage SingleFixMessage(uint8_t type, size_t length, const UnitFix& fix) {
    UnitMessage message = BlankUnitMessage(type, length);
    PutField<uint32_t>(message, 10, fix.time);
    PutField<int32_t>(message, 18, fix.latitude);
    PutField<int32_t>(message, 22, fix.longitude);
    return message;
}

struct UnitLine : testing::Test {
    TrackActivity& Activity() { return gTrackActivity[track]; }
    bool IsAt(const UnitFix& fix) {
        return Activity().CurrentFix() == PositionFix{fix.time, fix.latitude, fix.longitude};
    }
    void Deliver(UnitMessageView message) {
        unit.Send(message);
        unit.Run(50);
    }
    // The types of the commands that arrive in the next five seconds.
    std::string NextRound() {
        unit.commands.clear();
        unit.Run(5000);
        std::string types;
        for (const std::string& command : unit.commands) types += command[0];
        return types;
    }
    void Queue(const std::string& text, bool sticky = false) { QueueUnitMessage(text, text, track, sticky); }
    void Press(int button) {
        SelectTrackInList(track);
        RunTrackCommand(button);
    }
    std::string Log() { return GetWindowText(TrackLogWindow(track)); }

    StandInUnit unit;
    RunningProgram program;
    const int track = StartOwnVehicle(unit);
};

TEST_F(UnitLine, SaysHelloMovesAndGetsATextUntilItAcknowledges) {
    EXPECT_EQ(unit.BaudRate(), 115200u);
    EXPECT_EQ(unit.commands, (Texts{Bytes('d', 2), Bytes(108), Bytes(112), Bytes(108)}));
    EXPECT_TRUE(Activity().IsOnLine());
    EXPECT_TRUE(Activity().listed);

    const UnitFix first = FixAt(100, 100, 10), second = FixAt(300, 200);
    unit.MoveTo(first);
    const std::string frame = EncodeUnitFrame(UnitPositionReport(second));
    unit.SendRaw("noise" + frame.substr(0, 9));
    unit.Run();
    EXPECT_TRUE(IsAt(first));
    unit.SendRaw(frame.substr(9));
    unit.Run();
    EXPECT_TRUE(IsAt(second));
    EXPECT_EQ(Activity().heading, 45);
    EXPECT_EQ(ReadHistory(gTracks[track].name).size(), 2u);

    unit.silent = true;
    OpenMessageOutWindow(track);
    TypeInto(gMessageOutWindow, 221, "Come home");
    ClickItem(gMessageOutWindow, 265);
    for (int sends = 1; sends <= 3; ++sends) {
        unit.Run(50);
        EXPECT_EQ(unit.Count(193), sends);
        unit.Run(4950);
        EXPECT_EQ(unit.Count(193), sends);
    }
    EXPECT_NE(unit.commands.back().find("Come home"), std::string::npos);
    unit.silent = false;
    unit.Run();
    EXPECT_EQ(TakeNote(), "The message was received successfully !!!");
    unit.Run(15000);
    EXPECT_EQ(unit.Count(193), 4);
}

TEST(OwnVehicle, TakesThePanelsCommandsAndIsReportedToClients) {
    StandInUnit unit;
    LoggedInProgram program;
    unit.state.fix = FixAt(50, 50, 10);
    const int track = StartOwnVehicle(unit);
    DbClient client;
    client.LogInAndFollow("Own vehicle");
    unit.MoveTo(FixAt(150, 50));
    unit.Run();
    const Texts lines = client.TakeLines();
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_TRUE(lines[0].starts_with("$P,Own vehicle,")) << lines[0];

    SelectTrackInList(track);
    ASSERT_TRUE(IsWindowEnabled(GetDlgItem(gTrackControlsWindow, kLiveQueryButton)));
    ClickItem(gTrackControlsWindow, kLiveQueryButton);
    unit.Run();
    EXPECT_EQ(unit.Count(112), 2);
}

TEST(OwnVehicle, ItsReportsDoNotCoverTheLossOfTheGateway) {
    StandInUnit unit;
    LoggedInProgram program;
    StartOwnVehicle(unit);
    HandleGatewayEvent(FD_CLOSE);
    ASSERT_TRUE(TickUntil([] { return gTrackCount == 0; }));
    unit.MoveTo(FixAt(150, 50));
    unit.Run();
    EXPECT_EQ(TakeNote(), "Logged off Automatic by gateway");
    EXPECT_EQ(gPortLines[0].boundTrack, -1);
}

TEST(UnitLists, EntriesOfAPluginLeaveTheQueueAsTheUnitStoresThem) {
    InstallPlugin("MessagesDll");
    LoggedInProgram program;
    DbClient client;
    client.LogIn();
    const PluginHost& host = HostOf("MessagesDll");
    const auto allAnswered = [] { return gTrackActivity[FindTrackByName("Car1", kGatewayTrack)].messageQueue.empty(); };

    host.SendListEntry("Car1", 0, 0, "Loaded");
    host.SendListEntry("Car1", 0, 1, "");
    ASSERT_TRUE(TickUntil(allAnswered));
    host.SendResponseListEntry("Car1", 0, 0, 0, "Yes");
    host.SendResponseListEntry("Car1", 1, 0, 0, "");
    ASSERT_TRUE(TickUntil(allAnswered));
    EXPECT_EQ(TakeNote(), "Finish downloading Response List to Unit Car1");
    EXPECT_EQ(client.TakeLines(),
              (Texts{"$K,Car1,3,0", "$K,Car1,3,1", "$Response-List-ACK,Car1,0", "$Response-List-ACK,Car1,1"}));
    const Texts calls = TakePluginCalls();
    for (const char* words : {"Car1, Ack message list", "Car1, Ack response message list"})
        EXPECT_EQ(std::ranges::count_if(calls, [&](auto& call) { return call.find(words) != call.npos; }), 1) << words;
}

TEST_F(UnitLine, TwoCommandsAreUnderWayAndEachIsSentTenTimes) {
    for (const char* text : {"A", "B", "A", "C"}) Queue(text);
    EXPECT_EQ(NextRound(), "AB");
    EXPECT_EQ(TakeNote(), "Retry Message TO: Own vehicle (#2)");
    DequeueAckedUnitMessage(std::string("B\0", 2), track);
    for (int round = 2; round < 10; ++round) EXPECT_EQ(NextRound(), "AB");
    EXPECT_EQ(NextRound(), "ABC");
    DequeueAckedUnitMessage(std::string("C"), track);
    EXPECT_EQ(NextRound(), "");
}

TEST_F(UnitLine, StickyCommandsGoOneByOneAndFailTogether) {
    Queue("A");
    for (const char* text : {"S", "T"}) Queue(text, true);
    Queue("B");
    Queue("U", true);
    EXPECT_EQ(NextRound(), "A");
    DequeueAckedUnitMessage(std::string("S"), track);
    DequeueAckedUnitMessage(std::string("A"), track);
    EXPECT_EQ(NextRound(), "S");
    EXPECT_EQ(Activity().messageQueue[0].retriesLeft, 254);
    Activity().messageQueue[0].retriesLeft = 1;
    EXPECT_EQ(NextRound(), "SB");
    EXPECT_EQ(Activity().messageQueue.size(), 2u);
}

TEST_F(UnitLine, SettingsCommandsAreRecordedForTheOwnerAlone) {
    gLogQueuedMessages = kOptionOn;
    gMessageLogFile = "record.sam";
    QueueUnitMessage(Bytes(141, 3), Bytes(141), track);
    Queue("A");
    EXPECT_EQ(ReadWholeFile("record.sam"), HexBytes("03 00 0A 00") + Bytes(141, 3) + Bytes(141));
    struct stat status {};
    stat("record.sam", &status);
    EXPECT_EQ(status.st_mode & 0077, 0u);
    Deliver(Bytes(141));
    EXPECT_EQ(Activity().messageQueue.size(), 1u);
}

TEST_F(UnitLine, RelayTextsTakeTheFormThatFitsAndAreAcknowledged) {
    unit.commands.clear();
    EXPECT_TRUE(QueuePacketRelayText(track, "hello"));
    EXPECT_TRUE(QueuePacketRelayText(track, std::string(300, 'x')));
    EXPECT_TRUE(QueuePacketRelayMessage(track, 7, "y", true));
    EXPECT_FALSE(QueuePacketRelayText(track, std::string(512, 'x')));
    unit.Run(6000);
    EXPECT_EQ(std::erase(unit.commands, Bytes(166, 12)) + std::erase(unit.commands, Bytes(166) + "\7\1"), 2u)
        << "echoes";
    EXPECT_EQ(unit.commands, (Texts{Bytes(166) + "\5hello", Bytes(166, 12) + "\x2C\x01" + std::string(300, 'x'),
                                    Bytes(166, 11) + "\7\1\2y"}));
}

TEST_F(UnitLine, CaptureLockAndUnlockAreSentUntilTheyAreAnswered) {
    constexpr int kLock = 1137, kUnlock = 1139, kCapture = 1160;
    Deliver(UnitPositionReport(FixAt(50, 50)));
    const std::tuple<int, uint8_t, const char*, bool> cases[] = {
        {kCapture, 103, "Capture Ack from ID: Own vehicle !!", false},
        {kLock, 126, "The entity region Njpi328 was added successfully !!!", true},
        {kUnlock, 118, "Njpi328 was deleted from Own vehicle", false},
    };
    for (const auto& [button, command, note, locked] : cases) {
        Press(button);
        unit.Run();
        EXPECT_EQ(TakeNote(), note);
        EXPECT_EQ(Activity().regionLock, locked);
        unit.Run(11000);
        EXPECT_EQ(unit.Count(command), 1);
    }

    unit.silent = true;
    Press(kLock);
    unit.Run();
    std::string refusal = UnitAnswer(unit.commands.back(), unit.state);
    refusal.replace(0, 3, "\x80ID");
    Deliver(refusal);
    EXPECT_EQ(TakeNote(), "There is no more Space for adding Njpi328\r\n");
    EXPECT_FALSE(Activity().regionLock);
    EXPECT_EQ(NextRound(), "");
}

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
        Deliver(reply);
        const HWND window = FindDialog("GPRSSETTINGS");
        EXPECT_EQ(GetDlgItemText(window, 1051), "0042");
        EXPECT_EQ(GetDlgItemText(window, 1411), std::string(password - 72, 'u'));
        EXPECT_EQ(GetDlgItemText(window, 1706), std::string(18, 'p'));
        EXPECT_EQ(GetDlgItemText(window, 1707), "192.168.1.10");
    }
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
    Deliver(UnitPositionReport(FixAt(90, 50, 61)));
    EXPECT_EQ(Activity().linkState, kLinkLost);
    Deliver(UnitPositionReport(FixAt(150, 50)));
    EXPECT_EQ(Activity().linkState, kLinkOnLine);
    EXPECT_FALSE(Activity().silent);
}

TEST_F(UnitLine, TypeAndLengthChooseTheLogWord) {
    gEngineConfigAwaited = true;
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
    const UnitFix sound = FixAt(400, 100, -3);
    for (const UnitFix& fix : {FixAt(100, 300, -7200), sound}) Deliver(UnitPositionReport(fix));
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

TEST_F(UnitLine, AnUnboundPortTakesOnlyUnitsThatAreSetUp) {
    ClickItem(gSelfTrackWindow, kActionStart);
    EXPECT_FALSE(Activity().IsActive());
    Deliver(std::string("dStranger\0", 10));
    EXPECT_EQ(TakeNote(), "ZPU Stranger is found, but not set up");
    Deliver(Bytes(114));
    EXPECT_FALSE(Activity().IsActive());
    Deliver(Bytes(100, 12));
    EXPECT_TRUE(Activity().IsOnLine() && Activity().historyRecording && Activity().longHello);
    EXPECT_EQ(gPortLines[0].boundTrack, track);
}

TEST_F(UnitLine, ReleasingAUnitEmptiesItsQueueAndTellsIt) {
    Queue("A");
    ResetUnitPendingList(track);
    EXPECT_EQ(NextRound(), "\xCD");
    EXPECT_FALSE(Activity().IsActive());
    EXPECT_EQ(gPortLines[0].boundTrack, -1);
}

TEST_F(UnitLine, AnUnpluggedLineIsJustSilent) {
    Deliver(UnitPositionReport(FixAt(50, 50)));
    unit.Unplug();
    Queue("A");
    RunFor(31000);
    EXPECT_EQ(Activity().fixSource, kReceiverSilent);
}

TEST_F(UnitLine, AnAdapterThatIsPulledOutAndPutBackServesItsVehicleAgain) {
    unit.Unplug();
    RunFor(10000);
    EXPECT_EQ(gPortLines[0].handle, kNoSerialHandle) << "it would come back under another name";
    StandInUnit back;
    back.Run(5000);
    const UnitFix fix = FixAt(50, 50);
    back.MoveTo(fix);
    back.Run();
    EXPECT_TRUE(IsAt(fix));
}

TEST_F(UnitLine, PopupsLeadToTheVehicle) {
    const UnitFix farAway = FixAt(9000, 50);
    Deliver(UnitPositionReport(farAway));
    ShowAlertPopup(track);
    unit.Run(3000);
    EXPECT_GE(GetSoundLog().beeps, 2);
    ClickItem(FindDialog("EMERGENCYIN"), 1437);
    EXPECT_EQ(gMapCentreLon, farAway.longitude);
    EXPECT_FALSE(gAlarmPending);
    ClickItem(FindDialog("EMERGENCYIN"), IDCANCEL);
    EXPECT_EQ(Activity().alertWindowState, 255);

    for (const char* alarm : {"EMERGENCYIN", "ALARMWATCH", "EMERGENCYIN"}) ShowAlertPopup(track, alarm);
    for (const char* alarm : {"EMERGENCYIN", "ALARMWATCH"}) {
        EXPECT_TRUE(IsAlertPopupOpen());
        EXPECT_TRUE(DestroyWindow(FindDialog(alarm))) << alarm;
    }
    EXPECT_FALSE(IsAlertPopupOpen());

    ShowUnitMessagePopup(track, "Flat tyre");
    DoubleClickRow(gUnitMessagePopup, 221, 0);
    unit.Run();
    EXPECT_EQ(unit.Count(112), 2);
}

}  // namespace
