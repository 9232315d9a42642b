// The vehicles, their list and the open windows while the link is down, and behind it.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "model/bus_lines.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "routes/lines/diagram.h"
#include "routes/lines/diagram_dialogs.h"
#include "routes/schedules/late_lines.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/bus_lines.h"
#include "tests/support/link_loss.h"
#include "tests/support/other_operator.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/locations/areas.h"
#include "tracks/locations/still_in_alerts.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/packet_relay.h"

namespace {

using Texts = std::vector<std::string>;

class LinkPause : public LinkLoss {
protected:
    void Move(const char* name, int32_t east) {
        UnitFix fix = program.Vehicle(name).unit.fix;
        fix.longitude += east;
        fix.time = CurrentUnixTime();
        program.server.MoveTrack(program.Vehicle(name), fix);
    }
};

// Where the records differ, as gdb's "ptype /o TrackActivity" has the fields. Copies in fresh memory have the same
// unused bytes; what two copies of one record do not share are pointers.
std::string Differences(const TrackActivity& before, const TrackActivity& after) {
    const auto bytes = [](const TrackActivity& record) {
        void* memory = std::calloc(1, sizeof record);
        new (memory) TrackActivity(record);
        return std::string(static_cast<const char*>(memory), sizeof record);
    };
    const std::string first = bytes(before), again = bytes(before), second = bytes(after);
    std::string offsets;
    for (size_t at = 0; at < first.size(); at += 8)
        if (!first.compare(at, 8, again, at, 8) && first.compare(at, 8, second, at, 8)) offsets += Format(" %d", at);
    return offsets;
}

// As the reports and the operator leave it in the course of a day.
void FillRecord(TrackActivity& unit) {
    const uint32_t now = CurrentUnixTime();
    unit.yellowMark = unit.showTrail = unit.confirmTextDelivery = unit.regionLock = unit.engineLocked = true;
    unit.latestReports.fill(now - 60);
    unit.lastEventCode = 17;
    unit.lastEventTime = unit.stopStartTime = now - 60;
    unit.lastEventRegion = "Yard";
    unit.emergencyCount = 2;
    unit.inputStates = 5;
    unit.outputs = 2;
    unit.inputsKnown = unit.outputsKnown = unit.ignition = true;
    unit.temperatures[0].value = 4.5;
    unit.sensorNames[0] = "Meat";
    unit.odometer = 123456;
    unit.rssi = -70;
    unit.driverName = "Noa";
    unit.driverNumber = 4711;
    unit.trailer1 = "T1";
    unit.passengerCount = 31;
    unit.openTasks = 1;
    unit.routeActive = 1;
    unit.routeName = unit.lineName = "01201000";
    unit.routeStartTime = unit.routeEventTime = now - 60;
    unit.routeTravelled = {900, 0};
    unit.runs.begun = now - 60;
}

TEST_F(LinkPause, LeavesTheWholeRecordOfEveryVehicle) {
    const UnitFix& parked = program.Vehicle("Truck1").unit.fix;
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints({parked.latitude, parked.longitude}, 20));
    yard.record.stillMinutes = 1;
    ASSERT_TRUE(AddAlertRegion(yard));
    for (const char* name : {"Car1", "Car2", "Truck1"}) {
        for (int step = 0; step < 3; ++step) {
            Move(name, name[0] == 'C' ? 1000 : 1);
            AdvanceClock(2000);
            RunTicks(2);
        }
        FillRecord(gTrackActivity[Live(name)]);
    }
    program.Vehicle("Car1").silent = true;
    QueuePacketRelayText(Live("Car1"), "Lock,240101120000");
    RunTicks(5);
    ASSERT_EQ(gTrackActivity[Live("Truck1")].stays.size(), 1u);
    const std::vector<TrackRecord> records = gTracks;
    const std::deque<TrackActivity> activities = gTrackActivity;

