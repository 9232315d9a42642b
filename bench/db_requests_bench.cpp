// How long a database client waits for the answers that take the most work, from its request to its last line.
#include <cmath>

#include "bench/fleet.h"
#include "tests/support/tracks.h"

namespace {

void Measure(benchmark::State& state, const char* what, double mark, const std::string& request, const char* answer) {
    ProgramWithFleet program(200);
    program.LogIn();
    DbClient client;
    client.LogIn();
    const Stopwatch watch;
    bool answered = true;
    for (auto _ : state) {
        client.Send(request + "\r\n");
        const std::vector<std::string> lines = client.TakeLines();
        answered &= !lines.empty() && lines.front().starts_with(answer);
    }
    AtMost(what, answered ? watch.Milliseconds() / state.iterations() : HUGE_VAL, mark, "ms");
}

void DbHistoryRequest(benchmark::State& state) {
    constexpr uint32_t kNewYear = 1704067200;  // 2024
    std::vector<PositionFix> fixes(100'000);
    for (uint32_t n = 0; n < fixes.size(); ++n) fixes[n] = {kNewYear + 60 * n, 14712998, 102975172};
    WriteHistory("Long", fixes);
    Measure(state, "A client's request into a history of 100,000 fixes", 5, "$H,Long,020124120000", "$H,Long,");
}
BENCHMARK(DbHistoryRequest)->Iterations(500);

void DbAddressRequest(benchmark::State& state) {
    Measure(state, "A client's request for an address", 5,
            "$Request-ADDRESStoLATLON,1,town,Alderford,Riverside Dr,,30,8", "$LATLON-Response,0,");
}
BENCHMARK(DbAddressRequest)->Iterations(500);

void DbPictureRequest(benchmark::State& state) {
    Measure(state, "A client's map picture of 1024 x 768, with names and vehicles", 100,
            "$JFOV,405140,-735728,1024,768,900,map.bmp", "$A,JFOV,");
}
BENCHMARK(DbPictureRequest)->Iterations(20);

}  // namespace
