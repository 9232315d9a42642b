// The track list: which tracks it shows, in what order, with what texts and colours, and what a click does.
#include <gtest/gtest.h>

#include "alerts/events/unit_events.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "tests/support/event_messages.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/windows.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/list/order.h"
#include "tracks/list/panel.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/server_history.h"
#include "tracks/status/status.h"
#include "tracks/track_windows.h"

namespace {

using Texts = std::vector<std::string>;

Texts Rows() {
    return ItemTexts(gTrackListWindow, kTrackListBox);
}

void Choose(int id, int row) {
    ChooseRow(gTrackListWindow, id, row);
}

TEST(TrackList, SortsAsPeopleCountAndKeepsTheSelection) {
    RunningProgram program;
    for (const char* name : {"Car10", "10", "car9", "Bus1", "2b", "2A", "Car011"}) AddActiveTrack(name);
    AddActiveTrack("Own", kGpsTrack, 0);
    AddTrack("Parked", kGpsTrack, -1);
    AddTrack("Past", kHistoryTrack, -1);
    gTrackActivity[AddActiveTrack("Hidden")].pluginFilterMatch = 1;
    RefillTrackList();
    EXPECT_EQ(Rows(), (Texts{"2A", "2b", "10", "Own", "Bus1", "car9", "Car10", "Car011"}));

    Choose(kTrackListBox, 5);
    gTrackListSortKey = kSortByDriver;
    for (TrackActivity& activity : gTrackActivity) activity.driverName = "Zoe";
    gTrackActivity[Live("Car10")].driverName = "Abe";
    RefillTrackList();
    EXPECT_EQ(Rows().front(), "Car10");
    EXPECT_EQ(SelectedTrack(), Live("car9"));
    EXPECT_TRUE(gTrackActivity[Live("car9")].historyRecording);

    gTrackActivity[CreateTrack("CAR9", kGatewayTrack)].driverName = "Abe";
    RefillTrackList();
    EXPECT_EQ(SelectedTrack(), Live("car9")) << "the next command must not go to a namesake";

    gTrackActivity[Live("car9")].pluginFilterMatch = 1;
    RefillTrackList();
    EXPECT_EQ(SelectedTrack(), -1);
}

TEST(TrackList, InAScrolledListNoRowSlipsAwayWhenAnotherGoesAbove) {
    RunningProgram program;
    for (int car = 100; car < 200; ++car) AddActiveTrack("Car" + std::to_string(car));
    RefillTrackList();
    const HWND list = GetDlgItem(gTrackListWindow, kTrackListBox);
    const auto top = [&] { return GetItemText(list, SendMessage(list, LB_GETTOPINDEX)); };
    SendMessage(list, LB_SETTOPINDEX, 30);
    gTrackActivity[Live("Car120")].pluginFilterMatch = 1;
    RefillTrackList();
    EXPECT_EQ(top(), "Car130");

    gTrackListSortKey = kSortByDriver;
    for (TrackActivity& activity : gTrackActivity) activity.driverName = "Zoe";
    RefillTrackList();
    const int row = SendMessage(list, LB_GETTOPINDEX);
    gTrackActivity[Live(top().c_str())].driverName = "";  // logs out
    RefillTrackList();
    EXPECT_EQ(SendMessage(list, LB_GETTOPINDEX), row) << "all other rows would go with it";
}

TEST(TrackList, ManyLinkChangesRefillItOnceASecond) {
    LoggedInProgram program;
    RunFor(2000);
    int refills = 0;  // each has the map painted
    SetPaintLayer(Layer::Tracks, [&](HDC, const RECT&) { ++refills; });
    for (int tick = 0; tick < 40; ++tick) {
        program.server.SetLinkState(program.Vehicle("Car1"), tick % 2 ? kLinkOnLine : kLinkPoweredOff);
        RunTicks();
    }
    EXPECT_GE(refills, 1);
    EXPECT_LE(refills, 3);
}

TEST(TrackList, FiltersByTerritoryTypeAndState) {
    StandInOrganisation organisation = SmallOrganisation();
    organisation.tracks[1].linkState = kLinkPoweredOff;
    LoggedInProgram program(organisation);
    gTerritories[0].subTerritories.push_back({"Valley", 12});
    gTracks[Live("Car2")].territoryId = 12;

    Choose(kTerritoryCombo, 1);
    EXPECT_EQ(Rows(), (Texts{"Car1", "Car2"}));
    EXPECT_FALSE(gTrackActivity[Live("Truck1")].listed);
    Choose(kSubTerritoryCombo, 2);
    OnFilterChosen(kTerritoryCombo);
    EXPECT_EQ(Rows(), Texts{"Car2"}) << "the same territory keeps its sub-territory";
    Choose(kTerritoryCombo, 2);
    EXPECT_EQ(Rows(), Texts{"Truck1"});

    Choose(kTerritoryCombo, 0);
    Choose(kTruckTypeCombo, 1);
    Choose(kStatusCombo, 5);
    EXPECT_EQ(Rows(), Texts{"Car2"});
    const Texts states = ItemTexts(gTrackListWindow, kStatusCombo);
    EXPECT_EQ(states.at(0), LoadResString(1148) + " - 2");
    EXPECT_EQ(states.at(1), LoadResString(1149) + " - 1");
    EXPECT_EQ(states.at(7), "NO IP - 0");
}

TEST(TrackList, AStateCanBeChosenByKeyboardWhileVehiclesReport) {
    LoggedInProgram program;
    SetFocus(GetDlgItem(gTrackListWindow, kStatusCombo));
    for (const UINT key : {VK_F4, VK_DOWN, VK_DOWN}) PressKey(key);
    program.server.SetLinkState(program.Vehicle("Car1"), kLinkPoweredOff);
    ASSERT_TRUE(TickUntil([] { return gTrackActivity[Live("Car1")].linkState == kLinkPoweredOff; }));
    RunFor(2000);
    PressKey(VK_RETURN);
    EXPECT_EQ(gStatusFilter, 2);
}

TEST(TrackList, FollowsWhatIsHeardOfTheVehicles) {
    constexpr int kLostEntry = 4;
    LoggedInProgram program;
    const int own = AddActiveTrack("Own", kGpsTrack, 0);
    Choose(kStatusCombo, kLostEntry);
    EXPECT_EQ(Rows(), Texts{});
    gNoContactMinutes = 1;
    gTrackActivity[Live("Car1")].lastHeard = GetTickCount() - 61'000;
    EXPECT_TRUE(TickUntil([] { return Rows() == Texts{"Car1"}; }));
    EXPECT_EQ(ItemTexts(gTrackListWindow, kStatusCombo).at(kLostEntry), LoadResString(1152) + " - 1");

    Choose(kStatusCombo, 0);
    EXPECT_EQ(Rows(), (Texts{"Own", "Car1", "Car2", "Truck1"}));
    StopTrack(own);
    EXPECT_TRUE(TickUntil([] { return Rows() == Texts{"Car1", "Car2", "Truck1"}; }));
}

TEST(TrackList, OffersTheHistoryViewOnlyWithTheRightToReplay) {
    ProgramWithServer program;
    ASSERT_TRUE(program.LogIn("omer"));
    Choose(kStatusCombo, 1);
    Choose(kStatusCombo, kHistoryStatusEntry);
    EXPECT_FALSE(gHistoryMode);
    EXPECT_EQ(SendDlgItemMessage(gTrackListWindow, kStatusCombo, CB_GETCURSEL), 1);
}

TEST(TrackList, TheHistoryViewPutsTheStripAsideWithoutChangingAnySetting) {
    LoggedInProgram program;
    GiveCommand(kCmdStatusPanel);
    Choose(kTrackListBox, 1);
    gSettingsChanged = 0;
    const std::function<void()> waysIn[] = {[] { Choose(kStatusCombo, kHistoryStatusEntry); },
                                            [] { ShowFetchedHistory("Car2.bin"); }};
    for (const auto& enter : waysIn) {
        enter();
        EXPECT_EQ(SelectedTrack(), FindTrackByName("Car2", kHistoryTrack));
        EXPECT_TRUE(!gTrackStatusWindow && gStatusPanelMode > 0);
        Choose(kStatusCombo, 0);
        EXPECT_EQ(gStatusTrack, Live("Car2"));
    }
    EXPECT_FALSE(gSettingsChanged);
}

TEST(TrackList, EventsAreRecordedWhileTheOperatorLooksAtAHistory) {
    LoggedInProgram program;
    Choose(kTerritoryCombo, 1);
    Choose(kStatusCombo, kHistoryStatusEntry);
    const size_t files = FindFiles("*").size();
    for (const auto& [name, added] : {std::pair("Truck1", 0u), {"Car1", 1u}}) {
        RecordEventMessage("Speeding", CurrentUnixTime(), 0, 0, Live(name), false, 2);
        EXPECT_EQ(FindFiles("*").size(), files + added) << name;
    }
}

TEST(TrackList, LeavingTheHistoryViewEndsEveryReplay) {
    LoggedInProgram program;
    WriteHistory("Van", {FixAtPixel(100, 100, 10), FixAtPixel(200, 100, 20), FixAtPixel(300, 100, 30)});
    AddActiveTrack("Van");
    Choose(kStatusCombo, kHistoryStatusEntry);
    const int history = FindTrackByName("Van", kHistoryTrack);
    SelectTrackInList(history);
    GiveCommand(kLiveQueryButton);
    RunTicks(3);
    EXPECT_TRUE(program.Received(PacketType::UnitMessage).empty()) << "a history has no unit to ask";

    // The replay dialog plays it although it was never activated.
    OpenTrackControl(gMainWindow, history);
    ClickItem(gTrackReplayDialog, kPlayButton);
    ASSERT_TRUE(gReplayWindow);
    RunTrackCommand(kLimitToAreaButton);
    EXPECT_TRUE(IsMouseToolWaiting());
    Choose(kStatusCombo, 0);
    EXPECT_FALSE(IsMouseToolWaiting());
    RunFor(2000);
    EXPECT_FALSE(gReplayWindow || gTrackActivity[history].IsActive());
}

TEST(TrackList, RowsShowTheChosenFields) {
    const int track = AddActiveTrack("N");
    TrackActivity& activity = gTrackActivity[track];
    activity.driverName = "D";
    activity.lineName = "L";
    activity.trailer2 = "T";
    const struct {
        bool name, driver, line, trailer;
        Texts byKey;
    } cases[] = {
        {true, true, true, false, {"N  L  D", "D  N  L", "L  N  D"}},
        {true, true, false, false, {"N  D", "D  N", "N  D"}},
        {true, false, true, false, {"N  L", "N  L", "L  N"}},
        {false, true, true, true, {"D  L", "D  L", "L  D"}},
        {false, false, true, false, {"L", "L", "L"}},
        {false, false, false, false, {"N", "N", "N"}},
        {true, true, true, true, {"N  ==T  D", "D  N  ==T", "L  N  D"}},
        {true, false, false, true, {"N  ==T", "N", "N"}},
    };
    for (const auto& each : cases) {
        std::tie(gTrackListShowName, gTrackListShowDriver, gTrackListShowLine, gTrackListShowTrailer) =
            std::tie(each.name, each.driver, each.line, each.trailer);
        Texts shown;
        for (gTrackListSortKey = 1; gTrackListSortKey <= 3; ++gTrackListSortKey)
            shown.push_back(TrackRowColumns(track).at(0));
        EXPECT_EQ(shown, each.byKey);
    }

    activity.gatewayFlags = 3;
    gTracks[track].linkType = 'P';
    EXPECT_EQ(TrackRowColumns(track), Texts{"@N(P)"});

    activity.gatewayFlags = gTrackListShowTrailer = 0;
    activity.linkState = kLinkOnLine;
    activity.driverNumber = 7;
    activity.listNumber = 3;
    gOrgColumnLayout = gOrgMessagingMode = true;
    EXPECT_EQ(TrackRowColumns(track), (Texts{"N-3", "7 - D"}));
    gOrgRelayMode = true;
    EXPECT_EQ(TrackRowColumns(track), Texts{"N - D - 7"});
}

TEST(TrackList, RowsAreColouredByStateAndASilentOneBlinks) {
    RunningProgram program;
    for (int state = 0; state < 6; ++state)
        gTrackActivity[AddActiveTrack("Van" + std::to_string(state))].linkState = state;
    RefillTrackList();
    const auto pixel = [](int row, POINT at) {
        InvalidateTrackList();
        PumpMessages();
        RECT rect{};
        SendMessage(TrackListItem(kTrackListBox), LB_GETITEMRECT, row, &rect);
        return ShownPixel(TrackListItem(kTrackListBox), rect.left + at.x, rect.top + at.y);
    };
    const POINT lamp{11, 10}, frame{60, 1};
    const COLORREF lamps[] = {RGB(0, 0, 0),   RGB(255, 0, 0),   RGB(0, 255, 0),
                              RGB(0, 0, 255), RGB(255, 255, 0), RGB(255, 138, 60)};
    for (int state = 0; state < 6; ++state) EXPECT_EQ(pixel(state, lamp), lamps[state]) << state;

    const COLORREF onLine = pixel(3, frame);
    EXPECT_GT(GetGValue(onLine), GetRValue(onLine));
    DeactivateTrack(2);
    EXPECT_GT(GetRValue(pixel(2, frame)), GetGValue(pixel(2, frame)));

    gListBlinkEnabled = gListBlinkPhase = true;
    for (const int track : {1, 3}) {
        MoveTrackTo(track, 100, 100, 1000);
        gTrackActivity[track].silent = true;
        gTrackActivity[track].reporting = false;
    }
    EXPECT_EQ(pixel(3, frame), RGB(0, 0, 0));
    EXPECT_EQ(pixel(1, frame), onLine);
}

TEST(TrackList, ADoubleClickFindsATrackOrActivatesIt) {
    LoggedInProgram program;
    const PositionFix far = MoveTrackTo(Live("Car2"), -3000, 200, CurrentUnixTime());
    DoubleClickRow(gTrackListWindow, kTrackListBox, 1);
    EXPECT_EQ(std::pair(gMapCentreLat, gMapCentreLon), std::pair(far.latitude, far.longitude));
    EXPECT_NEAR(gMarkedPointX, gViewWidth / 2, 1);

    DeactivateTrack(Live("Car1"));
    DoubleClickRow(gTrackListWindow, kTrackListBox, 0);
    RunTicks(3);
    EXPECT_TRUE(gTrackActivity[Live("Car1")].IsOnLine());
    ASSERT_EQ(program.Received(PacketType::UnitMessage).size(), 1u);
    EXPECT_TRUE(
        program.Received(PacketType::UnitMessage)[0].ends_with("l" + std::string(9, 0) + "Car1" + std::string(14, 0)));
}

TEST(TrackList, TheArrowKeysWalkThroughItInsteadOfPanningTheMap) {
    LoggedInProgram program;
    const int32_t south = gMainView.southLat;
    Click(TrackListItem(kTrackListBox), {50, 10});
    PressKey(VK_DOWN);
    EXPECT_EQ(SelectedTrack(), Live("Car2"));
    EXPECT_EQ(gMainView.southLat, south);
}

TEST(TrackList, SelectingARefrigeratedVehicleAsksForItsSensors) {
    LoggedInProgram program;
    gTruckTypes[1].name = FromUtf8("\u05DE\u05E7\u05E8\u05E8");
    const size_t before = program.Received(PacketType::TextCommand).size();
    Choose(kTrackListBox, 0);
    Choose(kTrackListBox, 2);
    RunTicks(3);
    Texts asked = program.Received(PacketType::TextCommand);
    asked.erase(asked.begin(), asked.begin() + before);
    for (std::string& packet : asked) packet = PacketBody(packet).CString();
    EXPECT_EQ(asked, (Texts{"Lupo,CoolSensorsRequest,Truck1", "Lupo,SensorNamesRequest,Truck1",
                            "Lupo,HumiSensorsRequest,Truck1"}));
}

TEST(TrackList, TheInformationBoxTakesThePlaceOfTheFilters) {
    LoggedInProgram program;
    gDistanceUnit = 'K';
    gTempSensorCount = 4;
    TrackActivity& car = gTrackActivity[Live("Car1")];
    car.driverName = "Noa";
    car.speed = 52;
    car.temperatures[0].value = -18.25;
    car.temperatures[2].value = 4;
    car.recentIndex = -1;
    ClickItem(gToolBarWindow, kToolTrackInfo);
    Choose(kTrackListBox, 0);
    EXPECT_FALSE(IsWindowVisible(TrackListItem(kStatusCombo)));
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackInfoBox), (Texts{"Car1 - Noa", "", "52 KM/H", "",
                                                                 "1: -18.2\xB0"
                                                                 "C  3: 4.0\xB0"
                                                                 "C",
                                                                 ""}));
    EXPECT_LE(ScreenRectOf(TrackListItem(kTrackInfoBox)).bottom, ScreenRectOf(TrackListItem(kTrackListBox)).top);
}

TEST(TrackList, ThePanelsShareTheWindowWithTheMapAndTheListCanBeWidened) {
    LoggedInProgram program;
    GiveCommand(kCmdStatusPanel);
    const int usual = RectWidth(ScreenRectOf(gTrackListWindow));
    Drag(gTrackListWindow, {2, 300}, {-60, 300});
    EXPECT_GT(RectWidth(ScreenRectOf(gTrackListWindow)), usual + 50);

    POINT mapCorner{gViewWidth, gViewHeight};
    ClientToScreen(gMainWindow, &mapCorner);
    EXPECT_EQ(mapCorner, (POINT{ScreenRectOf(gTrackListWindow).left, ScreenRectOf(gTrackStatusWindow).top}));
    EXPECT_EQ(ScreenRectOf(gTrackStatusWindow).bottom, ScreenRectOf(gTrackControlsWindow).top);
    EXPECT_EQ(ScreenRectOf(gTrackControlsWindow).bottom, ScreenRectOf(gToolBarWindow).top);
    EXPECT_EQ(ScreenRectOf(gToolBarWindow).bottom, ScreenRectOf(gStatusLine).top);
}

}  // namespace
