// The history report, the travel distance, and the trip log and stop report that other programs ask for.
#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "integration/companion.h"
#include "model/options.h"
#include "model/switches.h"
#include "platform/process.h"
#include "platform/resource.h"
#include "requests/dde/server.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tests/support/db_client.h"
#include "tests/support/dde.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tracks/history/reports.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int kList = 155;
constexpr uint32_t kNoon = 1'600'344'000;  // 17 September 2020
constexpr int32_t kLatitude = 32 * 360000, kLongitude = 35 * 360000;
constexpr int32_t kKilometre = 3223;  // to the north

PositionFix At(uint32_t seconds, double kilometres) {
    return {kNoon + seconds, kLatitude + int32_t(kilometres * kKilometre), kLongitude};
}

Texts Lines(const std::string& file) {
    return ReadTextLines(file).value_or(Texts{"(no file)"});
}

void UsePlainFormats() {
    gTimeZoneOffset = 3600;
    gDateOrderAmerican = 0;
    gTimeDisplayFlags = 0;
    gDistanceUnit = 'K';
}

class HistoryReports : public testing::Test {
protected:
    HistoryReports() { UsePlainFormats(); }

    // Start, end and minutes of each stop.
    static Texts Stops(const std::string& request) {
        QueueStopReportRequest(request);
        RunTicks(3);
        Texts stops;
        for (const std::string& line : Lines("stops.txt")) {
            const Texts fields = SplitFields(line, ';');
            stops.push_back(fields.size() > 5 ? fields[2] + fields[4] + fields[5] : line);
        }
        return stops;
    }

    RunningProgram program;
};

TEST_F(HistoryReports, TheDialogAddsTheChosenColumnsToAFileAndOpensIt) {
    const std::string van = FromUtf8("טנדר");
    WriteHistory(van, {At(0, 0), At(7260, 2), At(7200, 1), {kNoon + 7230, 0, 0}, At(7260, 3)});
    const auto& started = RecordStartedPrograms();
    const auto report = [](const std::string& file) {
        GiveCommand(kCmdHistoryReports);
        const HWND dialog = FindDialog("REPORTHISTORY");
        ChooseRow(dialog, kList, 0);
        TypeInto(dialog, 218, "1");
        for (const int box : {216, 220}) ClickItem(dialog, box);
        AnswerNextFileDialog(file);
        ClickItem(dialog, IDOK);
    };
    report("report.txt");
    EXPECT_EQ(Lines("report.txt"), (Texts{van + "; 17/09/20;15:00:00 ;0 ;KPH;0.00 ;Kilometers",
                                          van + "; 17/09/20;15:01:00 ;60 ;KPH;1.00 ;Kilometers",
                                          van + "; 17/09/20;15:01:00 ;0 ;KPH;1.00 ;Kilometers"}));
    report("report.txt");
    EXPECT_EQ(Lines("report.txt").size(), 6u);
    EXPECT_EQ(ReadWholeFile("report.txt")->find("\xEF\xBB\xBFטנדר; 17/09/20;"), 0u) << "an editor opens it";
    EXPECT_EQ(started.size(), 2u);
    EXPECT_FALSE(FindDialog("REPORTHISTORY"));

    report("nowhere/report.txt");
    EXPECT_TRUE(FindDialog("REPORTHISTORY") && started.size() == 2 && MessageBoxTexts().size() == 1);
    const auto history = ReadWholeFile(van + ".bin");
    report(van + ".BIN");
    report(van + ".bin");
    EXPECT_EQ(MessageBoxTexts().size(), 3u);
    EXPECT_EQ(ReadWholeFile(van + ".bin"), history);
    ClickItem(FindDialog("REPORTHISTORY"), IDCANCEL);

    constexpr int kOthers = 50;
    for (int i = 0; i < kOthers; ++i) WriteHistory(Format("Car%02d", i), {At(0, 0)});
    AddActiveTrack(van);
    RefillTrackList();
    ChooseRow(gTrackListWindow, kTrackListBox, 0);
    GiveCommand(kCmdHistoryReports);
    const HWND histories = GetDlgItem(FindDialog("REPORTHISTORY"), kList);
    EXPECT_TRUE(SendMessage(histories, LB_GETSEL, kOthers)) << "the chosen vehicle";
    EXPECT_GT(SendMessage(histories, LB_GETTOPINDEX), 0) << "and in sight";
    SendMessage(histories, LB_SETSEL, false, kOthers);
    ClickItem(FindDialog("REPORTHISTORY"), IDOK);
    EXPECT_EQ(MessageBoxTexts().back(), "At least one Track History must be selected");
}

