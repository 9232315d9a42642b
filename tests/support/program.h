// The whole program inside a test: started in the test's data folder with a stopped clock, and stopped when this goes.
// Write the files that it shall find (maps, "ktz.cfg", ...) first.
#pragma once

#include "tests/support/windows.h"

struct ProgramOptions {
    bool hebrew = false;
    bool logInDialog = false;  // leaves the start's own "Connect" in the queue: see WhenDialogOpens, then PumpMessages
    int width = 1280;
    int height = 800;
    bool realClock = false;  // for benchmarks
};

class RunningProgram {
public:
    explicit RunningProgram(const ProgramOptions& options = {});
    ~RunningProgram();

    // Leaves the program without a question and runs the shutdown, when that has not happened yet.
    void Stop();

private:
    bool running_ = false;
};

// Runs before the program does what it does at a tick, also while a dialog is open. Forgotten when the program stops.
inline std::function<void()> gBeforeTick;

// Moves the clock on by so many ticks of 50 ms and handles everything that falls due.
void RunTicks(int count = 1);

// Ticks until the condition holds, which may wait for sockets; false after 20 s of real time.
// The clock moves with every tick: where time-outs must not run, use RunUntil.
bool TickUntil(const std::function<bool()>& condition);

// Gives the main window a command, as its menu does, and handles what follows.
void GiveCommand(int command);

bool IsCommandEnabled(int command);
bool IsCommandChecked(int command);
