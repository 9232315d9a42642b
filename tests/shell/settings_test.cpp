// The files "settings" and "alerts.stp".
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <random>

#include "app/settings.h"
#include "base/byte_writer.h"
#include "model/options.h"
#include "platform/file.h"
#include "platform/process.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/operator_notes.h"
#include "shell/view/reference_map.h"
#include "tests/support/program.h"

namespace {

template <class T>
void Put(std::string& record, size_t offset, T value) {
    std::memcpy(&record[offset], &value, sizeof value);
}

TEST(SettingsRecord, EveryStoredByteComesBackAndTheGapsAreZero) {
    RunningProgram program;
    std::string record(kSettingsRecordSize, 0);
    for (size_t i = 0; i < record.size(); ++i) record[i] = static_cast<char>(1 + i % 100);
    for (int rect : {63, 567, 583, 599, 615, 631, 653, 753, 854, 870, 886}) Put(record, rect, RECT{1, 2, rect, 400});
    for (int name = 0; name < 10; ++name) record[115 + name * 20 + 19] = record[325 + name * 20 + 19] = 0;
    record[669 + 83] = record[1023 + 29] = 0;
    record[550] = '\xFF';
    record[553] = '\xFF';
    UnpackSettings(record);

    for (auto [offset, width] : {std::pair{101, 2}, {558, 7}, {775, 4}, {826, 8}})
        record.replace(offset, width, width, 0);
    record[553] = 1;
    record.replace(1053, 3, {0, 0, kOptionOn});  // the layers of stops are switched on by their owner
    EXPECT_TRUE(gAllStopsStored && gMarkedStopsStored);
    Put(record, 2, kDefaultCentreLat);
    Put(record, 6, kDefaultCentreLon);
    Put(record, 10, kDefaultMapScale);
    Put(record, 36, LocalZoneOffset());
    EXPECT_EQ(PackSettings(), record);
    EXPECT_EQ(gRefMapRect.right, 63);
    EXPECT_EQ(gTrackLabelItems[4], 1);
}

TEST(Settings, SavedAndLoadedGiveTheSameProgram) {
    RunningProgram program;
    WhenDialogOpens("SCALEFORMAT", [](HWND dialog) {
        ClickItem(dialog, 1171);
        ClickItem(dialog, IDOK);
    });
    Click(gMainWindow, {200, 200});
    GiveCommand(kCmdDistanceUnit);
    EXPECT_EQ(MapPixelOf(gMapCentreLat, gMapCentreLon).x, 200) << "the map stays where it is";
    for (int command : {kCmdSound, kCmdSevenSensors, kCmdStatusPanel}) GiveCommand(command);
    const int viewHeight = gViewHeight;
    ASSERT_TRUE(SaveSettings());
    const std::string saved = PackSettings();

    for (int command : {kCmdSound, kCmdTwoSensors, kCmdStatusPanel}) GiveCommand(command);
    gDistanceUnit = 'M';
    FillScaleList();
    LoadSettings();
    EXPECT_EQ(PackSettings(), saved);
    EXPECT_EQ(gViewHeight, viewHeight);
    EXPECT_FALSE(IsCommandChecked(kCmdSound));
    EXPECT_TRUE(IsCommandChecked(kCmdSevenSensors));
    EXPECT_FALSE(IsCommandChecked(kCmdTwoSensors));
    EXPECT_EQ(ItemTexts(gToolBarWindow, 159)[7], "1/4 Kilometer");
}

TEST(Settings, ADamagedFileLeavesAWorkingProgram) {
    RunningProgram program({.hebrew = true});
    std::string record(60, 0);
    Put(record, 26, NAN * 1.0);
    record[1] = 9;
    ReplaceFile("settings", record);
    LoadSettings();
    EXPECT_EQ(gZoomFactor, 2.0);
    EXPECT_EQ(gCoordinateFormat.style, 0);
    EXPECT_EQ(gStreetNameMaxScale, 16894.5);
    EXPECT_EQ(gDistanceUnit, 'K');
    EXPECT_EQ(gNoContactMinutes, 900);
    EXPECT_EQ(gReferenceScale, 16000);

    std::mt19937 random(1);
    for (int round = 0; round < 10; ++round) {
        record.resize(kSettingsRecordSize + round);
        for (char& byte : record) byte = static_cast<char>(random());
        ReplaceFile("settings", record);
        ReplaceFile("alerts.stp", record);
        LoadAlertSetup();
        LoadSettings();
        for (int command : {kCmdZoomIn, kCmdZoomOut, kCmdPanNorth}) GiveCommand(command);
        EXPECT_TRUE(std::isfinite(gMapScale) && gMapScale >= 30) << gMapScale;
    }
}

TEST(Settings, AMissingFileAndAFailedSaveAreTold) {
    RunningProgram program;
    gZoomFactor = 3;
    LoadSettings();
    PumpMessages();
    EXPECT_EQ(gZoomFactor, 2.0);
    EXPECT_NE(GetDlgItemText(gAlarmUserWindow, 262).find("no settings file"), std::string::npos);

    gShowIncomingMessages = kOptionOff;
    CreateDirectory("settings");
    EXPECT_FALSE(SaveSettings());
    PumpMessages();
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"The settings file could not be saved"});
}

