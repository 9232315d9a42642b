// The option dialogs, the lists of maps, the station's users and the file choosers, through their windows.
#include <gtest/gtest.h>

#include <filesystem>

#include "alerts/regions/sets.h"
#include "app/users.h"
#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/objects/document_name.h"
#include "mapobjects/objects/shape_drawing.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/process.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/user_file.h"
#include "shell/view/file_choosers.h"
#include "shell/view/map_sets.h"
#include "tests/support/folders.h"
#include "tests/support/program.h"
#include "tests/support/tracks.h"
#include "unitreports/fetch/event_log.h"

namespace {

using Texts = std::vector<std::string>;

// Lets `user` work in the next dialog of that name and then press a button that closes it.
void Use(const std::string& name, const std::function<void(HWND)>& user, int button = IDOK) {
    WhenDialogOpens(name, [=](HWND dialog) {
        user(dialog);
        Screenshot(dialog, name + (gHebrew ? "-he" : "-en"));
        ClickItem(dialog, button);
    });
}

void Use(int command, const std::string& name, const std::function<void(HWND)>& user, int button = IDOK) {
    Use(name, user, button);
    RunCommand(command);
    PumpMessages();
}

class OptionDialogs : public testing::TestWithParam<bool> {
protected:
    RunningProgram program{{.hebrew = GetParam()}};
};
INSTANTIATE_TEST_SUITE_P(InBothLanguages, OptionDialogs, testing::Bool());

TEST_P(OptionDialogs, ThresholdsAreTypedInTheDistanceUnit) {
    gDistanceUnit = 'M';
    gStreetNameMaxScale = 1609;
    gStreetNamesOn = kOptionOff;
    Use(kCmdStreetNameThreshold, "NAMETHRESH", [](HWND dialog) {
        EXPECT_EQ(GetDlgItemText(dialog, 398), "1.00");
        TypeInto(dialog, 398, "2x");
    });
    EXPECT_EQ(gStreetNameMaxScale, 3218);
    EXPECT_EQ(gStreetNamesOn, kOptionOn);
    gStreetNameMaxScale = 16000;
    Use(kCmdStreetNameThreshold, "NAMETHRESH", [](HWND dialog) { EXPECT_EQ(GetDlgItemText(dialog, 398), "9.94"); });
    EXPECT_EQ(gStreetNameMaxScale, 16000);

    gDistanceUnit = 'K';
    Use(kCmdLandmarkThreshold, "LANDTHRESH", [](HWND dialog) {
        TypeInto(dialog, 2135, "2.5");
        TypeInto(dialog, 398, "-");
    });
    EXPECT_EQ(gLandmarkMaxScale, 2500);
    EXPECT_EQ(gLandmarkNameMaxScale, 1500);
    Use(
        kCmdAlertNameThreshold, "ALERTNAMETHRESH", [](HWND dialog) { TypeInto(dialog, 398, "7"); }, IDCANCEL);
    EXPECT_NE(gRegionNameMaxScale, 7000);
    gShapeNamesShown = kOptionOff;
    Use(kCmdAlertNameThreshold, "ALERTNAMETHRESH", [](HWND dialog) { TypeInto(dialog, 398, "7"); });
    EXPECT_EQ(std::pair(gRegionNameMaxScale, gShapeNamesShown), std::pair(7000.0, int(kOptionOn)));
}

TEST_P(OptionDialogs, TimeAndCoordinateFormatsApplyAtOnce) {
    Use(kCmdTimeFormat, "TIMEFMT", [](HWND dialog) {
        TypeInto(dialog, 264, "-2.5");
        ClickItem(dialog, 434);
        ClickItem(dialog, 1177);
    });
    EXPECT_EQ(FormatDate(86400 * 2) + " " + FormatTimeOfDay(86400 * 2), "02/01/70 9:30:00 pm ");
    EXPECT_EQ(gDateLetter, 'E');
    Use(kCmdTimeFormat, "TIMEFMT", [](HWND) { gTimeZoneOffset = 7200; });  // summer time has begun
    EXPECT_EQ(gTimeZoneOffset, 7200);

    gCoordinateFormat.datum = 5;
    Use(kCmdCoordinateFormat, "LATLONFORMAT", [](HWND dialog) {
        EXPECT_TRUE(IsDlgButtonChecked(dialog, 300));
        EXPECT_EQ(ItemTexts(dialog, 375).size(), 39u);
        ClickItem(dialog, 297);
    });
    EXPECT_EQ(FormatCoordinates(360'000, 720'000),
              "1.00000\xB0N 2.00000\xB0"
              "E");
}

TEST_P(OptionDialogs, DisplayFlagsSensorNamesAndRadioNumberAreStored) {
    gReplayDisplayFlags = 3;
    Use(kCmdReplayDisplay, "REPLAYDISP", [](HWND dialog) {
        ClickItem(dialog, 465);
        ClickItem(dialog, 220);
    });
    Use(kCmdTrackDisplay, "TRACKDISPLAY", [](HWND dialog) {
        ClickItem(dialog, 466);
        ClickItem(dialog, 467);
        TypeInto(dialog, 1411, "150");
    });
    EXPECT_EQ(Format("%d %d %d %d", gReplayDisplayFlags, gTrackDisplayFlags, gTrackTailMode, gMinTrailSpacing),
              "6 2 8 150");

    Use(kCmdSensorNames, "TEMPERATURETEXT", [](HWND dialog) { TypeInto(dialog, 1270, "Freezer"); });
    EXPECT_EQ(gTemperatureNames[2], "Freezer");
    EXPECT_EQ(ReadWholeFile("temperature.text"), std::string(60, '\0') + "Freezer" + std::string(143, '\0'));

    Use(
        kCmdRadioId, "VHFIDUSER", [](HWND dialog) { TypeInto(dialog, 2096, "513"); }, 1020);
    EXPECT_EQ(ReadWholeFile("vhfiduser"), "\x01\x02");
}

TEST_P(OptionDialogs, MapListsAreEditedAndReadBack) {
    WriteTextLines("combomap.lst", {"north 0 - 20 roads.lgd", "old 1 - 2", "south 5 - 9"});
    LoadVectorMapList();
    Use(kCmdVectorMaps, "COMBOMAPBASE", [](HWND dialog) {
        ClickItem(dialog, 1529);
        EXPECT_EQ(MessageBoxTexts(), Texts{LoadResString(592)});
        ChooseRow(dialog, 396, 1);
        ClickItem(dialog, 1529);
        ClickItem(dialog, 132);
        AnswerNextFileDialog("/my maps/town.idx");
        ClickItem(dialog, 392);
        AnswerNextFileDialog(GetFullPathName("town.lgd"));
        ClickItem(dialog, 367);
        Use("ONATOFFAT", [](HWND range) { TypeInto(range, 395, "0"); });
        ClickItem(dialog, 393);
        ClickItem(dialog, 278);
    });
    EXPECT_EQ(ReadTextLines("combomap.lst"),
              (Texts{"north\t0 -\t20\troads.lgd", "\"/my maps/town\"\t0 -\t11\ttown.lgd", "south\t5 -\t9\troads.lgd"}));
    EXPECT_EQ(gVectorMapList.at(1).path, "/my maps/town");

    Use(kCmdRasterMaps, "SCANMAPBASE", [](HWND dialog) {
        ClickItem(dialog, 278);
        AnswerNextFileDialog("/my maps/port.BMP");
        ClickItem(dialog, 392);
        Use("NAME", [](HWND name) { TypeInto(name, 150, "The port"); });
        ClickItem(dialog, 150);
    });
    EXPECT_EQ(gRasterMapList.at(0).path + "|" + gRasterMapList.at(0).name, "/my maps/port.BMP|The port");
    gRasterMapList[0].shown = false;
    Use(kCmdRasterMaps, "SCANMAPBASE", [](HWND) {});
    EXPECT_FALSE(gRasterMapList.at(0).shown);
}

TEST(MapListDialog, StaysOpenWhenTheListCannotBeSaved) {
    RunningProgram program;
    CreateDirectory("rastmaps.lst");
    Use(
        kCmdRasterMaps, "SCANMAPBASE", [](HWND dialog) { ClickItem(dialog, IDOK); }, IDCANCEL);
    EXPECT_EQ(MessageBoxTexts(), Texts{LoadResString(595)});
}

void TypeCredentials(HWND dialog, const char* name, const char* password) {
    TypeInto(dialog, 1411, name);
    TypeInto(dialog, 192, password);
}

bool LogIn(const char* name, const char* password) {
    Use("LOGIN", [=](HWND dialog) { TypeCredentials(dialog, name, password); });
    return LogInStationUser();
}

std::string StoredUsers() {
    std::string text;
    for (const UserRecord& user : ReadUsers().value_or(std::vector<UserRecord>{}))
        text += Format("%s:%s:%d ", user.name, user.password, user.level);
    return text;
}

TEST(Users, TheFirstAccountStartsTheFileAndIsASetting) {
    RunningProgram program;
    WriteTextLines("firstuser.cfg", {"boss", "own"});
    EXPECT_FALSE(LogIn("pelvar", "quorsin"));
    DeleteFile("firstuser.cfg");
    EXPECT_FALSE(LogIn("pelvar", "quorsin"));
    CopyFile(SourcePath("samples/firstuser.cfg"), "firstuser.cfg");
    EXPECT_TRUE(LogIn("pelvar", "quorsin"));
    EXPECT_TRUE(gUserIsAdmin && gUserLevel == 3);
    EXPECT_EQ(GetFileInfo("users")->size, 64);
    EXPECT_EQ(std::filesystem::status("users").permissions(), std::filesystem::perms(0600));

    // A count that promises more than the file holds.
    ReplaceFile("users", "\xFF\x7F" + ReadWholeFile("users")->substr(2) + "half a record");
    EXPECT_EQ(StoredUsers(), "pelvar:quorsin:3 ");
}

TEST_P(OptionDialogs, ChangingTheUserChangesTheRights) {
    gUserIsAdmin = 1;
    DeleteFile("users");
    Use(kCmdChangeUser, "CHANGEAUTHORIZE", [](HWND dialog) { TypeCredentials(dialog, "ann", "a"); });
    EXPECT_EQ(MessageBoxTexts(), Texts{Translate("This station has no users of its own.")});
    EXPECT_TRUE(gUserIsAdmin);
    MessageBoxTexts().clear();
    WriteUsers({{"ann", "a", 3}, {"bob", "b", 1}});
    Use(kCmdChangeUser, "CHANGEAUTHORIZE", [](HWND dialog) {
        ClickItem(dialog, IDOK);
        TypeCredentials(dialog, "Ann", "a");
        ClickItem(dialog, IDOK);
        EXPECT_NE(gUserName, "Ann");
        EXPECT_FALSE(gUserIsAdmin);
        TypeCredentials(dialog, "bob", "b");
    });
    EXPECT_EQ(MessageBoxTexts(), (Texts{"Missing User name or Password !!!", "User name or Password not found!!!"}));
    EXPECT_EQ(gUserLevel, 1);
    EXPECT_TRUE(GetMenuState(GetMenu(gMainWindow), 6, MF_BYPOSITION) & MF_GRAYED);

    RunCommand(kCmdUsers);
    EXPECT_EQ(MessageBoxTexts().back(), Translate("Only the administrator may manage the users."));
    Use(kCmdChangeUser, "CHANGEAUTHORIZE", [](HWND dialog) { TypeCredentials(dialog, "ann", "a"); });
    EXPECT_FALSE(GetMenuState(GetMenu(gMainWindow), 6, MF_BYPOSITION) & MF_GRAYED);
}

TEST_P(OptionDialogs, TheAdministratorManagesTheUsers) {
    WriteUsers({{"ann", "a", 3}, {"bob", "b", 7}, {"cat", "c", 1}, {"dan", "d", 1}});
    gUserIsAdmin = 1;
    const auto change = [](HWND dialog) {
        TypeCredentials(dialog, "eve", "e");
        SetDlgItemText(dialog, 1409, "");
        ClickItem(dialog, 278);
        TypeCredentials(dialog, "bob", "new");
        ClickItem(dialog, 1025);
        ChooseRow(dialog, 1411, 3);
        ClickItem(dialog, 1529);
        ChooseRow(dialog, 1411, 2);
        ClickItem(dialog, 280);
    };
    Use(kCmdUsers, "KTZUSERS", change, IDCANCEL);
    EXPECT_EQ(StoredUsers(), "ann:a:3 bob:b:7 cat:c:1 dan:d:1 ");
    Use(kCmdUsers, "KTZUSERS", change, 1020);
    EXPECT_EQ(StoredUsers(), "cat:c:3 ann:a:2 bob:new:7 eve:e:1 ");
    Use(
        kCmdUsers, "KTZUSERS", [](HWND dialog) { ChooseRow(dialog, 1411, 2); }, 1663);
    EXPECT_TRUE(gUserLevel == 7 && !gUserIsAdmin);
}

TEST(FileChoosers, KeepWhatWasChosenAndNothingWhenCancelled) {
    RunningProgram program;
    AnswerNextFileDialog("/sets/STATES.adb");
    EXPECT_TRUE(OpenAlertFile() && gAlertTableIsStates);
    AnswerNextFileDialog("");
    EXPECT_FALSE(ChooseAlertFileName());
    EXPECT_EQ(gAlertCrdPath, "/sets/STATES.crd");

    AnswerNextFileDialog(GetFullPathName("Car1.bin"));
    EXPECT_EQ(ChooseHistoryFile(gMainWindow), "Car1");
    EXPECT_TRUE(MessageBoxTexts().empty());
    AnswerNextFileDialog("/elsewhere/Car2.bin");
    EXPECT_EQ(ChooseHistoryFile(gMainWindow), "Car2");
    EXPECT_EQ(MessageBoxTexts(), Texts{LoadResString(605)});

    gObjectFileName = kUntitled;
    AnswerNextMessageBox(IDYES);
    AnswerNextFileDialog("/sets/warehouses.idb");
    EXPECT_TRUE(OfferSaveObjectDb("idb"));
    EXPECT_EQ(gObjectFileName, "warehous");
}

TEST(FileChoosers, ExportsAreShownOnlyWhenWritten) {
    RunningProgram program;
    const auto& started = RecordStartedPrograms();
    AddActiveTrack("Auto");
    TrackRecord& track = gTracks[AddActiveTrack("T1")];
    track.linkType = 'V';
    track.address = "10.0.0.1";
    track.unitNumber = 1234;

    AnswerNextFileDialog("missing/tracks.txt");
    EXPECT_FALSE(ExportRemoteTracks());
    EXPECT_TRUE(started.empty());
    AnswerNextFileDialog("tracks.txt");
    EXPECT_TRUE(ExportRemoteTracks());
    EXPECT_EQ(started.size(), 1u);

    const HWND events = CreateWindow("LISTBOX", "", WS_CHILD, 0, 0, 50, 50, gMainWindow);
    SendMessage(events, LB_ADDSTRING, 0, "Door open");
    AnswerNextFileDialog("tracks.txt");
    EXPECT_TRUE(SaveEventListToFile(events));
    EXPECT_EQ(ReadWholeFile("tracks.txt"), "Automatic\tAuto\r\nVarIP\t10.0.0.1/1234\tT1\r\nDoor open\r\n");
}

}  // namespace
