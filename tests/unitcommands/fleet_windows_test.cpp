// The windows that work on the whole fleet, and the small ones around them.
#include "base/files.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/commanded_fleet.h"
#include "tests/support/program.h"
#include "tests/support/windows.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/texts/text_lists.h"
#include "unitcommands/unit_picker.h"

namespace {

using FleetWindows = CommandedFleet;

void SelectAll(HWND window, int list) {
    SendDlgItemMessage(window, list, LB_SETSEL, TRUE, -1);
}

TEST_F(FleetWindows, TheImmobilizerChangesOutputOneAndKeepsTheOthers) {
    const struct {
        uint16_t outputs;
        uint8_t model;
        const char* command;
    } cases[] = {{0x003, 1, "E2 00"},
                 {0x002, 1, "03 00"},
                 {0x00D, 2, "3C 00 00 00"},
                 {0x1C2, 3, "C3 01 @16"},
                 {0x001, 0, nullptr}};
    program.Vehicle("Car1").silent = true;
    for (const auto& [outputs, model, command] : cases) {
        TrackActivity& activity = gTrackActivity[car];
        std::tie(activity.outputs, activity.unitModel) = std::tuple(outputs, model);
        std::tie(activity.outputsKnown, activity.orderedOutputs) = std::tuple(true, -1);
        RunTrackCommand(1145);
        const HWND window = FindDialog("IMMOBILIZER");
        SelectAll(window, outputs & 1 ? 2183 : 1069);
        for (const int button : {2179, 2181}) ClickItem(window, button);
        EXPECT_EQ(TakeSent(), command ? Texts{AssembleMessage(190, command)} : Texts{});
        activity.messageQueue.clear();
    }
    SelectAll(FindDialog("IMMOBILIZER"), 2169);
    ClickItem(FindDialog("IMMOBILIZER"), 361);
    EXPECT_EQ(TakeSent(), Texts(2, AssembleMessage(190, "")));
}

TEST_F(FleetWindows, EnginesAreListedAsTheyAnswerAndLockedForTheChosenTime) {
    gTimeZoneOffset = 0;
    program.Vehicle("Truck1").unit.engineLocked = true;
    RunTrackCommand(1141);
    TakeSent();
    const HWND window = FindDialog("ENGINELOCK");
    EXPECT_EQ(ItemTexts(window, 2167), (Texts{"Car1", "Car2"}));
    EXPECT_EQ(ItemTexts(window, 2168), Texts{"Truck1"});
    EXPECT_EQ(GetDlgItemText(window, 1460), "");
    EXPECT_FALSE(FindDialog("INPUTSTATUS"));

    const SYSTEMTIME time{2025, 12, 0, 24, 8, 5, 0, 0};
    for (const int picker : {1524, 1525}) SendDlgItemMessage(window, picker, DTM_SETSYSTEMTIME, 0, &time);
    SendDlgItemMessage(window, 2167, LB_SETSEL, TRUE, 0);
    for (const int button : {1137, 2159}) ClickItem(window, button);
    EXPECT_EQ(TakeSent(), (Texts{AssembleMessage(166, "11 'Lock,251224080500"), AssembleMessage(199, "")}));
    EXPECT_EQ(receivers, Texts(2, "Car1"));
    NotifyUnitPicker(166, car);
    EXPECT_TRUE(SelectedUnits(window, 2167).empty());
    RequestUnitInputs(car);
    TakeSent();
    EXPECT_EQ(ItemTexts(window, 2168), (Texts{"Car1", "Truck1"}));
    EXPECT_EQ(ItemTexts(window, 2167), Texts{"Car2"});
}

TEST_F(FleetWindows, FixedMessagesAreKeptAndSentToOneOrToAll) {
    WhenDialogOpens("FIXEDMESSAGES", [&](HWND window) {
        TypeInto(window, 1899, "Come back");
        for (const int id : {1020, 403, 1405, 1760}) ClickItem(window, id);
        PickAll("BROADCASTFIXEDMESSAGES", false, true);
        ClickItem(window, 403);
        EXPECT_EQ(TakeSent().size(), 3u);
        gUnitMessageNumber = 9;
        TypeInto(window, 150, "Car2");
        RenameTrack(otherCar, "Car3");  // at another desk
        EXPECT_EQ(GetDlgItemText(window, 150), "Car3");
        RenameTrack(otherCar, "Car2");
        for (const char* name : {"car2", "Car2 "}) {
            TypeInto(window, 150, name);
            ClickItem(window, 1760);
        }
    });
    RunTrackCommand(1142);
    EXPECT_EQ(MessageBoxTexts(), (Texts{"No Message", "No Name", "There is no vehicle of that name."}));
    EXPECT_EQ(TakeSent(), Texts{AssembleMessage(132, "09 'Come 20 'back @42 14 00 A0 0F 32 00 E8 03 32 00")});
    EXPECT_EQ(receivers, Texts{"Car2"});
    EXPECT_EQ(ReadTextLines("FixedMessages"), (Texts{"", "", "Come back", "", "", "", "", "", "", ""}));
}

TEST_F(FleetWindows, TextsAndNumbersAreEditedInTheirFiles) {
    WhenDialogOpens("SWITCHTEXT1000", [](HWND window) {
        ChooseRow(window, 1422, 1);
        TypeInto(window, 1449, "Door open");
        TypeInto(window, 1450, "Door shut");
        for (const int id : {1018, 1020}) ClickItem(window, id);
        ChooseRow(window, 1422, 2);
        TypeInto(window, 1450, "Lift up");
        ClickItem(window, IDOK);
    });
    GiveCommand(kCmdSwitchTexts1000);
    EXPECT_EQ(ReadTextLines("switches1000").value().at(3), "$Door shut");
    EXPECT_EQ(ReadTextLines("switches1000").value().at(5), "Lift up");
    EXPECT_TRUE(gSwitchTexts1000[2].text == "Door open" && gSwitchTexts1000[2].flagged && !gSwitchTexts1000[4].flagged);

    const auto record = [](char digit) { return ("\x19" + std::string(3, digit)).append(267, '\0'); };
    ReplaceFile("smsktz.ini", record('1') + record('2'));
    WhenDialogOpens("DIRECTSMSSETTINGS", [](HWND window) { ClickItem(window, IDOK); });
    ClickItem(OpenUnitWindow(car, "DRIVERCONTROL"), 1048);
    EXPECT_EQ(ReadWholeFile("smsktz.ini"), record('2'));

    ReplaceFile("applist.txt", "Reset\n");
    SelectTrackInList(car);
    RunTrackCommand(2264);
    WhenDialogOpens("APPEDIT", [](HWND window) {
        TypeInto(window, 419, "Status");
        ClickItem(window, IDOK);
    });
    ClickItem(FindDialog("APP"), 419);
    DoubleClickRow(FindDialog("APP"), 155, 1);
    EXPECT_EQ(GetDlgItemText(gTrackControlsWindow, kMessageField), "Status");
    ClickItem(FindDialog("APP"), IDOK);
    EXPECT_EQ(ReadTextLines("applist.txt"), (Texts{"Reset", "Status"}));

    ReplaceFile(TodaysMessagesFile(), "one\ntwo\r\n");
    GiveCommand(kCmdMessages);
    EXPECT_EQ(ItemTexts(FindDialog("MESSAGELISTIN"), 155), (Texts{"one", "two"}));

    RunTrackCommand(1065);
    Click(gMainWindow, {100, 100});
    const GeoPoint clicked = MarkedPoint();
    GoAlongTo(MapPointAt({500, 300}));  // with the followed vehicle
    for (const int id : {1407, 208}) ClickItem(FindDialog("FINDCLOSEST"), id);
    EXPECT_EQ(gRadiusCircles.at(0).radius, 500);
    EXPECT_EQ((GeoPoint{gRadiusCircles[0].latitude, gRadiusCircles[0].longitude}), clicked);
}

TEST_F(FleetWindows, AUnitIsCapturedAtItsHelloOnlyAfterTheOperatorHasAgreed) {
    gCaptureAllVehicles = kOptionOn;
    SelectTrackInList(car);
    for (const int answer : {IDCANCEL, 1107}) {
        RunTrackCommand(kDeactivateButton);
        WhenDialogOpens("CAPTUREALLWINDOW", [answer](HWND window) { ClickItem(window, answer); });
        RunTrackCommand(kActivateButton);
        TakeSent();
        Report(car, 100, "");
        EXPECT_EQ(std::ranges::count(TakeSent(), AssembleMessage(103, "")), answer != IDCANCEL);
    }
}

TEST_F(FleetWindows, GpsHealthOpensOnlyWhenAskedAndBelievesNoMoreThanItsBytes) {
    Report(car, 115, "@84");
    EXPECT_FALSE(FindDialog("GPSHELTH"));
    SelectTrackInList(car);
    RunTrackCommand(1395);
    TakeSent();
    const HWND window = FindUnitWindow(car, "GPSHELTH");
    EXPECT_EQ(ItemTexts(window, 155).at(1), "sat  3: 39.0");
    Screenshot(window, "filled-GPSHELTH");

    Report(car, 115, "@14 FF FF FF FF @82");
    EXPECT_EQ((Texts{GetDlgItemText(window, 1103), GetDlgItemText(window, 1411), GetDlgItemText(window, 462)}),
              (Texts{"16", "-70", "SiRF"}));
    Report(car, 115, "FE FF FF FF @82");
    EXPECT_EQ((Texts{GetDlgItemText(window, 1103), GetDlgItemText(window, 2020)}), (Texts{"0", "Cycling GPS!!!!"}));
}

}  // namespace
