// Real plug-in libraries in the running program: which are loaded, and when they are called.
#include "integration/plugins/host.h"

#include <gtest/gtest.h>

#include "base/scan.h"
#include "model/login_state.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "requests/plugins/lifecycle.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/notes.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "tests/support/db_client.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/replay/replay.h"
#include "tracks/setup/server_tracks.h"

namespace {

using Calls = std::vector<std::string>;

// Whether the map's tool tip shows after the pointer has rested on the pixel.
bool Hover(int x, int y) {
    SendMessage(gMainWindow, WM_MOUSEHOVER, 0, MAKELPARAM(x, y));
    return std::ranges::any_of(ChildWindows(gMainWindow),
                               [](HWND child) { return GetClassName(child) == "RFTooltip" && IsWindowVisible(child); });
}

TEST(Plugins, AreLoadedOnceInTheOrderOfTheirNamesAndOtherLibrariesAreNot) {
    const std::string longName(35, 'z');
    for (const std::string name : {"Ruler", "Ruler.old", "Lost.old", "alpha", longName.c_str()}) InstallPlugin(name);
    InstallPlugin("Beta", "stranger");
    ReplaceFile("Broken.dll", "no library");
    ReplaceFile("Half.dll", ReadWholeFile(BuildPath("plugins/probe.dll")).value().substr(0, 4096));
    RunningProgram program;

    Calls loaded;
    for (const PluginRecord& plugin : gPluginTable) loaded.push_back(plugin.name + " " + plugin.prefix);
    EXPECT_EQ(loaded, (Calls{"alpha alpha", "Ruler Ruler", longName.substr(0, 29) + " zzzzzzzzz"}));
    EXPECT_EQ(TakePluginCalls("Initialize"),
              (Calls{"alpha Initialize known", "Ruler Initialize known", longName + " Initialize unknown"}));
    EXPECT_EQ(TakeNote(), "");
    program.Stop();
    EXPECT_EQ(TakePluginCalls("Cleanup"), (Calls{"alpha Cleanup", "Ruler Cleanup", longName + " Cleanup"}));
}

TEST(Plugins, FollowTheLogInAndTheTimeZone) {
    InstallPlugin("P");
    LoggedInProgram program;
    Calls calls = TakePluginCalls("DBLogin SetParentWindow SetGMTOffset Reset");
    ASSERT_EQ(calls.size(), 3u);
    std::sort(calls.begin() + 1, calls.end());
    EXPECT_EQ(calls, (Calls{"P DBLogin Acme dana 3", Format("P SetGMTOffset %d", gTimeZoneOffset / 3600),
                            Format("P SetParentWindow %u", HandleNumber(gMainWindow))}));

    gTimeZoneOffset = -3 * 3600 - 1800;
    TellPluginsZoneOffset();
    setenv("TZ", "CET-1", 1);  // summer time begins or ends
    AdvanceClock(1000);
    RunTicks(2);
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_EQ(TakePluginCalls("SetGMTOffset Reset"), (Calls{"P SetGMTOffset -3", "P SetGMTOffset 1", "P Reset"}));

    DeleteFile(program.ServerFile("settings"));
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(TakePluginCalls("SetGMTOffset"), Calls{Format("P SetGMTOffset %d", gTimeZoneOffset / 3600)});
}

TEST(Plugins, AreToldWithTheClientsOfALostLinkAndItsReturn) {
    InstallPlugin("P");
    LoggedInProgram program;
    DbClient client;
    client.LogIn();
    TakePluginCalls();
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_EQ(TakePluginCalls("DBLogin Reset"), Calls{"P Reset"});
    EXPECT_EQ(client.NextLine(), "$O,logoff");
    EXPECT_EQ(client.NextLine(), DbClient::kClosed);

    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(TakePluginCalls("DBLogin Reset"), Calls{"P DBLogin Acme dana 3"});
    DbClient again;
    again.LogIn();
    EXPECT_EQ(again.Ask("$GetClientName"), "$ClientName,Acme,dana,secret,");
}

TEST(Plugins, TheFirstThatTakesAUnitMessageKeepsItFromTheOthersAndFromTheProgram) {
    for (const char* name : {"A", "B", "C"}) InstallPlugin(name);
    LoggedInProgram program;
    const auto& queue = gTrackActivity[Live("Car1")].messageQueue;
    program.Vehicle("Car1").silent = true;

    // The acknowledgement of a text; its last byte says which plug-in takes it.
    const auto acknowledge = [&](uint8_t number, char taker) {
        HostOf("A").SendFreeMessage("Car1", number, "Hello");
        program.server.SendUnitMessage(program.Vehicle("Car1"), "\x85" + std::string(9, '\0') + char(number) + taker);
        EXPECT_TRUE(
            TickUntil([] { return ReadWholeFile("calls.txt").value_or("").find("Car1 133") != std::string::npos; }));
        return TakePluginCalls("DeliverCmdFromZPU");
    };
    EXPECT_EQ(acknowledge(1, 0).size(), 3u);
    EXPECT_TRUE(queue.empty());
    EXPECT_EQ(acknowledge(2, 'B'), (Calls{"A DeliverCmdFromZPU Car1 133 12", "B DeliverCmdFromZPU Car1 133 12"}));
    EXPECT_EQ(queue.size(), 1u);
}

TEST(Plugins, HearOfPositionsAndEvents) {
    InstallPlugin("RtMgr");
    LoggedInProgram program;
    const auto callsUntil = [](const char* text) {
        EXPECT_TRUE(TickUntil([&] { return ReadWholeFile("calls.txt").value_or("").find(text) != std::string::npos; }))
            << text;
        return TakePluginCalls("Message SetTempException");
    };
    TakePluginCalls();
    const UnitFix fix{CurrentUnixTime() + 5, gMapCentreLat, gMapCentreLon};
    program.server.MoveTrack(program.Vehicle("Car2"), fix);
    EXPECT_EQ(callsUntil("Message $S,Car2,").size(), 1u);

    // The route manager gets an event a second time, for itself.
    program.server.SendEvent(program.Vehicle("Car1"), UnitEventReport(9, 23, "2:41.5", fix));
    const Calls calls = callsUntil("SetTempException Car1 2 23 41.5 0");
    EXPECT_EQ(std::ranges::count_if(calls, [](const std::string& call) { return call.find(",E,") != call.npos; }), 2);
}

TEST(Plugins, DrawInTheLayerTheyAskedFor) {
    InstallPlugin("P");
    RunningProgram program;
    const PluginHost& host = HostOf("P");
    const PluginModule self = host.GetModuleByName("p");
    const auto repaint = [&](const PluginRect* part) {
        TakePluginCalls();
        host.InvalidateMap(part);
        PumpMessages();
        return TakePluginCalls();
    };
    const PluginRect streets{-1, -1, -1, -1}, corner{0, 0, 30, 30};
    const std::string newView = Format("P NewView %d %d", gViewWidth, gViewHeight);

    EXPECT_EQ(host.RegisterDraw(self, kPluginOverMap), 77);
    EXPECT_EQ(repaint(&corner), Calls{"P Draw over 30"});
    EXPECT_EQ(repaint(nullptr), Calls{Format("P Draw over %d", gViewWidth)});
    host.RegisterDraw(self, kPluginInMap);
    EXPECT_EQ(repaint(nullptr), Calls{});
    EXPECT_EQ(repaint(&streets), (Calls{Format("P Draw in %d", gViewWidth), newView}));
    EXPECT_EQ(host.UnregisterDraw(self), 0);
    EXPECT_EQ(host.RegisterDraw(nullptr, kPluginInMap), 1);
    EXPECT_EQ(repaint(&streets), Calls{newView});
}

TEST(Plugins, CanPaintOnTheMapWithThePlatformLayer) {
    InstallPlugin("Painter", "painter");
    RunningProgram program;
    const POINT mark = MapPixelOf(gMapCentreLat, gMapCentreLon);
    EXPECT_TRUE(IsShownNear(RGB(255, 0, 255), {mark.x + 25, mark.y + 25}));
    EXPECT_FALSE(IsShownNear(RGB(255, 0, 255), {mark.x + 60, mark.y}));
    EXPECT_TRUE(MayShowControls(*FindPlugin("Painter"))) << "it exports no HasControls";
}

TEST(Plugins, ShareOneHoverText) {
    for (const char* name : {"A", "B"}) InstallPlugin(name);
    RunningProgram program;
    const PluginHost& host = HostOf("A");
    EXPECT_FALSE(Hover(200, 100));
    for (const char* name : {"B", "A"}) host.RegisterContextInfo(host.GetModuleByName(name));
    EXPECT_TRUE(Hover(200, 100));
    EXPECT_EQ(TakePluginCalls("ContextInfo"), (Calls{"A ContextInfo 200 100 500 ''", "B ContextInfo 200 100 500 'A'"}));
    Screenshot(gMainWindow, "plugin_hover");

    EXPECT_EQ(host.UnregisterContextInfo(host.GetModuleByName("B")), 1);
    host.UnregisterContextInfo(host.GetModuleByName("A"));
    EXPECT_FALSE(Hover(200, 100));
}

TEST(Plugins, AnswerForTheTracksOfTheirPrefix) {
    for (const char* name : {"cA", "car", "Dashboard", "Alarms", "Tolmek"}) InstallPlugin(name);
    LoggedInProgram program;
    EXPECT_EQ(gTrackActivity[Live("Truck1")].pluginIndex, -1);
    ASSERT_TRUE(SelectTrackInList(Live("Car1")));
    TakePluginCalls();

    for (const int button : {kConfigButton, kStatusButton, kLiveQueryButton, kAlarmListButton, kDashboardButton})
        RunTrackCommand(button);
    ChooseRow(gTrackListWindow, kTrackListBox, 1);
    EXPECT_EQ(HostOf("cA").ControlsClosed("DASHBOARD"), 0);
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    EXPECT_EQ(TakePluginCalls("ShowControls ShowStatus Query ShowList UseMiles"),
              (Calls{"cA ShowControls 'Car1'", "cA ShowStatus Car1", "cA Query Car1", "Alarms ShowList",
                     "Dashboard UseMiles 0", "Dashboard ShowControls 'Car1'", "Dashboard ShowControls 'Car2'"}));

    ASSERT_EQ(SendTrackRename("Truck1", "Carrier"), "");
    ASSERT_EQ(SendTrackRename("Car2", "Van"), "");
    ASSERT_TRUE(SelectTrackInList(Live("Carrier")));
    RunTrackCommand(kConfigButton);
    EXPECT_EQ(TakePluginCalls("ShowControls"), Calls{"cA ShowControls 'Carrier'"});
    EXPECT_EQ(gTrackActivity[Live("Van")].pluginIndex, -1);
    ASSERT_TRUE(SelectTrackInList(Live("Car1")));

    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    TakeNote();  // of the loss
    for (const int button : {kConfigButton, kStatusButton, kLiveQueryButton, kDashboardButton}) RunTrackCommand(button);
    EXPECT_EQ(TakePluginCalls("Reset ShowControls ShowStatus Query").size(), 5u) << "they are logged off";
    EXPECT_TRUE(TakeNote().starts_with("You are not logged in."));
    RunTrackCommand(kTaskManagementButton);
    EXPECT_EQ(TakePluginCalls("ShowControls Tree"), Calls{"Tolmek ShowControls ''"});
}

TEST(Plugins, TheToolBarOffersTheButtonsOfThoseThatAreLoaded) {
    InstallPlugin("vimbrel");
    ProgramWithServer program;
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(gToolBarWindow, kToolVimbrel)));
    ASSERT_TRUE(program.LogIn());
    EXPECT_FALSE(IsWindowVisible(GetDlgItem(gToolBarWindow, kToolUkor)));
    EXPECT_EQ(ToolButtonHelp(kToolClientTree), "Send the vehicles to the plug-ins");
    Screenshot(gMainWindow, "plugin_buttons");

    ClickItem(gToolBarWindow, kToolVimbrel2);
    Calls calls = TakePluginCalls("ShowControls Tree");
    ASSERT_EQ(calls.size(), 2u);
    EXPECT_EQ(calls[0], "vimbrel ShowControls ''");
    EXPECT_EQ(calls[1],
              "vimbrel Tree ClientTree,3,Car1,North,Hills,Car,Car2,North,Hills,Car,Truck1,South,Harbour,Truck,");

    gTrackActivity[Live("Car1")].gatewayFlags = 2;
    gTrackActivity[Live("Car2")].linkState = 5;
    gTracks[Live("Truck1")].truckTypeId = 999;
    ClickItem(gToolBarWindow, kToolClientTree);
    EXPECT_EQ(TakePluginCalls("Tree"), Calls{"vimbrel Tree ClientTree,1,Truck1,,,,"});
    SendClientTreeRows();
    EXPECT_TRUE(TakePluginCalls("Tree").at(0).starts_with("vimbrel Tree ClientTree,3,"));
}

