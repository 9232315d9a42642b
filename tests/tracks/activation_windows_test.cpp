// The windows that show which tracks are active, and the small ones of the controls panel.
#include <gtest/gtest.h>

#include "alerts/regions/map.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/file.h"
#include "receivers/tsip.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/placement.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tests/support/bus_lines.h"
#include "tests/support/db_client.h"
#include "tests/support/devices.h"
#include "tests/support/gateway.h"
#include "tests/support/other_operator.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/layout_files.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/panel.h"
#include "tracks/replay/replay.h"
#include "tracks/setup/action_window.h"
#include "tracks/track_messages.h"
#include "tracks/track_windows.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

using Texts = std::vector<std::string>;

bool IsEnabled(int button) {
    return IsWindowEnabled(GetDlgItem(gTrackActionWindow, button));
}

TEST(TrackAction, FollowsTheLogInAndWhatIsDoneElsewhere) {
    ProgramWithServer program;
    GiveCommand(kCmdTrackAction);
    ASSERT_TRUE(program.LogIn("omer"));
    const auto states = [] { return PumpMessages(), ItemTexts(gTrackActionWindow, 178); };
    EXPECT_EQ(states(), (Texts{"1", "1", "1"}));
    EXPECT_TRUE(IsEnabled(kActionGoTo));

    WriteHistory("Car1", {FixAtPixel(100, 100, 1000)});
    EXPECT_FALSE(IsEnabled(kActionReplay)) << "not at this level";
    SendMessage(gTrackActionWindow, WM_COMMAND, kActionReplay);
    EXPECT_FALSE(gHistoryMode);

    DeactivateListedTracks();
    EXPECT_EQ(states(), (Texts{"-1", "-1", "-1"}));
    EXPECT_TRUE(IsEnabled(kActionStart) && !IsEnabled(kActionStop));
    ActivateTrack(Live("Car2"));
    EXPECT_EQ(states(), (Texts{"-1", "1", "-1"}));
    ActivateListedTracks();
    EXPECT_EQ(states(), (Texts{"1", "1", "1"}));
    EXPECT_TRUE(IsEnabled(kActionStop) && !IsEnabled(kActionStart));
    program.server.Broadcast(TrackSetupPacket({.name = "Late"}));
    EXPECT_TRUE(TickUntil([&] { return states().size() == 4 && states()[0] == "1"; }));
    ShowTrackOnMap(-1);  // from an alarm whose vehicle is gone
}

