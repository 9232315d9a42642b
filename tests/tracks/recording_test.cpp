// History files: what is recorded, that nothing recorded is lost, and finding records again.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <set>

#include "base/files.h"
#include "model/options.h"
#include "platform/clock.h"
#include "tests/support/tracks.h"
#include "tracks/history/history_files.h"
#include "tracks/history/search.h"
#include "tracks/link.h"
#include "tracks/position.h"

namespace {

PositionFix At(uint32_t time) {
    return {time, int32_t(1000 * time), 5000};
}

std::vector<PositionFix> AtTimes(std::initializer_list<uint32_t> times) {
    std::vector<PositionFix> fixes;
    for (const uint32_t time : times) fixes.push_back(At(time));
    return fixes;
}

void Report(int track, const PositionFix& fix) {
    UpdateTrackPosition(track, fix.latitude, fix.longitude, fix.time);
}

void Limit(decltype(RLIMIT_FSIZE) resource, rlim_t soft, bool alsoHard = false) {
    rlimit limit;
    getrlimit(resource, &limit);
    limit = {soft, alsoHard ? soft : limit.rlim_max};
    ASSERT_EQ(setrlimit(resource, &limit), 0);
}

}  // namespace

TEST(Recording, KeepsEveryFixButRepeatsAndImpossibleDates) {
    const int track = AddActiveTrack("Van");
    for (const PositionFix& fix : AtTimes({30, 30, 10})) Report(track, fix);
    UpdateTrackPosition(track, 1, 1, -1);
    UpdateTrackPosition(track, 40'000'000, -5, 40);
    RecordStoredPosition(track, 7, 7, 20);
    const uint32_t ahead = CurrentUnixTime() + 2 * 86400;
    UpdateTrackPosition(track, 9, 9, ahead);
    EXPECT_EQ(ReadHistory("Van"), (std::vector<PositionFix>{At(30), At(10), {40, 32'400'000, 0}, {20, 7, 7}}));
    EXPECT_EQ(gTrackActivity[track].CurrentFix().time, ahead);
    UpdateTrackPosition(track, 8, 8, ahead - 2 * 86400);
    EXPECT_EQ(gTrackActivity[track].CurrentFix().latitude, 8) << "no later one waits for that day";
}

TEST(Recording, GoesOnAfterSortingAndEndsWithTheTrack) {
    const int track = AddActiveTrack("Van");
    for (const PositionFix& fix : AtTimes({30, 10, 31})) Report(track, fix);
    CloseTrackHistory(track);
    Report(track, At(20));
    EXPECT_EQ(ReadHistory("Van"), AtTimes({10, 30, 31, 20}));
    StopTrack(track);
    Report(track, At(40));
    EXPECT_EQ(ReadHistory("Van"), AtTimes({10, 20, 30, 31}));
}

TEST(Recording, TheLastKnownPositionOfALaterLogInIsNotAddedAgain) {
    const int track = AddActiveTrack("Van");
    for (const PositionFix& fix : AtTimes({10, 30})) Report(track, fix);
    for (int logIns = 0; logIns < 2; ++logIns) {
        CloseTrackHistory(track);
        gTrackActivity[track].recentIndex = -1;
        Report(track, At(30));
    }
    EXPECT_EQ(ReadHistory("Van"), AtTimes({10, 30}));
}

// As it is for a history that is fetched.
TEST(Recording, ALateFixIsSortedInAfterTheFileWasClosedMeanwhile) {
    const int track = AddActiveTrack("Van");
    for (const PositionFix& fix : AtTimes({30, 10, 40})) {
        Report(track, fix);
        ReleaseHistoryFiles();
    }
    CloseTrackHistory(track);
    EXPECT_EQ(ReadHistory("Van"), AtTimes({10, 30, 40}));
}

TEST(Recording, OneLateRecordAnywhereInALongFileIsSortedIn) {
    std::vector<PositionFix> sorted;
    for (uint32_t time = 1; time <= 9000; ++time) sorted.push_back(At(time));
    for (const size_t late : {1, 4095, 4096, 8191, 8999}) {
        std::vector<PositionFix> fixes = sorted;
        std::swap(fixes[late - 1], fixes[late]);
        WriteHistory("Van", fixes);
        SortTrackHistory("Van.bin");
        EXPECT_TRUE(ReadHistory("Van") == sorted) << late;
    }
}

