// The whole program inside a test.
#include "tests/support/program.h"

#include <chrono>
#include <stdexcept>
#include <thread>

#include "app/startup.h"
#include "app/subsystems.h"
#include "integration/clients/server.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/message_loop.h"
#include "shell/ui/subclass.h"

namespace {

constexpr int kTickMilliseconds = 50;

LRESULT NoteTicks(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_TIMER && static_cast<int>(wParam) == kTickTimer && gBeforeTick) gBeforeTick();
    return CallSavedWindowProc(window, NoteTicks, message, wParam, lParam);
}

}  // namespace

RunningProgram::RunningProgram(const ProgramOptions& options) {
    if (options.hebrew || std::getenv("KTZ_HEBREW")) ReplaceFile("ktz.cfg", std::string_view("\0\0\1", 3));
    if (!options.realClock) StopClock();
    gDbListenAddress = {kLoopbackAddress, 0};  // tests run side by side
    RegisterSubsystems();
    if (!StartApplication()) throw std::runtime_error("the program did not start");
    running_ = true;
    SubclassWindow(gMainWindow, NoteTicks);
    gTestMessageHandler = HandleMessage;

    MoveWindow(gMainWindow, 0, 0, options.width, options.height);
    if (options.logInDialog) return;

    for (MSG message; PeekMessage(&message, gMainWindow, WM_COMMAND, WM_COMMAND, PM_REMOVE);) {
        if (message.wParam != kCmdConnect) DispatchMessage(&message);
    }
    PumpMessages();
}

RunningProgram::~RunningProgram() {
    Stop();
}

void RunningProgram::Stop() {
    if (!running_) return;
    running_ = false;
    gBeforeTick = {};
    if (gMainWindow) QuitApplication();
    StopApplication();
}

void RunTicks(int count) {
    RunFor(count * kTickMilliseconds, kTickMilliseconds);
}

bool TickUntil(const std::function<bool()>& condition) {
    using namespace std::chrono_literals;
    const double end = OwnMilliseconds() + 20'000;
    while (!condition()) {
        if (OwnMilliseconds() > end) return false;
        RunTicks();
        std::this_thread::sleep_for(1ms);
    }
    return true;
}

void GiveCommand(int command) {
    PostCommand(command);
    PumpMessages();
}

bool IsCommandEnabled(int command) {
    return !(GetMenuState(GetMenu(gMainWindow), command) & MF_GRAYED);
}

bool IsCommandChecked(int command) {
    const int state = GetMenuState(GetMenu(gMainWindow), command);
    return state >= 0 && (state & MF_CHECKED);
}
