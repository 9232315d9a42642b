// A full house of database clients behind a busy gateway, with and without two that misbehave.
#include <algorithm>
#include <list>

#include "bench/figure.h"
#include "integration/db_reports.h"
#include "integration/db_server.h"
#include "platform/clock.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/mainwindow/steps.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tracks/track_tables.h"
#include "unitcomm/socket_queue.h"

namespace {

constexpr int kClients = 100, kFollowed = 100;
constexpr int32_t kTownLatitude = 14712998, kTownLongitude = 102975172;

std::string NameOf(int track) {
    return "Car" + std::to_string(track);
}

// All stand among the streets of the town, so that every line has its address looked up.
StandInOrganisation Fleet(int size) {
    StandInOrganisation organisation = SmallOrganisation();
    organisation.tracks.assign(size, StandInTrack(organisation.tracks.front()));
    for (int i = 0; i < size; ++i) {
        StandInTrack& track = organisation.tracks[i];
        track.name = NameOf(i);
        track.unit.fix.latitude = kTownLatitude + (i % 100 - 50) * 80;
        track.unit.fix.longitude = kTownLongitude + (i * 37 % 101 - 50) * 80;
    }
    return organisation;
}

void Follow(DbClient& client, int firstTrack, int fleetSize) {
    client.LogIn();
    for (int i = 0; i < kFollowed; ++i) client.Send("$C," + NameOf((firstTrack + i) % fleetSize) + "\r\n");
    client.TakeLines();
}

struct Outcome {
    double linesPerSecond = 0;
    double longestTickGap = 0;
};

// Moves the whole fleet so many times and waits until the readers have every line.
Outcome Drive(ProgramWithServer& program, std::list<DbClient>& readers, int rounds,
              const std::function<void()>& meanwhile) {
    Outcome outcome;
    Stopwatch sinceTick;
    SetStep(TickStep::CheckLineDepartures, [&] {
        outcome.longestTickGap = std::max(outcome.longestTickGap, sinceTick.Milliseconds());
        sinceTick = {};
    });
    for (int round = 0; round < rounds; ++round)
        for (StandInTrack& track : program.server.Organisation().tracks) {
            const UnitFix& last = track.unit.fix;
            program.server.MoveTrack(track,
                                     {last.time + 1, last.latitude + (round % 2 ? 50 : -50), last.longitude, 50, 22});
        }
    ResumeClock();
    const Stopwatch watch;
    sinceTick = {};
    size_t lines = 0;
    const bool complete = RunUntil(
        [&] {
            meanwhile();
            for (DbClient& reader : readers) {
                reader.Receive();
                lines += std::ranges::count(reader.received, '\n');
                reader.received.clear();
            }
            return lines == readers.size() * kFollowed * rounds;
        },
        60000);
    SetStep(TickStep::CheckLineDepartures, [] {});
    outcome.linesPerSecond = complete ? lines / watch.Seconds() : 0;
    return outcome;
}

// The hardest case: no two clients follow the same track, so every line is built for one of them.
void DbClientPositions(benchmark::State& state) {
    constexpr int kFleet = kClients * kFollowed;
    InstallSampleTown();
    LoggedInProgram program(Fleet(kFleet));
    std::list<DbClient> readers;
    for (int i = 0; i < kClients; ++i) Follow(readers.emplace_back(), i * kFollowed, kFleet);
    for (auto _ : state) {
        const Outcome outcome = Drive(program, readers, 5, [] {});
        AtLeast("Position lines to 100 clients, 100 tracks each", outcome.linesPerSecond, 5000, "per s");
        AtMost("Longest time between two ticks, serving them", outcome.longestTickGap, 100, "ms");
    }
}
BENCHMARK(DbClientPositions)->Iterations(1);

void DbClientsBesideBadOnes(benchmark::State& state) {
    constexpr int kRounds = 2500;  // some 20 MB for each client
    InstallSampleTown();
    LoggedInProgram program(Fleet(kFollowed));
    DbClient deaf, greedy;
    Follow(deaf, 0, kFollowed);
    greedy.LogIn();
    std::list<DbClient> readers(kClients - 2);
    for (DbClient& reader : readers) Follow(reader, 0, kFollowed);

    std::string questions;
    while (questions.size() < 10000) questions += "$Q,0\r\n";
    size_t mostWaiting = 0;
    const auto misbehave = [&] {
        mostWaiting = std::max(mostWaiting, GetSocketPendingBytes(gDbClients[0].socket));
        greedy.Send(questions);
        greedy.Receive();
        greedy.received.clear();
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