TEST(Recording, NamesFromOutsideStayInTheDataFolder) {
    CreateDirectory("inner");
    SetCurrentDirectory("inner");
    for (const char* name : {"../Van", "..\\Van", ".hidden", ""}) Report(AddActiveTrack(name), At(10));
    EXPECT_EQ(FindFiles("*").size(), 3u) << "the name without letters has no file";
    EXPECT_TRUE(FindFiles("../*.bin").empty() && FindFiles(".h*").empty());
}

TEST(Recording, NeitherACutRecordNorAFullDiskDamagesTheFile) {
    WriteHistory("VAN", AtTimes({1, 2}));
    File("VAN.bin", FileMode::Append).Write("half");
    const int track = AddActiveTrack("Van");
    Report(track, At(3));

    std::signal(SIGXFSZ, SIG_IGN);
    Limit(RLIMIT_FSIZE, 3 * kFixSize + 5);
    for (const PositionFix& fix : AtTimes({4, 5})) Report(track, fix);
    const i64 sizeWhileFull = GetFileInfo("Van.bin")->size;
    Limit(RLIMIT_FSIZE, RLIM_INFINITY);
    EXPECT_EQ(sizeWhileFull, 3 * kFixSize);

    Report(track, At(6));
    EXPECT_EQ(ReadHistory("Van"), AtTimes({1, 2, 3, 6}));
}

TEST(Recording, OnAFullDiskALateFixIsSortedInLater) {
    const int track = AddActiveTrack("Van");
    for (const PositionFix& fix : AtTimes({10, 30, 20})) Report(track, fix);
    std::signal(SIGXFSZ, SIG_IGN);
    Limit(RLIMIT_FSIZE, 4 * kFixSize);
    CloseTrackHistory(track);
    Limit(RLIMIT_FSIZE, RLIM_INFINITY);
    EXPECT_EQ(ReadHistory("Van"), AtTimes({10, 30, 20}));
    CloseTrackHistory(track);
    EXPECT_EQ(ReadHistory("Van"), AtTimes({10, 20, 30}));
}

TEST(Recording, AKillWhileLateFixesAreSortedInLosesNone) {
    const int track = AddActiveTrack("Van");
    std::vector<PositionFix> fixes;
    for (uint32_t time = 2; time <= 60'000; ++time) fixes.push_back(At(time));
    for (int kills = 0; kills < 20; ++kills) {
        WriteHistory("Van", fixes);
        const pid_t writer = fork();
        if (writer == 0) {
            Report(track, At(1));
            CloseTrackHistory(track);
            _exit(0);
        }
        usleep(500 * kills);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        std::set<uint32_t> kept;
        for (const PositionFix& fix : ReadHistory("Van")) kept.insert(fix.time);
        ASSERT_GE(kept.size(), fixes.size()) << kills;
    }
}

TEST(Recording, MoreTracksThanDescriptorsAllRecordAndLeaveSomeFree) {
    Limit(RLIMIT_NOFILE, 128, true);
    for (int i = 0; i < 300; ++i) AddActiveTrack("Van" + std::to_string(i));
    for (const uint32_t time : {1, 2})
        for (int track = 0; track < gTrackCount; ++track) Report(track, At(time));
    for (const TrackRecord& record : gTracks) ASSERT_EQ(ReadHistory(record.name), AtTimes({1, 2})) << record.name;
}

TEST(Recording, EveryAcceptedFixSurvivesAKill) {
    constexpr uint32_t kTracks = 7, kKillAfter = 1500;
    for (uint32_t i = 0; i < kTracks; ++i) AddActiveTrack("Van" + std::to_string(i));
    int accepted[2];
    ASSERT_EQ(pipe(accepted), 0);
    const pid_t writer = fork();
    if (writer == 0) {
        close(accepted[0]);
        for (uint32_t time = 1; time < 30000; ++time) {
            Report(time % kTracks, At(time));
            if (write(accepted[1], &time, sizeof time) < 0) break;
        }
        _exit(0);
    }
    close(accepted[1]);
    uint32_t last = 0;
    while (read(accepted[0], &last, sizeof last) > 0)
        if (last == kKillAfter) kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);

    ASSERT_GE(last, kKillAfter);
    for (uint32_t track = 0; track < kTracks; ++track) {
        uint32_t next = track ? track : kTracks;
        for (const PositionFix& fix : ReadHistory(gTracks[track].name))
            ASSERT_EQ(fix, At(std::exchange(next, next + kTracks)));
        EXPECT_GT(next, last);
    }
}

