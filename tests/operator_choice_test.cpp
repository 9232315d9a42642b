// What the operator does next goes where he meant, whatever arrives meanwhile. Each case is checked at the server.
#include <gtest/gtest.h>

#include <algorithm>

#include "alerts/events/alarm_lists.h"
#include "alerts/events/popups.h"
#include "alerts/events/unit_events.h"
#include "alerts/regions/crossings.h"
#include "alerts/regions/editor.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapengine/draw/colours.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/objects/text_labels.h"
#include "mapobjects/points/parked_trailers.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "routes/list_rows.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/operator_windows.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/db_client.h"
#include "tests/support/event_messages.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/locations/nearest.h"
#include "tracks/replay/server_history.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/status.h"

namespace {

constexpr int kTextBox = 221, kSendButton = 265;
constexpr POINT kChosen{300, 250}, kOutOfSight{5000, 300};

// The operator has chosen Car1. Everything that arrives is about Car2.
class OperatorChoice : public testing::Test {
protected:
    OperatorChoice() {
        client.LogIn();
        program.server.onUnitMessage = [this](StandInTrack& track, std::string_view message) {
            (track.name == "Car1" ? toCar1 : toOthers) += message;
        };
    }

    void Report(const char* vehicle, POINT pixel) {
        const GeoPoint place = MapPointAt(pixel);
        program.server.MoveTrack(program.Vehicle(vehicle), {CurrentUnixTime(), place.lat, place.lon});
        const auto hasArrived = [&] { return gTrackActivity[Live(vehicle)].CurrentFix().latitude == place.lat; };
        ASSERT_TRUE(TickUntil(hasArrived));
    }

    void FollowCar2OutOfSight() {
        gFollowedTrack = Live("Car2");
        Report("Car2", {100, 500});  // beside all windows
        Report("Car2", kOutOfSight);
    }

    void BeginAnew() {
        CloseWindowsOfOperator();
        DestroyWindow(FindDialog("EDITALERT"));
        gFollowedTrack = -1;
        gPendingTrailer.clear();
        RecentreMap(kDefaultCentreLat, kDefaultCentreLon);
        RunTicks(20);  // a second later
        Report("Car1", {500, 400});
        Report("Car2", {700, 400});
        ChooseRow(gTrackListWindow, kTrackListBox, 0);
        Click(gMainWindow, kChosen);
        chosen = MapPointAt(kChosen);
        RunTicks(20);
        toCar1.clear();
        toOthers.clear();
    }

    // As units are sent it, and the server.
    static std::string InDegrees(GeoPoint place) {
        return Format("%.2lf,%.2lf", LatitudeToDms(place.lat), LongitudeToDms(place.lon));
    }
    bool ServerHeard(const std::string& words) const {
        const std::vector<std::string> packets = program.Received(PacketType::TextCommand);
        return std::ranges::any_of(packets,
                                   [&](const std::string& packet) { return packet.find(words) != packet.npos; });
    }
    void ExpectOnlyCar1Got(const std::string& words) {
        RunTicks(6);
        EXPECT_NE(toCar1.find(words), std::string::npos);
        EXPECT_EQ(toOthers, "");
    }

