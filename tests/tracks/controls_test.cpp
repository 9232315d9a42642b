// The controls panel: its layouts, which buttons are alive, and what they do, down to a whole day with one vehicle.
#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "integration/plugins/host.h"
#include "model/login_state.h"
#include "model/unit_message.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/replay/replay.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/ports/port_table.h"

namespace {

using Ids = std::vector<int>;

HWND Button(int id) {
    return GetDlgItem(gTrackControlsWindow, id);
}

void Press(int id) {
    ClickItem(gTrackControlsWindow, id);
}

std::string AsText(const ByteWriter& writer) {
    return {writer.bytes.begin(), writer.bytes.end()};
}

void UseLayout(const Ids& rows) {
    ByteWriter slots;
    for (const int row : rows) slots.U16(row);
    ReplaceFile("own.tlb", AsText(slots));
    gCurrentLayoutFile = "own.tlb";
    LayoutTrackControlButtons();
}

Ids EnabledButtons() {
    Ids ids;
    for (const CommandButton& button : TrackCommandTable) {
        if (IsWindowVisible(Button(button.id)) && IsWindowEnabled(Button(button.id))) ids.push_back(button.id);
    }
    std::ranges::sort(ids);
    return ids;
}

// The message for a unit that the server got last.
std::string LastUnitMessage(ProgramWithServer& program) {
    constexpr size_t kPacketHead = 23;
    RunTicks(3);
    const auto packets = program.Received(PacketType::UnitMessage);
    return packets.empty() ? "" : packets.back().substr(kPacketHead);
}

TEST(TrackControls, ALayoutPutsItsButtonsInARow) {
    RunningProgram program;
    UseLayout({8, 37, 6, 0xFFFF, 137, 10});
    RECT follow{}, goTo{}, activate{};
    GetWindowRect(Button(kFollowButton), &follow);
    GetWindowRect(Button(kGoToTrackButton), &goTo);
    GetWindowRect(Button(kActivateButton), &activate);
    EXPECT_EQ(goTo.left - follow.right, 10);
    EXPECT_EQ(activate.left - goTo.right, 2);
    EXPECT_FALSE(gReplayHistoryAllowed);
    UseLayout({59});
    EXPECT_TRUE(gReplayHistoryAllowed);
    EXPECT_FALSE(IsWindowVisible(Button(kFollowButton)));

    HideTrackControlButtons();
    gCurrentLayoutFile = "./own.tlb";
    LayoutTrackControlButtons();
    EXPECT_FALSE(IsWindowVisible(Button(kReplayHistoryButton))) << "a layout's name comes from the server";
    ShowHistoryButtonLayout();
    EXPECT_TRUE(IsWindowVisible(Button(kPlayButton))) << "without history.tlb all replay buttons are shown";
}

TEST(TrackControls, ANarrowWindowCutsNoButton) {
    LoggedInProgram program;
    for (const int width : {960, 1600}) {
        MoveWindow(gMainWindow, 0, 0, width, 540);
        PumpMessages();
        RECT panel{}, follow{};
        GetWindowRect(gTrackControlsWindow, &panel);
        GetWindowRect(Button(kFollowButton), &follow);
        EXPECT_EQ(RectWidth(follow) == 36, width == 1600);
        for (const CommandButton& button : TrackCommandTable) {
            RECT place{};
            GetWindowRect(Button(button.id), &place);
            EXPECT_TRUE(!IsWindowVisible(Button(button.id)) || place.right <= panel.right) << button.caption;
        }
    }
}

TEST(TrackControls, ButtonsAreAliveWhenTheyCanActOnTheSelectedTrack) {
    LoggedInProgram program;
    // Activate, Deactivate, Follow, Live Query, ActivatAll, and two that nothing stands behind.
    UseLayout({10, 11, 8, 1, 26, 3, 136});
    EXPECT_EQ(EnabledButtons(), Ids{1063});
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    const struct {
        int8_t lineState;
        uint8_t linkState;
        bool blocked;
        int plugin;
        Ids enabled;
    } cases[] = {
        {kOnLine, kLinkPoweredOff, false, -1, {171, 173, 179, 1063, 1067}},
        {kOnLine, 1, false, -1, {173}},
        {kOnLine, kLinkOnLine, true, -1, {171, 1063}},
        {kOffLine, kLinkOnLine, false, -1, {171, 1063}},
        {kOnLine, kLinkOnLine, false, 0, {1067}},
    };
    for (const auto& each : cases) {
        TrackActivity& car = gTrackActivity[Live("Car1")];
        std::tie(car.lineState, car.linkState, car.lineBlocked, car.pluginIndex) =
            std::tie(each.lineState, each.linkState, each.blocked, each.plugin);
        RefreshTrackControlButtons();
        EXPECT_EQ(EnabledButtons(), each.enabled);
    }
}

TEST(TrackControls, ActivationStartsAndEndsTheRecordingAndAddsOneHistoryTrack) {
    LoggedInProgram program;
    const int car = Live("Car1"), tracks = gTrackCount;
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    for (int round = 0; round < 2; ++round) {
        Press(kDeactivateButton);
        EXPECT_FALSE(gTrackActivity[car].IsActive() || gTrackActivity[car].HasFix() ||
                     gTrackActivity[car].historyRecording);
        GiveCommand(kDeactivateButton);  // the accelerator does not heed the grey button
        Press(kActivateButton);
        EXPECT_TRUE(gTrackActivity[car].IsOnLine() && gTrackActivity[car].historyRecording);
        EXPECT_EQ(gTrackCount, tracks + 1);
    }
    EXPECT_FALSE(gTrackActivity[tracks].IsActive());

    Press(1064);
    EXPECT_TRUE(std::ranges::none_of(gTrackActivity, &TrackActivity::IsOnLine));
    Press(1063);
    EXPECT_EQ(std::ranges::count_if(gTrackActivity, &TrackActivity::IsOnLine), 3);

    DeactivateTrack(car);
    gTrackActivity[car].lineBlocked = true;
    ActivateTrack(car);
    EXPECT_FALSE(gTrackActivity[car].IsOnLine()) << "another operator follows it alone";

    const int phone = AddTrack("Phone", kDataLinkTrack, -1);
    gTracks[phone].subKind = 'b';
    ActivateTrack(phone);
    EXPECT_FALSE(gTrackActivity[phone].IsOnLine()) << "no modem, no line";
}

TEST(TrackControls, EnterSendsTheTypedText) {
    LoggedInProgram program;
    SendDlgItemMessage(gTrackListWindow, kTrackListBox, LB_SETCURSEL, -1);
    RefreshTrackControlButtons();
    TypeInto(gTrackControlsWindow, kMessageField, "Come back");
    PressKey(VK_RETURN);
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"Choose a vehicle first."});

    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    program.Vehicle("Car1").silent = true;
    TypeInto(gTrackControlsWindow, kMessageField, "Come back");
    PressKey(VK_RETURN);
    const auto& queue = gTrackActivity[Live("Car1")].messageQueue;
    ASSERT_EQ(queue.size(), 1u);
    EXPECT_EQ(UnitMessageView(queue[0].message).text(11, 30), "Come back");

    gTrackActivity[Live("Car1")].linkState = 1;
    RefreshTrackControlButtons();
    PressKey(VK_RETURN);
    EXPECT_EQ(MessageBoxTexts().back(), "The vehicle is not active.") << "he may not have seen that the button is grey";
    gTrackActivity[Live("Car1")].lineBlocked = true;
    PressKey(VK_RETURN);
    EXPECT_EQ(MessageBoxTexts().back(), "Another station follows this vehicle alone.");
    EXPECT_EQ(queue.size(), 1u);
}

