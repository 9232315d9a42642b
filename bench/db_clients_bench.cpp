// A full house of database clients behind a busy gateway, with and without two that misbehave.
#include <algorithm>
#include <list>

#include "bench/fleet.h"
#include "integration/db_server.h"
#include "platform/clock.h"
#include "shell/mainwindow/commands.h"
#include "shell/settings/options.h"
#include "unitcomm/socket_queue.h"

namespace {

constexpr int kClients = 100, kFollowed = 100;

void Follow(DbClient& client, int firstTrack) {
    client.LogIn();
    for (int i = 0; i < kFollowed; ++i) client.Send("$C," + FleetName(firstTrack + i) + "\r\n");
    client.TakeLines();
}

struct Outcome {
    double linesPerSecond = 0;
    double longestTickGap = 0;
};

// Moves the whole fleet so many times and waits until the readers have every line.
Outcome Drive(ProgramWithFleet& program, std::list<DbClient>& readers, int rounds,
              const std::function<void()>& meanwhile) {
    program.Drive(rounds);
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
        AtLeast(logged ? "The same with the traffic log in its file and its window"
                       : "Position lines to 100 clients, 100 tracks each",
                outcome.linesPerSecond, 5000, "per s");
        AtMost("Longest time between two ticks, serving them", outcome.longestTickGap, 100, "ms");
    }
}
BENCHMARK(DbClientPositions)->Arg(false)->Arg(true)->Iterations(1);

void DbClientsBesideBadOnes(benchmark::State& state) {
    constexpr int kRounds = 2500;  // some 20 MB for each client
    ProgramWithFleet program(kFollowed);
    program.LogIn();
    DbClient deaf, greedy;
    Follow(deaf, 0);
    greedy.LogIn();
    std::list<DbClient> readers(kClients - 2);
    for (DbClient& reader : readers) Follow(reader, 0);

    std::string questions;
    while (questions.size() < 10000) questions += "$Q,0\r\n";
    size_t mostWaiting = 0;
    const auto misbehave = [&] {
        mostWaiting = std::max(mostWaiting, GetSocketPendingBytes(gDbClients[0].socket));
        greedy.Send(questions);
        CountAndDropLines(greedy);
    };
    for (auto _ : state) {
        const Outcome outcome = Drive(program, readers, kRounds, misbehave);
        AtLeast("Position lines beside a deaf and a greedy client", outcome.linesPerSecond, 5000, "per s");
        AtMost("Longest time between two ticks beside those", outcome.longestTickGap, 100, "ms");
        AtMost("Most bytes kept for the deaf client", mostWaiting / 1e6, kMostDbBacklog / 1e6, "MB");
    }
}
BENCHMARK(DbClientsBesideBadOnes)->Iterations(1);

}  // namespace