    LoggedInProgram program;
    DbClient client;
    GeoPoint chosen;
    std::string toCar1, toOthers;
};

TEST_F(OperatorChoice, StandsWhateverArrives) {
    struct Case {
        const char* name;
        std::function<void()> run;
        std::function<void()> finish = {};
    };
    const Case arrivals[] = {
        {"a requested position",
         [&] {
             LocateOnNextFix(Live("Car2"));
             Report("Car2", {650, 450});
         }},
        {"a requested position out of sight",
         [&] {
             LocateOnNextFix(Live("Car2"));
             Report("Car2", kOutOfSight);
         }},
        {"a followed vehicle that leaves the view",
         [&] {
             FollowCar2OutOfSight();
             EXPECT_NE(MapPointAt(kChosen), chosen) << "the map goes with it";
         }},
        {"an alarm",
         [&] {
             program.server.SendEvent(program.Vehicle("Car2"),
                                      UnitEventReport(0, 22, "", program.Vehicle("Car2").unit.fix));
             RunTicks(4);
         }},
        {"a notice",
         [&] {
             PostMainWindowText("The bridge is closed", MB_ICONEXCLAMATION);
             RunTicks(4);
         }},
        {"a client's request",
         [&] {
             client.TakeLines();
             EXPECT_EQ(client.Ask("$X,2,405000,-735000"), "$A,X,");
         }},
        {"a replay",
         [&] {
             WriteHistory("Car2", {FixAtPixel(5000, 300, 100), FixAtPixel(700, 400, 110)});
             ShowFetchedHistory("Car2.bin");
             BeginReplay(FindTrackByName("Car2", kHistoryTrack));
             EndReplayMode();
         }},
    };
    const Case actions[] = {
        {"a text", [&] { TypeInto(gTrackControlsWindow, kMessageField, "Come "); },
         [&] {
             if (!IsChild(gTrackControlsWindow, GetFocus())) SetFocus(GetDlgItem(gTrackControlsWindow, kMessageField));
             InjectText("back");
             PressKey(VK_RETURN);
             ExpectOnlyCar1Got("Come back");
         }},
        {"a text in its own window",
         [&] {
             RunTrackCommand(kSendLongMessageButton);
             TypeInto(FindDialog("MESSAGEOUT"), kTextBox, "Stay ");
         },
         [&] {
             InjectText("there");
             PumpMessages();
             ClickItem(FindDialog("MESSAGEOUT"), kSendButton);
             ExpectOnlyCar1Got("Stay there");
         }},
        {"a lock", [] {},
         [&] {
             RunTrackCommand(kLockCarButton);
             ExpectOnlyCar1Got("Njpi328");
         }},
        {"a mission",
         [&] {
             RunTrackCommand(kSendMissionButton);
             TypeInto(FindDialog("NEWMISSION"), kTextBox, "Go there");
         },
         [&] {
             ClickItem(FindDialog("NEWMISSION"), kSendButton);
             ExpectOnlyCar1Got(InDegrees(chosen));
         }},
        {"a trailer in hand", [] { gPendingTrailer = "T-1"; },
         [&] {
             Click(gMainWindow, {350, 350});
             RunTicks(4);
             EXPECT_TRUE(ServerHeard("TrailerUpdate,T-1," + InDegrees(MapPointAt({350, 350}))));
         }},
        {"the menu of a trailer",
         [&] {
             const PositionFix other = gTrackActivity[Live("Car2")].CurrentFix();
             gTrailers = {{2, "T-2", chosen.lat, chosen.lon}, {3, "T-3", other.latitude, other.longitude}};
             AnswerNextPopupMenu(0);
             RightClick(gMainWindow, kChosen);
         },
         [&] {
             GiveCommand(kCmdMoveTrailer);
             EXPECT_EQ(gPendingTrailer, "T-2");
             gTrailers.clear();
         }},
        {"a drag",
         [&] {
             ShowEditAlertDialog();
             ClickItem(FindDialog("EDITALERT"), 285);
             InjectMouse(gMainWindow, WM_LBUTTONDOWN, kChosen, MK_LBUTTON);
             PumpMessages();
         },
         [&] {
             const POINT end{kChosen.x + 80, kChosen.y};
             InjectMouse(gMainWindow, WM_MOUSEMOVE, end, MK_LBUTTON);
             InjectMouse(gMainWindow, WM_LBUTTONUP, end);
             PumpMessages();
             ASSERT_TRUE(EditedRegion());
             EXPECT_NEAR(EditedRegion()->region.Centre().lat, chosen.lat, 30);
             EXPECT_NEAR(EditedRegion()->region.Centre().lon, chosen.lon, 30);
         }},
    };
    for (const Case& arrival : arrivals)
        for (const Case& action : actions) {
            SCOPED_TRACE(Format("%s before %s", arrival.name, action.name));
            BeginAnew();
            action.run();
            arrival.run();
            action.finish();
            EXPECT_EQ(SelectedTrack(), Live("Car1"));
        }
}

// After the map has moved by itself.
TEST_F(OperatorChoice, TheCrossTheStatusLineAndTheCommandsMeanOnePlace) {
    const std::pair<const char*, std::function<void()>> moves[] = {
        {"a followed vehicle leaves the view", [&] { FollowCar2OutOfSight(); }},
        {"a requested position",
         [&] {
             LocateOnNextFix(Live("Car2"));
             Report("Car2", {650, 450});
         }},
        {"a client's request",
         [&] {
             client.TakeLines();
             EXPECT_EQ(client.Ask("$X,2,405000,-735000"), "$A,X,");
         }},
    };
    for (const auto& [name, move] : moves) {
        SCOPED_TRACE(name);
        BeginAnew();
        move();
        const GeoPoint cross = MarkedPoint();
        EXPECT_NE(cross, chosen);
        EXPECT_TRUE(IsShownNear(kRed, MapPixelOf(cross.lat, cross.lon), 3));
        EXPECT_TRUE(GetWindowText(gStatusLine).starts_with(FormatCoordinates(cross.lat, cross.lon)));
        RunTrackCommand(kSendMissionButton);
        TypeInto(FindDialog("NEWMISSION"), kTextBox, "Help there");
        ClickItem(FindDialog("NEWMISSION"), kSendButton);
        ExpectOnlyCar1Got(InDegrees(cross));
    }
}

TEST_F(OperatorChoice, NothingButWhatHeHasClickedIsDeletedWithoutAQuestion) {
    struct Kind {
        int command;
        std::function<void(const char* name, GeoPoint place)> add;
        std::function<size_t()> count;
    };
    const Kind kinds[] = {
        {kCmdDeleteIcon,
         [](auto name, GeoPoint place) {
             InsertClientObject({gObjectFileName, name, 0, 255, place});
         },
         [] { return ListClientObjectNames().size(); }},
        {kCmdDeleteShape,
         [](auto name, GeoPoint place) {
             const GeoPoint corners[] = {{place.lat - 90, place.lon - 90}, {place.lat + 90, place.lon + 90}};
             InsertShapeRecord({gObjectFileName, name, 'R', 0, 255, {corners[0], corners[1]}});
         },
         [] { return ListShapeRecordNames().size(); }},
        {kCmdDeleteText,
         [](auto name, GeoPoint place) {
             StoreTextLabel({name, place});
         },
         [] { return gTextLabels.Records().size(); }},
    };
    for (const Kind& kind : kinds) {
        SCOPED_TRACE(kind.command);
        BeginAnew();
        kind.add("Gate", chosen);
        FollowCar2OutOfSight();  // between his click and his command
        GiveCommand(kind.command);
        EXPECT_EQ(kind.count(), 1u);
        kind.add("Depot", MarkedPoint());
        MessageBoxTexts().clear();
        GiveCommand(kind.command);
        EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"Delete \"Depot\"?"});
        EXPECT_EQ(kind.count(), 2u);
        Click(gMainWindow, MarkedPixel());
        GiveCommand(kind.command);
        EXPECT_EQ(MessageBoxTexts().size(), 1u);
        EXPECT_EQ(kind.count(), 1u);
        const auto pan = [] {
            GiveCommand(kCmdPanNorth);
            GiveCommand(kCmdPanNorth);
        };
        const auto zoom = [] {
            GiveCommand(kCmdZoomToRectangle);
            Drag(gMainWindow, {500, 300}, {700, 400});
        };
        for (void (*const moveMap)() : {+pan, +zoom}) {
            Click(gMainWindow, kChosen);
            moveMap();
            kind.add("Depot", MarkedPoint());
            MessageBoxTexts().clear();
            GiveCommand(kind.command);
            EXPECT_EQ(MessageBoxTexts().size(), 1u) << "he has only moved the map, and the mark has gone to its middle";
        }
    }
}

