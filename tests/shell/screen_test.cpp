// The main window on a small screen: where windows appear, the wheel far out, the tips, the port lamps, the discs.
#include <gtest/gtest.h>

#include <filesystem>

#include "alerts/events/popups.h"
#include "alerts/events/unit_events.h"
#include "alerts/regions/crossings.h"
#include "base/files.h"
#include "gateway/link_loss.h"
#include "mapobjects/places/location_text.h"
#include "model/bus_lines.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/drives.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/user_file.h"
#include "shell/startup/logo_window.h"
#include "shell/ui/notes.h"
#include "shell/ui/placement.h"
#include "shell/ui/port_lamps.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "tests/support/event_messages.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/list/panel.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/requests.h"

namespace {

void TurnWheel(POINT at, int notches) {
    for (int i = 0; i < std::abs(notches); ++i) {
        InjectMouse(gMainWindow, WM_MOUSEWHEEL, at, 0, notches > 0 ? WHEEL_DELTA : -WHEEL_DELTA);
        PumpMessages();
    }
}

double MetresBetween(GeoPoint a, GeoPoint b) {
    return GeoDistance(a.lat, a.lon, b.lat, b.lon);
}

void ExpectApartAndBelowTheTopOfTheMap(std::initializer_list<const char*> windows) {
    std::vector<RECT> rects;
    for (const char* name : windows) {
        RECT rect = ScreenRectOf(FindDialog(name)), both;
        rect.top -= 24;
        EXPECT_GE(rect.top, ScreenRectOf(gMainWindow).top + 56) << name;
        for (const RECT& other : rects) EXPECT_FALSE(IntersectRect(&both, &rect, &other)) << name;
        rects.push_back(rect);
    }
}

TEST(Screen, TheWindowsOfAnAlarmCoverNeitherEachOtherNorTheTopOfTheMap) {
    LoggedInProgram program(SmallOrganisation(), {.width = 1366, .height = 700});
    const int track = FindTrackByName("Car1", kGatewayTrack);
    ShowTrackStatusPanel(track);
    ShowUnitMessagePopup(track, "On my way");
    ShowUnitEmergencyWindow(gTracks[track].name, {gMapCentreLat, gMapCentreLon}, CurrentUnixTime());
    ExpectApartAndBelowTheTopOfTheMap({"SENSORSTATUS", "MESSAGEIN", "WMBEMERGENCY"});
}

TEST(Screen, AllAlarmListsTogetherHideNeitherALostLinkNorAQuestion) {
    constexpr COLORREF kRed = RGB(0xDC, 0x26, 0x26);
    LoggedInProgram program(SmallOrganisation(), {.width = 1366, .height = 700});
    const int track = FindTrackByName("Car1", kGatewayTrack);
    const uint32_t now = CurrentUnixTime();
    RecordEventMessage("Emergency", now, gMapCentreLat, gMapCentreLon, track, true, kEmergencyEventKind);
    ShowUnitMessagePopup(track, "On my way");
    RaiseAlertEvent(track, {}, RegionCrossing::Entry, now);
    AddEventWarning("Car1", "Speeding", now, {});
    ExpectApartAndBelowTheTopOfTheMap({"EVENTMANAGEMENTUSERPOPUP", "MESSAGEIN", "TRACKALERT", "EMERGENCYEVENT"});

    ShowLinkLoss("Logged off");
    ShowLinkLossProgress("Retrying");
    PumpMessages();
    POINT below{0, ScreenRectOf(FindDialog("EVENTMANAGEMENTUSERPOPUP")).top - 24};
    ScreenToClient(gMainWindow, &below);
    EXPECT_TRUE(IsShownNear(kRed, {10, 30}, 1));
    EXPECT_FALSE(IsShownNear(kRed, {10, below.y + 2}, 1));

    WhenDialogOpens("MessageBox", [](HWND box) {
        EXPECT_EQ(TopLevelWindows().front(), box);
        ClickItem(box, IDOK);
    });
    MessageBox(gMainWindow, "Well?", "");
}

TEST(Screen, ANewWindowLeavesTheFollowedVehicleInSight) {
    LoggedInProgram program(SmallOrganisation(), {.width = 1366, .height = 700});
    gFollowedTrack = Live("Car1");
    ShowUnitMessagePopup(gFollowedTrack, "On my way");
    const RECT usual = ScreenRectOf(FindDialog("MESSAGEIN"));
    DestroyWindow(FindDialog("MESSAGEIN"));

    const POINT vehicle{(usual.left + usual.right) / 2, (usual.top + usual.bottom) / 2};
    POINT onMap = vehicle;
    ScreenToClient(gMainWindow, &onMap);
    MoveTrackTo(gFollowedTrack, onMap.x, onMap.y, CurrentUnixTime());
    ShowUnitMessagePopup(gFollowedTrack, "On my way");
    const RECT window = ScreenRectOf(FindDialog("MESSAGEIN"));
    EXPECT_FALSE(PtInRect(&window, vehicle));
}

TEST(Screen, TheTableOfAreasLeavesTheVehicleListInSight) {
    LoggedInProgram program(SmallOrganisation(), {.width = 1366, .height = 700});
    ClickItem(gToolBarWindow, kToolAreas);
    EXPECT_LE(ScreenRectOf(FindDialog("AREAS8")).right, ScreenRectOf(gTrackListWindow).left);
}

TEST(Screen, WhereThereIsNoFreePlaceAWindowCoversAnotherRatherThanAnAlarm) {
    RunningProgram program;
    const auto open = [](int width, int height, MapPlace place) {
        const HWND window =
            CreateWindow("STATIC", "", WS_POPUP | WS_CAPTION | WS_VISIBLE, 0, 0, width, height, gMainWindow);
        PlaceOverMap(window, place);
        return window;
    };
    const HWND alarm = open(gViewWidth / 3, gViewHeight - 60, MapPlace::TopLeft);
    KeepInSight(alarm);
    open(gViewWidth / 2, gViewHeight - 60, MapPlace::TopRight);
    const RECT kept = ScreenRectOf(alarm), placed = ScreenRectOf(open(gViewWidth / 2, 300, MapPlace::TopLeft));
    RECT both;
    EXPECT_FALSE(IntersectRect(&both, &kept, &placed));
}

TEST(Screen, OverAVehicleWithoutALineTheStreetStaysNamed) {
    InstallSampleTown();
    LoggedInProgram program;
    gStreetNameTipsOn = kOptionOn;
    gBusLineSetupDone = true;
    POINT at{200, 300};
    const auto street = [&] { return StreetNameAtPoint(MapPointAt(at).lat, MapPointAt(at).lon, true); };
    while (street().empty() && at.x < 800) ++at.x;
    MoveTrackTo(Live("Car1"), at.x, at.y, CurrentUnixTime());
    InjectMouse(gMainWindow, WM_MOUSEMOVE, at);
    RunTicks(40);
    ASSERT_TRUE(gPostItWindow);
    EXPECT_EQ(GetWindowText(gPostItWindow), street());
}

TEST(Screen, ALegIsMeasuredFromTheLastClickAlsoWhenAZoomHasMovedTheMark) {
    RunningProgram program;
    gDistanceUnit = 'K';
    GiveCommand(kCmdPathDistance);
    const GeoPoint from = MapPointAt({60, 60});
    Click(gMainWindow, {60, 60});
    TurnWheel({900, 500}, 1);
    const GeoPoint to = MapPointAt({900, 500});
    Click(gMainWindow, {900, 500});
    EXPECT_NEAR(std::stod(GetDlgItemText(FindDialog("PATHDISTANCE"), 371)), MetresBetween(from, to) / 1000, 0.01);
}

TEST(Screen, TheWheelNeverLeavesTheGlobeAndComesBackToItsPlace) {
    RunningProgram program;
    const GeoPoint place = MapPointAt({900, 150});
    TurnWheel({900, 150}, -13);
    TurnWheel({900, 150}, 13);
    EXPECT_LT(MetresBetween(place, MapPointAt({900, 150})), 50);
    TurnWheel({900, 150}, -16);
    Click(gMainWindow, {500, 500});
    EXPECT_GT(gMainView.lonUnitsPerPixel, 0);
    EXPECT_LE(std::abs(gMapCentreLat), kViewLatitudeLimit);
}

TEST(Screen, ATipGoesAtTheFirstKeyAndWithItsControl) {
    RunningProgram program;
    const HWND button = GetDlgItem(gToolBarWindow, kToolZoomIn);
    const RECT place = ScreenRectOf(button);
    SetCursorPos(place.left + 5, place.top + 5);
    RunTicks(12);
    ASSERT_TRUE(gPostItWindow);
    PressKey(VK_SHIFT);
    RunTicks(30);
    EXPECT_FALSE(gPostItWindow);
    SetCursorPos(place.left + 7, place.top + 7);
    RunTicks(12);
    ASSERT_TRUE(gPostItWindow);
    ShowWindow(button, SW_HIDE);
    RunTicks();
    EXPECT_FALSE(gPostItWindow);
}

TEST(Screen, TheLampsShowTheTrafficOfTheChosenPortAndOpenItsMonitor) {
    StandInUnit unit(2);
    LoggedInProgram program;
    RunTicks();
    EXPECT_TRUE(IsWindowVisible(GetDlgItem(gToolBarWindow, kReceiveLamp)));
    EXPECT_EQ(ItemTexts(gToolBarWindow, kPortSelector), (std::vector<std::string>{"Com3", "Network"}));
    unit.SendRaw("x");
    ASSERT_TRUE(TickUntil([] { return GetDlgItemText(gToolBarWindow, kReceiveLamp) == "65280"; }));
    Screenshot(gMainWindow, "port-lamps");
    RunTicks(41);
    EXPECT_EQ(GetDlgItemText(gToolBarWindow, kReceiveLamp), "255");
    ClickItem(gToolBarWindow, kTransmitLamp);
    EXPECT_TRUE(FindDialog("PORTMON"));
    ChooseRow(gToolBarWindow, kPortSelector, 1);
    SendToUnit(Live("Car1"), BlankUnitMessage(kOutputsType));
    EXPECT_EQ(GetDlgItemText(gToolBarWindow, kTransmitLamp), "65280") << "of the network";
    EXPECT_TRUE(TickUntil([] { return GetDlgItemText(gToolBarWindow, kReceiveLamp) == "65280"; }));
}

TEST(Screen, AGatewayLogInGivesBackTheMenusThatAStationUserLost) {
    constexpr int kTrackingMenu = 3;
    const auto isGrey = [] { return GetMenuState(GetMenu(gMainWindow), kTrackingMenu, MF_BYPOSITION) & MF_GRAYED; };
    WriteUsers({{"boss", "a", 3}, {"clerk", "b", 1}});
    ProgramWithServer program;
    WhenDialogOpens("CHANGEAUTHORIZE", [](HWND dialog) {
        TypeInto(dialog, 1411, "clerk");
        TypeInto(dialog, 192, "b");
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdChangeUser);
    EXPECT_TRUE(isGrey());
    ASSERT_TRUE(program.LogIn());
    EXPECT_FALSE(isGrey());
}

TEST(Screen, TheListOfNearestVehiclesAsksAllForTheirPosition) {
    LoggedInProgram program;
    program.server.MoveTrack(program.Vehicle("Car1"), {CurrentUnixTime(), gMapCentreLat, gMapCentreLon});
    ASSERT_TRUE(TickUntil([] { return gTrackActivity[FindTrackByName("Car1", kGatewayTrack)].HasFix(); }));
    gNearestLimit = 5;
    GiveCommand(kCmdNearestUnits);
    const size_t before = program.Received(PacketType::UnitMessage).size();
    ClickItem(FindDialog("NEAREST"), 1595);
    EXPECT_TRUE(TickUntil([&] { return program.Received(PacketType::UnitMessage).size() >= before + 3; }));

    Click(gMainWindow, {300, 300});
    SetMapCentre(gMapCentreLat + 100'000, gMapCentreLon);
    RecentreOnMarkedPoint();
    PumpMessages();
    EXPECT_TRUE(ItemTexts(FindDialog("NEAREST"), 155).empty()) << "they are near the former mark";
}

TEST(Screen, TheLogoCoversTheScreen) {
    RunningProgram program;
    ShowLogoWindow();
    PumpMessages();
    EXPECT_EQ(ScreenRectOf(gLogoWindow), GetWorkArea());
    EXPECT_NE(ShownPixel(gLogoWindow, 140, 138), ShownPixel(gLogoWindow, 2, 2));
    DestroyWindow(gLogoWindow);
    EXPECT_FALSE(gLogoWindow);
}

TEST(MapDiscs, AreReadThroughTheirDriveAndAgainWhenTheDiscIsChanged) {
    InstallSampleTown();
    std::filesystem::create_directories("OTHER");
    std::filesystem::rename("maps", "KTZMAPEA.ST");
    const auto insert = [](const char* label) {
        WriteTextLines("mounts", {"/dev/sr0 " + NativePath(label) + " iso9660 ro 0 0"});
    };
    gMountTablePath = NativePath("mounts");
    WriteTextLines("combomap.lst", {"D:\\town"});
    RunningProgram program;
    insert("OTHER");
    RunTicks(200);
    EXPECT_EQ(gVectorMapList[0].box.north, kNoMapBox);
    insert("KTZMAPEA.ST");
    RunTicks(200);
    EXPECT_EQ(MessageBoxTexts(), std::vector(2, LoadResString(700)));
    EXPECT_NE(gVectorMapList[0].box.north, kNoMapBox);
}

TEST(MapAreas, AreDrawnBeyondTheScalesOfTheirMapAndNamedInTheStatusLine) {
    InstallSampleTown();
    WriteTextLines("combomap.lst", {"maps/town 0 - 1 " + kInstalledLegend});
    RunningProgram program;
    ZoomMapTo(3300);
    PumpMessages();
    const POINT middle{gViewWidth / 2 + 30, gViewHeight / 2 + 30};
    EXPECT_NE(ShownPixel(gMainWindow, middle.x, middle.y), kMapBackground);

    GiveCommand(kCmdStreetType);
    Click(gMainWindow, middle);
    const std::string line = GetWindowText(gStatusLine);
    const size_t slash = line.find(" / ");
    ASSERT_NE(slash, line.npos) << line;
    EXPECT_NE(line.find("(" + line.substr(slash + 3) + ")"), line.npos) << line;
}

}  // namespace
