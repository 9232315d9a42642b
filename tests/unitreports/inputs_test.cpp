// Inputs, temperatures, drivers' texts and routes, as operator, files and clients get them.
#include <gtest/gtest.h>

#include "base/files.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/sound.h"
#include "shell/main_window/commands.h"
#include "tests/support/reports.h"
#include "tests/support/unit.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/requests.h"
#include "unitreports/events/event_codes.h"

namespace {

TEST_P(Reports, InputsAreNamedKeptAndRaised) {
    gSwitchTexts[2 * 16] = {"Panic", true};
    Send(Inputs(1 << 17 | 1 << 16 | 2, 1 << 17 | 1 << 16 | 1, true));
    EXPECT_EQ(Activity().inputStates, 1u << 23 | 1 << 16 | 1);
    EXPECT_TRUE(Activity().ignition && Activity().inputsKnown);
    const std::string summary = "Input2 Off, " + LoadResString(1198) + ", Panic";
    EXPECT_EQ(TakeNote(), "INPUTS from: " + name + ":  " + summary);
    EXPECT_TRUE(Holds(Log(), {summary}));
    EXPECT_TRUE(Holds(Lines(), {",S,0,", "town,10000000999,0"}));
    EXPECT_TRUE(Holds(RowsOf("EMERGENCYEVENT"), {"ID: " + name + " Panic", "Main St"}));
    EXPECT_EQ(GetSoundLog().looping, "input.wav");
    EXPECT_TRUE(Holds(FilesLike("eventMessage-*"), {"\t10\t", "Ignition switched on", "\t12\t", "Panic"}));

    Send(Inputs(1 << 17, 1 << 17 | 1 << 8, false));
    EXPECT_EQ(Activity().inputStates, 1u << 8);
    EXPECT_EQ(ItemTexts(FindDialog("EMERGENCYEVENT"), kList).size(), 1u);

    // The last active input of a unit with 17 goes off. That it has so many is known from its report or its events.
    gSwitchTexts1000[1] = {"Panic over", true};
    gSwitchTexts[1].flagged = true;  // larger units raise it only when it comes on
    for (const UnitMessage& report : {BlankUnitMessage(199, 44), Inputs(1, 1, false)}) {
        Activity().unitModel = 0;
        Send(report);
        Send(Inputs(1, 0, false));
        EXPECT_EQ(TakeNote(), "INPUTS from: " + name + ":  Input1 Off");
        EXPECT_EQ(ItemTexts(FindDialog("EMERGENCYEVENT"), kList).size(), 1u);
    }

    // Eight inputs, from a unit that masks its positions: the alarm must not unmask them a second time.
    Activity().unitModel = 3;  // before the workshop changed it
    gSwitchTexts1000[2 * 2] = {"Door open", true};
    UnitMessage report = Event(kInputsClass, 0b10000101, std::string_view("\0\x05", 2));
    if (OnLine()) {
        Activity().unitMask = {0x123456, 0};
        PutField<int32_t>(report, 26, fix.latitude ^ 0x123456);
    }
    Send(report);
    EXPECT_EQ(Activity().CurrentFix().latitude, fix.latitude);
    EXPECT_EQ(Activity().inputStates, 0b10000101u);
    EXPECT_EQ(Activity().unitModel, 1);
    const Texts alarms = ItemTexts(FindDialog("EMERGENCYEVENT"), kList);
    ASSERT_EQ(alarms.size(), 2u);
    EXPECT_TRUE(Holds(alarms[0] + alarms[1], {"Door open"}));
    EXPECT_TRUE(Holds(Lines(), {"town,10100001999,"}));

    // These also raise it when the input goes off.
    gSwitchTexts1000[2 * 2 + 1] = {"Door shut", true};
    Send(Event(kInputsClass, 0b10000001, std::string_view("\0\x04", 2)));
    EXPECT_TRUE(Holds(RowsOf("EMERGENCYEVENT"), {"Door shut"}));
}

TEST_P(Reports, InputStatesAndSettingsFillTheirWindows) {
    gTrackActivity[track].messageQueue.clear();
    UnitMessage status = BlankUnitMessage(199, 44);
    PutField<uint32_t>(status, 10, 4 << 24 | 1 << 16 | 1 << 7);
    PutField<uint32_t>(status, 16, fix.time);
    PutField<int32_t>(status, 20, fix.latitude);
    PutField<int32_t>(status, 24, fix.longitude);
    PutField<double>(status, 28, 12'340);
    unit.silent = true;
    RequestUnitInputs(track);
    DispatchUnitMessage(Activity().sourcePort, status, track);
    const HWND window = FindDialog("INPUT4000STATUS");
    EXPECT_TRUE(Activity().messageQueue.empty() && Activity().engineLocked);
    EXPECT_EQ(Activity().CurrentFix().time, fix.time);
    EXPECT_TRUE(IsDlgButtonChecked(window, 2077) && IsDlgButtonChecked(window, 1337) &&
                !IsDlgButtonChecked(window, 1329));
    EXPECT_TRUE(Holds(Lines(), {",S,12340,", "town,00000001999,0"}));
    ClickItem(window, 1553);
    EXPECT_EQ(TakeNote(), "Odometer from Unit " + name + ": 12.34 KM");
    Send(Inputs(1, 1 << 16 | 1, false));
    EXPECT_EQ(GetDlgItemText(window, 2097), "Input1 On");
    Screenshot(window, "input-status");

    // What was read goes back as it came, and another unit's answer does not slip in between.
    for (const auto& [dialog, bytes] : {std::pair{"INPUTSETTINGS", "03 40 04 00"},
                                        {"INPUT4000SETTINGS", "1B 00 00 C0 0E 00"},
                                        {"INPUT4500SETTINGS", "00 00 00 00 E4 9B 05 00"}}) {
        const std::string settings = '\xBF' + std::string(9, '\0') + HexBytes(bytes);
        Activity().awaited.questions.set();
        Send(settings);
        DispatchUnitMessage(kGatewaySource, BlankUnitMessage(191, settings.size()),
                            FindTrackByName("Car2", kGatewayTrack));
        Screenshot(FindDialog(dialog), dialog);
        if (!OnLine()) WhenDialogOpens("AIRTIME", [](HWND warning) { ClickItem(warning, IDOK); });
        ClickItem(FindDialog(dialog), IDOK);
        EXPECT_TRUE(TickUntil([&] {
            unit.Serve();
            return bool(
                Holds(Joined(OnLine() ? unit.commands : program->Received(PacketType::UnitMessage)), {settings}));
        })) << dialog;
    }
}

TEST_P(Reports, InputStatusOpensItsWindowAlsoWhileTheStripAsksForItself) {
    RunCommand(kCmdStatusPanel);
    unit.silent = true;
    for (const bool pressed : {false, true}) {
        Activity().inputsKnown = false;
        RequestUnitInputs(track);
        SelectTrackInList(track);
        if (pressed) RunTrackCommand(kInputStatusButton);
        DispatchUnitMessage(Activity().sourcePort, BlankUnitMessage(199, 44), track);
        EXPECT_EQ(FindDialog("INPUT4000STATUS") != nullptr, pressed);
    }
}

TEST_P(Reports, ATemperatureAlarmSoundsUntilItsListIsClosed) {
    gTempSensorCount = 0;
    Send(Event(kTemperatureClass, 26, "1:-30"));
    EXPECT_TRUE(Holds(RowsOf("TEMPEVENTLINELIST"), {name, LoadResString(1294)})) << "also where no readings are shown";
    EXPECT_EQ(GetSoundLog().looping, "emergency.wav");
    EXPECT_EQ(FilesLike("*-EventTemp.log"), "");

    gTempSensorCount = 2;
    gLogTemperatureEvents = 1;
    gTemperatureNames[1] = "Freezer";
    gHidePopups = kOptionOn;  // which takes no alarm away
    Send(Event(kTemperatureClass, 23, "2:-8.5"));
    fix = {};
    Send(Event(kTemperatureClass, 24, "9:1"));
    EXPECT_TRUE(Holds(ItemTexts(FindDialog("TEMPEVENTLINELIST"), kList)[0],
                      {EventTimeText(CurrentUnixTime()).substr(0, 8), ": 9 Main St, "}))
        << "without a clock and a position: now, and where it was last";
    EXPECT_EQ(Activity().temperatures[1].value, -8.5);
    EXPECT_EQ(Activity().coolingAlarmLetter, 'H');
    EXPECT_TRUE(Holds(RowsOf("TEMPEVENTLINELIST"), {name, "Freezer:  -8.5\xB0 ", "Too hot", "Main St"}));
    EXPECT_TRUE(
        Holds(FilesLike("*-EventTemp.log"), {name, "Freezer:  -8.5\xB0 ", LoadPassedOnString(1285), "Main St"}));
    EXPECT_EQ(GetSoundLog().looping, "emergency.wav");
    Screenshot(FindDialog("TEMPEVENTLINELIST"), "temperature-events");
    AdvanceClock(1000);
    ClickItem(FindDialog("TEMPEVENTLINELIST"), IDCANCEL);
    EXPECT_EQ(GetSoundLog().looping, "");
}

TEST_P(Reports, ADriversTextIsShownKeptAndPassedOn) {
    const auto text = [&](std::string_view words) {
        UnitMessage report = BlankUnitMessage(132, 84);
        PutBytes(report, 12, words);
        PutField<uint32_t>(report, 52, fix.time);
        PutField<int32_t>(report, 56, fix.latitude);
        PutField<int32_t>(report, 60, fix.longitude);
        PutField<double>(report, 76, 10);
        return report;
    };
    const auto rows = [] { return ItemTexts(FindDialog("MESSAGEIN"), 221); };
    Send(text("x 6 INPUT EVENTS"));
    EXPECT_TRUE(Holds(Log(), {"(132) " + name + " x 6 INPUT EVENTS"}));
    EXPECT_FALSE(FindDialog("MESSAGEIN"));

    // It fills its field, forges no line, takes no keyboard and ends no alarm.
    Send(Event(4, 16));
    const std::string filler(28, '.');
    ++fix.time;
    Send(text("On my way\r\n$" + filler));
    EXPECT_EQ(Activity().speed, 36);
    ASSERT_EQ(rows().size(), 1u);
    EXPECT_TRUE(rows()[0].starts_with(name + "->") && rows()[0].ends_with("  On my way  $" + filler));
    EXPECT_EQ(FilesLike("in*.txt"), rows()[0] + "\r\n");
    EXPECT_TRUE(Holds(Lines(), {",M,0,", "Main St", ",On my way  $" + filler + ",0,"}));
    EXPECT_NE(GetActiveWindow(), FindDialog("MESSAGEIN"));
    EXPECT_EQ(GetSoundLog().looping, "alert.wav");

    fix = {};
    Send(text("OK"));
    EXPECT_EQ(rows().size(), 2u);
    EXPECT_EQ(Activity().CurrentFix().latitude, OnMainStreet().lat);

    AddPlugin("MessagesDll");
    Send(text("Flat tyre"));
    EXPECT_EQ(gPluginLines, "DriverMessages," + name + ",0,0,0,0,,1,Flat tyre,0,|");
    EXPECT_EQ(rows().size(), 2u);
}

TEST_P(Reports, RouteEventsKeepTheRouteAndItsLog) {
    AddPlugin("RtMgr");
    gUserLevel = kSupervisorLevel;
    gBusLines.emplace_back();
    gOrgMessagingMode = true;
    Activity().manualStatus = 9;
    Activity().driverNumber = 7;
    Activity().driverName = "Noa";
    WriteTextLines("com.ini", {"3", "10"});
    Send(Event(6, 34, "12-110"));
    Send(Event(6, 5, "12-110"));
    EXPECT_EQ(Activity().routeName, "12-110");
    EXPECT_TRUE(Activity().routeActive == 1 && Activity().offScheduleFlag == 3 && Activity().manualStatus == 0);
    UnitMessage ofEight = Event(kInputsClass, 1 << 5);
    PutField<uint8_t>(ofEight, 13, 1 << 5);
    Send(ofEight);
    EXPECT_EQ(Activity().input5Since, 0u) << "only larger units have the microphone at this input";
    Send(Inputs(1 << 5, 1 << 5, true));
    EXPECT_TRUE(TickUntil([&] {
        return bool(Holds(Joined(program->Received(PacketType::TextMessage)), {"RouteSched,5,12-110, " + name}));
    }));
    Send(Event(6, 32, "12-110"));
    EXPECT_TRUE(Activity().routeActive == 0 && Activity().offScheduleFlag == 0);
    EXPECT_NEAR(Activity().nextRouteTime, CurrentUnixTime() + 600, 30);
    EXPECT_TRUE(Holds(FilesLike("*.sel"),
                      {" ==> Start Of Route ", " ==> Leave Event ", " ==> End Of Route ", " ==> 12-110\r\n"}));
    EXPECT_TRUE(Holds(gPluginLines, {"LogInLine," + name + ",7,12-110,Noa|Start Of Route:" + name + ",12-110|",
                                     "End Of Route:" + name + "|", ",Leave Event From: 12-110,0\r\n|"}));
    EXPECT_TRUE(TickUntil([&] {
        return bool(Holds(Joined(program->Received(PacketType::TextMessage)), {"RouteSched,7,12-110, " + name}));
    }));

    Send(Event(6, 34, "99901099"));
    EXPECT_TRUE(TickUntil([&] {
        unit.Serve();
        return bool(Holds(Joined(OnLine() ? unit.commands : program->Received(PacketType::UnitMessage)),
                          {"WMB,ENDROUTE,999,1"}));
    }));
}

}  // namespace