TEST(TrackControls, CommandsReachTheUnitInTheirOwnForms) {
    LoggedInProgram program;
    gUnitMessageNumber = 0;
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    program.Vehicle("Car1").silent = true;
    gTrackActivity[Live("Car1")].unitModel = 2;
    gTrackActivity[Live("Car1")].outputsKnown = true;
    ReplaceFile("sound.ini", "1,2,3,513,5,262\r\n");
    const auto command = [](int type, const std::string& body) { return char(type) + std::string(9, 0) + body; };
    const std::pair<int, std::string> cases[] = {
        {407, command(169, std::string(4, 0))},
        {422, command(165, AsText(ByteWriter().U8(5).U8(6).U16(1).U16(2).U16(3).U16(513)))},
        {1123, command(234, std::string("\1\0", 2))},
        {1168, command(190, std::string("\1\0\0\0", 4))},
        {1068, command(148, std::string(21, 'x') + '\0')},
        {1390,
         command(
             132,
             AsText(ByteWriter().U8(0).Text(std::string(21, 'x'), 31).U16(20).U16(4000).U16(50).U16(1000).U16(50)))},
        {1139, command(118, AsText(ByteWriter().U8(1).Text("Njpi328", 9)))},
    };
    for (const auto& [id, message] : cases) {
        SetDlgItemText(gTrackControlsWindow, kMessageField, std::string(21, 'x'));
        RunTrackCommand(id);
        EXPECT_EQ(LastUnitMessage(program), message) << id;
    }
}

