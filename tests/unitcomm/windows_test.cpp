// The windows that set ports up and start tracks on them.
#include <gtest/gtest.h>

#include "alerts/events/popups.h"
#include "base/byte_reader.h"
#include "mapengine/store/heap_file.h"
#include "model/language.h"
#include "samples/symbols/symbol_writer.h"
#include "shell/main_window/commands.h"
#include "shell/ui/colours.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/history/notes.h"
#include "tracks/setup/action_window.h"
#include "unitcomm/ports/port_monitor.h"

namespace {

using Texts = std::vector<std::string>;

void InPortSetup(const std::function<void(HWND)>& user, int closeWith = IDOK) {
    WhenDialogOpens("PORTCONFIG", [=](HWND dialog) {
        user(dialog);
        ClickItem(dialog, closeWith);
    });
    GiveCommand(kCmdPortSetup);
}

TEST(PortWindows, AChosenDeviceIsOpenedAndKept) {
    StandInUnit unit(1, kDeviceNotUsed);
    // Com1 is unplugged; the file has its device but lost its kind.
    File("ports", FileMode::Update).Write(HexBytes("18 0 0 0 0 80 25 0 0"));
    File("comports", FileMode::Append).Write("1 /dev/null\n");
    RunningProgram program;
    EXPECT_STREQ(DeviceKinds()[gPortSetup[0].kindIndex].name, "NMEA 183");
    EXPECT_EQ(gPortLines[1].handle, kNoSerialHandle);

    const auto choose = [](HWND dialog) {
        ChooseRow(dialog, 137, 1);
        ChooseRow(dialog, 306, DeviceKindIndex(kDeviceUnitLine));
        EXPECT_EQ(ItemTexts(dialog, 137), (Texts{"Com1\tUnavailable", "Com2\tZPU\t115200"}));
        ChooseRow(dialog, 158, 6);
    };
    InPortSetup(choose, IDCANCEL);
    EXPECT_EQ(PortDeviceCode(1), kDeviceNotUsed);
    InPortSetup(choose);
    EXPECT_EQ(unit.BaudRate(), 19200u);
    EXPECT_EQ(ReadWholeFile("ports"), HexBytes("18 1 0 0 0 80 25 0 0  1D 0D 0 0 0 0 4B 0 0") + std::string(126, '\0'));

    WhenDialogOpens("DIRECTGPSPORT", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 155), (Texts{"Com1-NMEA 183", "Com2-ZPU"}));
        DoubleClickRow(dialog, 155, 1);
    });
    const int track = StartOwnVehicle(unit);
    EXPECT_TRUE(gTrackActivity[track].IsOnLine());
    InPortSetup([](HWND dialog) {
        ChooseRow(dialog, 306, 2);
        ChooseRow(dialog, 137, 1);
        ChooseRow(dialog, 306, 2);
        EXPECT_EQ(GetDlgItemText(dialog, 306), "ZPU");
    });
    EXPECT_EQ(MessageBoxTexts(), (Texts{LoadResString(611), LoadResString(938)}));
}

TEST(PortWindows, TheMonitorShowsSavesAndSends) {
    SerialDevice modem(0, kDeviceModem);
    RunningProgram program;
    InPortSetup([](HWND dialog) {
        WhenDialogOpens("MODEMINI", [](HWND editor) {
            TypeInto(editor, 378, "ATM0");
            ClickItem(editor, IDOK);
        });
        ClickItem(dialog, 378);
        ClickItem(dialog, 221);
    });
    EXPECT_EQ(ReadWholeFile("modem1.ini"), std::string("ATM0", 5));

    const HWND monitor = FindDialog("PORTMON");
    modem.ReadRaw();
    TypeInto(monitor, 199, "ATI");
    ClickItem(monitor, 265);
    EXPECT_EQ(modem.ReadRaw(), "ATI\r");
    AnswerNextFileDialog("line.smp");
    ClickItem(monitor, 1099);
    modem.SendRaw("one\xFEtwo");
    RunTicks();
    ClickItem(monitor, 1100);
    modem.SendRaw("!");
    RunTicks();
    EXPECT_EQ(GetDlgItemText(monitor, 221), "one\r\ntwo!");
    EXPECT_EQ(ReadWholeFile("line.smp"), "one\xFEtwo");
}

TEST(TrackActionWindows, TheOwnVehicleNeedsAPort) {
    RunningProgram program;
    GiveCommand(kCmdSelfTrack);
    ClickItem(gSelfTrackWindow, kActionStart);
    EXPECT_EQ(MessageBoxTexts(), Texts{"Use Port Setup to configure devices."});
    EXPECT_EQ(gTrackCount, 0);
}

