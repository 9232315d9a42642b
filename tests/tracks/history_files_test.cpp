// Merging, archiving, restoring and purging history files from the menu, also on a full disk and when killed.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>

#include "model/options.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/long_work.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/history/history_files.h"
#include "tracks/history/rewrite.h"

namespace {

using Texts = std::vector<std::string>;
using Times = std::vector<uint32_t>;

constexpr int kList = 155, kTime = 218, kFolder = 1227;
constexpr int kSkipAll = 1230, kMerge = 1231, kOverwrite = 1233;
constexpr uint32_t kNoon = 1'600'344'000;  // 17 September 2020

// Times are seconds after that noon.
void Write(const std::string& name, const Times& times) {
    std::vector<PositionFix> fixes;
    for (const uint32_t time : times) fixes.push_back({kNoon + time, 100, 200});
    WriteHistory(name, fixes);
}

Times Read(const std::string& name) {
    Times times;
    for (const PositionFix& fix : ReadHistory(name)) times.push_back(fix.time - kNoon);
    return times;
}

Times UpTo(uint32_t count) {
    Times times(count);
    for (uint32_t i = 0; i < count; ++i) times[i] = i;
    return times;
}

// On all files, with the proposed time unless one is given.
void RunOnAll(int command, const char* dialogName, const std::string& time = "", const std::string& folder = "") {
    if (command == kCmdPurgeHistory) WhenDialogOpens("PURGEWARNING", [](HWND warning) { ClickItem(warning, IDOK); });
    WhenDialogOpens(dialogName, [=](HWND dialog) {
        SendDlgItemMessage(dialog, kList, LB_SETSEL, TRUE, -1);
        if (!time.empty()) TypeInto(dialog, kTime, time);
        if (!folder.empty()) SetDlgItemText(dialog, kFolder, folder);
        Screenshot(dialog, dialogName);
        ClickItem(dialog, IDOK);
        if (IsWindowVisible(dialog)) ClickItem(dialog, IDCANCEL);
    });
    GiveCommand(command);
}

void Archive(const std::string& time = "", const std::string& folder = "old") {
    RunOnAll(kCmdArchiveHistory, "ARCHIVETRACKHISTORY", time, folder);
}

void AnswerClash(int answer, const char* dialogName = "BINCLASH") {
    WhenDialogOpens(dialogName, [=](HWND dialog) { ClickItem(dialog, answer); });
}

class HistoryFiles : public testing::Test {
protected:
    HistoryFiles() { gTimeZoneOffset = 0; }
    RunningProgram program;
};

TEST(HistoryFilesMenu, IsTheAdministrators) {
    ProgramWithServer program;
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_FALSE(IsCommandEnabled(kCmdPurgeHistory));
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(program.LogIn("dana"));
    for (const int command : {kCmdMergeHistories, kCmdArchiveHistory, kCmdRestoreHistory, kCmdPurgeHistory})
        EXPECT_TRUE(IsCommandEnabled(command));
}

TEST_F(HistoryFiles, MergeKeepsTheTargetAndEqualRecords) {
    Write("A", {5, 1});
    Write("B", {3, 5});
    File("A.bin", FileMode::Append).Write("x");
    const auto merge = [](const char* sources, const char* target) {
        AnswerNextFileDialog(sources);
        AnswerNextFileDialog(target);
        GiveCommand(kCmdMergeHistories);
    };
    merge("B.bin|a.BIN", "A.bin");
    EXPECT_EQ(Read("A"), (Times{1, 3, 5, 5}));
    merge("B.bin|gone.bin", "A.bin");
    EXPECT_EQ(Read("A").size(), 4u) << "a source that is missing must not cost the target its records";
    EXPECT_NE(MessageBoxTexts().back().find("gone.bin"), std::string::npos);
    merge("B.bin|C.txt", "A.bin");
    EXPECT_EQ(MessageBoxTexts().back(), "Extensions other than .BIN are not valid");
}

TEST_F(HistoryFiles, APositionThatComesWhileItsHistoryIsMergedIsKept) {
    const int van = AddActiveTrack("Van");
    const auto mergeWhile = [](std::function<void()> work) {
        Write("Van", {5});
        Write("Old", {1, 3});
        SetCommand(kCmdAirTimeUsage, std::move(work));
        PostCommand(kCmdAirTimeUsage);
        LongWork turns(gMainWindow);
        while (!turns.IsPauseDue()) continue;
        return WriteHistoryFile("Van.bin", {{"Van.bin"}, {"Old.bin"}}, &turns);
    };
    EXPECT_EQ(mergeWhile([=] { AppendTrackHistoryFix(van, {kNoon + 7, 100, 200}); }), "");
    EXPECT_EQ(Read("Van"), (Times{1, 3, 5, 7}));

    const std::string failure = mergeWhile([=] {
        AppendTrackHistoryFix(van, {kNoon + 2, 100, 200});
        SortTrackHistory("Van.bin");
    });
    EXPECT_NE(failure, "") << "what had been read stands elsewhere now";
    EXPECT_EQ(Read("Van"), (Times{2, 5}));
}

TEST_F(HistoryFiles, ArchiveCopiesTheOlderRecordsAndAsksAboutClashes) {
    GiveCommand(kCmdArchiveHistory);
    EXPECT_EQ(MessageBoxTexts().back(), "There are no track histories to archive");
    Write("A", {10, 70, 20, 80});  // as a crash leaves it
    Write("B", {90});
    gTimeZoneOffset = 5400;
    Archive("09/17/20, 13:31:00");
    EXPECT_EQ(TakeNote(), "Histories finished: 2");
    EXPECT_EQ(Read("old/A"), (Times{10, 20}));
    EXPECT_TRUE(FileExists("old/B.bin") && Read("old/B").empty());
    EXPECT_EQ(Read("A").size(), 4u);

    TakeNote();
    AnswerClash(kSkipAll);
    Archive();
    EXPECT_EQ(Read("old/A").size(), 2u);
    EXPECT_EQ(TakeNote(), "") << "nothing was finished";
    Write("C", {1});
    AnswerClash(kSkipAll);
    Archive();
    EXPECT_EQ(TakeNote(), "Histories finished: 1");
    DeleteFile("C.bin");
    AnswerClash(kOverwrite);  // the last in the list comes first
    AnswerClash(kMerge);
    Archive();
    EXPECT_EQ(Read("old/B"), Times{90});
    EXPECT_EQ(Read("old/A"), (Times{10, 10, 20, 20, 70, 80}));

    ASSERT_EQ(symlink(".", "here"), 0);
    for (const char* folder : {"..\\out", "a:b", "Q:", "here"}) {
        MessageBoxTexts().clear();
        Archive("", folder);
        EXPECT_EQ(MessageBoxTexts(), Texts{"A valid target directory must be selected"}) << folder;
    }
    for (const char* time : {"17/09/20, 14:01:00", "02/31/20, 14:01:00"}) {
        MessageBoxTexts().clear();
        Archive(time);
        EXPECT_EQ(MessageBoxTexts(), Texts{"A valid break-off time must be selected"}) << time;
    }
}

TEST_F(HistoryFiles, ALiveVehicleRecordsOnThroughRestoreAndPurge) {
    CreateDirectory("empty");
    GiveCommand(kCmdRestoreHistory);
    EXPECT_EQ(MessageBoxTexts().back(), "There are no track histories to restore");
    CreateDirectory("old");
    Write("old/Van", {10, 20, 30});
    const int van = AddActiveTrack("Van");
    MoveTrackTo(van, 100, 100, kNoon + 40);
    AnswerClash(kMerge, "RESTOREBINCLASH");
    RunOnAll(kCmdRestoreHistory, "RESTORETRACKHISTORY", "09/17/20, 12:00:20");
    MoveTrackTo(van, 200, 100, kNoon + 50);
    EXPECT_EQ(Read("Van"), (Times{20, 30, 40, 50}));

    Write("Gone", {1, 2});
    const int replay = AddTrack("Van", kHistoryTrack, kGatewaySource);
    gTrackActivity[replay].historyStart = 0;
    gTrackActivity[replay].historyCursor = gTrackActivity[replay].historyEnd = 36;
    Write(TrackFileName("Bus 5/7", ""), {1, 50});
    const int bus = AddTrack("Bus 5/7", kHistoryTrack, kGatewaySource);
    gTrackActivity[bus].historyEnd = 12;
    RunOnAll(kCmdPurgeHistory, "PURGETRACKHISTORY", "09/17/20, 12:00:40");
    EXPECT_EQ(gTrackActivity[bus].historyEnd, 0);
    MoveTrackTo(van, 300, 100, kNoon + 60);
    EXPECT_EQ(Read("Van"), (Times{40, 50, 60}));
    EXPECT_FALSE(FileExists("Gone.bin"));
    EXPECT_EQ(gTrackActivity[replay].historyStart, 0);
    EXPECT_EQ(gTrackActivity[replay].historyEnd, 12);
}

TEST_F(HistoryFiles, AFullDiskLosesNothingAndIsTold) {
    Write("Long", UpTo(1000));
    Write("Short", {1, 900});
    CreateDirectory("old");
    Write("old/Long", {7});
    const int track = AddActiveTrack("Long");
    const FullDisk full(6000);

    AnswerClash(kOverwrite);
    Archive();
    EXPECT_EQ(Read("old/Long"), Times{7});
    EXPECT_EQ(Read("old/Short").size(), 2u) << "the run goes on";
    EXPECT_EQ(MessageBoxTexts().back(), "Histories left as they were: 1\nError creating old\\Long.bin");
    RunOnAll(kCmdPurgeHistory, "PURGETRACKHISTORY", "09/17/20, 12:00:10");
    EXPECT_EQ(Read("Long").size(), 1000u);
    EXPECT_EQ(Read("Short"), Times{900});
    EXPECT_EQ(FindFiles("*.new~"), Texts{});

    TakeNote();
    for (const char* note : {"Long.bin could not be written", ""}) {
        MoveTrackTo(track, 100, 100, kNoon + 2000 + *note);
        PumpMessages();
        EXPECT_EQ(TakeNote(), note);
    }
}

TEST(HistoryFilesKilled, AtAnyMomentTheFileIsTheOldOrTheNewOne) {
    constexpr uint32_t kRecords = 20000;
    for (const int microseconds : {0, 300, 1000, 3000, 10000, 30000}) {
        Write("Van", UpTo(kRecords));
        const pid_t child = fork();
        if (child == 0) {
            for (uint32_t time = 1;; ++time) PurgeHistoryFile("Van.bin", kNoon + time % 100);
        }
        usleep(microseconds);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        const Times left = Read("Van"), all = UpTo(kRecords);
        ASSERT_GT(left.size(), kRecords - 100);
        EXPECT_TRUE(std::equal(left.rbegin(), left.rend(), all.rbegin()));
    }
}

}  // namespace