TEST(Plugins, FetchAHistoryAndFollowItsReplay) {
    InstallPlugin("P");
    LoggedInProgram program;
    const PluginHost& host = HostOf("P");
    const uint32_t start = CurrentUnixTime() - 5000;
    program.Vehicle("Car2").history = {{start, gMapCentreLat, gMapCentreLon},
                                       {start + 60, gMapCentreLat + 900, gMapCentreLon}};
    DeleteFile("Car2.bin");
    const char* name = host.GetTrackName(Live("Car2"));

    EXPECT_EQ(host.FindHistoryTrack(name), -1);
    EXPECT_EQ(host.FetchTrackHistory("Nobody", start, start + 100), -1);
    EXPECT_EQ(host.FetchTrackHistory(name, start, start + 100), 1);
    const int history = host.FindHistoryTrack(name);
    ASSERT_TRUE(TickUntil([&] { return !ReadHistory("Car2").empty() && ReadHistory("Car2")[0].time == start; }));
    EXPECT_EQ(SelectedTrack(), history);
    EXPECT_EQ(gStatusFilter, kHistoryStatusEntry);
    EXPECT_EQ(gTrackActivity[history].fetchTo, start + 100);

    ShowReplayRecord(history);
    host.EnableReplayUpdates(host.GetModuleByName("P"));
    ReplayStepForward(history);
    host.DisableReplayUpdates(host.GetModuleByName("P"));
    ReplayStepBack(history);
    EXPECT_EQ(TakePluginCalls("UpdateReplay"), Calls{Format("P UpdateReplay Car2 %u", start + 60)});
    host.CloseTrackControls();
    EXPECT_FALSE(gHistoryMode);
}