TEST_F(OperatorChoice, AWindowStaysWithItsVehicleAndItsText) {
    BeginAnew();
    RunTrackCommand(kSendMissionButton);
    TypeInto(FindDialog("NEWMISSION"), kTextBox, "Go there");
    RunTrackCommand(kSendMissionButton);
    EXPECT_EQ(GetDlgItemText(FindDialog("NEWMISSION"), kTextBox), "Go there");
    const GeoPoint elsewhere = MapPointAt({700, 300});
    ShowMapPoint(elsewhere.lat, elsewhere.lon);  // as "Go to" does; only a click on the map means the mission
    ClickItem(FindDialog("NEWMISSION"), kSendButton);
    ExpectOnlyCar1Got(InDegrees(chosen));

    const auto openFor = [](int row) {
        ChooseRow(gTrackListWindow, kTrackListBox, row);
        RunTrackCommand(kSendLongMessageButton);
        return GetWindowText(FindDialog("MESSAGEOUT"));
    };
    EXPECT_EQ(openFor(0), "Car1 Message out");
    EXPECT_EQ(openFor(1), "Car2 Message out") << "an empty window turns to the vehicle";
    TypeInto(FindDialog("MESSAGEOUT"), kTextBox, "Stay");
    EXPECT_EQ(openFor(0), "Car2 Message out");
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"This text is for Car2. Send it or close the window first."});
    InjectText(" there");
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(FindDialog("MESSAGEOUT"), kTextBox), "Stay there");
}

TEST_F(OperatorChoice, TheToolBarLeavesTheKeyboardInTheWindowWhereHeWrites) {
    BeginAnew();
    RunTrackCommand(kSendLongMessageButton);
    TypeInto(FindDialog("MESSAGEOUT"), kTextBox, "Go");
    const auto write = [](const char* text) {
        InjectText(text);
        PumpMessages();
    };
    ClickItem(gToolBarWindow, kToolZoomIn);
    write(" to");
    Click(GetDlgItem(gToolBarWindow, kScaleBar), {300, 5});
    write(" the");
    Click(GetDlgItem(gToolBarWindow, kScaleList), {5, 5});
    PressKey(VK_ESCAPE);
    write(" market");
    EXPECT_EQ(GetDlgItemText(FindDialog("MESSAGEOUT"), kTextBox), "Go to the market");
}