TEST(TrackAction, ReplayStartsAtTheFirstRecordOfTheLastDayAndRuns) {
    LoggedInProgram program;
    const uint32_t now = CurrentUnixTime();
    GiveCommand(kCmdTrackAction);
    MoveTrackTo(Live("Car1"), 50, 50, now - 200'000);
    WriteHistory("Car1", {FixAtPixel(100, 100, now - 30), FixAtPixel(200, 100, now - 20),
                          FixAtPixel(300, 100, now - 10), FixAtPixel(400, 100, now - 200'000)});
    ClickItem(gTrackActionWindow, kActionReplay);
    const int replay = FindTrackByName("Car1", kHistoryTrack);
    EXPECT_EQ(gTrackActivity[replay].CurrentFix().time, now - 30);
    EXPECT_TRUE(gReplayWindow);
    RunTrackCommand(kPlayButton);
    RunFor(1500);
    EXPECT_EQ(gTrackActivity[replay].CurrentFix().time, now - 10);

    ClickItem(gToolBarWindow, kToolPinFollow);
    BeginReplay(replay);
    EXPECT_NEAR(MapPixel(gTrackActivity[replay].CurrentFix()).x, gViewWidth / 2, 1);
}

TEST(TrackAction, CallsAUnitByItsRadioAddress) {
    SerialDevice radio(0, kDeviceMpt220);
    RunningProgram program;
    const int van = AddLinkedUnit("Van", 'k', "0012345");
    GiveCommand(kCmdTrackAction);
    ClickItem(gTrackActionWindow, kActionStart);
    RunUntil([&] { return !radio.ReadRaw().empty(); });
    EXPECT_EQ(gTrackActivity[van].sourcePort, 0);
    SendMessage(gTrackActionWindow, WM_COMMAND, kActionRadioText);
    std::string call;
    RunUntil([&] { return (call += radio.ReadRaw()).size() >= 7; });
    EXPECT_EQ(call, HexBytes("02 41 30 30 31 32 03"));
}

TEST(TrackHistory, IsInOrderAfterTheLogOut) {
    LoggedInProgram program;
    for (const uint32_t time : {2000, 1000}) MoveTrackTo(Live("Car1"), time / 10, 100, time);
    GiveCommand(kCmdDisconnect);
    EXPECT_TRUE(std::ranges::is_sorted(ReadHistory("Car1"), {}, &PositionFix::time));
}

TEST(CommStatus, ListsTheActiveTracksAndTheirMenWalk) {
    constexpr int kIcons = 140, kTexts = 147;
    LoggedInProgram program;
    gTrackActivity[Live("Car2")].fixSource = kReceiverNoFix;
    gTrackActivity[Live("Truck1")].fixSource = kReceiverSilent;
    GiveCommand(kCmdQuickStatus);
    const HWND window = gTrackCommStatusWindow;
    Screenshot(window, "TRACKQSTAT");
    EXPECT_EQ(RectHeight(ScreenRectOf(window)), 162);
    EXPECT_EQ(ItemTexts(window, kTexts)[2], "Truck1/1003-VarIP 1003\n<Silent>");
    EXPECT_EQ(ItemTexts(window, kIcons), (Texts{"Man0", "LookMan0", "DeadMan"}));
    MoveTrackTo(Live("Car1"), 100, 100, CurrentUnixTime() + 1);
    PumpMessages();
    SendMessage(window, kTrackChangedMessage, -1);
    EXPECT_EQ(ItemTexts(window, kIcons), (Texts{"Man2", "LookMan1", "DeadMan"}));

    DeactivateTrack(Live("Car1"));
    PumpMessages();
    EXPECT_EQ(RectHeight(ScreenRectOf(window)), 129);
    ActivateTrack(Live("Car1"));
    PumpMessages();
    EXPECT_EQ(RectHeight(ScreenRectOf(window)), 162);
}

TEST(PanelWindows, ThePaletteWorksTheAlertCommands) {
    LoggedInProgram program;
    RunTrackCommand(1161);
    const HWND palette = FindDialog("ALERTSMANAGEMENT");
    ClickItem(palette, 1698);
    EXPECT_TRUE(!gAlertRegionsShown && GetDlgItemText(palette, 1698) == LoadResString(721));
    ClickItem(palette, 1694);
    EXPECT_TRUE(FindDialog("EDITALERT"));
}

TEST(PanelWindows, TheTypedTextGoesToTheApplicationsOfSeveralUnits) {
    LoggedInProgram program;
    bool opened = false;
    WhenDialogOpens("BROADCASTAPP", [&](HWND picker) {
        opened = true;
        ClickItem(picker, IDOK);
        EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), "VER") << "nobody has got it yet";
        SendDlgItemMessage(picker, 155, LB_SELITEMRANGE, TRUE, MAKELPARAM(1, 2));
        ClickItem(picker, IDOK);
        ClickItem(picker, IDCANCEL);
    });
    RunTrackCommand(2259);
    EXPECT_FALSE(opened) << "without a text";
    SetDlgItemText(gTrackControlsWindow, kMessageField, "VER");
    RunTrackCommand(2259);
    EXPECT_TRUE(gTrackActivity[Live("Car1")].messageQueue.empty());
    const auto& message = gTrackActivity[Live("Truck1")].messageQueue.at(0).message;
    EXPECT_EQ(std::string(message.begin(), message.end()), std::string("\xA6").append(9, '\0') + "\x03VER");
}

TEST(GpsControl, SendsTimeAndPositionAndGoesWithItsTrack) {
    SerialDevice receiver(0, kDeviceTsip);
    RunningProgram program;
    const int track = AddActiveTrack("Own", kGpsTrack, 0);
    const auto sentBy = [&](const std::function<void()>& send) {
        receiver.ReadRaw();
        send();
        std::string bytes;
        EXPECT_TRUE(RunUntil([&] { return (bytes += receiver.ReadRaw()).ends_with("\x10\x03"); }));
        return bytes;
    };
    WhenDialogOpens("GPSCTL", [&](HWND dialog) {
        EXPECT_TRUE(sentBy([&] { ClickItem(dialog, 407); }).starts_with("\x10\x2B"));
        WhenDialogOpens("GPSTIME", [](HWND time) {
            EXPECT_EQ(GetDlgItemText(time, 218).size(), 24u);
            ClickItem(time, IDOK);
        });
        EXPECT_EQ(sentBy([&] { ClickItem(dialog, 218); }), sentBy([] { SendTsipGpsTime(0, CurrentUnixTime()); }));
        DeactivateTrack(track);
    });
    OpenTrackControl(gMainWindow, track);
    EXPECT_FALSE(gTrackActivity[track].window);
}

TEST(GpsControl, CopiesTheAlmanacBothWays) {
    SerialDevice receiver(0, kDeviceTsip);
    RunningProgram program;
    const int track = AddActiveTrack("Own", kGpsTrack, 0);
    std::string file;
    for (const auto& [type, count, length] : {std::tuple(3, 1, 37), {2, 32, 66}, {4, 1, 40}, {5, 1, 39}})
        for (int satellite = 1; satellite <= count; ++satellite)
            file +=
                std::string{char(130), char(type), char(count > 1 ? satellite : 0), char(length)}.append(length, 7) +
                char(131);
    WhenDialogOpens("GPSCTL", [&](HWND dialog) {
        AnswerNextMessageBox(IDYES);
        ClickItem(dialog, 361);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, 361)));
        ClickItem(FindDialog("ALMPROG"), 287);
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, 361)));
        EXPECT_EQ(TakeNote(), "Almanac file not updated!");
        ReplaceFile("TSIPALM.DAT", file);
        ClickItem(dialog, 431);
        EXPECT_EQ(TakeNote(), "Almanac successfully loaded from file...");
        ClickItem(dialog, IDCANCEL);
    });
    OpenTrackControl(gMainWindow, track);
}