TEST(Plugins, EverySlotSurvivesTheWorstArgumentsAtTheWorstMoments) {
    InstallPlugin("Reckless", "reckless");
    LoggedInProgram program;
    program.Vehicle("Car1").silent = true;  // else each of its answers sets the plug-in off again
    EXPECT_TRUE(Hover(200, 100));
    program.server.MoveTrack(program.Vehicle("Car1"), {CurrentUnixTime() + 1, gMapCentreLat, gMapCentreLon});
    program.server.SendUnitMessage(program.Vehicle("Car1"), "\x85" + std::string(11, '\0'));
    ASSERT_TRUE(TickUntil([] { return FindTrackByName("Car1", kHistoryTrack) >= 0; }));
    RedrawBaseMap();
    PumpMessages();
    EXPECT_TRUE(gGatewayLoggedIn);
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
}

TEST(Plugins, TheirLogHasADatedHeadingOverEachText) {
    setenv("TZ", "UTC", 1);
    tzset();
    StopClock();
    SetUnixTime(86400 * 33 + 3723);
    LogToDllLog("one", DllLogKind::Before);
    LogToDllLog("two", DllLogKind::After);
    EXPECT_EQ(ReadWholeFile("dllLog.txt"),
              "Before ==> 03-02-70 01:02:03\r\none\r\nAfter ==> 03-02-70 01:02:03\r\ntwo\r\n");
}

}  // namespace
