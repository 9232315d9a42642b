// A large organisation behind the gateway: its log-in, and the flood of its positions.
#include <algorithm>
#include <deque>

#include "alerts/regions/regions.h"
#include "bench/bus_lines.h"
#include "bench/fleet.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/diagram.h"
#include "shell/main_window/commands.h"
#include "tests/support/tracks.h"
#include "tracks/list/list.h"
#include "tracks/locations/areas.h"
#include "tracks/locations/locations.h"
#include "unitcommands/texts/text_commands.h"

namespace {

constexpr int kTracks = 10000;

void LogIn(ProgramWithServer& program, benchmark::State& state) {
    ResumeClock();
    program.BeginLogIn();
    const size_t tracks = program.server.Organisation().tracks.size();
    if (!RunUntil([&] { return IsLoginComplete() && ListedTracks().size() == tracks; }, 60000) ||
        AlertRegions().empty())
        state.SkipWithError("no log-in");
    PumpMessages();
}

void GatewayLogin(benchmark::State& state) {
    ProgramWithFleet program(kTracks);
    const Stopwatch watch;
    for (auto _ : state) LogIn(program, state);
    AtMost("Log-in with 10,000 tracks, all listed and drawn", watch.Seconds(), 3, "s");
}
BENCHMARK(GatewayLogin)->Iterations(1);

// Every file comes 100 ms after the request for it, as over a mobile line.
void FilesFromFar(benchmark::State& state) {
    constexpr int kDelayMs = 100;
    ProgramWithFleet program(100);
    std::deque<std::pair<DWORD, std::string>> asked;
    program.server.intercept = [&](std::string_view packet) {
        if (TypeOfPacket(packet) != PacketType::FileRequest) return false;
        asked.emplace_back(GetTickCount(), packet);
        return true;
    };
    const auto answer = [&] {
        for (; !asked.empty() && GetTickCount() - asked.front().first >= kDelayMs; asked.pop_front()) {
            const std::string name = PacketBody(asked.front().second).CString();
            const std::optional<std::string> file = ReadWholeFile(program.ServerFile(name));
            const std::string content = file.value_or("");
            for (size_t offset = 0; offset == 0 || offset < content.size(); offset += kFileBlockSize)
                program.server.Broadcast(FileBlockPacket(name, file ? 0 : kNoSuchFile, content, offset));
        }
    };
    ResumeClock();
    program.BeginLogIn();
    RunUntil([] { return gGatewayTracksReady; });
    const Stopwatch watch;
    for (auto _ : state)
        if (!RunUntil([&] { return answer(), IsLoginComplete(); })) state.SkipWithError("no log-in");
    AtMost("Files of a log-in, server 100 ms away", watch.Seconds(), 0.5, "s");
}
BENCHMARK(FilesFromFar)->Iterations(1);

void LinkChanges(benchmark::State& state) {
    constexpr int kPerSecond = 20, kSeconds = 5;
    ProgramWithFleet program(60000, kSomeInView);
    LogIn(program, state);
    auto& tracks = program.server.Organisation().tracks;
    const Stopwatch watch;
    const double before = ProcessorSeconds();
    int changes = 0;
    for (auto _ : state)
        RunUntil([&] {
            for (; changes < watch.Seconds() * kPerSecond; ++changes)
                program.server.SetLinkState(tracks[changes], changes % 2 ? kLinkOnLine : kLinkPoweredOff);
            return changes >= kPerSecond * kSeconds;
        });
    AtMost("20 link changes a second, 60,000 tracks", 100 * (ProcessorSeconds() - before) / watch.Seconds(), 20,
           "% of a core");
}
BENCHMARK(LinkChanges)->Iterations(1);

// Nothing else is served while the program puts the vehicles away. Some of them have sent a fix late.
void LostLink(benchmark::State& state) {
    constexpr int kVehicles = 1000, kFixes = 3'000'000, kLate = 40;
    ProgramWithFleet program(kVehicles);
    for (int i = 0; i < kVehicles; ++i)
        File(FleetName(i) + ".bin", FileMode::Create).Truncate(i64{kFixes} * sizeof(PositionFix));
    LogIn(program, state);
    program.DriveUpTo(kVehicles);
    const StandInTrack& last = program.server.Organisation().tracks.back();
    RunUntil([&] { return gTrackActivity[Live(last.name.c_str())].CurrentFix().time == last.unit.fix.time; });
    const File lateHistory(program.server.Organisation().tracks[kLate - 1].name + ".bin", FileMode::Read);
    const i64 sizeBefore = lateHistory.Size();
    for (int i = 0; i < kLate; ++i) {
        StandInTrack& vehicle = program.server.Organisation().tracks[i];
        UnitFix late = vehicle.unit.fix;
        late.time -= 60;
        program.server.MoveTrack(vehicle, late);
    }
    RunUntil([&] { return lateHistory.Size() > sizeBefore; });
    program.server.DropClients();
    const Stopwatch watch;
    for (auto _ : state) {
        RunUntil([] { return !gGatewayLoggedIn; }, 600'000);
        AtMost("Lost link with 1,000 tracks and 3 million fixes each", watch.Milliseconds(), 100, "ms");
        LogIn(program, state);
        const Stopwatch logOut;
        GiveCommand(kCmdDisconnect);
        AtMost("    log-out, 40 of them with a late fix", logOut.Milliseconds(), 500, "ms");
    }
}
BENCHMARK(LostLink)->Iterations(1);

// The operator finds them again, and the drivers get them.
void LostLinkWithWaitingOrders(benchmark::State& state) {
    constexpr int kOrders = 1000;
    ProgramWithFleet program(kTracks);
    LogIn(program, state);
    auto& tracks = program.server.Organisation().tracks;
    const UnitMessage text = BuildOneLineMessage("Road closed");
    for (int i = 0; i < kOrders; ++i) {
        tracks[i].silent = true;
        QueueTextMessage(Live(tracks[i].name.c_str()), text, false);
    }
    const auto waiting = [] {
        return std::ranges::count_if(gTrackActivity, [](const auto& unit) { return !unit.messageQueue.empty(); });
    };
    const auto longestGapUntil = [&](const std::function<bool()>& done) {
        const TickGaps gaps;
        if (!RunUntil(done, 60000)) state.SkipWithError("orders were lost");
        const Stopwatch after;  // the next tick ends the last gap
        RunUntil([&] { return after.Milliseconds() > 500; });
        return gaps.LongestMilliseconds();
    };
    for (auto _ : state) {
        longestGapUntil([&] { return waiting() == kOrders; });
        program.server.DropClients();
        AtMost("Lost link with 10,000 tracks and 1,000 waiting orders: time between two ticks",
               longestGapUntil([] { return !gGatewayLoggedIn; }), 100, "ms");
        for (StandInTrack& track : tracks) track.silent = false;
        program.BeginLogIn();
        AtMost("    the same at the return, until all are acknowledged",
               longestGapUntil([&] { return IsLoginComplete() && gTrackCount == kTracks && waiting() == 0; }), 300,
               "ms");
    }
}
BENCHMARK(LostLinkWithWaitingOrders)->Iterations(1);

constexpr int kRate = 10000;

// A database client follows every vehicle, so each fix has its address looked up.
void MeasurePositions(ProgramWithFleet& program, benchmark::State& state, const std::string& where, int mark) {
    constexpr int kFloodFixes = 6 * kRate;
    DbClient client;
    client.LogIn();
    const int tracks = program.server.Organisation().tracks.size();
    const int steadyFixes = std::max(4 * kRate, tracks);  // the first fix of a vehicle makes its history file
    for (int i = 0; i < tracks; ++i) client.Send("$C," + FleetName(i) + "\r\n");
    client.TakeLines();

    int lines = 0;
    const auto told = [&](int fixes) { return (lines += CountAndDropLines(client)) == fixes; };
    const auto longestGapUntil = [&](const std::function<bool()>& done) {
        const TickGaps gaps;
        if (!RunUntil(done, 60000)) state.SkipWithError("lines were lost");
        return gaps.LongestMilliseconds();
    };
    for (auto _ : state) {
        const Stopwatch steady;
        const double steadyGap = longestGapUntil([&] {
            program.DriveUpTo(std::min(int(steady.Seconds() * kRate), steadyFixes));
            return told(steadyFixes);
        });
        program.DriveUpTo(steadyFixes + kFloodFixes);
        const Stopwatch flood;
        const double floodGap = longestGapUntil([&] { return told(steadyFixes + kFloodFixes); });
        AtLeast("Gateway positions applied and passed to a client, " + where, kFloodFixes / flood.Seconds(), mark,
                "per s");
        ForInterest(kLongestTickGap, floodGap, "ms");
        AtMost("    longest time between two ticks at a steady 10,000 a second", steadyGap, 100, "ms");
    }
}

void GatewayPositions(benchmark::State& state, const std::string& what, int tracks, int mapWidth, int metresAway,
                      int mark) {
    ProgramWithFleet program(tracks, mapWidth);
    program.Displace(metresAway);
    LogIn(program, state);
    MeasurePositions(program, state, what, mark);
}
BENCHMARK_CAPTURE(GatewayPositions, SomeInView, "10,000 tracks, 200 in view", kTracks, kSomeInView, 0, kRate)
    ->Iterations(1);
BENCHMARK_CAPTURE(GatewayPositions, AllInView, "10,000 tracks, all in view", kTracks, kAllInView, 0, kRate)
    ->Iterations(1);
BENCHMARK_CAPTURE(GatewayPositions, OffTheMap, "10,000 tracks, all far off the map", kTracks, kAllInView, 8000, kRate)
    ->Iterations(1);
// The rate must not fall much with the size of the fleet.
BENCHMARK_CAPTURE(GatewayPositions, SmallFleet, "1,000 tracks", 1000, kSomeInView, 0, kRate)->Iterations(1);
BENCHMARK_CAPTURE(GatewayPositions, HugeFleet, "60,000 tracks", 60000, kSomeInView, 0, 35000)->Iterations(1);

// The tables and the diagram are open, and the first rows drive on bus lines.
void PositionsWithEverythingOn(benchmark::State& state) {
    constexpr int kBuses = 1000, kBusRows = kBuses / kFleetRow;
    ProgramWithFleet program(kTracks);
    program.server.Organisation().users[0].level = kServerLevel;
    LogIn(program, state);
    program.AddAreas();
    WriteLines([](int line, int point) { return PlaceInRow(line % kBusRows, point * kFleetRow / kPointsOfLine); });
    LoadBusLines();
    const auto& tracks = program.server.Organisation().tracks;
    for (int bus = 0; bus < kBuses; ++bus) {
        const int row = bus / kFleetRow, line = row + kBusRows * (bus % (kLines / kBusRows));
        PutOnLine(Live(tracks[bus].name.c_str()), line, kForward + bus % 2);
    }
    OpenLocationsWindow();
    OpenAreasWindow();
    GiveCommand(kCmdLineDiagram);
    MoveWindow(gDiagramWindow, 0, 0, 1900, 1000);
    ClickItem(gDiagramWindow, 2084);
    RunUntil([] { return std::ranges::all_of(gTrackActivity, [](auto& one) { return one.messageQueue.empty(); }); });
    MeasurePositions(program, state, "10,000 tracks, 1,000 on lines, tables and diagram open", 25000);
}
BENCHMARK(PositionsWithEverythingOn)->Iterations(1);

}  // namespace
