// Both roles in DDE: the service of the map, and the client of the companion application.
#include "tests/support/dde.h"

#include <gtest/gtest.h>

#include "alerts/regions/regions.h"
#include "base/byte_writer.h"
#include "base/scan.h"
#include "integration/companion.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/switches.h"
#include "platform/file.h"
#include "platform/process.h"
#include "requests/dde/companion_commands.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"

namespace {

using Lines = std::vector<std::string>;

constexpr uint32_t kTime = 1709647629;  // 5 March 2024, 14:07:09

struct WithCompanion {
    WithCompanion() {
        gCompanionEnabled = true;
        InstallSampleTown();
    }
};

class DdeTest : public testing::Test, WithCompanion {
protected:
    void Announce() {
        CreateWindow("STATIC", "Kelvo - Microsoft Visual FoxPro", WS_POPUP | WS_VISIBLE, 0, 0, 300, 300, nullptr);
        kelvo.Poke("KelvoServer", "KelvoFoxPro", "+");
    }

    LoggedInProgram program;
    DdePartner kelvo{"KelvoFoxPro"};
};

using DdeService = DdeTest;
using DdeCompanion = DdeTest;

TEST(DdeOff, NothingIsOfferedOrAsked) {
    DdePartner kelvo("KelvoFoxPro");
    RunningProgram program;
    EXPECT_FALSE(kelvo.Execute("Map", "Repaint"));
    for (const int command : {110, 128, 254, 1299}) GiveCommand(command);
    EXPECT_FALSE(PokeDdeItem("KelvoFoxPro", "Location", "Info", "x"));
    EXPECT_TRUE(kelvo.calls.empty() && RecordStartedPrograms().empty());
    EXPECT_EQ(TakeNote(), "");
}

TEST_F(DdeService, TakesPositionsOnItsTopics) {
    EXPECT_TRUE(kelvo.Poke("creditvalid", "a", "b"));
    EXPECT_FALSE(kelvo.Poke("Weather", "a", "b"));

    const auto record = ByteWriter().U32(kTime).U32(11544550).U32(12522000).bytes;
    EXPECT_TRUE(kelvo.Poke("TrackRecord", "Short", std::string(record.begin(), record.end() - 1)));
    EXPECT_TRUE(kelvo.Poke("Track", "Short", "03/05/24,16:07:09,320405.50"));
    EXPECT_LT(Live("Short"), 0);

    gTimeZoneOffset = 2 * kSecondsPerHour;
    kelvo.Poke("TrackRecord", "Boat", std::string(record.begin(), record.end()));
    kelvo.Poke("Track", "Ferryboat 2", "03/05/24,16:07:09,320405.50,344700.00");
    for (const char* name : {"Boat", "Ferryboa"})
        EXPECT_EQ(ReadHistory(name), (std::vector<PositionFix>{{kTime, 11544550, 12522000}})) << name;
    EXPECT_EQ(kelvo.Request("Map", "AvailableVehicles"), "Car1;Car2;Truck1;Boat;Ferryboa;");
}

TEST_F(DdeService, AnswersAboutTheMap) {
    AlertRegion depot = MakeAlertRegion("D1", 'C', CirclePoints({kDefaultCentreLat, kDefaultCentreLon}, 100));
    depot.displayName = "Depot";
    ASSERT_TRUE(AddAlertRegion(depot));
    gTrackActivity[Live("Car2")].lineState = kOffLine;
    EXPECT_EQ(kelvo.Request("Map", "regionnames"), "Depot;");
    EXPECT_EQ(kelvo.Request("Map", "ActiveVehicles"), "Car1;Truck1;");
    EXPECT_EQ(kelvo.Request("Map", "AlertLoc D1"), FormatCoordinates(depot.Centre().lat, depot.Centre().lon));
    EXPECT_EQ(kelvo.Request("Map", "Address 10000,10000"), ",,,");
    for (const char* item : {"Address 405209.98", "AlertLoc Depot", "Weather"})
        EXPECT_FALSE(kelvo.Request("Map", item));
    EXPECT_FALSE(kelvo.Request("frmSource", "Location"));

    const std::string address = kelvo.Request("Map", "Address 405209.98,-735728.28").value();
    EXPECT_NE(address.find(",Alderford,"), address.npos) << address;
    Click(gMainWindow, {300, 300});
    kelvo.Execute("Map", "movemap 405209.98,-735728.28");
    EXPECT_EQ(kelvo.Request("Map", "Location"), "405209.98,-735728.28," + address);
    const std::string request = DescribeLocationShort(kDefaultCentreLat, kDefaultCentreLon, LocationForm::Request);
    EXPECT_TRUE(kelvo.Request("Map", "GeoRef " + request).value().starts_with("0,4052")) << request;
}

TEST_F(DdeService, DrivesTheMapAndTheEndOfTheProgram) {
    kelvo.Execute("Map", "Activate 405100,-735800,405300,-735700");
    EXPECT_EQ(kelvo.Request("Map", "Location")->substr(0, 20), "405200.00,-735730.00");
    EXPECT_NEAR(gMapScale, 1.25 * 3723 * gViewWidth / gViewHeight, 10);
    kelvo.Execute("Map", "Activate 1");
    kelvo.Execute("TechnicServer", "MoveMap 1,1");
    kelvo.Execute("Map", "Iconize now");
    EXPECT_EQ(kelvo.Request("Map", "Location")->substr(0, 9), "405200.00");
    EXPECT_FALSE(IsIconic(gMainWindow));

    kelvo.Poke("KelvoServer", "Command", "DisableClose");
    GiveCommand(kCmdExit);
    EXPECT_EQ(MessageBoxTexts(), Lines{"You must close the preview window before exiting the program"});
    kelvo.Execute("Map", "EnableClose");
    Announce();
    kelvo.answers["CLOSE"] = "0";
    GiveCommand(kCmdExit);
    ASSERT_TRUE(gMainWindow);
    EXPECT_EQ(kelvo.TakeTexts().back(), "CLOSE");

    kelvo.Execute("Map", "Exit");
    EXPECT_FALSE(gMainWindow);
    program.Stop();
    EXPECT_EQ(gDdeInstance, 0u);
}

TEST_F(DdeService, HasReportsWritten) {
    kelvo.Execute("Map", "StopRpt 24,100,5,0,,stops.txt,1,Car1");
    kelvo.Poke("Reports", "Reports", "log 24,1,1,1,1,1,0,0,,trips.txt,1,Car1");
    kelvo.Poke("Reports", "Other", "Log 24,1,1,1,1,1,0,0,,other.txt,1,Car1");
    RunTicks(6);
    EXPECT_TRUE(FileExists("stops.txt") && FileExists("trips.txt") && !FileExists("other.txt"));
}

TEST_F(DdeCompanion, IsToldTheLogInAndTheFormats) {
    ASSERT_EQ(RecordStartedPrograms().size(), 1u);
    kelvo.Poke("KelvoServer", "KelvoFoxPro", "+");
    PumpMessages();
    EXPECT_EQ(TakeNote(), "Kelvo registered, but he's not there");

    gTimeZoneOffset = 7200;
    Announce();
    const Lines texts = kelvo.TakeTexts();
    ASSERT_EQ(texts.size(), 3u);
    EXPECT_EQ(texts[0], Format("PASSWORD dana, %s, 3", gUserPassword));
    EXPECT_EQ(texts[1], Format("DATE A 7200 %c 0", gDistanceUnit));
    EXPECT_EQ(std::ranges::count(texts[2], '^'), 15);

    WhenDialogOpens("TIMEFMT", [](HWND dialog) {
        ClickItem(dialog, 1177);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdTimeFormat);
    EXPECT_EQ(kelvo.TakeTexts(), Lines{Format("DATE E 7200 %c 0", gDistanceUnit)});

    kelvo.Execute("Map", "REMOVE it");
    EXPECT_EQ(ScreenRectOf(gCompanionWindow).left, 2500);
    kelvo.Poke("KelvoServer", "KelvoFoxPro", "-");
    EXPECT_FALSE(gCompanionWindow);
}

TEST_F(DdeCompanion, AFormKeepsItsCommandUntilItIsGivenBack) {
    const std::tuple<int, const char*, char> forms[] = {
        {110, "SETVEHDRV", 'I'},     {188, "MSGREPORTS", 'R'},    {190, "REQRPTLOG", 'L'}, {203, "DRVSTATV", 'V'},
        {225, "REQRPTSTOP", 'T'},    {232, "DRVSTATG", 'G'},      {254, "SHOWFORMS", '1'}, {255, "FORMREPORTS", '2'},
        {260, "USAGEREPORTS", 'U'},  {268, "REQRPTSTPARCV", 'A'}, {600, "EFREPORTS", 'F'}, {666, "COMBINEREPORTS", 'B'},
        {1304, "SHOWMESSAGES", 'M'}, {2260, "RGNSTAT", 'N'}};
    for (const auto& [command, word, letter] : forms) {
        for (const bool refused : {true, false, false}) {
            kelvo.refuses = refused;
            GiveCommand(command);
            kelvo.Execute("Map", "ReturnMap ?");
        }
        EXPECT_EQ(kelvo.TakeTexts(), (Lines{word, word}));
        kelvo.Execute("Map", std::string("ReturnMap ") + letter);
        EXPECT_FALSE(IsCompanionCommandGrey(command)) << word;
    }
    for (const int command : {141, 226, 275, 254}) GiveCommand(command);
    EXPECT_EQ(kelvo.TakeTexts(), (Lines{"SETVEHDRV", "DRVSTATC", "CHOOSEDATABASE"}));
    Announce();
    EXPECT_FALSE(IsCompanionCommandGrey(254));
}

TEST(DdeWithoutCompanion, TheOperatorIsTold) {
    gCompanionEnabled = true;
    RunningProgram program;
    GiveCommand(254);
    EXPECT_EQ(TakeNote(), "The Kelvo Manager Application is not running!!");
    EXPECT_FALSE(IsCompanionCommandGrey(254));
}

TEST_F(DdeCompanion, ShowsVehiclesThatItKnows) {
    AddTrack("Idle", kGatewayTrack, -1);
    MoveTrackTo(Live("Car2"), gMarkedPointX + 5, gMarkedPointY, CurrentUnixTime());
    kelvo.answers = {{"DRIVER Car2; ", "Ruth"}, {"EXISTVEHICLE Car2", "1"}};
    WhenDialogOpens("DBSETUPTRACKS", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 1069), (Lines{"Active", "Active", "Active", "Not active"}));
        DoubleClickRow(dialog, 1066, 3);
        EXPECT_EQ(MessageBoxTexts(), Lines{"This vehicle *Idle* does not exist in the database"});
        Screenshot(dialog, "companion-vehicles");
        ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(129);
    WhenDialogOpens("DBACTIVETRACKS", [](HWND dialog) {
        EXPECT_EQ(ItemTexts(dialog, 1065), (Lines{"", "Ruth", ""}));
        ChooseRow(dialog, 1065, 1);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(128);
    EXPECT_EQ(kelvo.TakeTexts().back(), "VEHINFO Car2");

    kelvo.Execute("Map", "ReturnMap S");
    for (const char* name : {"Car1", "Truck1"}) gTrackActivity[Live(name)].recentIndex = -1;
    GiveCommand(115);
    EXPECT_EQ(kelvo.TakeTexts(), (Lines{"EXISTVEHICLE Car2", "VEHINFO Car2"}));
}

TEST_F(DdeCompanion, GetsTheLastFivePositions) {
    GiveCommand(1299);
    EXPECT_EQ(TakeNote(), "No vehicles are active");

    gTimeZoneOffset = 100;
    for (const int count : {2, 7}) {
        TrackActivity& activity = gTrackActivity[AddActiveTrack(Format("Van%d", count), kDataLinkTrack)];
        for (int n = 1; n <= count; ++n) activity.recentFixes[++activity.recentIndex] = {uint32_t(n), 10 * n, 20 * n};
    }
    kelvo.Execute("Map", "FivePos");
    EXPECT_EQ(kelvo.TakeTexts(),
              (Lines{"FIVEPOS=Van2;0;0;0;;10;20;101;;20;40;102;;0;0;0;;0;0;0;;0;0;0",
                     "FIVEPOS=Van7;20;40;102;;30;60;103;;40;80;104;;50;100;105;;60;120;106;;70;140;107"}));
    EXPECT_TRUE(IsCompanionCommandGrey(1299));
}

}  // namespace
