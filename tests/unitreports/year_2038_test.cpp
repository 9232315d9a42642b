// On 19 January 2038 times grow out of the positive numbers. Vehicles move on, and histories stay in order.
#include "model/report_time.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/windows/time_picker.h"
#include "tests/support/reporting_unit.h"
#include "tests/support/tracks.h"
#include "tracks/history/history_files.h"
#include "tracks/history/notes.h"
#include "tracks/history/rewrite.h"
#include "tracks/history/search.h"
#include "tracks/position.h"
#include "tracks/replay/server_history.h"
#include "unitreports/fetch/history_fetch.h"

namespace {

constexpr uint32_t kTurn = 0x8000'0000;

using Times = std::vector<uint32_t>;

// Seconds before or after the turn.
Times Recorded() {
    Times times;
    for (const PositionFix& fix : ReadHistory("Car1")) times.push_back(fix.time - kTurn);
    return times;
}

class Year2038 : public ReportingUnit {
protected:
    Year2038() {
        SetUnixTime(kTurn + 100);
        ReleaseHistoryFile("Car1.bin");
        DeleteFile("Car1.bin");
    }

    void MoveAt(int second) {
        fix.time = kTurn + second;
        fix.latitude += 100;
        Send(UnitPositionReport(fix));
    }

    void Record(const Times& seconds) {
        std::vector<PositionFix> fixes;
        for (const uint32_t second : seconds) fixes.push_back({kTurn + second, fix.latitude, fix.longitude});
        WriteHistory("Car1", fixes);
    }
};

TEST_F(Year2038, AVehicleMovesOnAndItsClientsAndEventsHaveItsTime) {
    ClientLines();
    for (const int second : {-10, 10, 20}) MoveAt(second);
    EXPECT_EQ(Activity().CurrentFix().time, kTurn + 20);
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"011938031358", "011938031418", "011938031428"}));
    Send(UnitMessageView(UnitEventReport(0, 17, "", fix)));
    EXPECT_TRUE(HoldInOrder(ClientLines(), {"011938031428"}));
}

TEST_F(Year2038, HistoriesStayInOrder) {
    Record({20, -10u, 10, -20u});
    SortTrackHistory("Car1.bin");
    EXPECT_EQ(Recorded(), (Times{-20u, -10u, 10, 20}));
    EXPECT_EQ(FindHistoryOffsetByTime("Car1", kTurn + 15), 2 * kFixSize);
    EXPECT_EQ(FindHistoryOffsetByTime("Car1", kTurn - 15), 0);
    EXPECT_EQ(ParseHistoryTime(FormatHistoryTime(kTurn + 10)), kTurn + 10);
    EXPECT_TRUE(PrepareReplay("Car1", kTurn - 10, kTurn + 10));
    const TrackActivity& replay = gTrackActivity[FindTrackByName("Car1", kHistoryTrack)];
    EXPECT_EQ(std::pair(replay.historyStart, replay.historyEnd), std::pair(kFixSize, 2 * kFixSize));
    for (const int second : {10, -10}) AppendTrackNote(nullptr, track, kTurn + second, std::to_string(second));
    EXPECT_EQ(FindHistoryNote("Car1", kTurn)->text, "-10");
    EXPECT_EQ(PurgeHistoryFile("Car1.bin", int64_t{kTurn} - 10), "");
    EXPECT_EQ(Recorded(), (Times{-10u, 10, 20}));
}

TEST_F(Year2038, AUnitsStoredPositionsAreFetched) {
    StartHistoryFetch(track, kAllNewPoints, LatestReportTime());
    ByteWriter block = Report(122).U8(2).U8(0);
    for (const int second : {-10, 10}) block.U32(kTurn + second).U32(fix.latitude).U32(fix.longitude);
    Send(Padded(block, 120));
    Send(Padded(Report(122).U8(0), 120));
    EXPECT_EQ(Recorded(), (Times{-10u, 10}));
}

}  // namespace
