// The strip under the map, the status panel, and the menus of a track on the map.
#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/process.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/position.h"
#include "tracks/status/status.h"
#include "unitcommands/texts/message_out.h"

namespace {

using Texts = std::vector<std::string>;

const std::string kDegrees = {'\xB0', 'C'};

TEST(TrackStatus, TheStripFollowsTheListAndItsTrack) {
    constexpr int kTime = 215, kSpeed = 1006, kTemperatures = 1269, kInputs = 1329, kEvent = 1953;
    LoggedInProgram program;
    gDistanceUnit = 'K';
    gTempSensorCount = 4;
    GiveCommand(kCmdStatusPanel);
    ChooseRow(gTrackListWindow, kTrackListBox, 1);
    const int car = Live("Car2");
    EXPECT_EQ(ItemTexts(gTrackStatusWindow, kInputs).size(), 17u);
    EXPECT_EQ(gTrackActivity[car].messageQueue.at(0).message[0], 199) << "unknown inputs are asked for";

    const PositionFix fix = MoveTrackTo(car, 200, 200, CurrentUnixTime());
    TrackActivity& activity = gTrackActivity[car];
    activity.speed = 160;
    activity.temperatures[1] = {3.5, 0, 2};
    activity.temperatures[4].value = -50;
    activity.lastEventCode = 2;
    activity.lastEventRegion = "Depot%s";
    activity.inputsKnown = true;
    activity.inputStates = 1 << 16;
    gSwitchTexts = {};
    std::tie(gSwitchTexts[0].text, gSwitchTexts[1].text, gSwitchTexts[32].text) = std::tuple("Open", "Shut", "Panic");
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gTrackStatusWindow, kTime), FormatDate(fix.time) + " " + FormatTimeOfDay(fix.time));
    EXPECT_EQ(GetDlgItemText(gTrackStatusWindow, kSpeed), "160 KM/H");
    EXPECT_EQ(GetDlgItemText(gTrackStatusWindow, kEvent), "Entry: Depot%s");
    EXPECT_EQ(ItemTexts(gTrackStatusWindow, kTemperatures), (Texts{"3.5" + kDegrees + ":2", "OFF"}));
    EXPECT_EQ(ItemTexts(gTrackStatusWindow, kInputs), (Texts{"1:Shut", "17:Panic"}));

    AddAlertRegion(MakeAlertRegion("Yard", 'C', CirclePoints({fix.latitude, fix.longitude}, 50)));
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gTrackStatusWindow, 1550), "Yard") << "a parked vehicle may report hours later";

    activity.speed = 160.1;
    ClickItem(gTrackStatusWindow, 1595);
    EXPECT_EQ(GetDlgItemText(gTrackStatusWindow, kSpeed), "*(KM/H)");

    GiveCommand(kCmdDisconnect);
    EXPECT_EQ(GetDlgItemText(gTrackStatusWindow, kTime), "");
    EXPECT_EQ(gStatusTrack, -1) << "after the next log-in that number is another vehicle";

    const int height = gViewHeight;
    ClickItem(gTrackStatusWindow, IDCANCEL);
    EXPECT_FALSE(gTrackStatusWindow || IsCommandChecked(kCmdStatusPanel));
    EXPECT_GT(gViewHeight, height);
}

TEST(TrackStatus, APlaceThatTheServerTellsLateIsNotShownForTheNextVehicle) {
    constexpr int kPlace = 220;
    LoggedInProgram program;  // without a map
    GiveCommand(kCmdStatusPanel);
    gTrackActivity[Live("Car2")].recentIndex = -1;
    program.Vehicle("Car2").silent = true;
    const auto choose = [](const char* name, int row) {
        ShowTrackStatusPanel(Live(name));
        ChooseRow(gTrackListWindow, kTrackListBox, row);
    };
    choose("Car1", 0);
    choose("Car2", 1);
    RunTicks(10);
    for (const HWND window : {gTrackStatusWindow, gSensorStatusPanel}) EXPECT_EQ(GetDlgItemText(window, kPlace), "");
    choose("Car1", 0);
    RunTicks(10);
    for (const HWND window : {gTrackStatusWindow, gSensorStatusPanel}) EXPECT_NE(GetDlgItemText(window, kPlace), "");
    DeactivateTrack(Live("Car1"));
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gTrackStatusWindow, kPlace), "") << "it has no position any more";
}