    const auto expectAsBefore = [&] {
        EXPECT_EQ(gTracks, records);
        ASSERT_EQ(gTrackActivity.size(), activities.size());
        for (size_t track = 0; track < activities.size(); ++track) {
            TrackActivity before = activities[track];
            const TrackActivity& after = gTrackActivity[track];
            before.lastHeard = after.lastHeard;  // the server says which units are on line
            before.outputsStale = true;          // a colleague may have switched them
            for (size_t order = 0; order < std::min(before.messageQueue.size(), after.messageQueue.size()); ++order) {
                before.messageQueue[order].lastSend = after.messageQueue[order].lastSend;
                before.messageQueue[order].sends = after.messageQueue[order].sends;
            }
            EXPECT_TRUE(before == after) << records[track].name << Differences(before, after);
        }
    };
    Lose();
    RunFor(20'000, 1000);
    expectAsBefore();
    ComeBack();
    expectAsBefore();
}

// The caption of each open window, with what it holds in fields that can be written in.
std::map<HWND, Texts> OpenWindows() {
    std::map<HWND, Texts> windows;
    for (const HWND window : TopLevelWindows()) {
        if (window == gMainWindow || GetWindowText(window).empty()) continue;  // also panels, notes and dropped lists
        windows[window] = {GetWindowText(window)};
        for (const HWND control : ChildWindows(window))
            if (GetClassName(control) == "EDIT" && !(GetWindowLong(control, GWL_STYLE) & ES_READONLY))
                windows[window].push_back(GetWindowText(control));
    }
    return windows;
}

TEST_F(LinkPause, LeavesEveryWindowOpenWithWhatWasTyped) {
    for (const std::string& name : DialogTemplateNames())
        if (IsDialogRegistered(name)) CreateRegisteredDialog(name, gMainWindow, Live("Car1"));
    RunTicks(5);
    for (const auto& [window, texts] : OpenWindows())
        for (const HWND control : ChildWindows(window))
            if (GetClassName(control) == "EDIT" && IsWindowEnabled(control)) SetWindowText(control, "12");
    const std::map<HWND, Texts> before = OpenWindows();
    EXPECT_GT(before.size(), 100u);
    const auto expectAsBefore = [&] {
        auto now = OpenWindows();
        for (const auto& [window, texts] : before) EXPECT_EQ(now[window], texts);
        EXPECT_EQ(now.size(), before.size());
    };
    Lose();
    RunFor(20'000, 1000);
    expectAsBefore();
    ComeBack();
    expectAsBefore();
}

TEST_F(LinkPause, LeavesTheListGreyAndAtWork) {
    const auto hasGreenLamp = [] {
        const HWND list = GetDlgItem(gTrackListWindow, kTrackListBox);
        for (int x = 0; x < 30; ++x)
            if (ShownPixel(list, x, 10) == RGB(0, 255, 0)) return true;
        return false;
    };
    EXPECT_TRUE(hasGreenLamp());
    Lose();
    RunTicks(2);
    EXPECT_FALSE(hasGreenLamp());
    Screenshot(gMainWindow, "link-is-down");
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), (Texts{"Car1", "Car2", "Truck1"}));

    ChooseRow(gTrackListWindow, kTerritoryCombo, 2);
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), Texts{"Truck1"});
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    ClickItem(gTrackControlsWindow, kFollowButton);
    EXPECT_EQ(gFollowedTrack, Live("Truck1"));
    TypeInto(gTrackControlsWindow, kMessageField, "Half a t");
    ComeBack();
    EXPECT_TRUE(hasGreenLamp());
    EXPECT_EQ(SelectedTrack(), Live("Truck1"));
    EXPECT_EQ(gFollowedTrack, Live("Truck1"));
    EXPECT_EQ(GetFocus(), GetDlgItem(gTrackControlsWindow, kMessageField));
    EXPECT_EQ(GetWindowText(GetFocus()), "Half a t");
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), Texts{"Truck1"});
}

TEST_F(LinkPause, ListsNoEngineThatAColleagueMaySwitchMeanwhile) {
    gTrackActivity[Live("Car1")].outputsKnown = true;
    const HWND window = CreateRegisteredDialog("IMMOBILIZER", gMainWindow, -1);
    ASSERT_EQ(ItemTexts(window, 1069), Texts{"Car1"});
    Lose();
    EXPECT_EQ(ItemTexts(window, 1069), Texts{});
    EXPECT_EQ(ItemTexts(window, 2169), (Texts{"Car1", "Car2", "Truck1"}));
}

TEST_F(LinkPause, BringsAVehicleBackToItsAreaThatReportsBeforeTheRegionsAreHere) {
    const UnitFix& fix = program.Vehicle("Car1").unit.fix;
    AddAlertRegion(MakeAlertRegion("Yard", 'C', CirclePoints({fix.latitude, fix.longitude}, 100)));
    ReplaceFile(program.ServerFile("Areas8", "dana"), "Yard");
    OpenAreasWindow();
    const auto yard = [] { return ItemTexts(gAreasWindow, 1349); };
    ASSERT_TRUE(TickUntil([&] { return std::ranges::count(yard(), "Car1") == 1; }));
    Lose();
    program.Vehicle("Car1").unit.fix.time = CurrentUnixTime();
    program.Vehicle("Car1").unit.fix.longitude += 50;
    ComeBack();
    EXPECT_EQ(std::ranges::count(yard(), "Car1"), 1);
}

TEST_F(LinkPause, LeavesALongStayListedWhileTheRegionsAreNotBack) {
    UnitFix& fix = program.Vehicle("Car1").unit.fix;
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints({fix.latitude, fix.longitude}, 20));
    yard.record.stillMinutes = 1;
    AddAlertRegion(yard);
    Move("Car1", 1);
    RunTicks(3);
    AdvanceClock(61'000);
    ListLongStay(Live("Car1"));
    const HWND window = gStillInAlertsWindow;
    ASSERT_TRUE(window);
    Lose();
    fix.time = CurrentUnixTime();
    fix.longitude += 1;
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(gStillInAlertsWindow, window);
    RunTicks();
    EXPECT_EQ(gStillInAlertsWindow, window) << "it is still there";
    Lose();
    fix.time = CurrentUnixTime();
    fix.longitude += 5000;
    ComeBack();
    EXPECT_FALSE(gStillInAlertsWindow) << "it has left meanwhile, and may not report again for hours";
}