TEST(Settings, ASecondProgramInTheSameFolderSaysSoAndEnds) {
    const FileLock first("ktz.lock");
    EXPECT_ANY_THROW(RunningProgram());
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"The program is already running in this data folder."});
}

TEST(Settings, AFolderIsKeptFromTheProgramsOfOtherAccountsToo) {
    constexpr uid_t kNobody = 65534;
    const FileLock first("ktz.lock");
    chmod(".", 0755);
    chmod("ktz.lock", 0444);
    const uid_t account = geteuid();
    EXPECT_EQ(seteuid(account == 0 ? kNobody : account), 0);  // the administrator may write to any file
    EXPECT_FALSE(FileLock("ktz.lock"));
    EXPECT_EQ(seteuid(account), 0);
}

TEST(Settings, AFolderThatTakesNoFilesIsToldAtTheStartAndNoFileIsCalledDamaged) {
    CreateDirectory("gone");
    SetCurrentDirectory("gone");
    std::filesystem::remove("gone");  // the administrator could write into any other
    RunningProgram program;
    ASSERT_EQ(MessageBoxTexts().size(), 1u);
    EXPECT_TRUE(MessageBoxTexts()[0].starts_with("The program cannot write in its data folder /"));
}

TEST(Settings, AMapThatLiesElsewhereIsShownAtTheStart) {
    const GeoPoint far{-12'000'000, 50'000'000};
    InstallMap({{{.name = "High St", .points = {far, {far.lat, far.lon + 1000}}}}, {}}, "mytown");
    RunningProgram program;
    EXPECT_TRUE(MapMeetsView(gVectorMapList.at(0).box, MainViewBox()));
    EXPECT_LT(gMapScale, 2000);
    GiveCommand(kCmdSites);
    LoadAlertSetup();
    EXPECT_TRUE(MapMeetsView(gVectorMapList.at(0).box, MainViewBox()));
    GiveCommand(kCmdPanNorth);
    GiveCommand(kCmdPanNorth);
    const GeoPoint beside = MarkedPoint();
    SaveAlertSetup();
    LoadAlertSetup();
    EXPECT_EQ(MarkedPoint(), beside) << "a view that he has saved comes back";
}

TEST(Settings, TheStartViewComesBack) {
    RunningProgram program;
    ByteWriter view;
    view.U32(11'545'500).U32(12'520'000).F64(8000);
    ReplaceFile("alerts.stp", AsText(view.bytes));
    EXPECT_TRUE(LoadAlertSetup());
    EXPECT_EQ(gMapScale, 8000);
    EXPECT_NEAR(gMarkedPointX, gViewWidth / 2, 1);
    DeleteFile("alerts.stp");
    EXPECT_TRUE(SaveAlertSetup());
    EXPECT_EQ(ReadWholeFile("alerts.stp"), AsText(view.bytes));

    ReplaceFile("alerts.stp", AsText(view.bytes).substr(0, 12));
    EXPECT_FALSE(LoadAlertSetup());
    EXPECT_EQ(gMapCentreLat, kDefaultCentreLat);
    EXPECT_EQ(gMapScale, kDefaultMapScale);
}

}  // namespace
