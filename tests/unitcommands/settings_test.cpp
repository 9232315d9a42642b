// The settings windows: what a unit reports goes back as it came, and what is typed goes out as the unit needs it.
#include "base/files.h"
#include "base/scan.h"
#include "gateway/protocol.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/window.h"
#include "samples/standin/unit_settings.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/operator_windows.h"
#include "shell/windows/unit_windows.h"
#include "tests/support/commanded_fleet.h"
#include "tests/support/program.h"
#include "tests/support/unit.h"
#include "tests/support/windows.h"
#include "tracks/controls/track_commands.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/unit_picker.h"

namespace {

using UnitSettingsWindows = CommandedFleet;

constexpr char kGprs[] = "D2 04 '+155 @42 'net @72 'twenty_letters_long_ @112 'secret @130 C0 A8 01 14";
constexpr char kOldGprs[] = "00 00 '+155 @42 'net @72 'eighteen_letters__ 'secret @108 C0 A8 01 14";
constexpr char kNumbers[] = "'111 @39 '222 @68 '333 @97 '444 @126";
constexpr char kAddresses[] = "0A 00 00 01 0A 00 00 02 00 00 00 00 FF FE FD FC";
constexpr char kMovement[] = "19 A5 05 00 2C 01 00 00 32 00 1E 00 D6 08 C8 00 B4 00 0A 0F 03 @38";
constexpr char kConfig[] = "5B 1E 4D 0E E8 03 1E 00 C8 00 03 00 3C 00 06 12 FB 3E";
constexpr char kLowPower[] = "4D 0E 12 06 01 04 02 2E E8 03 64 00 03 00 1E 00 FB 80 1E 73";
const std::string kEngine = "50 05 03 04 20 03 F4 01 0A 02 06 78 05 08 78 00 07 0B 98 08 09 ";

struct RoundTrip {
    const char* window;
    bool opensItself;
    int reportType;
    std::string report;
    int button;
    int commandType = 0;       // 0: as the report
    std::string command = {};  // empty: as the report
    bool warns = false;
};

const RoundTrip kRoundTrips[] = {
    {"CDPDSETTINGS", false, 162, kAddresses, 265},
    {"GPRSSETTINGS", true, 141, kGprs, 265},
    {"GPRSSETTINGS", true, 141, kOldGprs, 265},
    {"SMSSETTINGS", false, 141, kGprs, 1106, 141, "D2 04 '+155 @42"},
    {"SMSSETTINGS", false, 107, kNumbers, 1053},
    {"PHONECTL", false, 107, kNumbers, 226},
    {"PHONESETUP", false, 161, "58 02 1E 00", 226},
    {"MAP27SETTINGS", false, 189, "D2 04 05 00 00 00 00 00 FF 1F 7F 00 01 00 00 00", 1},
    {"TETRASETTINGS", false, 189, "FB 7C 01 00 @26", 1},
    {"MPTCTL", false, 145, "B1 04 @18", 226},
    {"INMARSATSETTINGS", false, 192, "07 01 5A 00", 265, 192, "07 02 00 00"},
    {"ZPUINMARSATSET", false, 192, "07 01 5A 00", 1, 192, "00 05 5A 00"},
    {"ZPUKTZMODEMSET", false, 203, "0F 01 2C 01", 1},
    {"ZPUKTZMODEMSET", false, 203, "14 00", 1, 203, "14 00 00 00"},
    {"DRIVERCONTROL", false, 197, kMovement, 1, 0, "", true},
    {"DRIVERCONTROL", false, 117, "@32 14 19 05 00 2C 01 00 00 32 00 1E 00 A5 @48", 1, 197,
     "19 A5 05 00 2C 01 00 00 32 00 1E 00 05 @38", true},
    {"DRIVERCONTROL", false, 197, "5A @30 08 @38", 1, 197, "5A @30 04 @38", true},
    {"ZPUCONFIG", true, 103, "C9 00 9A 01 " + std::string(kConfig), 226, 103, "@14 " + std::string(kConfig), true},
    {"ZPUCONFIG", true, 103, "@14 " + std::string(kConfig) + " 'App @42", 226, 103,
     "@14 " + std::string(kConfig) + " @42", true},
    {"ZPUCONFIG", true, 103, "@14 " + std::string(kConfig) + " 'App @41 02 39 30 00 00", 226, 103, kConfig, true},
    {"ZPUVREMCONFIG", true, 103, "64 00 78 00 'App @23 7E " + std::string(kLowPower), 226, 103, kLowPower, true},
    {"ZPUVREMCONFIG", true, 103, "64 00 78 00 'App @40 7F @44", 226, 103, "00 00 0C @26 0C @30", true},
    {"ENGINECONFIG1708", true, 234, kEngine + "01 02 1E 3C 00 0F @40", 226},
    {"ENGINECONFIG1708", true, 234, kEngine + "02 8A 94 3C 00 4B 96 6E 00 14 3F 32 42 0F 3C 0A @54", 226},
    {"ENGINECONFIG1939", true, 234, kEngine + "02 0A 14 3C 00 4B 96 6E 00 14 3F 32 42", 226},
    {"TEMPCONFIG", true, 232, "2F 00 5B 10 2B 00 C9 FF 05 06 0F 10 A4 00 6A FF 06 FF 0A 0B 1E 1F", 226},
    {"TEMPHUMICONFIG", true, 232, "10 00 5B AC 50 00 14 00 05 06 0F 10 5A 28 0A 0B 1E 1F", 226},
    {"EXTERNALDEVICE", true, 235, "07 00", 265},
    {"EXTERNALDEVICE4000", true, 235, "07 01 09 07", 265},
    {"MICROBURSTCONFIG", true, 237, "87 D6 12 82 16 00 21 25 55 0A FF 01", 226},
};

TEST_F(UnitSettingsWindows, WhatAUnitReportsGoesBackToItAloneWhateverOthersReport) {
    gDistanceUnit = 'K';
    for (const char* file : {"devices.lst", "devices4000.lst"}) WriteTextLines(file, {"Printer 1", "GPS", "Scale 7"});
    program.Vehicle("Car1").silent = true;
    SelectTrackInList(car);
    for (const RoundTrip& trip : kRoundTrips) {
        SCOPED_TRACE(trip.window + (" " + trip.report));
        if (!trip.opensItself) ShowWindow(OpenUnitWindow(car, trip.window), SW_SHOW);
        Report(car, trip.reportType, trip.report);
        const HWND window = FindUnitWindow(car, trip.window);
        ASSERT_TRUE(window);
        const size_t length = AssembleMessage(trip.reportType, trip.report).size();
        Report(otherCar, trip.reportType, Format("%02X @%d", trip.reportType == 232 ? length / 16 << 4 : 0, length));
        EXPECT_EQ(GetDlgItemText(window, kUnitNameControl), "Car1");
        Screenshot(window, Format("filled-%s-%d", trip.window, length));

        TakeSent();
        if (trip.warns) AcceptAirTime();
        ClickItem(window, trip.button);
        std::string expected = trip.command.empty() ? AssembleMessage(trip.reportType, trip.report)
                                                    : AssembleMessage(trip.commandType, trip.command);
        if (trip.reportType == 237) expected.replace(1, 4, "Car1");
        EXPECT_EQ(TakeSent(), Texts{expected});
        EXPECT_EQ(receivers, Texts{"Car1"});
        gTrackActivity[car].messageQueue.clear();
        CloseWindowsOfOperator();
    }
}

TEST_F(UnitSettingsWindows, TheIdentifierInAReportGoesToNobody) {
    for (const auto& [name, type, length, button] :
         {std::tuple("PHONECTL", 107, 126, 226), {"EXTERNALDEVICE4000", 235, 14, 265}}) {
        const HWND window = OpenUnitWindow(car, name);
        Report(car, type, Format("@%d", length), "Unit1");
        TakeSent();
        ClickItem(window, button);
        EXPECT_EQ(TakeSent(), Texts{AssembleMessage(type, Format("@%d", length))});
    }
}

// The windows ask the unit as they open, and its answer may take long.
TEST_F(UnitSettingsWindows, WhatIsTypedBeforeTheUnitAnswersStays) {
    gDistanceUnit = 'K';
    const struct {
        const char* window;
        int type;
        std::string report;
        int typedField;
        const char* typed;
        int otherField;
        const char* reported;
    } cases[] = {
        {"CDPDSETTINGS", 162, kAddresses, 1411, "10.0.0.9", 1412, "10.0.0.2"},
        {"PHONECTL", 107, kNumbers, 224, "555", 223, "222"},
        {"SMSSETTINGS", 141, kGprs, 1052, "+99", 1051, "1234"},
        {"GPRSSETTINGS", 141, kGprs, 1705, "office", 1051, "1234"},
        {"PHONESETUP", 161, "58 02 1E 00", 466, "90", 1095, "30"},
        {"MAP27SETTINGS", 189, "D2 04 05 00 00 00 00 00 FF 1F 7F 00 01 00 00 00", 1259, "7;8", 160, "0;1"},
        {"TETRASETTINGS", 189, "FB 7C 01 00 01 00 00 00 @26", 1259, "77", 1260, "1"},
        {"INMARSATSETTINGS", 192, "07 01 5A 00", 220, "9", 220, "9"},
        {"ZPUKTZMODEMSET", 203, "0F 01 2C 01", 1206, "20", 1207, "300"},
        {"DRIVERCONTROL", 197, kMovement, 1006, "70", 1256, "50"},
    };
    for (const auto& [name, type, report, typedField, typed, otherField, reported] : cases) {
        SCOPED_TRACE(name);
        const HWND window = OpenUnitWindow(car, name);
        TypeInto(window, typedField, typed);
        Report(car, type, report);
        EXPECT_EQ(GetDlgItemText(window, typedField), typed);
        EXPECT_EQ(GetDlgItemText(window, otherField), reported);
        CloseWindowsOfOperator();
    }
}

TEST_F(UnitSettingsWindows, ANewerAnswerReplacesTheOlderButNotWhatIsBeingTyped) {
    const HWND window = OpenUnitWindow(car, "CDPDSETTINGS");
    Report(car, 162, kAddresses);
    TypeInto(window, 1411, "10.0.0.9");
    ClickItem(window, 265);
    Report(car, 162, "01 01 01 01 02 02 02 02 @26");  // it may have left before the new ones arrived
    EXPECT_EQ(GetDlgItemText(window, 1411) + ' ' + GetDlgItemText(window, 1412), "10.0.0.9 2.2.2.2");
}

TEST_F(UnitSettingsWindows, TheGprsButtonWorksBesideTheSmsPageWhichAsksTheSame) {
    const HWND page = OpenUnitWindow(car, "SMSSETTINGS");
    SetActiveWindow(page);
    Report(car, 141, kGprs);
    EXPECT_FALSE(FindDialog("GPRSSETTINGS"));
    CloseUnitWindow(page);
    OpenUnitWindow(car, "SMSSETTINGS");  // its question is lost
    SetActiveWindow(OpenUnitWindow(car, "ZPUCTL"));
    Report(car, 141, kGprs);
    EXPECT_TRUE(FindDialog("GPRSSETTINGS"));
}

struct Typing {
    const char* window;
    std::vector<std::pair<int, const char*>> fields;  // a null text clicks
    int button;
    int type;  // 0: nothing is sent
    const char* command = "";
    const char* complaint = "";
};

const Typing kTypings[] = {
    {"CDPDSETTINGS", {{1411, "1.1.1.1"}, {1412, "1.1.1.1"}, {1413, "300.1.1.1"}, {1414, "1.1.1.1"}}, 265, 0},
    {"MAP27SETTINGS", {{1259, "5;1234"}, {1260, "200;99999"}}, 1, 189, "D2 04 05 00 FF 1F 7F 00 @26"},
    {"MAP27CTL", {{1094, "20"}, {1080, "1"}}, 1, 0},
    {"MAP27CTL", {{1094, "300"}, {1080, "2"}, {1191, nullptr}}, 1, 147, "FF 02 01 00"},
    {"ZPUINMARSATSET", {{1292, "90"}}, 1, 192, "00 04 1E 00"},
    {"INMARSATOUTMESSAGE", {}, 1, 0},
    {"INMARSATLONGMESSAGE", {{221, "1\n2\n3\n4"}}, 1, 0},
    {"INMARSATCONFIG", {{220, "9"}}, 1, 0},
    {"INMARSATOUTPUTS", {{1168, nullptr}}, 1, 0},
    {"ZPUKTZMODEMSET", {}, 1, 203, "0F 00 00 00"},
    {"PHONESETUP", {{466, "60"}}, 226, 0, "", "Connect setup is missing !!!"},
    {"SMSSETTINGS", {}, 1053, 0},
    {"SWITCHES", {{1168, nullptr}, {1170, nullptr}}, 1, 190, "05 00"},
    {"SWITCHES4000", {{1171, nullptr}}, 1, 190, "08 @14"},
    {"SWITCHES4500", {{1174, nullptr}, {1175, nullptr}, {1176, nullptr}}, 1, 190, "C0 01 @16"},
    {"ENGINERELEASE", {}, 2159, 166, "15 'Dremo,Emergency,Clear"},
    {"COMWIFICONFIG", {{1707, "10.0.0.1"}, {1709, "Yard"}}, 226, 0},
    {"COMWIFICONFIG",
     {{1707, "010.0.0.1"}, {1709, "Yard"}, {1710, "k"}},
     226,
     166,
     "20 'CoM,WiFiConfig,0,10.0.0.1,Yard,k"},
    {"VOICECALLING", {}, 1, 0},
    {"VOICECALLING", {{157, "5550100"}}, 1, 160, "'5550100 @40"},
    {"DRIVERCONTROL", {{1256, "50"}}, 1, 0, "", "The max still time is missing"},
    {"DRIVERCONTROL", {{1006, "56"}, {1255, "5"}, {1171, nullptr}, {1172, nullptr}}, 1, 197, "19 08 @38"},
    {"ZPUCONFIG", {{1038, "12"}, {1039, "75"}}, 226, 103, "@14 10 1E 00 00 FF FF 84 A8 FF FF 0A 00 0A 00 00 00 FB 7F"},
    {"ZPUCONFIG", {{1, "200"}}, 226, 103, "@15 1E 00 00 FF FF 00 00 FF FF 0A 00 0A 00 00 00 0C 7F"},
    {"ZPUCONFIG", {{1035, "100"}}, 1401, 0, "", "The storage interval must be entered"},
    {"ZPUCONFIG", {{1035, "12,5"}}, 226, 0},
    {"ZPUCONFIG", {{1040, "abc"}}, 226, 0},
    {"DRIVERCONTROL", {{1006, "5 km"}}, 1, 0},
};

TEST_F(UnitSettingsWindows, WhatIsTypedIsSentWithinItsLimitsOrRefused) {
    gDistanceUnit = 'M';
    program.Vehicle("Car1").silent = true;
    for (const Typing& typing : kTypings) {
        SCOPED_TRACE(typing.window + std::string(typing.command));
        const HWND window = OpenUnitWindow(car, typing.window);
        ShowWindow(window, SW_SHOW);
        for (const auto& [id, text] : typing.fields)
            text ? void(SetDlgItemText(window, id, text)) : ClickItem(window, id);
        TakeSent();
        if (typing.type == 197 || typing.type == 103) AcceptAirTime();
        ClickItem(window, typing.button);
        if (*typing.complaint) {
            EXPECT_EQ(TakeNote(), typing.complaint);
        }
        EXPECT_EQ(TakeSent(), typing.type ? Texts{AssembleMessage(typing.type, typing.command)} : Texts{});
        gTrackActivity[car].messageQueue.clear();
        CloseWindowsOfOperator();
    }
    EXPECT_EQ(MessageBoxTexts(),
              (Texts{LoadResString(1222), LoadResString(592), "The text is longer than three lines.",
                     "Not connected to an InMarSat D+ station", "Not connected to an InMarSat D+ station",
                     LoadResString(1248), "This value cannot be used.", "This value cannot be used.",
                     "This value cannot be used."}));
}

TEST_F(UnitSettingsWindows, AWrongNumberIsShownOnItsPageAndNothingIsSent) {
    const HWND window = OpenUnitWindow(car, "ZPUVREMCONFIG");
    const HWND tracking = FindDialog("VREMTRACKING");
    EXPECT_FALSE(IsWindowVisible(tracking));
    SetDlgItemText(tracking, 1036, "1 000");
    TakeSent();
    ClickItem(window, 226);
    EXPECT_EQ(MessageBoxTexts(), Texts{"This value cannot be used."});
    EXPECT_TRUE(IsWindowVisible(tracking));
    EXPECT_EQ(GetFocus(), GetDlgItem(tracking, 1036));
    EXPECT_EQ(TakeSent(), Texts{});
}

TEST_F(UnitSettingsWindows, AReportOfAnotherUnitNeitherReplacesAWindowNorCoversIt) {
    SelectTrackInList(car);
    RunTrackCommand(1104);
    TakeSent();
    const HWND window = FindUnitWindow(car, "SWITCHES");
    ClickItem(window, 1168);
    for (const char* outputs : {"02 00", "02 00 @14", "02 @16"}) Report(otherCar, 190, outputs);
    Report(otherCar, 141, kGprs);
    gTracks[car].unitId.clear();
    Report(otherCar, 237, "87 D6 @22");  // does not say whose it is
    for (const char* name : {"GPRSSETTINGS", "MICROBURSTCONFIG"}) EXPECT_TRUE(FindUnitWindow(otherCar, name)) << name;
    EXPECT_EQ(GetActiveWindow(), window);
    EXPECT_FALSE(FindDialog("SWITCHES4000") || FindDialog("SWITCHES4500"));
    ClickItem(window, IDOK);
    EXPECT_EQ(TakeSent(), (Texts{AssembleMessage(190, "01 00"), AssembleMessage(190, "")}));
    EXPECT_EQ(receivers, (Texts{"Car1", "Car1"}));

    WriteTextLines("messages", {"0,Loaded"});
    AwaitedAnswers& awaited = gTrackActivity[otherCar].awaited;
    std::tie(awaited.messagePage, awaited.regionStatus) = std::tuple(0, true);
    for (const auto& [name, type, length] : {std::tuple("MESSAGELIST", 151, 126), {"ZPUREGIONSTATUS", 117, 48}}) {
        const HWND read = OpenUnitWindow(car, name);
        Report(otherCar, type, Format("@%d", length));
        EXPECT_TRUE(IsWindow(read)) << name;
        CloseUnitWindow(read);
        EXPECT_FALSE(FindDialog(name));
    }

    WhenDialogOpens("BROADCASTINPUTSETTINGS", [this](HWND picker) {
        Report(car, 141, kGprs);
        EXPECT_EQ(GetActiveWindow(), picker);
        ClickItem(picker, IDCANCEL);
    });
    PickUnits(gMainWindow, {.name = "BROADCASTINPUTSETTINGS"});
}

TEST_F(UnitSettingsWindows, ReportedValuesAreShownInTheirFields) {
    const struct {
        const char* window;
        int type;
        const char* report;
        int field;
        const char* text;
        bool opensItself = false;
    } cases[] = {
        {"PT1000CONFIG", 236, "E8 03", 1411, "1000", true},
        {"Q57CONFIG", 103, "0A FF @34", 1411, "0A FF 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00",
         true},
        {"HM1500CONFIG", 236, "E8 03 2C 01", 1412, "300", true},
        {"PT1000ADJUST", 236, "@16 FF FF", 1414, "65535"},
        {"ACCESSNUMBERS", 105, "@22 87 D6 12 00", 1575, "01234567"},
        {"EXPANDEDIPS", 217, "0A 00 00 01", 1669, "10.0.0.1"},
        {"EXPANDEDIPS", 218, "@14 0A 00 00 02", 1673, "10.0.0.2"},
        {"EXPANDEDIPS", 219, "@38 0A 00 00 03", 1418, "10.0.0.3"},
        {"EXPANDEDMANS", 220, "04 @14", 1576, "00000004"},
        {"EXPANDEDMANS", 221, "@14 05 @18", 1578, "00000005"},
        {"EXPANDEDMANS", 222, "@14 06 @42", 22, "00000006"},
    };
    for (const auto& [name, type, report, field, text, opensItself] : cases) {
        Report(car, type, report);
        EXPECT_EQ(FindDialog(name) != nullptr, opensItself) << name;
        const HWND window = OpenUnitWindow(car, name);
        Report(car, type, report);
        EXPECT_EQ(GetDlgItemText(window, field), text) << name;
        Screenshot(window, Format("filled-%s-%d", name, type));
        CloseWindowsOfOperator();
    }
}

TEST_F(UnitSettingsWindows, TheConfigurationFollowsTheTrackListAndTheUnitKeepsIt) {
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    RunTrackCommand(447);
    TakeSent();
    const HWND window = FindUnitWindow(car, "ZPUCONFIG");
    EXPECT_EQ(GetDlgItemText(window, 475), "4.10.2");
    ChooseRow(gTrackListWindow, kTrackListBox, 1);
    TakeSent();
    EXPECT_EQ(GetDlgItemText(window, kUnitNameControl), "Car2");

    TypeInto(window, 1077, "7");
    AcceptAirTime();
    ClickItem(window, 226);
    TakeSent();
    EXPECT_EQ(receivers, Texts{"Car2"});
    ClickItem(window, 1484);
    EXPECT_EQ(ReadWholeFile("config.zpu").value().size(), 46u);
    RunTrackCommand(447);
    TakeSent();
    EXPECT_EQ(GetDlgItemText(FindUnitWindow(otherCar, "ZPUCONFIG"), 1077), "7");
}

// Some units have another window for it.
TEST_F(UnitSettingsWindows, TheConfigurationFollowsTheTrackListToAnotherModel) {
    SelectTrackInList(car);
    Report(car, 103, "@46");
    Report(otherCar, 103, "@44");
    EXPECT_TRUE(FindUnitWindow(car, "ZPUCONFIG"));
    SelectTrackInList(otherCar);
    SetFocus(GetDlgItem(gTrackListWindow, kTrackListBox));
    Report(otherCar, 103, "@44");
    EXPECT_TRUE(FindUnitWindow(otherCar, "ZPUVREMCONFIG"));
    EXPECT_FALSE(FindDialog("ZPUCONFIG"));
    EXPECT_EQ(GetFocus(), GetDlgItem(gTrackListWindow, kTrackListBox));
}

TEST_F(UnitSettingsWindows, ATemperatureReportLeavesTheOpenConfigurationAlone) {
    SelectTrackInList(car);
    Report(car, 103, "@46");
    const HWND window = FindUnitWindow(car, "ZPUCONFIG");
    TypeInto(window, 1077, "7");
    for (int i = 0; i < 2; ++i) Report(car, 232, "20 @32");
    EXPECT_EQ(ItemTexts(FindUnitWindow(car, "TEMPCONFIG"), 1393), (Texts{"1", "2"}));
    EXPECT_EQ(GetDlgItemText(window, 1077), "7");
}

TEST_F(UnitSettingsWindows, EveryUnitOfAGroupAcknowledgesAndThePickerCloses) {
    const struct {
        int trackButton;
        const char* window;
        int groupButton;
        const char* picker;
        bool warns;
    } cases[] = {
        {447, "ZPUCONFIG", 1401, "BROADCASTZPUCONFIG", true},
        {1119, "TEMPCONFIG", 1401, "BROADCASTTEMPCONFIG", false},
        {1122, "ENGINECONFIG1708", 1401, "BROADCASTZPUENGINECONFIG", false},
        {1154, "INPUTSETTINGS", 3, "BROADCASTINPUTSETTINGS", true},
        {1159, "CDPDSETTINGS", 266, "BROADCASTZPUCAPTUR", true},
        {1392, "DRIVERCONTROL", 3, "BROADCASTMOVEMENTCTRL", true},
    };
    SelectTrackInList(car);
    for (const auto& [trackButton, window, groupButton, picker, warns] : cases) {
        RunTrackCommand(trackButton);
        TakeSent();
        PickAll(picker, warns, true);
        ClickItem(FindUnitWindow(car, window), groupButton);
        TakeSent();
        EXPECT_EQ(receivers, (Texts{"Car1", "Car2", "Truck1"})) << window;
    }
}

TEST_F(UnitSettingsWindows, OtherModelsGetNoLowPowerConfiguration) {
    Report(car, 103, "@44");
    TakeSent();
    AcceptAirTime();
    ClickItem(FindUnitWindow(car, "ZPUVREMCONFIG"), 1401);
    EXPECT_EQ(TakeSent().size(), 1u);
    EXPECT_EQ(receivers, Texts{"Car1"});
    EXPECT_EQ(ReadWholeFile("config.zpu").value().size(), 30u);
}

TEST_F(UnitSettingsWindows, EachSensorKeepsItsOwnLimitsAndTheGatewayHearsOfThem) {
    Report(car, 232, "20 @32");
    const HWND window = FindUnitWindow(car, "TEMPCONFIG");
    TypeInto(window, 1829, "-5.5");
    ChooseRow(window, 1393, 1);
    TypeInto(window, 1830, "4.25");
    TypeInto(window, 1822, "25");
    for (const int id : {1826, 226}) ClickItem(window, id);
    EXPECT_EQ(TakeSent(), Texts{AssembleMessage(232, "2F @14 C9 FF @22 10 @26 2B @32")});
    const std::string audit = "Audit,CFG,Car1,1;0;0;0;-5;0;0;0;0;0;0;0;0,2;0;0;0;0;0;1;0;4;0;0;0;0,";
    EXPECT_NE(program.Received(PacketType::TextCommand).back().find(audit), std::string::npos);
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(UnitSettingsWindows, TheAirTimeAllowanceGoesToAGroupAndIsRemembered) {
    WhenDialogOpens("AIRTIMEUSAGE", [&](HWND window) {
        ClickItem(window, 403);
        TypeInto(window, 1411, "70000");
        TypeInto(window, 1700, "10.0.0.1");
        PickAll("BROADCASTAIRTIMEUSAGE", false, true);
        ClickItem(window, 403);
        ClickItem(window, IDCANCEL);
    });
    GiveCommand(kCmdAirTimeUsage);
    EXPECT_EQ(MessageBoxTexts(), Texts{"Allowed KB is missing!!"});
    EXPECT_EQ(TakeSent(), Texts(3, AssembleMessage(164, "FF FF @18 0A 00 00 01")));
    EXPECT_EQ(GetDlgItemText(CreateRegisteredDialog("AIRTIMEUSAGE", gMainWindow), 1411), "65535");
}

}  // namespace