TEST_F(LinkPause, IsFollowedByTheQuestionWhichEnginesAColleagueHasLocked) {
    const HWND window = CreateRegisteredDialog("ENGINELOCK", gMainWindow, -1);
    RunTicks(6);
    ASSERT_EQ(ItemTexts(window, 2168), Texts{});
    Lose();
    program.Vehicle("Car1").unit.engineLocked = true;
    ComeBack();
    RunTicks(6);
    EXPECT_EQ(ItemTexts(window, 2168), Texts{"Car1"});
    EXPECT_EQ(ItemTexts(window, 2167), (Texts{"Car2", "Truck1"}));
}

TEST_F(LinkPause, DoesNotReviveAUnitWhoseContactWasLostMeanwhile) {
    Lose();
    StandInTrack& car = program.Vehicle("Car1");
    car.linkState = kLinkLost;
    car.unit.fix.time = CurrentUnixTime();
    car.unit.fix.longitude += 500;
    ComeBack();
    EXPECT_EQ(gTrackActivity[Live("Car1")].CurrentFix().longitude, car.unit.fix.longitude);
    EXPECT_EQ(gTrackActivity[Live("Car1")].linkState, kLinkLost);
    Move("Car1", 500);
    RunTicks(3);
    EXPECT_EQ(gTrackActivity[Live("Car1")].linkState, kLinkOnLine);
}

TEST_F(LinkPause, EndsAVehicleThatTheServerHasNoMore) {
    const int sold = Live("Car2");
    FillRecord(gTrackActivity[sold]);
    gFollowedTrack = sold;
    SelectTrackInList(sold);
    GiveCommand(kCmdStatusPanel);
    ShowTrackInStatusWindow(sold);
    ASSERT_EQ(gStatusTrack, sold);
    RunTrackCommand(kConfigButton);
    Lose();
    Replace("Car2", "Other");
    ComeBack();
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), (Texts{"Car1", "Other", "Truck1"}));
    EXPECT_TRUE(SelectedTrack() != sold && gFollowedTrack != sold && gStatusTrack != sold);
    EXPECT_EQ(gTrackActivity[Live("Other")].driverName, "");
    EnterHistoryView();
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), (Texts{"Car1", "Other", "Truck1"}));
}

TEST_F(LinkPause, EndsWhatColleaguesAndPlugInsHaveTakenFromTheList) {
    OtherOperator(program).SendText("Car1", kExclusiveTracksKind, "");
    ASSERT_TRUE(gTrackActivity[Live("Car1")].lineBlocked);
    gTrackActivity[Live("Car2")].pluginFilterMatch = 1;
    Lose();
    ComeBack();
    EXPECT_FALSE(gTrackActivity[Live("Car1")].lineBlocked);
    EXPECT_EQ(ItemTexts(gTrackListWindow, kTrackListBox), (Texts{"Car1", "Car2", "Truck1"}));
}

TEST(LinkPauseOfBuses, RaisesNoAlarmForABusThatNobodyCanSee) {
    BusProgram program;
    gShowRouteSchedAlerts = 1;
    gLateDepartureAlertSeconds = 600;
    WriteTextLines("01201000.sch", {"12/31/24", "Bus-1-07:00-07:10-1"});
    program.WaitUntil(At(6, 59));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    program.server.bytesPerServe = 0;
    SetUnixTime(At(7, 10));
    RunFor(20'000, 1000);
    EXPECT_FALSE(gGatewayLoggedIn || FindDialog("ROUTESCHEDALERT"));
    program.server.bytesPerServe = SIZE_MAX;
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    program.Wait(11);
    EXPECT_TRUE(FindDialog("ROUTESCHEDALERT")) << "it still stands at its first stop";
}

TEST(LinkPauseOfBuses, LeavesTheirRunsAndWindowsForAQuarterOfAnHour) {
    BusProgram program;
    program.StartAndDrive("Bus-1", kOutward, North(600));
    GiveCommand(kCmdLineDiagram);
    ShowRouteSchedule(gDiagramWindow, kOutward);
    gTrackActivity[Live("Bus-1")].offScheduleFlag = kLate;
    gTrackActivity[Live("Bus-1")].minutesOffSchedule = 5;
    ShowLateLines();
    for (const int minutes : {14, 16}) {
        program.server.DropClients();
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
        WriteBusLine(Format("034%02d000", minutes));
        AdvanceClock(minutes * 60'000);
        ASSERT_TRUE(TickUntil(IsLoginComplete));
        program.Wait(1);
        const bool isSoon = minutes < 15;
        EXPECT_EQ(gTrackActivity[Live("Bus-1")].routeName, isSoon ? kOutward : "");
        EXPECT_EQ(gTrackActivity[Live("Bus-1")].routeActive, isSoon);
        EXPECT_EQ(gBusLines.size(), isSoon ? 2u : 3u);
        EXPECT_TRUE(FindDialog("ROUTESCHEDULE"));
        EXPECT_EQ(ItemTexts(gLateLinesWindow, 155).size(), isSoon ? 1u : 0u);
    }
}

}  // namespace