TEST_F(OperatorChoice, GoToOnAnAlarmLeavesTheHistory) {
    BeginAnew();
    AddEventWarning("Car2", "Door open", CurrentUnixTime(), chosen);
    for (const HWND alarm : {FindDialog("EMERGENCYEVENT"), ShowAlertPopup(Live("Car2"))}) {
        EnterHistoryView();
        ClickItem(alarm, kGoToAlarmButton);
        EXPECT_FALSE(gHistoryMode);
    }
}

TEST_F(OperatorChoice, WhatHeWritesGoesToTheVehicleToWhichHeHasGone) {
    constexpr int kCrossings = 402, kMessages = 221;
    const std::function<void()> alarms[] = {
        [&] {
            const PositionFix fix = gTrackActivity[Live("Car2")].CurrentFix();
            DestroyWindow(FindDialog("EMERGENCYEVENT"));
            AddEventWarning("Car2", "PANIC", fix.time, {fix.latitude, fix.longitude});
            const POINT place = MapPixel(fix);
            Report("Car2", {place.x, place.y + 50});
            Report("Truck1", place);  // since then
            ClickItem(FindDialog("EMERGENCYEVENT"), kGoToAlarmButton);
            EXPECT_NEAR(MarkedPixel().x, gViewWidth / 2, 1);
        },
        [&] { ClickItem(ShowAlertPopup(Live("Car2")), kGoToAlarmButton); },
        [&] {
            const PositionFix fix = gTrackActivity[Live("Car2")].CurrentFix();
            const HWND events = OpenUnitWindow(Live("Car2"), "EVENTLIST");
            AddListRow(events, kEventList, "Car2;  13/09/20   12:26:40; -> Late Arrival ;;",
                       PlaceAsRowData(fix.latitude, fix.longitude));
            Report("Car2", {100, 500});
            Report("Truck1", MapPixel(fix));
            DoubleClickRow(events, kEventList, 0);
        },
        [&] {
            RaiseAlertEvent(Live("Car2"), MakeAlertRegion("Yard", 'C', {}), RegionCrossing::Entry, 0);
            DoubleClickRow(FindDialog("TRACKALERT"), kCrossings, 0);
        },
        [&] {
            ShowUnitMessagePopup(Live("Car2"), "Flat tyre");
            DoubleClickRow(FindDialog("MESSAGEIN"), kMessages, 0);
        },
    };
    for (size_t alarm = 0; alarm < std::size(alarms); ++alarm) {
        for (const POINT place : {POINT{700, 400}, kOutOfSight}) {
            SCOPED_TRACE(Format("%d at %d", int(alarm), place.x));
            BeginAnew();
            Report("Car2", place);
            const GeoPoint corner = MapPointAt({0, 0});
            alarms[alarm]();
            EXPECT_EQ(SelectedTrack(), Live("Car2"));
            const bool centres = alarm < 2;
            EXPECT_EQ(MapPointAt({0, 0}) == corner, !centres && place.x < gViewWidth);
        }
    }
}

TEST_F(OperatorChoice, WhatHeWritesGoesToNobodyWhenTheVehicleOfTheAlarmIsNotListed) {
    BeginAnew();
    const HWND alarm = ShowAlertPopup(Live("Car2"));
    gTrackActivity[Live("Car2")].pluginFilterMatch = true;
    RefillTrackList();
    ClickItem(alarm, kGoToAlarmButton);
    EXPECT_EQ(SelectedTrack(), -1);
}

