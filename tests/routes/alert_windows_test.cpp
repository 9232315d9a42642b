// The lists of route alerts, late buses and long stays: what they keep, and when they come forward.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "gateway/login.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/schedules/late_lines.h"
#include "routes/schedules/route_alerts.h"
#include "shell/main_window/commands.h"
#include "tests/support/link_loss.h"
#include "tests/support/other_operator.h"
#include "tests/support/tracks.h"
#include "tracks/locations/still_in_alerts.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kLateList = 2345, kLateHandled = 1340, kLateFinished = 2369;
constexpr int kOffRouteList = 2364, kOffRouteFinished = 2370, kMicrophoneList = 2362;

std::string LateText(const char* vehicle, const char* time, int minutes) {
    return RouteAlertText(kLateDepartureAlert, Format("10011000, %s, %s, (%d)", vehicle, time, minutes));
}

class RouteAlertLists : public LinkLoss {
protected:
    RouteAlertLists() { gShowRouteSchedAlerts = gLateDepartureAlerts = gShowLateEarlyWindow = 1; }

    Texts Rows(int list) { return ItemTexts(FindDialog("ROUTESCHEDALERT"), list); }
    void Late(const char* vehicle, const char* time, int minutes) {
        ShowRouteSchedAlert(Live(vehicle), LateText(vehicle, time, minutes));
    }
};

