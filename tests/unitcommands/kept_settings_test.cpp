// Every settings window as an operator meets it, in both languages: opened by its button, filled by the unit, sent, and
// filled with the new value when it is opened again.
#include <gtest/gtest.h>

#include "base/scan.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/operator_windows.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/track_windows.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/unit_picker.h"

namespace {

struct Visit {
    int button;          // on the unit's control panel, or else on the track controls
    const char* window;  // its answer fills this one
    int field;
    const char* typed;  // null: a box, which is ticked
    int sendButton;
    bool warns = false;
    int wayThere = 0;  // a button of the window that the first one opens
};

class KeptSettings : public testing::TestWithParam<bool> {
protected:
    static void Picture(HWND window, const std::string& name) {
        Screenshot(window, Format("kept-%s-%s", name, GetParam() ? "hebrew" : "english"));
    }

    // All vehicles are chosen; the picker closes with the last acknowledgement where the units give one.
    static void SendToAll(const char* picker, bool closes) {
        WhenDialogOpens(picker, [=](HWND dialog) {
            SendDlgItemMessage(dialog, kUnitPickerList, LB_SETSEL, TRUE, -1);
            Picture(dialog, picker);
            ClickItem(dialog, IDOK);
            RunTicks(6);
            EXPECT_EQ(IsWindowVisible(dialog), !closes) << picker;
            EndDialog(dialog, 0);
        });
    }