TEST(HistorySearch, FindsTheLastRecordNotLater) {
    WriteHistory("Van", AtTimes({10, 20, 20, 20, 30}));
    for (const auto& [time, offset] : {std::pair{20, 36}, {25, 36}, {5, 0}, {10, 0}, {40, 48}})
        EXPECT_EQ(FindHistoryOffsetByTime("Van", time), offset) << time;
    EXPECT_EQ(FindHistoryOffsetByTime("Missing", 10), -1);
}

TEST(HistorySearch, SpanIsTheLastDayOrTheWholeFile) {
    const struct {
        std::vector<PositionFix> fixes;
        uint8_t choice;
        int32_t cursor;
        std::array<int32_t, 3> startCursorEnd;
    } cases[] = {{AtTimes({1, 2, 100000}), kSpanLastDay, -1, {24, 24, 24}},
                 {AtTimes({1, 2, 86402}), kSpanLastDay, -1, {12, 12, 24}},
                 {AtTimes({1, 2, 100000}), kSpanWholeFile, 999, {0, 24, 24}},
                 {{}, kSpanLastDay, -1, {0, -12, -12}}};
    const int track = AddTrack("Van", kHistoryTrack, -1);
    for (const auto& c : cases) {
        WriteHistory("Van", c.fixes);
        File("Van.bin", FileMode::Append).Write("x");
        TrackActivity& activity = gTrackActivity[track] = {};
        activity.fixSource = c.choice;
        activity.historyCursor = c.cursor;
        ResolveReplaySpan(track, HistoryFile("Van"));
        EXPECT_EQ((std::array{activity.historyStart, activity.historyCursor, activity.historyEnd}), c.startCursorEnd);
    }
}

TEST(HistorySearch, NullRecordsAreNoPartOfTheWay) {
    WriteHistory("Van", {{1, 0, 0}, At(2), {3, 0, 0}, At(4), At(9)});
    const HistoryPath path = MeasureHistory(HistoryFile("Van"), 0, 36);
    EXPECT_DOUBLE_EQ(path.metres, MetresBetween(At(2), At(4)));
    EXPECT_EQ(std::pair(path.minLat, path.maxLat), std::pair(2000, 4000));
    EXPECT_DOUBLE_EQ(FindLegTo(HistoryFile("Van"), 0, 36).metres, path.metres);
    EXPECT_EQ(FindLegTo(HistoryFile("Van"), 0, 12).metres, 0);
}

TEST(HistorySearch, AWayAcrossLongitudeZeroHasItsShortBox) {
    WriteHistory("Van", {{1, 500, 100}, {2, 600, kFullTurn - 300}, {3, 700, 200}});
    const HistoryPath path = MeasureHistory(HistoryFile("Van"), 0, 24);
    EXPECT_EQ(std::pair(path.minLon, path.maxLon), std::pair(kFullTurn - 300, 200));
}

TEST(HistorySearch, LabelsApplyWithinTheirRangeOnTheOperatorsClock) {
    gTimeZoneOffset = 7200;
    WriteTextLines("Van.rpl",
                   {"[Route 5]", "010200100000-010200080000", "Backwards", "010200020000-010200030000", "Depot"});
    constexpr uint32_t kStart = 946771200;  // 2 January 2000, 0:00 UTC
    EXPECT_EQ(FindReplayLabel("Van", kStart), "Depot");
    EXPECT_EQ(FindReplayLabel("Van", kStart + 3600), "Depot");
    for (const uint32_t time : {kStart - 1, kStart + 3601, kStart + 7 * 3600})
        EXPECT_EQ(FindReplayLabel("Van", time), "");
}