TEST(TrackControls, TheLockIsSentAroundTheCarAndItsAnswerIsTheOneAwaited) {
    LoggedInProgram program;
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    RunTrackCommand(1137);
    const TrackActivity& car = gTrackActivity[Live("Car1")];
    const UnitMessageNode queued = car.messageQueue.at(0);
    const UnitMessageView lock(queued.message);
    EXPECT_EQ(std::tuple(lock.text(10, 9), lock.i32(24), lock.u32(32)),
              std::tuple("Njpi328", car.CurrentFix().latitude, 200u));
    EXPECT_EQ(UnitAnswer(lock.bytes(), {}), UnitMessageView(queued.ackPattern).bytes());
}

TEST(TrackControls, AllUnitsArePolledAtMostTwiceAMinute) {
    LoggedInProgram program;
    gTrackActivity[Live("Car2")].linkState = 1;
    for (const auto& [wait, polls] : {std::pair(0, 2u), {20000, 2u}, {11000, 4u}}) {
        RunFor(wait, 500);
        RunTrackCommand(kBroadcastPositionButton);
        RunTicks(6);
        EXPECT_EQ(program.Received(PacketType::UnitMessage).size(), polls);
    }
}

TEST(TrackControls, APluginButtonCallsThePluginOfItsName) {
    LoggedInProgram program;
    static std::vector<std::string> calls;
    const auto record = [](const char* text) { calls.push_back(text); };
    for (const char* name : {"TOW", "PsngrCnt", "Tolmek"})
        gPluginTable.push_back({.name = name, .deliverMessage = record, .showControls = record});
    TrackActivity& car = gTrackActivity[Live("Car2")];
    std::tie(car.driverNumber, car.driverName, car.routeName, car.lineAssigned) = std::tuple(7, "Noa", "18-A", true);

    RunTrackCommand(420);  // needs a track
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    EXPECT_TRUE(calls.size() == 3 && calls[0].starts_with("TrackLastLocation,Car1,"));
    calls.clear();
    // Tow; one that is not loaded; one without a question whether it has controls; the passenger count.
    for (const int id : {420, 416, 424, 1027}) RunTrackCommand(id);
    EXPECT_EQ(calls, (std::vector<std::string>{"Car1", "", "", "LogInLineActive,Car2,7,18-A,Noa"}));
    EXPECT_TRUE(IsTrackCommandAvailable(420) && !IsTrackCommandAvailable(416));
}

TEST(TrackControls, TheLogInMayEndWhileAPluginHearsOfTheChosenVehicle) {
    LoggedInProgram program;
    gPluginTable.push_back({.name = "Asks", .deliverMessage = [](const char*) {
                                if (gGatewayLoggedIn) GiveCommand(kCmdDisconnect);
                            }});
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    EXPECT_EQ(gTrackCount, 0);
}

TEST(TrackControls, CloseEventRemovesOnlyTheCircleAtTheMark) {
    LoggedInProgram program;
    UseLayout({30});
    for (const int x : {100, 300})
        AddRadiusCircle({FixAtPixel(x, 200, 0).latitude, FixAtPixel(x, 200, 0).longitude, 0, 50});
    Click(gMainWindow, {104, 200});
    RefreshTrackControlButtons();  // as anything does that changes the state of a vehicle
    Press(kCloseEventButton);
    RunTrackCommand(kCloseEventButton);
    ASSERT_EQ(gRadiusCircles.size(), 1u);
    EXPECT_EQ(gRadiusCircles[0].longitude, FixAtPixel(300, 200, 0).longitude);
    EXPECT_FALSE(IsWindowEnabled(Button(kCloseEventButton)));
}

