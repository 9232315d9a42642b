// The tables of a large fleet, and the reports and rewrites of a very long history.
#include <sys/resource.h>

#include "bench/fleet.h"
#include "platform/clock.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tests/support/tracks.h"
#include "tracks/history/reports.h"
#include "tracks/history/rewrite.h"
#include "tracks/list/list.h"
#include "tracks/locations/areas.h"
#include "tracks/locations/locations.h"

namespace {

constexpr int kTracks = 10'000, kRate = 10'000, kFixes = 1'000'000;
constexpr uint32_t kStart = 1'500'000'000;

void FleetTables(benchmark::State& state) {
    ProgramWithFleet program(kTracks);
    ResumeClock();
    program.BeginLogIn();
    RunUntil([] { return IsLoginComplete() && ListedTracks().size() == kTracks; });
    program.AddAreas();
    PumpMessages();

    for (auto _ : state) {
        const Stopwatch opening;
        OpenLocationsWindow();
        UpdateWindow(GetDlgItem(gLocationsWindow, 155));
        AtMost("Locations window opened with 10,000 vehicles and their addresses", opening.Seconds(), 1, "s");
        OpenAreasWindow();
        // Opening has asked every unit where it is.
        RunUntil(
            [] { return std::ranges::all_of(gTrackActivity, [](auto& one) { return one.messageQueue.empty(); }); });

        const TickGaps gaps;
        const Stopwatch steady;
        const double processor = ProcessorSeconds();
        const StandInTrack& last = program.server.Organisation().tracks.back();
        const int lastTrack = Live(last.name.c_str());
        RunUntil([&] {
            program.DriveUpTo(std::min(int(steady.Seconds() * kRate), 4 * kRate));
            return steady.Seconds() > 4 && gTrackActivity[lastTrack].CurrentFix().time == last.unit.fix.time;
        });
        AtMost("    then 4 s of 10,000 positions a second applied, with the areas window too", steady.Seconds(), 4.3,
               "s");
        AtMost(kLongestTickGap, gaps.LongestMilliseconds(), 100, "ms");
        ForInterest("    processor time, with that of the stand-in server", ProcessorSeconds() - processor, "s");
    }
}
BENCHMARK(FleetTables)->Iterations(1);

// Not through memory, which is to be measured.
void WriteLongHistory(const char* file, uint32_t start) {
    File history(file, FileMode::Create);
    std::vector<PositionFix> block(1000);
    for (uint32_t i = 0; i < kFixes;) {
        for (PositionFix& fix : block) {
            fix = {start + 30 * i, kDefaultCentreLat + int32_t(i % 1000) * 20, kDefaultCentreLon};
            ++i;
        }
        history.Write(block.data(), block.size() * sizeof(PositionFix));
    }
}

void LongHistoryReports(benchmark::State& state) {
    RunningProgram program({.realClock = true});
    WriteLongHistory("Van.bin", kStart);
    for (auto _ : state) {
        File output("report.txt", FileMode::Create);
        const TickGaps gaps;
        const Stopwatch history;
        const double processor = ProcessorSeconds();
        WriteHistoryReport(gMainWindow, "Van", output, {.coordinates = true, .distance = true, .speed = true});
        AtMost("History report of 1 million fixes without addresses", history.Seconds(), 3, "s");
        ForInterest("    processor time", ProcessorSeconds() - processor, "s");
        AtMost(kLongestTickGap, gaps.LongestMilliseconds(), 100, "ms");

        const Stopwatch stops;
        QueueStopReportRequest("0,40,5,0,.,stops.txt,1,Van,");
        PumpMessages();
        AtMost("Stop report over 1 million fixes", stops.Seconds(), 3, "s");
    }
}
BENCHMARK(LongHistoryReports)->Iterations(1);

double PeakMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024.0;
}

void LongHistoryRewrites(benchmark::State& state) {
    WriteLongHistory("Van.bin", kStart);
    WriteLongHistory("Old.bin", kStart + 1);
    const double before = PeakMegabytes();
    for (auto _ : state) {
        const Stopwatch merge;
        WriteHistoryFile("Van.bin", {{"Van.bin"}, {"Old.bin"}});
        ForInterest("Two histories of 1 million fixes merged", merge.Seconds(), "s");
        const Stopwatch purge;
        PurgeHistoryFile("Van.bin", kStart + 15 * kFixes);
        ForInterest("    and half of that purged", purge.Seconds(), "s");
    }
    AtMost("    growth of memory meanwhile", PeakMegabytes() - before, 3, "MB");
}
BENCHMARK(LongHistoryRewrites)->Iterations(1);

}  // namespace