TEST(TrackStatus, ThePanelShowsOneLiveTrack) {
    constexpr int kTracks = 150, kPosition = 216, kFirstReading = 1272, kThirdReading = 1270, kSpeed = 1006;
    LoggedInProgram program;
    const int car = Live("Car2");
    gTrackActivity[car].sensorDisplay = 0;
    ShowTrackStatusPanel(car);
    const HWND panel = gSensorStatusPanel;
    gTempSensorCount = 7;
    FillSensorStatusPanel(panel, car);
    EXPECT_GE(ScreenRectOf(panel).bottom, ScreenRectOf(GetDlgItem(panel, 221)).bottom) << "the log is still in sight";
    EXPECT_EQ(GetDlgItemText(panel, kFirstReading), "") << "no reading, no figure";

    gTrackActivity[car].sensorDisplay = kShowAllReadings;
    gTrackActivity[car].temperatures[2].value = -18.5;
    const PositionFix fix = MoveTrackTo(car, 200, 200, CurrentUnixTime());
    MoveTrackTo(Live("Car1"), 300, 300, CurrentUnixTime());
    EXPECT_EQ(GetDlgItemText(panel, kPosition), FormatCoordinates(fix.latitude, fix.longitude));
    EXPECT_EQ(GetDlgItemText(panel, kThirdReading), "-18.50" + kDegrees);

    gDistanceUnit = 'K';
    UpdateTrackPosition(car, fix.latitude, fix.longitude, fix.time + 1, 3);
    EXPECT_EQ(GetDlgItemText(panel, kSpeed), "3 KM/H") << "also when the symbol has not moved";

    DeactivateTrack(Live("Car1"));
    EXPECT_EQ(SensorStatusTrack(), car);
    DeactivateTrack(car);
    EXPECT_EQ(ItemTexts(panel, kTracks), Texts{"Truck1"});
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(panel, kPosition)));
    ChooseRow(panel, kTracks, 0);
    EXPECT_EQ(GetDlgItemText(panel, kFirstReading), "OFF");
    ClickItem(panel, IDCANCEL);
    ShowTrackStatusPanel(car);
    EXPECT_FALSE(gSensorStatusPanel) << "it lists no vehicle that is not active";

    WriteHistory("Car1", {fix});
    ShowTrackStatusPanel(AddTrack("Car1", kHistoryTrack, kGatewaySource));
    EXPECT_TRUE(!gSensorStatusPanel && FindDialog("REPLAYSTATUS"));
}

TEST(TrackOnMap, TheFirstShownTrackWithinSevenPixelsIsHit) {
    RunningProgram program;
    const int far = AddActiveTrack("Far"), near = AddActiveTrack("Near");
    MoveTrackTo(far, 200, 200, 1000);
    MoveTrackTo(near, 207, 207, 1000);
    const PositionFix fix = gTrackActivity[far].CurrentFix();
    const POINT at = MapPixelOf(fix.latitude, fix.longitude);
    const auto hit = [&](int dx, int dy) {
        gMarkedPointX = at.x + dx;
        gMarkedPointY = at.y + dy;
        return FindTrackAtMark(TrackFilter::OnLine);
    };
    EXPECT_EQ(hit(7, 7), far);
    EXPECT_EQ(hit(8, 7), near);
    EXPECT_EQ(hit(0, -8), -1);
    gTrackActivity[far].listed = false;
    EXPECT_EQ(hit(7, 7), near);
}