TEST_F(HistoryReports, OnAFullDiskNothingStaysOfAReport) {
    std::vector<PositionFix> fixes;
    for (int minute = 0; minute < 2000; ++minute) fixes.push_back(At(minute * 60, minute));
    WriteHistory("Van", fixes);
    ReplaceFile("report.txt", "mine");
    GiveCommand(kCmdHistoryReports);
    ChooseRow(FindDialog("REPORTHISTORY"), kList, 0);
    ClickItem(FindDialog("REPORTHISTORY"), 123);
    AnswerNextFileDialog("report.txt");
    {
        const FullDisk full(40'000);
        ClickItem(FindDialog("REPORTHISTORY"), IDOK);
    }
    EXPECT_EQ(MessageBoxTexts().size(), 1u);
    EXPECT_TRUE(ReadWholeFile("report.txt") == "mine");
}

TEST_F(HistoryReports, TheDistanceCountsTheLegsInsideTheSpan) {
    WriteHistory("Van", {At(0, 0), At(60, 1), {kNoon + 90, 0, 0}, At(120, 3), At(180, 7)});
    GiveCommand(kCmdTravelDistance);
    const HWND dialog = FindDialog("REQUESTDISTANCE");
    ChooseRow(dialog, kList, 0);
    ClickItem(dialog, 1336);
    EXPECT_EQ(GetDlgItemText(dialog, 1057), "7.00  KM.");
    TypeInto(dialog, 1345, "1");
    TypeInto(dialog, 1230, "2");
    SetDlgItemText(dialog, 1229, "");  // the day of the start
    ClickItem(dialog, 1336);
    EXPECT_EQ(GetDlgItemText(dialog, 1057), "2.00  KM.");
    TypeInto(dialog, 1229, "31");  // of September
    ClickItem(dialog, 1336);
    EXPECT_EQ(GetDlgItemText(dialog, 1057), "");
    EXPECT_EQ(MessageBoxTexts(), Texts{"This value cannot be used."});
}

TEST_F(HistoryReports, AnEmptyRecordDoesNotHideTheDistance) {
    WriteHistory("Van", {At(0, 0), At(60, 1), {}});
    GiveCommand(kCmdTravelDistance);
    const HWND dialog = FindDialog("REQUESTDISTANCE");
    ChooseRow(dialog, kList, 0);
    ClickItem(dialog, 1336);
    EXPECT_EQ(GetDlgItemText(dialog, 1057), "1.00  KM.");
}

TEST_F(HistoryReports, StopsAreFoundByRadiusAndLength) {
    WriteHistory("Van", {{1000, 5, 5},
                         At(0, 0),
                         At(200, 0.01),
                         {kNoon + 300, 0, 0},
                         At(420, 1),
                         At(660, 2),
                         At(1260, 2.01),
                         {INT32_MAX, 5, 5}});
    const Texts both{"13:00:00 13:07:00 7.00", "13:11:00 13:21:00 10.00"};
    const std::pair<const char*, Texts> cases[] = {
        {"0,40,5,0, ,stops.txt,2,Nobody,Van,", both},
        {"1,40,5,0,.,stops.txt,1,Van,", both},
        {"0,40,5,1,.,stops.txt,1,Van,", {both[1]}},  // a kilometre in seven minutes is a crawl
        {"0,40,0,1,.,stops.txt,1,Van,", {both[0], "13:07:00 13:11:00 4.00", both[1]}},
        {"D,17/09/2020,18/09/2020,40,5,0,.,stops.txt,1,Van,", both},
        {"D,16/09/120,17/09/120,40,5,0,.,stops.txt,1,Van,", {}},
        {"0,40,5,0,.,stops.txt,1,../Van,", {}},
    };
    for (const auto& [request, stops] : cases) EXPECT_EQ(Stops(request), stops) << request;
}

TEST_F(HistoryReports, ARequestReachesNoFileButItsReport) {
    WriteHistory("Van", {At(0, 0), At(600, 1)});
    ReplaceFile("notes.txt", "mine");
    ASSERT_EQ(symlink("..", "up"), 0);
    for (const char* files :
         {".,Van.bin", ".,comports", ".,notes.txt", ".,../stops.txt", ".,up/stops.txt", "..,stops.txt"}) {
        MessageBoxTexts().clear();
        EXPECT_EQ(Stops(Format("0,40,5,0,%s,1,Van,", files)), Texts{"(no file)"});
        EXPECT_EQ(MessageBoxTexts(), Texts{"You are not permitted to write to this output file."}) << files;
    }
    EXPECT_EQ(Stops("0,40,5,0,.,stops.txt"), Texts{"(no file)"}) << "half a request";
    EXPECT_EQ(ReadHistory("Van").size(), 2u);
    EXPECT_EQ(ReadWholeFile("notes.txt"), "mine");
}

TEST_F(HistoryReports, TheTripLogThinsOutAndPrefersWhatWasMeasured) {
    ByteWriter file;
    for (const auto& [fix, speed, odometer] : {std::tuple(At(0, 0), -1, -1),
                                               {At(7200, 1), -1, -1},
                                               {At(7230, 1.05), 5, 9},
                                               {At(7260, 2), -1, -1},
                                               {At(7320, 3), 10, 5000},
                                               {At(7320, 3.5), -1, -1},
                                               {At(7380, 4.5), -1, -1}})
        file.U32(fix.time).U32(fix.latitude).U32(fix.longitude).U32(speed).U32(odometer);
    ReplaceFile("Van.spd", AsText(file.bytes));
    DdePartner companion(kCompanionService);
    gCompanionEnabled = true;
    RegisterDdeServer();
    QueueLogReportRequest("1,1,0,1,1,0,100,0,.,log.txt,2,Nobody;Van");
    RunTicks(3);
    EXPECT_EQ(std::ranges::count(companion.TakeTexts(), "PRNRPTLOG 1,1,0,1,1,0,100,0,.,log.txt,2,"), 1);
    EXPECT_EQ(Lines("log.txt"),
              (Texts{"Van; 17/09/20;14:03:00 ;STARTTIME;", "Van; 17/09/20;15:00:00 ;*;0 ;KPH0.00; KM; 0.00; KM;",
                     "Van; 17/09/20;15:01:00 ;*;60 ;KPH1.00; KM; 1.00; KM;",
                     "Van; 17/09/20;15:02:00 ;~;36 ;KPH1.00; KM; 5.00; KM;",
                     "Van; 17/09/20;15:02:00 ;*;0 ;KPH0.50; KM; 1.00; KM;",
                     "Van; 17/09/20;15:03:00 ;*;60 ;KPH1.00; KM; 2.00; KM;"}));
}

TEST(HistoryReportOfAClient, GoesOnWhileADialogIsOpenCanBeBrokenOffAndHoldsTheNextBack) {
    LoggedInProgram program;
    DbClient client;
    client.LogIn();
    std::vector<PositionFix> fixes;
    for (uint32_t i = 0; i < 100'000; ++i) fixes.push_back(At(i * 60, i % 2));
    WriteHistory("Long", fixes);
    std::string request = "*,0,40,1,0,.,long.txt,1000,";
    for (int i = 0; i < 1000; ++i) request += "Long,";

    WhenDialogOpens("AboutBox", [&](HWND about) {
        QueueStopReportRequest(request);
        client.Send("$RPTSTOP*,0,40,1,0,.,second.txt,0,\r\n$CAS,BIN,Car1\r\n$Q\r\n");
        EXPECT_EQ(client.TakeLines(), (Texts{"$A,RPTSTOP,", "$A,Q,S"}));
        EXPECT_TRUE(TickUntil([] { return GetFileInfo("long.txt").value_or(FileInfo{}).size > 0; }));
        const HWND progress = FindDialog("KELVORPT");
        EXPECT_EQ(GetDlgItemText(progress, 1451), "1000");
        EXPECT_FALSE(FileExists("second.txt"));
        ClickItem(progress, IDCANCEL);
        RunTicks(8);
        EXPECT_EQ(client.TakeLines(), (Texts{"$PRNRPTPSTOP,", "$PRNRPTPSTOP,",
                                             "$CAS,BIN," + GetCurrentDirectory() + "\\,Car1bin.txt,1", "$A,CAS,BIN"}));
        ClickItem(about, IDOK);
    });
    GiveCommand(kCmdAbout);
    EXPECT_LT(Lines("long.txt").size(), fixes.size());
    EXPECT_TRUE(FileExists("second.txt"));
}

}  // namespace
