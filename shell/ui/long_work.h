// Long work runs on the one thread that also serves the ports, the sockets and the alarms, so it has to make way.
#pragma once

#include <chrono>
#include <functional>

#include "platform/types.h"

class LongWork {
public:
    // The work is broken off when this window goes.
    explicit LongWork(HWND window) : window_(window) {}

    // Whether 20 ms have passed since the last pause. Cheap enough to ask for every record.
    bool IsPauseDue() const;

    // Handles the waiting messages of all windows: anything may have happened on return, a log-out too.
    // False when the work is to end.
    bool Pause();

private:
    HWND window_;
    std::chrono::steady_clock::time_point resumed_ = std::chrono::steady_clock::now();
};

// For work that does not make way.
void ShowWaitCursor();
void HideWaitCursor();

// Holds up whoever asks, but not the program; a minute at most.
void ServeMessagesWhile(const std::function<bool()>& busy);
