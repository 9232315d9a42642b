// A full house of database clients behind a busy gateway, with and without two that misbehave.
#include <algorithm>
#include <list>

#include "bench/fleet.h"
#include "integration/clients/server.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/socket_queue.h"
#include "shell/main_window/commands.h"

namespace {

constexpr int kClients = 100, kFollowed = 100;

void Follow(DbClient& client, int firstTrack, int count = kFollowed) {
    client.LogIn();
    for (int i = 0; i < count; ++i) client.Send("$C," + FleetName(firstTrack + i) + "\r\n");
    client.TakeLines();
}

struct Outcome {
    double linesPerSecond = 0;
    double longestTickGap = 0;
};

// Moves the whole fleet so many times and waits until the readers have every line.
Outcome Drive(ProgramWithFleet& program, std::list<DbClient>& readers, int rounds,
              const std::function<void()>& meanwhile) {
    program.DriveUpTo(rounds * int(program.server.Organisation().tracks.size()));
    ResumeClock();
    const Stopwatch watch;
    const TickGaps gaps;
    size_t lines = 0;
    const bool complete = RunUntil(
        [&] {
            meanwhile();
            for (DbClient& reader : readers) lines += CountAndDropLines(reader);
            return lines == readers.size() * kFollowed * rounds;
        },
        60000);
    return {complete ? lines / watch.Seconds() : 0, gaps.LongestMilliseconds()};
}

// The hardest case: no two clients follow the same track, so every line is built for one of them.
void DbClientPositions(benchmark::State& state) {
    const bool logged = state.range();
    ProgramWithFleet program(kClients * kFollowed, kSomeInView);
    program.LogIn();
    std::list<DbClient> readers;
    for (int i = 0; i < kClients; ++i) Follow(readers.emplace_back(), i * kFollowed);
    gDbTrafficLog = logged;
    if (logged) GiveCommand(kCmdDbDebug);
    for (auto _ : state) {
        const Outcome outcome = Drive(program, readers, 5, [] {});
        AtLeast(std::string("Position lines to 100 clients following 100 tracks each") + (logged ? ", log open" : ""),
                outcome.linesPerSecond, 5000, "per s");
        AtMost(kLongestTickGap, outcome.longestTickGap, 100, "ms");
    }
}
BENCHMARK(DbClientPositions)->Arg(false)->Arg(true)->Iterations(1);

void DbClientsBesideBadOnes(benchmark::State& state) {
    constexpr int kRounds = 25;  // some 20 MB for the one that does not read
    ProgramWithFleet program(kClients * kFollowed, kSomeInView);
    program.LogIn();
    DbClient deaf, greedy;
    Follow(deaf, 0, kClients * kFollowed);
    greedy.LogIn();
    std::list<DbClient> readers;
    for (int i = 0; i < kClients - 2; ++i) Follow(readers.emplace_back(), i * kFollowed);

    // Thousands of them always wait, but never so many that sending blocks: the readers share this thread.
    constexpr int kQuestions = 2000;
    std::string questions;
    for (int i = 0; i < kQuestions; ++i) questions += "$Q,0\r\n";
    int unanswered = 0;
    size_t mostWaiting = 0;
    const auto misbehave = [&] {
        mostWaiting = std::max(mostWaiting, GetSocketPendingBytes(gDbClients[0].socket));
        for (unanswered -= CountAndDropLines(greedy); unanswered <= kQuestions; unanswered += kQuestions)
            greedy.Send(questions);
    };
    for (auto _ : state) {
        const Outcome outcome = Drive(program, readers, kRounds, misbehave);
        AtLeast("Position lines to 98 such clients beside one that does not read and one that floods",
                outcome.linesPerSecond, 5000, "per s");
        AtMost(kLongestTickGap, outcome.longestTickGap, 100, "ms");
        AtMost("    most memory held for the one that does not read", mostWaiting / 1e6, kMostDbBacklog / 1e6, "MB");
    }
}
BENCHMARK(DbClientsBesideBadOnes)->Iterations(1);

}  // namespace
