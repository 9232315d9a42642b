// What all command windows share: the field table, the picker, the warnings and the register of windows.
#include <gtest/gtest.h>

#include "model/track_tables.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"
#include "tracks/link.h"
#include "unitcommands/field_table.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr int kEdit = 221, kNotAgain = 186;

TEST(FieldTable, TypedNumbersNeverWrapAndLeaveTheirNeighboursAlone) {
    const HWND window = CreateDialogParam("MESSAGEOUT", nullptr, nullptr);
    const struct {
        Field field;
        const char *typed, *bytes, *shown;
    } cases[] = {
        {U16Field(kEdit, 0), "70000", "FF FF 55", "65535"},
        {U16Field(kEdit, 0), "99999999999999999999999", "FF FF 55", "65535"},
        {U16Field(kEdit, 1).WhenEmpty(15), "", "55 0F 00", "15"},
        {U8Field(kEdit, 1), "-3", "55 00 55", "0"},
        {SignedField(kEdit, 0, 8), "-5", "FB 55 55", "-5"},
        {BitsField(kEdit, 0, 6, 6), "63", "D5 5F 55", "63"},
        {SignedField(kEdit, 0, 16).InStepsOf(0.1, "%.1lf"), "4.25", "2B 00 55", "4.3"},
        {U8Field(kEdit, 0).InStepsOf(0.1, "%.1lf").RoundedDown(), "11.5", "73 55 55", "11.5"},
        {U8Field(kEdit, 0).Plus(1), "300", "FF 55 55", "256"},
        {TextField(kEdit, 0, 3), "abcd", "61 62 00", "ab"},
    };
    for (const auto& [field, typed, bytes, shown] : cases) {
        UnitMessage command(3, 0x55);
        SetDlgItemText(window, kEdit, typed);
        EXPECT_TRUE(ReadForm(window, {&field, 1}, command));
        EXPECT_EQ(UnitMessageView(command).bytes(), HexBytes(bytes)) << typed;
        FillForm(window, {&field, 1}, command);
        EXPECT_EQ(GetDlgItemText(window, kEdit), shown);
    }
    DestroyWindow(window);
}

TEST(UnitPicker, StopsAtAUnitWithoutAPortAndEndsWithTheLastAcknowledgement) {
    LoggedInProgram program;
    std::vector<int> sent;
    WhenDialogOpens("BROADCASTINPUTSETTINGS", [&](HWND picker) {
        SendDlgItemMessage(picker, kUnitPickerList, LB_SETSEL, TRUE, -1);
        NotifyUnitPicker(191, Live("Car1"));
        EXPECT_EQ(SelectedUnits(picker).size(), 3u) << "that was the order of another station";
        gTrackActivity[Live("Car2")].sourcePort = kNoSource;
        ClickItem(picker, IDOK);
        EXPECT_EQ(sent, std::vector{Live("Car1")});
        gTrackActivity[Live("Car2")].sourcePort = kGatewaySource;
        ClickItem(picker, IDOK);
        NotifyUnitPicker(114, Live("Car2"));
        for (const char* name : {"Truck1", "Car1"}) NotifyUnitPicker(191, Live(name));
        EXPECT_EQ(SelectedUnits(picker), std::vector{Live("Car2")});
        NotifyUnitPicker(191, Live("Car2"));
    });
    PickUnits(gMainWindow,
              {.name = "BROADCASTINPUTSETTINGS", .ackType = 191, .send = [&](int track) { sent.push_back(track); }});
    EXPECT_EQ(sent, (std::vector{Live("Car1"), Live("Car1"), Live("Car2"), Live("Truck1")}));
}

TEST(AirTime, OnlyContinuingSilencesAWarningAndOnlyThatOne) {
    RunningProgram program;
    const auto answer = [](const char* name, int button) {
        WhenDialogOpens(name, [button](HWND warning) {
            EXPECT_FALSE(button == IDOK ? ConfirmAirTimeCost(AirTimeWarning::FetchEvents) : false) << "one at a time";
            ClickItem(warning, kNotAgain);
            ClickItem(warning, button);
        });
    };
    answer("AIRTIME", IDCANCEL);
    EXPECT_FALSE(ConfirmAirTimeCost(AirTimeWarning::SendRegionsOrRoutes));
    answer("AIRTIME", IDOK);
    EXPECT_TRUE(ConfirmAirTimeCost(AirTimeWarning::SendRegionsOrRoutes));
    EXPECT_TRUE(ConfirmAirTimeCost(AirTimeWarning::SendRegionsOrRoutes));
    answer("AIRTIME", IDCANCEL);
    EXPECT_FALSE(ConfirmAirTimeCost(AirTimeWarning::UnitConfig));
    answer("PURGEWARNING", IDCANCEL);
    EXPECT_FALSE(ConfirmPurge());
}

TEST(UnitWindows, LeaveTheKeyboardToWhoeverIsWritingInAPanel) {
    LoggedInProgram program;
    ShowDlgItem(gTrackControlsWindow, kMessageField, true);
    TypeInto(gTrackControlsWindow, kMessageField, "Go to");
    const HWND window = OpenUnitWindow(Live("Car1"), "INPUTSTATUS");
    InjectText(" the market");
    PumpMessages();
    EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), "Go to the market");
    EXPECT_TRUE(IsWindowVisible(window));

    SetDlgItemText(gTrackControlsWindow, kMessageField, "");
    const HWND second = OpenUnitWindow(Live("Car2"), "INPUTSTATUS");
    EXPECT_EQ(GetActiveWindow(), second);
}

TEST(UnitWindows, BelongToOneUnitAndEndWithItOrWithTheLogIn) {
    LoggedInProgram program;
    const int car = Live("Car1"), truck = Live("Truck1");
    const HWND ofCar = OpenUnitWindow(car, "INPUTSTATUS"), ofTruck = OpenUnitWindow(truck, "INPUTSTATUS");
    EXPECT_EQ(FindUnitWindow(car, "INPUTSTATUS"), ofCar);
    EXPECT_EQ(GetDlgItemText(ofTruck, kUnitNameControl), "Truck1");
    EXPECT_FALSE(FindUnitWindow(car, "INPUTSETTINGS"));
    EXPECT_FALSE(OpenUnitWindow(gTrackCount, "INPUTSTATUS"));

    StopTrack(car);
    EXPECT_FALSE(IsWindow(ofCar));
    EXPECT_TRUE(IsWindow(ofTruck));
    GiveCommand(kCmdDisconnect);
    EXPECT_FALSE(IsWindow(ofTruck));
}

}  // namespace