    void Check(const Visit& visit, const std::function<void()>& open, const std::function<void()>& settle) {
        SCOPED_TRACE(visit.window);
        open();
        settle();
        const HWND window = FindDialog(visit.window);
        ASSERT_TRUE(window);
        visit.typed ? TypeInto(window, visit.field, visit.typed) : ClickItem(window, visit.field);
        if (visit.warns)
            WhenDialogOpens("AIRTIME", [](HWND warning) { Picture(warning, "AIRTIME"), ClickItem(warning, IDOK); });
        ClickItem(window, visit.sendButton);
        settle();
        CloseWindowsOfOperator();

        open();
        settle();
        const HWND again = FindDialog(visit.window);
        ASSERT_TRUE(again);
        Picture(again, visit.window);
        if (visit.typed)
            EXPECT_EQ(GetDlgItemText(again, visit.field), visit.typed);
        else
            EXPECT_TRUE(IsDlgButtonChecked(again, visit.field));
        CloseWindowsOfOperator();
    }
};

TEST_P(KeptSettings, OfAUnitBehindTheGateway) {
    const std::pair<const char*, std::vector<Visit>> units[] = {
        {"Car1",
         {{1159, "CDPDSETTINGS", 1411, "10.1.2.3", 265},
          {1104, "SWITCHES", 1169, nullptr, IDOK},
          {447, "ZPUCONFIG", 1077, "7", 226, true},
          {1119, "TEMPCONFIG", 1829, "6.5", 226},
          {1392, "DRIVERCONTROL", 1257, "250", IDOK, true},
          {1154, "INPUTSETTINGS", 1513, nullptr, IDOK, true},
          {1132, "MICROBURSTCONFIG", 2079, "2125550111", 226}}},
        {"Car2",
         {{1104, "SWITCHES4000", 1171, nullptr, IDOK},
          {1119, "TEMPHUMICONFIG", 1841, "81", 226},
          {1154, "INPUT4000SETTINGS", 1513, nullptr, IDOK, true}}},
        {"Truck1",
         {{1104, "SWITCHES4500", 1173, nullptr, IDOK}, {1154, "INPUT4500SETTINGS", 1513, nullptr, IDOK, true}}},
    };
    LoggedInProgram program(SmallOrganisation(), {.hebrew = GetParam()});
    int model = 0;
    for (const auto& [name, visits] : units) {
        program.Vehicle(name).unit.settings.model = model++;
        SelectTrackInList(Live(name));
        for (const Visit& visit : visits)
            Check(
                visit, [&] { RunTrackCommand(visit.button); }, [] { RunTicks(6); });
    }

    WhenDialogOpens("AIRTIMEUSAGEREAD", [](HWND window) {
        RunTicks(6);
        EXPECT_EQ(GetDlgItemText(window, 1413), "1234");
        Picture(window, "AIRTIMEUSAGEREAD");
        ClickItem(window, IDCANCEL);
    });
    RunTrackCommand(1162);
    gEngineReleaseMode = true;
    RunTrackCommand(1141);
    Picture(FindDialog("ENGINERELEASE"), "ENGINERELEASE");
    ClickItem(FindDialog("ENGINERELEASE"), 2159);
    RunTicks(6);
    EXPECT_TRUE(gTrackActivity[Live("Truck1")].messageQueue.empty());
    EXPECT_EQ(TakeNote(), "Packet Relay Ack!!");
}

TEST_P(KeptSettings, OfAUnitOnAWire) {
    constexpr Visit kVisits[] = {
        {1298, "GPRSSETTINGS", 1705, "new.apn", 265},
        {1084, "SMSSETTINGS", 160, "5550104", 1053},
        {1084, "SMSSETTINGS", 1052, "+15550111", 1106},
        {1082, "PHONECTL", 223, "5550102", 226},
        {1082, "PHONESETUP", 466, "90", 226, false, 1458},
        {1257, "MAP27SETTINGS", 1260, "7;77", IDOK},
        {1083, "MPTCTL", 1049, "1300", 226},
        {1305, "ZPUKTZMODEMSET", 1207, "301", IDOK},
        {1297, "INMARSATSETTINGS", 220, "9", 265},
    };
    StandInUnit unit;
    RunningProgram program({.hebrew = GetParam()});
    const int track = StartOwnVehicle(unit);
    const auto press = [&](int button, int wayThere = 0) {
        OpenTrackControl(gMainWindow, track);
        ClickItem(FindDialog("ZPUCTL"), button);
        if (wayThere) ClickItem(FindDialog("PHONECTL"), wayThere);
    };
    for (const Visit& visit : kVisits)
        Check(
            visit, [&] { press(visit.button, visit.wayThere); }, [&] { unit.Run(); });

    gTracks[track].linkType = 'T';
    Check(
        {1257, "TETRASETTINGS", 1261, "99887766", IDOK}, [&] { press(1257); }, [&] { unit.Run(); });

    press(1297);
    for (const char* interval : {"02:30", "00:45"}) {
        WhenDialogOpens("ZPUINMARSATSET", [&](HWND window) {
            unit.Run();
            Picture(window, "ZPUINMARSATSET");
            EXPECT_EQ(GetDlgItemText(window, 1292), interval == std::string("02:30") ? "01:00" : "02:30");
            TypeInto(window, 1292, interval);
            ClickItem(window, IDOK);
        });
        ClickItem(FindDialog("INMARSATSETTINGS"), 447);
        unit.Run();
    }
}

TEST_P(KeptSettings, OfTheWholeFleet) {
    LoggedInProgram program(SmallOrganisation(), {.hebrew = GetParam()});
    SelectTrackInList(Live("Car1"));

    RunTrackCommand(1145);
    const HWND immobilizer = FindDialog("IMMOBILIZER");
    for (const auto& [list, button] : {std::pair(2169, 361), {1069, 2179}}) {
        SendDlgItemMessage(immobilizer, list, LB_SETSEL, TRUE, -1);
        ClickItem(immobilizer, button);
        RunTicks(6);
    }
    Picture(immobilizer, "IMMOBILIZER");
    EXPECT_EQ(ItemTexts(immobilizer, 2183), (std::vector<std::string>{"Car1", "Car2", "Truck1"}));
    EXPECT_TRUE(program.Vehicle("Truck1").unit.outputs & 1);

    RunTrackCommand(1141);
    RunTicks(6);
    Picture(FindDialog("ENGINELOCK"), "ENGINELOCK");
    for (const auto& [button, name] : {std::pair(1395, "GPSHELTH"), {1396, "REGIONMENAGEMENT"}}) {
        RunTrackCommand(button);
        RunTicks(6);
        Picture(FindDialog(name), name);
    }

    OpenTrackControl(gMainWindow, Live("Car1"));
    ClickItem(FindDialog("ZPUCTL"), 1298);
    RunTicks(6);
    SendToAll("BROADCASTGPRSSETTINGS", false);
    TypeInto(FindDialog("GPRSSETTINGS"), 1705, "all.apn");
    ClickItem(FindDialog("GPRSSETTINGS"), 403);
    const auto report = program.Vehicle("Truck1").unit.settings.Answer(AssembleMessage(140, ""));
    EXPECT_NE(report->find("all.apn"), std::string::npos);

    WhenDialogOpens("AIRTIMEUSAGE", [](HWND window) {
        TypeInto(window, 1411, "500");
        Picture(window, "AIRTIMEUSAGE");
        SendToAll("BROADCASTAIRTIMEUSAGE", true);
        ClickItem(window, 403);
        ClickItem(window, IDCANCEL);
    });
    GiveCommand(kCmdAirTimeUsage);
    WhenDialogOpens("PURGEWARNING",
                    [](HWND warning) { Picture(warning, "PURGEWARNING"), ClickItem(warning, IDCANCEL); });
    EXPECT_FALSE(ConfirmPurge());
    Picture(OpenUnitWindow(Live("Car1"), "MAP27CTL"), "MAP27CTL");

    RunTrackCommand(1399);
    TypeInto(gMessageOutWindow, 221, "WWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWW WWWWWWWW");
    Picture(gMessageOutWindow, "MESSAGEOUT");
    TypeInto(gMessageOutWindow, 221, "Leave the tunnel");
    ClickItem(gMessageOutWindow, 1018);
    SendToAll("BROADCASTEMERGENCY", true);
    ClickItem(gMessageOutWindow, 403);
}

INSTANTIATE_TEST_SUITE_P(Languages, KeptSettings, testing::Bool());

}  // namespace