TEST_F(OperatorChoice, ASelectedAlarmStaysSelected) {
    constexpr int kAlarmList = 155, kDelete = 144;
    const std::function<void(HWND)> choices[] = {[](HWND window) { ChooseRow(window, kAlarmList, 0); },
                                                 [](HWND window) { ClickItem(window, kGoToAlarmButton); }};
    for (const auto& choose : choices) {
        AddEventWarning("Car1", "Door open", CurrentUnixTime(), {gMapCentreLat, gMapCentreLon});
        const HWND window = FindDialog("EMERGENCYEVENT");
        choose(window);
        AdvanceClock(60'000);
        AddEventWarning("Car2", "PANIC", CurrentUnixTime(), {});
        AdvanceClock(60'000);                                                // he is still at work on the first
        for (int press = 0; press < 2; ++press) ClickItem(window, kDelete);  // a double click
        const std::vector<std::string> left = ItemTexts(window, kAlarmList);
        ASSERT_EQ(left.size(), 1u);
        EXPECT_NE(left[0].find("PANIC"), std::string::npos);
        AdvanceClock(500);
        ClickItem(window, kDelete);
        EXPECT_FALSE(IsWindow(window)) << "he goes on with the next";
    }
}

TEST_F(OperatorChoice, GoToLeadsToTheAlarmThatHasComeSince) {
    constexpr int kAlarmList = 155;
    const PositionFix near = FixAtPixel(500, 400, 0), far = FixAtPixel(700, 400, 0);
    const std::function<void(HWND)> choices[] = {[](HWND window) { ChooseRow(window, kAlarmList, 0); },
                                                 [](HWND window) { ClickItem(window, kGoToAlarmButton); }};
    for (const auto& choose : choices) {
        AddEventWarning("Car1", "PANIC", CurrentUnixTime(), {near.latitude, near.longitude});
        const HWND window = FindDialog("EMERGENCYEVENT");
        choose(window);
        AdvanceClock(20'000);
        AddEventWarning("Car2", "PANIC", CurrentUnixTime(), {far.latitude, far.longitude});
        ClickItem(window, kGoToAlarmButton);
        EXPECT_EQ(SelectedTrack(), Live("Car2"));
        ChooseRow(window, kAlarmList, 0);
        AddEventWarning("Car2", "PANIC", CurrentUnixTime(), {far.latitude, far.longitude});
        ClickItem(window, kGoToAlarmButton);
        EXPECT_EQ(SelectedTrack(), Live("Car1")) << "whose row he has just chosen";
        ClickItem(window, kGoToAlarmButton);
        EXPECT_EQ(SelectedTrack(), Live("Car1")) << "a double click";
        AdvanceClock(1000);
        ClickItem(window, kGoToAlarmButton);
        EXPECT_EQ(SelectedTrack(), Live("Car2"));
        DestroyWindow(window);
    }
}

TEST_F(OperatorChoice, GoToLeadsToANewAlarmAlsoFromOneWithoutAPlace) {
    constexpr int kAlarmList = 155;
    const PositionFix place = FixAtPixel(500, 400, 0);
    AddEventWarning("Car1", "PANIC", CurrentUnixTime(), {});
    const HWND window = FindDialog("EMERGENCYEVENT");
    ChooseRow(window, kAlarmList, 0);
    ClickItem(window, kGoToAlarmButton);
    AdvanceClock(1000);
    AddEventWarning("Car2", "PANIC", CurrentUnixTime(), {place.latitude, place.longitude});
    ClickItem(window, kGoToAlarmButton);
    EXPECT_EQ(SelectedTrack(), Live("Car2"));
}

TEST_F(OperatorChoice, GoToSelectsTheVehicleOfItsRowOrNone) {
    const GeoPoint centre = MapPointAt({gViewWidth / 2, gViewHeight / 2});
    for (const auto& [vehicle, territory, selected, note] :
         {std::tuple{"Car2", 0, Live("Car2"), "The place is not known."},
          {"Sold", 0, -1, "The place is not known."},
          {"Car2", 2, -1, "The filters above the list hide Car2."}}) {
        ChooseRow(gTrackListWindow, kTerritoryCombo, territory);
        ChooseRow(gTrackListWindow, kTrackListBox, 0);
        AddEventWarning(vehicle, "PANIC", CurrentUnixTime(), {});
        TakeNote();
        ClickItem(FindDialog("EMERGENCYEVENT"), kGoToAlarmButton);
        EXPECT_EQ(SelectedTrack(), selected);
        EXPECT_EQ(TakeNote(), note);
        EXPECT_EQ(MapPointAt({gViewWidth / 2, gViewHeight / 2}), centre);
        DestroyWindow(FindDialog("EMERGENCYEVENT"));
    }
}

TEST_F(OperatorChoice, ATextTypedInTheVehicleListLeavesNoneSelectedAsBefore) {
    const HWND list = GetDlgItem(gTrackListWindow, kTrackListBox);
    SendMessage(list, LB_SETCURSEL, -1);
    RefreshTrackControlButtons();
    SetFocus(list);
    InjectText("come");
    PumpMessages();
    EXPECT_EQ(SelectedTrack(), -1);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(gTrackControlsWindow, kFollowButton)));
}

TEST_F(OperatorChoice, NoAlarmIsDeletedThatHeCannotSee) {
    constexpr int kAlarmList = 155, kDelete = 144;
    for (int alarm = 0; alarm < 9; ++alarm) {
        AddEventWarning("Car1", Format("Door %d open", alarm), CurrentUnixTime(), {});
        if (alarm == 0) ChooseRow(FindDialog("EMERGENCYEVENT"), kAlarmList, 0);
    }
    const HWND window = FindDialog("EMERGENCYEVENT");
    ClickItem(window, kDelete);
    EXPECT_EQ(ItemTexts(window, kAlarmList).size(), 9u);
    EXPECT_EQ(SendDlgItemMessage(window, kAlarmList, LB_GETTOPINDEX), 0);
    ClickItem(window, kDelete);
    EXPECT_NE(ItemTexts(window, kAlarmList).at(0).find("Door 1"), std::string::npos);
}

TEST_F(OperatorChoice, AClickOnAListThatANewAlarmHasJustMovedDeletesNothing) {
    constexpr int kAlarmList = 155, kDelete = 144;
    for (int alarm = 0; alarm < 5; ++alarm) AddEventWarning("Car1", "Door open", CurrentUnixTime(), {});
    const HWND window = FindDialog("EMERGENCYEVENT");
    AdvanceClock(5000);
    AddEventWarning("Car2", "PANIC", CurrentUnixTime(), {});
    for (const size_t left : {6u, 5u}) {
        AdvanceClock(200);
        ChooseRow(window, kAlarmList, 5);
        ClickItem(window, kDelete);
        EXPECT_EQ(ItemTexts(window, kAlarmList).size(), left);
    }
}

TEST_F(OperatorChoice, ARowOfTheEventMessagesStaysSelectedWhenTheNextComes) {
    const auto record = [](const char* vehicle) {
        RecordEventMessage("Idle", CurrentUnixTime(), 1, 1, Live(vehicle), false, int(EventKind::Idle));
    };
    for (const char* vehicle : {"Car1", "Truck1"}) record(vehicle);
    const HWND window = CreateRegisteredDialog("EVENTMANAGEMENTUSER", gMainWindow);
    ChooseRow(window, kEventList, 0);
    record("Car2");
    EXPECT_EQ(SendDlgItemMessage(window, kEventList, LB_GETCURSEL), 0);
}

TEST_F(OperatorChoice, GoToStaysWithAnEmergencyWhateverLesserFollows) {
    const PositionFix near = FixAtPixel(500, 400, 0), far = FixAtPixel(700, 400, 0);
    RecordEventMessage("Emergency", CurrentUnixTime(), near.latitude, near.longitude, Live("Car1"), true,
                       kEmergencyEventKind);
    const HWND window = FindDialog("EVENTMANAGEMENTUSERPOPUP");
    ClickItem(window, kGoToAlarmButton);
    RecordEventMessage("Speeding", CurrentUnixTime(), far.latitude, far.longitude, Live("Car2"), true,
                       int(EventKind::Speeding));
    ClickItem(window, kGoToAlarmButton);
    EXPECT_EQ(SelectedTrack(), Live("Car1"));
}

TEST_F(OperatorChoice, GoToLeadsToANewEmergencyThoughTheShopNumberOfTheLastComesBehindIt) {
    const PositionFix near = FixAtPixel(500, 400, 0), far = FixAtPixel(700, 400, 0);
    for (const int number : {1, 3}) {
        ShowUnitEmergencyWindow("Car1", {near.latitude, near.longitude}, CurrentUnixTime());
        const HWND window = FindDialog("WMBEMERGENCY");
        if (number == 1) ClickItem(window, kGoToAlarmButton);
        AdvanceClock(1000);
        ShowUnitEmergencyWindow("Car2", {far.latitude, far.longitude}, CurrentUnixTime());
        SetEmergencyShopNumber("Car1", number, "12");
        ClickItem(window, kGoToAlarmButton);
        EXPECT_EQ(SelectedTrack(), Live("Car2"));
        DestroyWindow(window);
    }
}

TEST_F(OperatorChoice, AnAlarmKeepsItsVehicleWhenNamesAreHandedOn) {
    const PositionFix place = FixAtPixel(500, 400, 0);
    const int car1 = Live("Car1");
    AddEventWarning("Car1", "PANIC", CurrentUnixTime(), {place.latitude, place.longitude});
    RenameTrack(car1, "Reserve");
    RenameTrack(Live("Car2"), "Car1");
    ClickItem(FindDialog("EMERGENCYEVENT"), kGoToAlarmButton);
    EXPECT_EQ(SelectedTrack(), car1);
}

TEST_F(OperatorChoice, WhatHeWritesGoesToTheVehicleThatHeHasShown) {
    void (*const doors[])(int track) = {ShowAndPollUnit, ShowAndPollVehicle, ShowTrackOnMap, CentreMapOnTrack,
                                        [](int track) { RunTrackAction(nullptr, kActionGoTo, track); }};
    for (size_t door = 0; door < std::size(doors); ++door) {
        for (const POINT place : {POINT{700, 400}, kOutOfSight}) {
            SCOPED_TRACE(Format("%d at %d", int(door), place.x));
            BeginAnew();
            Report("Car1", {5000, 9000});
            Report("Car2", place);
            ShowTrackStatusPanel(Live("Car1"));
            doors[door](Live("Car2"));
            EXPECT_EQ(SelectedTrack(), Live("Car2"));
            EXPECT_EQ(SensorStatusTrack(), Live("Car2"));
        }
    }
}

TEST_F(OperatorChoice, APlaceThatHeHasLookedUpSelectsNoVehicleThatStandsThere) {
    BeginAnew();
    const PositionFix there = gTrackActivity[Live("Car2")].CurrentFix();
    EXPECT_FALSE(ShowMapPoint(there.latitude, there.longitude)) << "in view";
    EXPECT_EQ(SelectedTrack(), Live("Car1"));
    Click(gMainWindow, MapPixel(there));
    EXPECT_EQ(SelectedTrack(), Live("Car2"));
}

TEST_F(OperatorChoice, ATextThatHeHasBegunForOneVehicleGoesToNoOtherUnasked) {
    const std::function<void()> ways[] = {
        [] { ShowAndPollUnit(Live("Car2")); },
        [] { Click(gMainWindow, MapPixel(gTrackActivity[Live("Car2")].CurrentFix())); },
        [&] {
            client.TakeLines();
            EXPECT_EQ(client.Ask("$ReplayHistory,Car2,D,3"), "$A,ReplayHistory,");
            EndReplayMode();
        },
    };
    for (size_t way = 0; way < std::size(ways); ++way) {
        for (const bool agrees : {true, false}) {
            SCOPED_TRACE(Format("%d %d", int(way), agrees));
            BeginAnew();
            TypeInto(gTrackControlsWindow, kMessageField, "Come ");
            ways[way]();
            ASSERT_EQ(SelectedTrack(), Live("Car2"));
            TypeInto(gTrackControlsWindow, kMessageField, "Come back");
            AnswerNextMessageBox(agrees ? IDYES : IDNO);
            PressKey(VK_RETURN);
            RunTicks(6);
            EXPECT_EQ(toCar1, "");
            EXPECT_EQ(toOthers.find("Come back") != std::string::npos, agrees);
            EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), agrees ? "" : "Come back");
        }
    }
    toOthers.clear();
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    RunTrackCommand(kSendShortMessageButton);
    ExpectOnlyCar1Got("Come back");

    BeginAnew();
    SelectTrackInList(-1);
    TypeInto(gTrackControlsWindow, kMessageField, "Come back");
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    ShowAndPollUnit(Live("Car2"));
    RunTicks(6);
    toOthers.clear();
    AnswerNextMessageBox(IDNO);
    RunTrackCommand(kAppButton);
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    RunTrackCommand(kAppButton);
    ExpectOnlyCar1Got("Come back");
    EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), "");
}

