// A unit on a wire: hello, positions, commands and their acknowledgements.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "alerts/events/popups.h"
#include "gateway/login.h"
#include "model/login_state.h"
#include "model/options.h"
#include "platform/file.h"
#include "platform/sound.h"
#include "shell/main_window/commands.h"
#include "shell/view/main_map.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tests/support/unit_line.h"
#include "tracks/controls/controls.h"
#include "tracks/list/list.h"
#include "tracks/setup/action_window.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/ports/binding.h"
#include "unitcommands/texts/message_out.h"

namespace {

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

TEST(OwnVehicle, TakesNoPortThatNobodyHasChosen) {
    StandInUnit first(0), second(1);
    RunningProgram program;
    GiveCommand(kCmdSelfTrack);
    WhenDialogOpens("DIRECTGPSPORT", [](HWND) { DestroyWindow(gSelfTrackWindow); });
    ClickItem(gSelfTrackWindow, kActionStart);
    EXPECT_FALSE(IsTrack(gSelfTrack));
}

TEST(OwnVehicle, IsNamedByItsPortUntilItIsStarted) {
    StandInUnit unit(2);
    LoggedInProgram program;
    unit.MoveTo(FixAt(150, 50));
    unit.Run();
    EXPECT_EQ(TakeNote(), "ZPU Com3 is found, but not set up");
}

TEST(OwnVehicle, ItsReportsDoNotCoverTheLossOfTheGateway) {
    StandInUnit unit;
    LoggedInProgram program;
    StartOwnVehicle(unit);
    HandleGatewayEvent(FD_CLOSE);
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    unit.MoveTo(FixAt(150, 50));
    unit.Run();
    EXPECT_EQ(TakeNote(), "Logged off Automatic by gateway");
    EXPECT_EQ(gTrackActivity[gSelfTrack].CurrentFix().longitude, FixAt(150, 50).longitude)
        << "it has a line of its own";

    RunFor(31000, 500);
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    unit.MoveTo(FixAt(160, 50));
    unit.Run();
    ASSERT_TRUE(IsTrack(gSelfTrack)) << "it goes on when the gateway is back";
    EXPECT_TRUE(gTrackActivity[gSelfTrack].IsOnLine() && gTrackActivity[gSelfTrack].HasFix());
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
    EXPECT_EQ(TakeNote(), "") << "the first time is no retry";
    DequeueAckedUnitMessage(std::string("B\0", 2), track);
    for (int round = 2; round <= 10; ++round) EXPECT_EQ(NextRound(), "AB");
    EXPECT_EQ(TakeNote(), "Retry Message TO: Own vehicle (#18)");
    EXPECT_EQ(Activity().messageQueue.size(), 3u) << "the last has its time for an answer too";
    for (int round = 1; round <= 10; ++round) {
        Activity().lastHeard = GetTickCount();  // else it would not be worth while
        EXPECT_EQ(NextRound(), "C");
    }
    EXPECT_EQ(NextRound(), "");
    EXPECT_TRUE(Activity().messageQueue.empty());

    for (const char* text : {"A", "B", "C"}) Queue(text);
    EXPECT_EQ(NextRound(), "AB");
    DequeueAckedUnitMessage(std::string("A"), track);
    EXPECT_EQ(NextRound(), "BC");
}

TEST_F(UnitLine, ACommandWaitsForTheAnswerToOneThatIsAnsweredAlike) {
    const auto sent = [&] {
        std::string words;
        for (const std::string& command : std::exchange(unit.commands, {}))
            for (const char* word : {"Lock", "Hello"})
                if (command.find(word) != command.npos) words += word;
        return words;
    };
    sent();
    unit.silent = true;
    QueuePacketRelayText(track, "Lock");
    QueuePacketRelayText(track, "Hello");
    unit.Run(50);
    EXPECT_EQ(sent(), "Lock");
    unit.silent = false;
    unit.Run(5000);
    EXPECT_EQ(sent(), "Lock");
    unit.Send(BlankUnitMessage(kPacketRelayType));  // the late answer to the first
    unit.Run(1000);
    EXPECT_EQ(sent(), "Hello");
    EXPECT_TRUE(Activity().messageQueue.empty());
}

TEST_F(UnitLine, StickyCommandsGoOneByOneAndFailTogether) {
    const std::string first = AssembleMessage(kPolygonPointsAckType, "01 @16");
    Queue("A");
    QueueUnitMessage(std::string("P"), first, track, true);
    QueueUnitMessage(std::string("Q"), AssembleMessage(kPolygonPointsAckType, "01 @14 0D 00"), track, true);
    QueueUnitMessage(std::string("R"), AssembleMessage(kPolygonPointsAckType, "02 @16"), track, true);
    EXPECT_EQ(NextRound(), "A");
    DequeueAckedUnitMessage(first, track);
    DequeueAckedUnitMessage(std::string("A"), track);
    EXPECT_EQ(NextRound(), "P");
    EXPECT_EQ(Activity().messageQueue[0].sends, 1);
    AdvanceClock(3'600'000);
    Activity().lastAnswer = GetTickCount();
    EXPECT_EQ(NextRound()[0], 'P') << "to a unit that answers, the rest goes on for as long as it takes";
    Activity().messageQueue[0].sends = 254;
    for (const char* sent : {"P", "R"}) EXPECT_EQ(NextRound(), sent);
    EXPECT_EQ(Activity().messageQueue.size(), 1u);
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
    EXPECT_EQ(TakeNote(), gTracks[track].name + " has refused the vehicle lock");
    EXPECT_FALSE(Activity().regionLock);
    EXPECT_EQ(NextRound(), "");
}

TEST_F(UnitLine, AnUnboundPortTakesOnlyUnitsThatAreSetUp) {
    ClickItem(gSelfTrackWindow, kActionStart);
    EXPECT_FALSE(Activity().IsActive());
    Deliver(std::string("dStranger\0", 10));
    EXPECT_EQ(TakeNote(), "ZPU Stranger is found, but not set up");
    Deliver(std::string("dStranger\0", 10));
    EXPECT_EQ(TakeNote(), "") << "at most every half minute";
    Deliver(Bytes(114));
    unit.MoveTo(FixAt(150, 50));
    unit.Run();
    EXPECT_FALSE(Activity().IsActive()) << "the operator has stopped it";
    Deliver(Bytes(100, 12));
    EXPECT_TRUE(Activity().IsOnLine() && Activity().historyRecording && Activity().longHello);
    EXPECT_EQ(gPortLines[0].boundTrack, track);
}

TEST_F(UnitLine, BindsTheVehicleThatIsSetUpOnItsPort) {
    const int jeep = AddTrack("Jeep", kGpsTrack, kNoSource);
    gTracks[track].port = 5;
    gPortLines[0].boundTrack = -1;
    Deliver(Bytes(100));
    EXPECT_EQ(gPortLines[0].boundTrack, jeep);
}

TEST_F(UnitLine, AnOrderToAVehicleThatHasBeenStoppedIsToldToHaveFailed) {
    Queue("A");
    ClickItem(gSelfTrackWindow, kActionStart);
    unit.Run(40'000);
    EXPECT_EQ(TakeNote(), "");
    unit.Run(16'000);
    EXPECT_EQ(TakeNote(), gTracks[track].name + " has not acknowledged the order");
}

TEST_F(UnitLine, AVehicleThatIsStartedAgainLosesNoOrderWithoutAWord) {
    Queue("A");
    for (int click = 0; click < 2; ++click) ClickItem(gSelfTrackWindow, kActionStart);
    unit.Run();
    EXPECT_TRUE(Activity().IsActive() && Activity().messageQueue.empty());
    EXPECT_TRUE(TakeNote().starts_with(gTracks[track].name + " has not acknowledged the order"));
}

TEST_F(UnitLine, ReleasingAUnitEmptiesItsQueueAndTellsIt) {
    Queue("A");
    ResetUnitPendingList(track);
    EXPECT_TRUE(Activity().messageQueue.empty());
    EXPECT_EQ(NextRound(), "\xCD");
    EXPECT_FALSE(Activity().IsActive());
    EXPECT_EQ(gPortLines[0].boundTrack, -1);
}

TEST_F(UnitLine, AnOrderThatTheLineDoesNotTakeIsNotCalledSent) {
    const HWND window = OpenUnitWindow(track, "INMARSATSETTINGS");
    TypeInto(window, 220, "9");
    TakeNote();
    unit.Unplug();
    ClickItem(window, 265);
    EXPECT_EQ(TakeNote(), "The vehicle is not active.");
    EXPECT_TRUE(Activity().messageQueue.empty());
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

TEST(OwnVehicle, IsServedByAnAdapterThatIsPluggedInAfterTheStartOnceThePortsAreLookedAt) {
    SerialDevice(0, kDeviceUnitLine).Unplug();
    RunningProgram program;
    StandInUnit unit;
    unit.Run(4000);
    EXPECT_EQ(gPortLines[0].handle, kNoSerialHandle) << "another program may want it";
    WhenDialogOpens("PORTCONFIG", [](HWND ports) { ClickItem(ports, IDCANCEL); });
    GiveCommand(kCmdPortSetup);
    EXPECT_TRUE(gTrackActivity[StartOwnVehicle(unit)].IsOnLine());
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
    EXPECT_FALSE(FindDialog("EMERGENCYIN"));

    for (const char* alarm : {"EMERGENCYIN", "ALARMWATCH", "EMERGENCYIN"}) ShowAlertPopup(track, alarm);
    for (const char* alarm : {"EMERGENCYIN", "ALARMWATCH"}) {
        EXPECT_TRUE(gAlarmPending);
        EXPECT_TRUE(DestroyWindow(FindDialog(alarm))) << alarm;
    }
    EXPECT_FALSE(gAlarmPending);

    ShowUnitMessagePopup(track, "Flat tyre");
    DoubleClickRow(FindDialog("MESSAGEIN"), 221, 0);
    unit.Run();
    EXPECT_EQ(unit.Count(112), 2);
}

}  // namespace