TEST(TrackActionWindows, TheOwnVehicleIsRenamedAndGetsNotes) {
    StandInUnit unit;
    LoggedInProgram program;
    const int track = StartOwnVehicle(unit);
    WhenDialogOpens("EDITSELF", [](HWND dialog) {
        ChooseRow(dialog, 308, 2);
        for (const char* name : {"../Jeep", "car1", "", "A jeep"}) {
            TypeInto(dialog, 150, name);
            ClickItem(dialog, IDOK);
        }
    });
    ClickItem(gSelfTrackWindow, 123);
    const std::string notForAFile = "This must be an appropriate filename too!";
    EXPECT_EQ(MessageBoxTexts(), (Texts{notForAFile, "This name is taken.", notForAFile}));
    EXPECT_EQ(gTracks[track].color, gCustomColours[2]);
    EXPECT_EQ(FindTrackByName("A jeep", kGpsTrack), track);

    unit.MoveTo({2000, 100, 100});
    unit.Run(1000);
    EXPECT_EQ(GetDlgItemText(gSelfTrackWindow, 221), "<On Line:Tracking>");
    WhenDialogOpens("FOOTENTRY", [](HWND dialog) {
        EXPECT_EQ(GetWindowText(dialog), "Note on A jeep");
        TypeInto(dialog, 283, "later");
        ClickItem(dialog, IDOK);
    });
    ClickItem(gSelfTrackWindow, kActionNote);
    AppendTrackNote(nullptr, track, 1000, "earlier");
    const std::string index = ReadWholeFile("A jeep.inf").value_or("");
    ByteReader entries(index);
    for (const auto& [time, text] : {std::pair{1000u, "earlier"}, {2000u, "later"}}) {
        EXPECT_EQ(entries.U32(), time);
        EXPECT_EQ(ReadDataText(File("A jeep.dat", FileMode::Read), entries.U32(), 80), text);
    }
}

TEST(TrackActionWindows, TheTableStartsStopsAndFollows) {
    StandInUnit unit;
    LoggedInProgram program;
    AddTrack("Car1", kHistoryTrack, -1);
    GiveCommand(kCmdTrackAction);
    const int own = StartOwnVehicle(unit);
    const HWND window = gTrackActionWindow;
    EXPECT_EQ(ItemTexts(window, 147), (Texts{"Car1", "Car2", "Truck1", "Own vehicle" + LoadResString(995)}));

    for (const int row : {1, 3}) {
        ChooseRow(window, 139, row);
        ClickItem(window, kActionStop);
    }
    EXPECT_EQ(ItemTexts(window, 178), (Texts{"1", "-1", "1", "-1"}));
    ClickItem(window, kActionFollow);
    EXPECT_EQ(gFollowedTrack, own);
    EXPECT_EQ(ItemTexts(window, 177).back(), "*");
    EXPECT_EQ(ItemTexts(window, 178).back(), "0");
    unit.Run();
    ChooseRow(window, 147, 1);
    ClickItem(window, kActionStart);
    EXPECT_EQ(ItemTexts(window, 178), Texts(4, "1"));
    EXPECT_TRUE(gTrackActivity[1].historyRecording);

    for (int count = 0; count < 60; ++count) AddTrack("More" + std::to_string(count), kGatewayTrack, -1);
    PumpMessages();
    InjectMouse(GetDlgItem(window, 147), WM_MOUSEWHEEL, {5, 5}, 0, -360);
    PumpMessages();
    const LRESULT top = SendDlgItemMessage(window, 147, LB_GETTOPINDEX);
    EXPECT_GT(top, 0);
    for (const int list : {178, 177, 140, 139}) EXPECT_EQ(SendDlgItemMessage(window, list, LB_GETTOPINDEX), top);

    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(TickUntil([&] { return ItemTexts(window, 147).empty(); }));
    unit.MoveTo({2000, 100, 100});
    unit.Run();
    EXPECT_EQ(gTrackCount, 0);
    EXPECT_EQ(gPortLines[0].boundTrack, -1);
}

// For the eye: see Screenshot.
void ShowEveryWindow(bool hebrew) {
    StandInUnit unit;
    SerialDevice receiver(2, kDeviceNmea);
    InstallPictureLibraries(SourcePath("samples/symbols"));
    LoggedInProgram program(SmallOrganisation(), {.hebrew = hebrew});
    const auto shoot = [&](const std::string& name) {
        ASSERT_TRUE(FindDialog(name)) << name;
        Screenshot(FindDialog(name), name + (hebrew ? "-he" : "-en"));
    };
    for (const char* name : {"DIRECTGPSPORT", "EDITSELF", "FOOTENTRY", "PORTCONFIG", "INMARSAT", "MODEMINI"})
        WhenDialogOpens(name, [=](HWND dialog) {
            shoot(name);
            ClickItem(dialog, IDOK);
        });
    OpenPortMonitor(0);
    unit.state.fix = {CurrentUnixTime(), 100, 100};
    const int track = StartOwnVehicle(unit);
    for (const int button : {123, +kActionNote, +kActionFollow}) ClickItem(gSelfTrackWindow, button);
    for (const int command : {kCmdPortSetup, kCmdInmarsat, kCmdTrackAction}) GiveCommand(command);
    RegisteredDialogBox("MODEMINI", nullptr, 0);
    ShowAlertPopup(track);
    ShowUnitMessagePopup(track, "Car1: flat tyre");
    unit.Run(1000);
    for (const char* name : {"SELFTRACK", "TRACKACTION", "PORTMON", "EMERGENCYIN", "MESSAGEIN"}) shoot(name);
}

TEST(PortWindows, OpenInEnglish) {
    ShowEveryWindow(false);
}
TEST(PortWindows, OpenInHebrew) {
    ShowEveryWindow(true);
}

}  // namespace