TEST_F(OperatorChoice, AnAlarmThatComesRightBeforeDeleteOrCloseIsPressedStays) {
    constexpr int kAlarmList = 155, kDelete = 144;
    AddEventWarning("Car1", "Door open", CurrentUnixTime(), {});
    const HWND window = FindDialog("EMERGENCYEVENT");
    AdvanceClock(5000);
    AddEventWarning("Car2", "PANIC", CurrentUnixTime(), {});
    for (const int button : {kDelete, IDCANCEL}) ClickItem(window, button);
    EXPECT_EQ(ItemTexts(window, kAlarmList).size(), 2u);
    AdvanceClock(5000);
    for (int press = 0; press < 2; ++press) ClickItem(window, kDelete);  // a double click
    EXPECT_EQ(ItemTexts(window, kAlarmList).size(), 1u);

    AddEventWarning("Car2", "PANIC", CurrentUnixTime(), {});
    AdvanceClock(300);
    for (int press = 0; press < 9; ++press, AdvanceClock(900)) ClickItem(window, kDelete);
    EXPECT_EQ(ItemTexts(window, kAlarmList).size(), 2u) << "he is emptying the list";
}

TEST_F(OperatorChoice, LettersTypedIntoAFieldGiveNoCommands) {
    BeginAnew();
    const double scale = gMapScale;
    TypeInto(gTrackControlsWindow, kMessageField, "Hello");
    PressKey('D', MK_CONTROL);
    EXPECT_EQ(gMapScale, scale);
    SetFocus(gMainWindow);
    PressKey('D', MK_CONTROL);
    EXPECT_NE(gMapScale, scale);
}

