// One command to a whole large fleet.
#include "bench/figure.h"
#include "bench/fleet.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "tests/support/windows.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr int kUnits = 10000;

void GroupCommand(benchmark::State& state) {
    ProgramWithFleet program(kUnits, kSomeInView);
    if (!program.LogIn()) return state.SkipWithError("no log-in");
    PumpMessages();
    ResumeClock();
    const UnitMessage text = BuildOneLineMessage("Road closed");
    for (auto _ : state) {
        const Stopwatch opening;
        WhenDialogOpens("BROADCASTFIXEDMESSAGES", [&](HWND picker) {
            UpdateWindow(GetDlgItem(picker, kUnitPickerList));
            AtMost("A group picker opens with 10,000 units", opening.Milliseconds(), 100, "ms");
            SendDlgItemMessage(picker, kUnitPickerList, LB_SETSEL, TRUE, -1);
            const TickGaps gaps;
            const Stopwatch sending;
            PostMessage(picker, WM_COMMAND, IDOK);
            if (!RunUntil([&] { return !IsWindowVisible(picker); }, 60000)) state.SkipWithError("not acknowledged");
            ForInterest("A text is queued for all of them, sent and acknowledged", sending.Seconds(), "s");
            AtMost(kLongestTickGap, gaps.LongestMilliseconds(), 100, "ms");
            EndDialog(picker, 0);
        });
        PickUnits(gMainWindow, {.name = "BROADCASTFIXEDMESSAGES", .ackType = kFreeTextAckType, .send = [&](int unit) {
                                    QueueTextMessage(unit, text, false);
                                }});
    }
}
BENCHMARK(GroupCommand)->Iterations(1);

}  // namespace