TEST_F(RouteAlertLists, ComeForwardForEachNewRowWithoutTheKeyboard) {
    const PositionFix fix = gTrackActivity[Live("Car1")].CurrentFix();
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints({fix.latitude, fix.longitude}, 50'000));
    yard.record.stillMinutes = 10;
    AddAlertRegion(yard);
    const struct {
        const char* window;
        std::function<void(const char* vehicle, int minutes)> raise;
    } lists[] = {
        {"ROUTESCHEDALERT", [&](const char* vehicle, int minutes) { Late(vehicle, "7:00:00", minutes); }},
        {"DIAGRAMROUTELISTEXCEPTIONS",
         [](const char* vehicle, int minutes) {
             TrackActivity& bus = gTrackActivity[Live(vehicle)];
             bus.routeActive = 1;
             bus.offScheduleFlag = kLate;
             bus.minutesOffSchedule = minutes;
             UpdateLateLinesRow(Live(vehicle), CurrentUnixTime(), false);
         }},
        {"STILLINALERTS",
         [](const char* vehicle, int minutes) {
             gTrackActivity[Live(vehicle)].stays = {{"Yard", CurrentUnixTime() - minutes * 60}};
             ListLongStay(Live(vehicle));
         }},
    };
    GiveCommand(kCmdGatewayTalk);
    const HWND talk = FindDialog("GATEWAYTALK"), field = GetFocus();
    const auto isCovered = [&](HWND window) {
        const std::vector<HWND> windows = TopLevelWindows();
        return std::ranges::find(windows, talk) < std::ranges::find(windows, window);
    };
    for (const auto& [name, raise] : lists) {
        SCOPED_TRACE(name);
        raise("Car1", 20);
        const HWND window = FindDialog(name);
        EXPECT_FALSE(isCovered(window));
        SetWindowPos(talk, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        raise("Car1", 21);
        EXPECT_TRUE(isCovered(window)) << "the same, told again";
        raise("Car2", 20);
        EXPECT_FALSE(isCovered(window));
        ShowWindow(window, SW_MINIMIZE);
        raise("Truck1", 20);
        EXPECT_FALSE(IsIconic(window));
        SendMessage(window, WM_COMMAND, IDCANCEL);
        EXPECT_TRUE(IsWindow(window)) << "nobody has read that yet";
        EXPECT_EQ(GetFocus(), field);
    }
}

TEST_F(RouteAlertLists, AnAlertIsHandledAndFinishedAloneAndTheNextOneIsNew) {
    Late("Car1", "7:00:00", 20);
    ShowRouteSchedAlert(Live("Car1"), "RouteSched,7,10011000, Car1, 07:21:00");
    const HWND window = FindDialog("ROUTESCHEDALERT");
    ChooseRow(window, kLateList, 0);
    ClickItem(window, kLateHandled);
    Late("Car1", "7:00:00", 21);
    EXPECT_EQ(Rows(kLateList), Texts{"****10011000, Car1, 7:00:00, (21)"});
    EXPECT_EQ(Rows(kOffRouteList), Texts{"10011000, Car1, 07:21:00"});

    Late("Car1", "8:00:00", 10);
    ClickItem(window, kLateFinished);
    EXPECT_EQ(Rows(kLateList), Texts{"10011000, Car1, 8:00:00, (10)"}) << "he had chosen the one before";
    ChooseRow(window, kLateList, 0);
    ClickItem(window, kLateFinished);
    Late("Car1", "8:00:00 am", 11);
    EXPECT_EQ(Rows(kLateList), Texts{});

    Late("Car2", "7:00:00", 20);
    ClickItem(window, IDCANCEL);
    EXPECT_TRUE(IsWindow(window)) << "nobody has read that yet";
    RunFor(1500);
    ClickItem(window, IDCANCEL);
    EXPECT_FALSE(IsWindow(window) || HasRouteAlert(Live("Car2"), kLateDepartureAlert));
}

TEST_F(RouteAlertLists, KnowADepartureByTheClockOfAnyColleague) {
    for (const auto& [here, there] :
         {std::pair("12:30:00", "12:30:00 pm"), {"0:30:00", "0:30:00 am"}, {"20:00:00", "8:00:00 pm"}}) {
        Late("Car1", here, 20);
        ChooseRow(FindDialog("ROUTESCHEDALERT"), kLateList, 0);
        ClickItem(FindDialog("ROUTESCHEDALERT"), kLateFinished);
        Late("Car1", there, 21);
        EXPECT_EQ(Rows(kLateList), Texts{}) << "it is finished";
    }
}

TEST_F(RouteAlertLists, TellOfTheBusesOnTheChosenLinesWhateverTheVehicleListShows) {
    gLineClusterFilter = 100;
    gTrackActivity[Live("Car1")].routeName = "10011000";
    gTrackActivity[Live("Car2")].routeName = "01201000";
    for (const char* vehicle : {"Car1", "Car2"}) {
        gTrackActivity[Live(vehicle)].listed = false;
        ShowRouteSchedAlert(Live(vehicle), RouteAlertText(kIdlingAlert, Format("%s, Idle 07:00:00", vehicle)));
    }
    EXPECT_EQ(Rows(2365), Texts{"Car1, Idle 07:00:00"});
    gTrackActivity[Live("Car1")].pluginFilterMatch = 1;
    Late("Car1", "7:00:00", 20);
    EXPECT_EQ(Rows(kLateList), Texts{});
}

TEST_F(RouteAlertLists, FollowARenamedVehicle) {
    for (const char* time : {"8:00:00", "7:00:00"}) {
        Late("Car1", time, 20);
        ChooseRow(FindDialog("ROUTESCHEDALERT"), kLateList, 0);
        if (time[0] == '8') ClickItem(FindDialog("ROUTESCHEDALERT"), kLateFinished);
    }
    ShowRouteSchedAlert(Live("Car1"), "RouteSched,1,Car1, 10011000, 7:30:00, (2)");
    ShowRouteSchedAlert(Live("Car1"), "RouteSched,5,10011000, Car1  07:21:00");
    RenameTrack(Live("Car1"), "Van1");
    EXPECT_EQ(Rows(kLateList), Texts{"10011000, Van1, 7:00:00, (20)"});
    EXPECT_EQ(Rows(kMicrophoneList), Texts{"10011000, Van1  07:21:00"});
    EXPECT_EQ(Rows(156), Texts{"Van1, 10011000, 7:30:00, (2)"});
    Late("Van1", "8:00:00", 21);
    EXPECT_EQ(Rows(kLateList), Texts{"10011000, Van1, 7:00:00, (20)"}) << "that was finished";
}

TEST_F(RouteAlertLists, StayOverALostLinkAndWhatIsFinishedOverALogOutToo) {
    for (const char* vehicle : {"Car1", "Car2"}) Late(vehicle, "7:00:00", 20);
    const HWND window = FindDialog("ROUTESCHEDALERT");
    ChooseRow(window, kLateList, 0);
    ClickItem(window, kLateHandled);
    Lose();
    ChooseRow(window, kLateList, 1);
    ClickItem(window, kLateFinished);
    ComeBack();
    Late("Car2", "7:00:00", 21);
    EXPECT_EQ(Rows(kLateList), Texts{"****10011000, Car1, 7:00:00, (20)"});

    LogoutFromGateway();
    EXPECT_FALSE(FindDialog("ROUTESCHEDALERT"));
    ASSERT_TRUE(program.LogIn());
    for (const char* vehicle : {"Car2", "Car1"}) Late(vehicle, "7:00:00", 22);
    EXPECT_EQ(Rows(kLateList), Texts{"10011000, Car1, 7:00:00, (22)"});
}

}  // namespace