TEST_F(OperatorChoice, HeIsToldOfLettersThatAShortTextDoesNotTake) {
    BeginAnew();
    TypeInto(gTrackControlsWindow, kMessageField, std::string(30, 'a'));
    TakeNote();
    InjectText("b");
    RunTicks(1);
    EXPECT_NE(TakeNote().find("not more than 30 characters"), std::string::npos);
}

TEST_F(OperatorChoice, TheNextTextTakesThePlaceOfTheLast) {
    BeginAnew();
    TypeInto(gTrackControlsWindow, kMessageField, "Go to the market");
    PressKey(VK_RETURN);
    InjectText("Then call me");
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), "Then call me");
}

TEST_F(OperatorChoice, EscapeGivesUpADrawingAndTheInstructionStaysUntilThen) {
    constexpr int kDraw = 285, kNoteText = 262;
    ChooseRow(gTrackListWindow, kTrackListBox, 0);  // from then on it has the keyboard
    ShowEditAlertDialog();
    const HWND editor = FindDialog("EDITALERT");
    ClickItem(editor, kDraw);
    PostMainWindowText("Doors opened", kTransientMessage);
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gAlarmUserWindow, kNoteText), "Doors opened");
    RunFor(6000);
    EXPECT_EQ(GetDlgItemText(gAlarmUserWindow, kNoteText), "Press at the centre and drag to draw a circle");
    PressKey(VK_ESCAPE);
    EXPECT_TRUE(IsWindowVisible(editor));
    EXPECT_FALSE(gAlarmUserWindow);

    constexpr int kPolygon = 517;
    ClickItem(editor, kPolygon);
    ClickItem(editor, kDraw);
    PressKey(VK_ESCAPE);
    EXPECT_TRUE(IsDlgButtonChecked(editor, kPolygon)) << "he may want to begin again";
}

