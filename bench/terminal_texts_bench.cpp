// A terminal's text on its way through the chain of keywords, for each row that can take it.
#include "bench/figure.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "tests/support/gateway.h"
#include "unitreports/terminal/relay_text.h"

namespace {

constexpr int kRounds = 40, kTextsPerRound = 50;

// Fields that the keyword takes; the others do with numbers.
std::string TextWith(std::string_view keyword) {
    const std::pair<std::string_view, const char*> kFields[] = {
        {",01,", "1234,Alpha,B"},
        {",LogIn,", "1234,Alpha,B"},
        {"RQD,", "a*b*42"},
        {"PressurePro,", "1,0*35*0*80*10*23*0"},
        {"St", "10521000,F,1,a,b,0,7,4711,0,c,122626120000,501"},
        {"JZR,", "PassengerCount,1,2,57"},
        {"CoM,", "RwData,3,12.34, 5.66"}};
    const auto row =
        std::ranges::find_if(kFields, [&](const auto& fields) { return keyword.starts_with(fields.first); });
    return "x" + std::string(keyword) + (row == std::end(kFields) ? "42,0,100,0,2,0,0,0" : row->second);
}

// The best round of each text counts, for the machine may be busy with something else. Painting lies between the
// rounds.
void TerminalTextChain(benchmark::State& state) {
    LoggedInProgram program;
    gTrailers = {{42, "T42", 0, 0, false, ""}};
    gEventManagement[0] = kEventRecorded;  // and so no other event is: writing their file is not the chain's time
    RelayText relay{.track = FindTrackByName("Car1", kGatewayTrack),
                    .vehicle = "Car1",
                    .time = CurrentUnixTime(),
                    .latitude = 11520000,
                    .longitude = 12600000};
    double slowest = 0, sum = 0;
    const std::vector<std::string_view> keywords = RelayKeywords();
    for (auto _ : state) {
        for (const std::string_view keyword : keywords) {
            relay.text = TextWith(keyword);
            double best = 1e9;
            for (int round = 0; round < kRounds; ++round) {
                const Stopwatch watch;
                for (int text = 0; text < kTextsPerRound; ++text) RunKeywordChain(relay);
                best = std::min(best, watch.Microseconds() / kTextsPerRound);
                RunTicks();
            }
            slowest = std::max(slowest, best);
            sum += best;
        }
    }
    AtMost("Terminal text through the keyword chain, slowest row", slowest, 20, "us");
    ForInterest("Terminal text through the keyword chain, mean of the rows", sum / keywords.size(), "us");
}
BENCHMARK(TerminalTextChain)->Iterations(1);

}  // namespace
