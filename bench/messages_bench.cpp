// The message queue.
#include "bench/figure.h"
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

}  // namespace