TEST(TrackControls, AVehicleIsListedFollowedRecordedAndReplayed) {
    InstallSampleTown();
    LoggedInProgram program;
    const int car = Live("Car1");
    gStateColouringOff = true;
    GiveCommand(kCmdStatusPanel);
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    Press(kFollowButton);
    EXPECT_TRUE(GetWindowText(Button(kFollowButton)).ends_with('*')) << "it looks pressed";
    ChooseRow(gTrackListWindow, kTrackListBox, 1);
    EXPECT_FALSE(GetWindowText(Button(kFollowButton)).ends_with('*'));
    ChooseRow(gTrackListWindow, kTrackListBox, 0);

    const int32_t westEdge = gMainView.westLon;
    for (int step = 1; step <= 12; ++step) {
        AdvanceClock(20000);
        program.server.MoveTrack(program.Vehicle("Car1"),
                                 {CurrentUnixTime(), kDefaultCentreLat, kDefaultCentreLon + step * 1200, 50, 45});
        ASSERT_TRUE(
            TickUntil([&] { return gTrackActivity[car].CurrentFix().longitude == kDefaultCentreLon + step * 1200; }));
    }
    EXPECT_GT(gMainView.westLon, westEdge) << "the map follows";
    const PositionFix last = gTrackActivity[car].CurrentFix();
    const POINT at = MapPixelOf(last.latitude, last.longitude);
    const auto countPixels = [](RECT box, auto matches) {
        int count = 0;
        for (int y = box.top; y < box.bottom; y += 2)
            for (int x = box.left; x < box.right; x += 2) count += matches(ShownPixel(gMainWindow, x, y));
        return count;
    };
    EXPECT_GT(countPixels({at.x - 6, at.y - 6, at.x + 6, at.y + 6},
                          [&](COLORREF shown) { return shown == gTracks[car].color; }),
              3);
    Screenshot(gMainWindow, "followed");
    const std::vector<PositionFix> history = ReadHistory("Car1");
    ASSERT_EQ(history.size(), 13u);

    WhenDialogOpens("HISTORYCLIENTFOUND", [](HWND dialog) {
        ClickItem(dialog, 506);
        ClickItem(dialog, IDOK);
    });
    Press(kReplayHistoryButton);
    const int replay = SelectedTrack();
    ASSERT_EQ(replay, FindTrackByName("Car1", kHistoryTrack));
    EXPECT_FALSE(gTrackStatusWindow);
    EXPECT_EQ(gTrackActivity[replay].CurrentFix(), history[0]);
    Press(kPlayButton);
    RunFor(3000);
    Press(kStopButton);
    EXPECT_EQ(gTrackActivity[replay].CurrentFix(), history[4]);
    Press(1115);
    Screenshot(gMainWindow, "replayed");
    Press(kFastForwardButton);
    EXPECT_EQ(gTrackActivity[replay].CurrentFix(), history.back());
    EXPECT_FALSE(IsWindowEnabled(Button(kForwardButton)));

    Press(kEndReplayButton);
    EXPECT_EQ(SelectedTrack(), car);
    EXPECT_TRUE(gTrackStatusWindow && !gReplayWindow && IsWindowVisible(Button(kLiveQueryButton)));
    EXPECT_EQ(SendDlgItemMessage(gTrackListWindow, kStatusCombo, CB_GETCURSEL), 0);
    MoveTrackTo(car, 50, 50, CurrentUnixTime() + 1);
    EXPECT_EQ(ReadHistory("Car1").size(), 14u) << "the recording goes on";
}

TEST(TrackControls, AListOfTracksEnablesItsButtonsWithoutComplainingOfPorts) {
    LoggedInProgram program;
    GiveCommand(kCmdTrackAction);
    CloseAlarmUserWindow();
    const HWND window = FindDialog("TRACKACTION"), list = GetDlgItem(gTrackListWindow, kTrackListBox);
    const int car = Live("Car1");
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    const auto canActivate = [&] {
        EnableTrackActionButtons(window, list);
        return IsWindowEnabled(GetDlgItem(window, kActivateButton));
    };
    EXPECT_FALSE(canActivate());
    gTrackActivity[car].sourcePort = kNoSource;
    std::tie(gTracks[car].kind, gTracks[car].subKind, gTracks[car].linkType) = std::tuple(kDataLinkTrack, 's', 'k');
    EXPECT_FALSE(canActivate());
    gPortSetup[3].deviceCode = kDeviceMpt220;
    EXPECT_TRUE(canActivate());
    PumpMessages();
    EXPECT_FALSE(gAlarmUserWindow);
}

}  // namespace