TEST(SignInfo, LeadsToTheStopAndToItsNextBus) {
    BusProgram program(kServerLevel, {.hebrew = true});
    gNearestTrackOption = 1;
    const GeoPoint stop = North(2000), bus = North(500, 300);
    program.Move("Bus-1", bus);
    AnswerNextFileDialog(std::string(kOutward) + ".rte");
    GiveCommand(kCmdOpenRoute);
    RecentreMap(stop.lat, stop.lon);
    AnswerNextPopupMenu(kCmdSignInfo);
    RightClick(gMainWindow, MapPixelOf(stop.lat, stop.lon));
    EXPECT_EQ(LastPopupMenuCommands(), (std::vector<int>{kCmdSignInfo, kCmdNearestUnits}));
    const HWND window = FindDialog("SIGNINFO");
    EXPECT_EQ(GetDlgItemText(window, 1713) + ' ' + GetDlgItemText(window, 1714), "01201000 103");
    SetDlgItemText(window, 2373, "Bus-1");
    program.commands.clear();
    ClickItem(window, 2373);
    EXPECT_EQ(gMapCentreLat, bus.lat);
    program.Wait(1);
    EXPECT_EQ(program.Commands('p').size(), 1u);
    ClickItem(window, 2375);
    EXPECT_EQ(gMapCentreLat, stop.lat);
}

TEST(PanelButtons, AShortTextIsRelayedAndReported) {
    LoggedInProgram program;
    OpenTcpSocketForPort(0);
    const SOCKET listener = ConnectToLocalPort(LocalSocketAddress(gSubClientListener).port);
    ASSERT_TRUE(TickUntil([] { return gSubClients.size() == 1; }));
    DbClient client;
    client.LogIn();
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    TypeInto(gTrackControlsWindow, kMessageField, "Come back");
    ClickItem(gTrackControlsWindow, kSendShortMessageButton);
    EXPECT_TRUE(gTrackActivity[Live("Car1")].textAckPending);
    std::string heard(135, 0);
    ASSERT_TRUE(TickUntil([&] { return ReceiveFromSocket(listener, heard.data(), heard.size()) > 0; }));
    EXPECT_EQ(heard.substr(0, 25), std::string("x\0Car1", 6).append(9, '\0') + "Come back" + '\0');
    EXPECT_TRUE(std::ranges::any_of(client.TakeLines(), [](const std::string& line) {
        return line.starts_with("$Base-Message,Car1,") && line.find(",Come back,") != line.npos;
    }));
    closesocket(listener);
}

TEST(PanelButtons, TheSchedulePluginGetsTheSchedulesFirst) {
    InstallPlugin("MT");
    BusProgram program;
    const auto schedulesAskedFor = [&] {
        return std::ranges::count_if(program.Received(PacketType::FileRequest), [](const std::string& packet) {
            return packet.find("01201000.sch") != packet.npos;
        });
    };
    const auto before = schedulesAskedFor();
    const auto row = std::ranges::find(TrackCommandTable, 2266, &CommandButton::id) - TrackCommandTable.begin();
    ReplaceFile("own.tlb", std::string{char(row), 0});
    gCurrentLayoutFile = "own.tlb";
    LayoutTrackControlButtons();
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    TakePluginCalls();
    ClickItem(gTrackControlsWindow, 2266);
    EXPECT_EQ(TakePluginCalls("ShowControls"), Texts{"MT ShowControls ''"});
    program.Wait(1);
    EXPECT_EQ(schedulesAskedFor(), before + 1);
}

TEST(PanelButtons, OnlyThoseOfPluginsAndThoseWithoutEffectAreGrey) {
    constexpr int kWithoutEffect[] = {112, 293, 297, 298, 1087, 1135, 1136, 1138, 1158, 1393, 1394, 1397, 1398, 2269};
    constexpr int kOfPlugins[] = {406, 411, 424, 425, 426, 431, 1128, 1144};  // beside those called "Dll"
    LoggedInProgram program;
    for (const ButtonTable table : {ButtonTable(TrackCommandTable), ButtonTable(ReplayCommandTable)}) {
        for (const CommandButton& button : table) {
            const bool grey = button.caption.ends_with("Dll") || std::ranges::count(kWithoutEffect, button.id) ||
                              std::ranges::count(kOfPlugins, button.id);
            EXPECT_NE(IsTrackCommandAvailable(button.id), grey) << button.caption;
        }
    }
}

}  // namespace