TEST_F(OperatorChoice, AClickThatDrawsDoesNothingElse) {
    constexpr int kDraw = 285, kFirstShape = 514, kFirstPolygon = 516, kLastShape = 517;
    for (int shape = kFirstShape; shape <= kLastShape; ++shape) {
        SCOPED_TRACE(shape);
        BeginAnew();
        gPendingTrailer = "T-1";
        ShowEditAlertDialog();
        ClickItem(FindDialog("EDITALERT"), shape);
        ClickItem(FindDialog("EDITALERT"), kDraw);
        const PositionFix other = gTrackActivity[Live("Car2")].CurrentFix();
        const POINT at = MapPixelOf(other.latitude, other.longitude);
        if (shape < kFirstPolygon) {
            Drag(gMainWindow, at, {at.x + 60, at.y + 60});
        } else {
            Click(gMainWindow, at);
            RightClick(gMainWindow, at);
        }
        EXPECT_EQ(SelectedTrack(), Live("Car1"));
        EXPECT_EQ(gPendingTrailer, "T-1");
        EXPECT_EQ((GeoPoint{gMapCentreLat, gMapCentreLon}), chosen);
    }
}

TEST_F(OperatorChoice, AReplayEndsWhereTheOperatorLooks) {
    constexpr int kRecordedHere = 506;
    BeginAnew();
    gRefMapFollows = 1;  // that map is closed
    gFollowedTrack = Live("Truck1");
    Report("Truck1", {500, 500});
    EnterHistoryView();
    const GeoPoint corner = MapPointAt({0, 0});
    Report("Truck1", kOutOfSight);
    EXPECT_EQ(MapPointAt({0, 0}), corner) << "a vehicle that is not shown does not move the map";
    EndReplayMode();
    WhenDialogOpens("HISTORYCLIENTFOUND", [](HWND question) { ClickItem(question, IDCANCEL); });
    RunTrackCommand(kReplayHistoryButton);
    EXPECT_FALSE(gHistoryMode);

    for (const int row : {0, 1}) {
        const int vehicle = ListedTracks()[row];
        ChooseRow(gTrackListWindow, kTrackListBox, row);
        WhenDialogOpens("HISTORYCLIENTFOUND", [](HWND question) {
            ClickItem(question, kRecordedHere);
            ClickItem(question, IDOK);
        });
        RunTrackCommand(kReplayHistoryButton);
        EXPECT_TRUE(gHistoryMode);
        EXPECT_EQ(std::ranges::count_if(ListedTracks(), [](int track) { return gTrackActivity[track].IsActive(); }), 3);
        EXPECT_EQ(
            std::ranges::count_if(ListedTracks(), [](int track) { return gTrackActivity[track].historyCursor >= 0; }),
            1)
            << "the way of the last replay is gone";
        const GeoPoint shown = MapPointAt({0, 0});
        EndReplayMode();
        EXPECT_EQ(MapPointAt({0, 0}), shown);
        EXPECT_EQ(SelectedTrack(), vehicle);
    }
}

}  // namespace