TEST(TrackOnMap, ItsMenuActsOnItAndADoubleClickAsksWhereItIs) {
    LoggedInProgram program;
    const int car = Live("Car2");
    MoveTrackTo(car, 200, 200, CurrentUnixTime());
    const auto choose = [](int command) {
        AnswerNextPopupMenu(command);
        RightClick(gMainWindow, {202, 198});
    };
    choose(kCmdPickedTrackStatus);
    EXPECT_EQ(SelectedTrack(), car);
    EXPECT_EQ(SensorStatusTrack(), car);
    EXPECT_EQ(std::ranges::count(LastPopupMenuCommands(), kCmdSelectUnitsByArea), 0) << "nobody here can send to them";
    choose(kCmdPickedTrackRoute);
    EXPECT_EQ(std::ranges::count(LastPopupMenuCommands(), kCmdPickedTrackRoute), 0) << "without bus lines";
    gBusLineSetupDone = true;
    std::string shown;
    WhenDialogOpens("TRACROUTEINFO", [&](HWND window) {
        shown = GetDlgItemText(window, 150);
        ClickItem(window, IDCANCEL);
    });
    choose(kCmdPickedTrackRoute);
    EXPECT_EQ(shown, "Car2");
    choose(kCmdPickedTrackMessage);
    EXPECT_EQ(TrackOfUnitWindow(gMessageOutWindow), car);
    const auto& started = RecordStartedPrograms();
    choose(kCmdPickedTrackInfoFile);
    EXPECT_TRUE(FileExists("Car2.doc"));
    EXPECT_EQ(started.size(), 1u);

    const size_t asked = program.Received(PacketType::PositionRequest).size();
    DoubleClick(gMainWindow, {200, 200});
    RunTicks(3);
    EXPECT_EQ(program.Received(PacketType::PositionRequest).size(), asked + 1);
}

class TrackPanels : public testing::TestWithParam<bool> {};

TEST_P(TrackPanels, CutNoTextOff) {
    const std::string language = GetParam() ? "_he" : "_en";
    InstallSampleTown();
    StandInOrganisation organisation = SmallOrganisation();
    for (const char* name : {"Ambulance Nord 2", "Bus 7", "Bus 12", "Courier", "\xEE\xE5\xF0\xE9\xFA 4", "Van"}) {
        organisation.tracks.push_back({.name = name, .truckType = 1, .subTerritory = 11});
        organisation.tracks.back().linkState = organisation.tracks.size() % 6;
    }
    LoggedInProgram program(organisation, {.hebrew = GetParam()});
    gTempSensorCount = 7;
    const int car = Live("Car1");
    gTrackActivity[car].sensorDisplay = kShowAllReadings;
    gTrackActivity[car].temperatures.fill({-18.5, 0, 1});
    gTrackActivity[Live("Car2")].yellowMark = true;
    DeactivateTrack(Live("Truck1"));
    GiveCommand(kCmdStatusPanel);
    ChooseRow(gTrackListWindow, kTrackListBox,
              SendDlgItemMessage(gTrackListWindow, kTrackListBox, LB_FINDSTRINGEXACT, -1, "Car1"));
    Screenshot(gMainWindow, "panels" + language);
    EXPECT_EQ(bool(GetWindowLong(GetDlgItem(gTrackControlsWindow, kMessageField), GWL_EXSTYLE) & WS_EX_RTLREADING),
              GetParam());

    ShowTrackStatusPanel(car);
    OpenMessageOutWindow(car);
    TypeInto(gMessageOutWindow, 221,
             "Please return to the depot after this call. 1234567 1234567890 1234567890 1234567");
    ClickItem(gToolBarWindow, kToolTrackInfo);
    for (const auto& [window, name] : {std::pair(gTrackStatusWindow, "strip"),
                                       {gSensorStatusPanel, "status"},
                                       {gMessageOutWindow, "message"},
                                       {gTrackListWindow, "info"}}) {
        Screenshot(window, name + language);
        for (const HWND control : ChildWindows(window))
            EXPECT_FALSE(IsWindowVisible(control) && IsTextCutOff(control)) << GetWindowText(control);
    }
}

INSTANTIATE_TEST_SUITE_P(InBothLanguages, TrackPanels, testing::Bool());

}  // namespace
