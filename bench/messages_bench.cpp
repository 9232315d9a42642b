// The message queue: busy, and with nothing to do but the tick.
#include "bench/fleet.h"
#include "platform/clock.h"
#include "platform/window.h"

namespace {

void PostAndDispatch(benchmark::State& state) {
    const WNDCLASS kind{.lpfnWndProc = DefWindowProc, .lpszClassName = "Plain"};
    RegisterClass(&kind);
    const HWND window = CreateWindow("Plain", "", WS_POPUP, 0, 0, 10, 10, nullptr);
    const Stopwatch watch;
    for (auto _ : state) {
        MSG message;
        PostMessage(window, WM_USER);
        GetMessage(&message);
        DispatchMessage(&message);
    }
    AtMost("A million messages posted and dispatched", watch.Milliseconds(), 1000, "ms");
}
BENCHMARK(PostAndDispatch)->Iterations(1'000'000);

void IdleProgram(benchmark::State& state) {
    ProgramWithFleet program(100);
    if (!program.LogIn()) return state.SkipWithError("no log-in");
    ResumeClock();
    const double before = ProcessorSeconds();
    const Stopwatch watch;
    for (auto _ : state)
        for (MSG message; watch.Seconds() < 5 && GetMessage(&message);) DispatchMessage(&message);
    AtMost("Idle program, logged in, 100 tracks standing", 100 * (ProcessorSeconds() - before) / watch.Seconds(), 1,
           "% of a core");
}
BENCHMARK(IdleProgram)->Iterations(1);

}  // namespace
