// The turns that long work gives to the message loop, and the pointer that stands for it.
#include "shell/ui/long_work.h"

#include "platform/clock.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/message_loop.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds kTurn{20};
constexpr std::chrono::milliseconds kLongestPause{100};  // a flood of messages must not keep the work from ending

HCURSOR gCursorBeforeWait{};

}  // namespace

bool LongWork::IsPauseDue() const {
    return Clock::now() - resumed_ >= kTurn;
}

bool LongWork::Pause() {
    const Clock::time_point end = Clock::now() + kLongestPause;
    for (MSG message; Clock::now() < end && PeekMessage(&message, nullptr, 0, 0, PM_REMOVE);) {
        if (message.message == WM_QUIT) {
            PostQuitMessage(int(message.wParam));
            return false;
        }
        HandleMessage(message);
    }
    resumed_ = Clock::now();
    return IsWindow(window_);
}

void ShowWaitCursor() {
    const HCURSOR wait = LoadCursor(IDC_WAIT);
    const HCURSOR before = SetCursor(wait);
    if (before != wait) gCursorBeforeWait = before;
}

void HideWaitCursor() {
    SetCursor(gCursorBeforeWait ? gCursorBeforeWait : LoadCursor(IDC_ARROW));
    gCursorBeforeWait = nullptr;
}

void ServeMessagesWhile(const std::function<bool()>& busy) {
    constexpr DWORD kLongestWaitMs = 60000;
    ShowWaitCursor();
    const bool wasDisabled = EnableWindow(gMainWindow, false);
    DWORD start = GetTickCount();
    const auto isBusy = [&] {
        const DWORD asked = GetTickCount();
        const bool still = busy();
        start += GetTickCount() - asked;  // the operator may have had a question to answer
        return still;
    };
    while (GetTickCount() - start < kLongestWaitMs && isBusy()) {
        MSG message;
        if (!GetMessage(&message)) {
            PostQuitMessage(static_cast<int>(message.wParam));
            break;
        }
        HandleMessage(message);
    }
    if (!wasDisabled) EnableWindow(gMainWindow, true);  // a dialog that has closed meanwhile has freed it
    HideWaitCursor();
}
