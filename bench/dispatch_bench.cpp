// Alert regions for the units of a whole fleet.
#include "alerts/regions/regions.h"
#include "bench/fleet.h"
#include "model/track_tables.h"
#include "shell/view/main_map.h"
#include "unitcommands/dispatch/region_sending.h"
#include "unitcommands/order_ends.h"

namespace {

constexpr int kUnits = 1000, kRegions = 20, kCorners = 30;

// Every other one is a polygon, which takes three commands.
std::vector<AlertRegion> SomeRegions() {
    std::vector<AlertRegion> regions;
    for (int i = 0; i < kRegions; ++i) {
        const GeoPoint centre{kDefaultCentreLat + 100'000 + 5000 * i, kDefaultCentreLon};
        std::vector<GeoPoint> corners;
        for (int corner = 0; corner < kCorners; ++corner)
            corners.push_back({centre.lat + 100 * corner, centre.lon + corner % 2 * 500});
        regions.push_back(MakeAlertRegion("R" + std::to_string(100 + i), i % 2 ? 'P' : 'C',
                                          i % 2 ? corners : CirclePoints(centre, 100)));
        regions.back().record.creationTime += i;
    }
    return regions;
}

void RegionsToUnits(benchmark::State& state) {
    ProgramWithFleet program(kUnits);
    if (!program.LogIn() || !StoreAlertRegions(SomeRegions())) return state.SkipWithError("no regions");
    ShowSendAlertListDialog(0);
    const HWND window = FindDialog("SELECTALERTLIST");
    for (const int list : {155, 156}) SendDlgItemMessage(window, list, LB_SETSEL, true, -1);

    Stopwatch watch;
    double processor = 0;
    WhenDialogOpens("AIRTIME", [&](HWND warning) {
        watch = {};
        processor = ProcessorSeconds();
        ClickItem(warning, IDOK);
    });
    for (auto _ : state) SendMessage(window, WM_COMMAND, IDOK);
    AtMost("20 regions queued for 1,000 units", watch.Seconds(), 1, "s");
    ForInterest("    processor time", ProcessorSeconds() - processor, "s");
    if (gTrackActivity[kUnits - 1].messageQueue.size() != 2 * kRegions) state.SkipWithError("not all were queued");
    const Stopwatch leaving;
    if (UnfinishedWork().size() != size_t{kUnits} * kRegions) state.SkipWithError("not all were told");
    AtMost("    what of it is still to be done, told at a log-out", leaving.Milliseconds(), 200, "ms");
}
BENCHMARK(RegionsToUnits)->Iterations(1);

}  // namespace
