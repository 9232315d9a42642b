// The message queue and the timers.
//
// Messages are handed out in rounds. The toolkit is asked for news only when a round has nothing left, and each window
// is painted and each timer fires at most once in a round. So neither a busy socket nor a slow drawing starves the
// rest.
#include <QApplication>
#include <QDialog>
#include <QElapsedTimer>
#include <QSocketNotifier>
#include <QThread>
#include <QTimer>
#include <deque>
#include <optional>

#include "platform/dialog.h"
#include "platform/internal/toolkit.h"
#include "platform/widgets/widgets.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

struct Timer {
    HWND window;
    UINT message;  // WM_TIMER repeats; any other is sent once
    int id;
    DWORD interval;
    LPARAM lParam = 0;
    DWORD due = 0;
    u64 firedInRound = 0;
};

struct Filter {
    HWND window;
    UINT first, last;

    bool Takes(HWND target, UINT message) const {
        return ((first == 0 && last == 0) || (message >= first && message <= last)) &&
               (!window || target == window || IsChild(window, target));
    }
};

constexpr int kLongestRound = 50;     // milliseconds, for a program that keeps posting to itself
constexpr int kForeignLoopBeat = 10;  // milliseconds

std::deque<MSG> gPosted, gInput;
std::deque<HWND> gToPaint;
std::vector<Timer> gTimers;
std::optional<int> gExitCode;
u64 gRound = 1;
QElapsedTimer gRoundAge;
int gToolkitDepth = 0, gForwardDepth = 0;
int gOwnLoopLevel = 0;  // of the toolkit's loops, how many run below our own innermost one

// Never more than the interval: a timer that seems to have more was due weeks ago, before the computer slept.
DWORD Remaining(const Timer& timer, DWORD now) {
    const DWORD remaining = timer.due - now;
    return remaining <= timer.interval ? remaining : 0;
}

bool TakeQueued(std::deque<MSG>& queue, const Filter& filter, bool remove, MSG& message) {
    const auto found = std::ranges::find_if(queue, [&](const MSG& one) { return filter.Takes(one.hwnd, one.message); });
    if (found == queue.end()) return false;
    message = *found;
    if (remove) queue.erase(found);
    return true;
}

bool TakeInput(const Filter& filter, bool remove, MSG& message) {
    if (IsPasting()) return false;
    for (auto input = gInput.begin(); input != gInput.end(); ++input) {
        message = *input;
        SettleInput(message, false);
        if (!filter.Takes(message.hwnd, message.message)) continue;
        if (!remove) return true;
        message = *input;
        gInput.erase(input);
        SettleInput(message, true);
        return true;
    }
    return false;
}

bool TakePaint(const Filter& filter, bool remove, MSG& message) {
    for (auto entry = gToPaint.begin(); entry != gToPaint.end();) {
        const WindowRef window = Find(*entry);
        if (!window || window->invalid.empty() || !window->redraws || !IsWindowVisible(*entry)) {
            if (window) window->awaitsPaint = false;
            entry = gToPaint.erase(entry);
        } else if (window->paintedInRound == gRound || !filter.Takes(*entry, WM_PAINT)) {
            ++entry;
        } else {
            message = {*entry, WM_PAINT};
            if (remove) window->paintedInRound = gRound;
            return true;
        }
    }
    return false;
}

bool TakeTimer(const Filter& filter, bool remove, MSG& message) {
    const DWORD now = GetTickCount();
    Timer* oldest = nullptr;
    for (Timer& timer : gTimers) {
        const bool isDue = Remaining(timer, now) == 0 && timer.firedInRound != gRound;
        const bool isOlder = !oldest || static_cast<i32>(timer.due - oldest->due) < 0;
        if (isDue && isOlder && filter.Takes(timer.window, timer.message)) oldest = &timer;
    }
    if (!oldest) return false;
    message = {oldest->window, oldest->message, static_cast<WPARAM>(oldest->id), oldest->lParam, now};
    if (!remove) return true;
    oldest->firedInRound = gRound;
    // Keeping to the beat avoids drift; beats that were missed are not made up for.
    oldest->due += oldest->interval;
    if (Remaining(*oldest, now) == 0) oldest->due = now + oldest->interval;
    if (message.message != WM_TIMER) CancelLater(message.hwnd, message.message);
    return true;
}

bool TakeQuit(const Filter& filter, bool remove, MSG& message) {
    if (!gExitCode || !filter.Takes(nullptr, WM_QUIT)) return false;
    message = {nullptr, WM_QUIT, static_cast<WPARAM>(*gExitCode)};
    if (remove) gExitCode.reset();
    return true;
}

bool Take(const Filter& filter, bool remove, MSG& message) {
    return TakeQueued(gPosted, filter, remove, message) || TakeInput(filter, remove, message) ||
           TakeQuit(filter, remove, message) || TakePaint(filter, remove, message) ||
           TakeTimer(filter, remove, message);
}

void Start(Timer timer) {
    const auto same = std::ranges::find_if(gTimers, [&](const Timer& other) {
        return other.window == timer.window && other.message == timer.message && other.id == timer.id;
    });
    timer.due = GetTickCount() + timer.interval;
    (same != gTimers.end() ? *same : gTimers.emplace_back()) = timer;
}

void SleepInToolkit(DWORD milliseconds, const Filter& filter) {
    for (const Timer& timer : gTimers)
        if (filter.Takes(timer.window, timer.message))
            milliseconds = std::min(milliseconds, Remaining(timer, GetTickCount()));
    QTimer alarm;
    alarm.setTimerType(Qt::PreciseTimer);
    alarm.start(static_cast<int>(std::min<DWORD>(milliseconds, 1000)));
    RunToolkit(QEventLoop::WaitForMoreEvents);
    ++gRound;
}

void ServeOneRound() {
    ++gRound;
    for (MSG message; Take({}, true, message);) {
        if (message.message == WM_QUIT) return PostQuitMessage(static_cast<int>(message.wParam));
        if (IsDialogMessage(GetActiveWindow(), &message)) continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

}  // namespace

void platform::RunToolkit(QEventLoop::ProcessEventsFlags flags) {
    if (gToolkitDepth == 0) {
        DeleteDiscardedWidgets();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    // A loop that runs inside a forwarded event gets its input like any other.
    const int forwardDepth = std::exchange(gForwardDepth, 0);
    const int outerLevel = std::exchange(gOwnLoopLevel, QThread::currentThread()->loopLevel());
    ++gToolkitDepth;
    QCoreApplication::processEvents(flags);
    --gToolkitDepth;
    gOwnLoopLevel = outerLevel;
    gForwardDepth = forwardDepth;
    gRoundAge.start();
}

void platform::Forward(QWidget* widget, QEvent& event) {
    ++gToolkitDepth, ++gForwardDepth;
    QCoreApplication::sendEvent(widget, &event);
    --gToolkitDepth, --gForwardDepth;
}

bool platform::IsForwarding() {
    return gForwardDepth > 0;
}

void platform::QueueInput(HWND window, UINT message, WPARAM wParam, u32 input, QPoint screenPoint) {
    const bool replacesLast = (message == WM_MOUSEMOVE || message == kToolkitMoved) && !gInput.empty() &&
                              gInput.back().message == message && gInput.back().hwnd == window;
    if (replacesLast) gInput.pop_back();
    gInput.push_back({window, message, wParam, 0, GetTickCount(), {screenPoint.x(), screenPoint.y()}, input});
}

void platform::ForgetInQueue(HWND window) {
    std::erase_if(gTimers, [&](const Timer& timer) { return timer.window == window; });
    DropPostedMessages([&](const MSG& message) { return message.hwnd == window; });
}

void platform::ForgetKeysAndButtons() {
    const Filter clicks{GetActiveWindow(), WM_LBUTTONDOWN, WM_LBUTTONDBLCLK};
    std::erase_if(gInput, [&](const MSG& one) {
        return one.message == WM_KEYDOWN || one.message == WM_SYSKEYDOWN ||
               (clicks.Takes(one.hwnd, one.message) && GetClassName(one.hwnd) == "BUTTON");
    });
}

void platform::SchedulePaint(Window& window) {
    if (!window.invalid.empty() && !std::exchange(window.awaitsPaint, true)) gToPaint.push_back(window.handle);
}

void platform::SendLater(HWND window, UINT message, UINT milliseconds, LPARAM lParam) {
    Start({window, message, 0, milliseconds, lParam});
}

void platform::CancelLater(HWND window, UINT message) {
    std::erase_if(gTimers, [&](const Timer& timer) { return timer.window == window && timer.message == message; });
}

void platform::DropPostedMessages(const std::function<bool(const MSG&)>& matches) {
    std::erase_if(gPosted, matches);
}

ForeignLoop::ForeignLoop(QWidget& shown, HWND owner) : shown_(shown), owner_(IsWindow(owner) ? owner : nullptr) {
    ++gToolkitDepth;
    AwaitBeat();
}

// Each beat is a timer of its own: the toolkit fires none whose last call has not returned, and a dialog that a message
// opens may stay inside that call for long.
void ForeignLoop::AwaitBeat() {
    QTimer::singleShot(kForeignLoopBeat, &beats_, [this] {
        AwaitBeat();
        if (QThread::currentThread()->loopLevel() <= gOwnLoopLevel)
            return;  // that dialog's loop hands out the messages
        ServeOneRound();
        if (!gExitCode && (!owner_ || IsWindow(owner_))) return;
        for (QDialog* question : shown_.findChildren<QDialog*>())
            if (question->isVisible()) question->reject();
        shown_.close();
    });
}

ForeignLoop::~ForeignLoop() {
    --gToolkitDepth;
}

DescriptorWatch::DescriptorWatch(int descriptor, Kind kind, std::function<void()> ready)
    : notifier_(new QSocketNotifier(descriptor, kind == Read ? QSocketNotifier::Read : QSocketNotifier::Write, qApp)) {
    notifier_->setEnabled(false);
    QObject::connect(notifier_, &QSocketNotifier::activated, [notifier = notifier_, ready = std::move(ready)] {
        notifier->setEnabled(false);
        ready();
    });
}

DescriptorWatch::~DescriptorWatch() {
    notifier_->setEnabled(false);
    notifier_->deleteLater();
}

void DescriptorWatch::Arm(bool armed) {
    notifier_->setEnabled(armed);
}

bool PostMessage(HWND window, UINT message, MessageArg wParam, MessageArg lParam) {
    if (!IsWindow(window)) return false;
    gPosted.push_back({window, message, static_cast<WPARAM>(wParam.value), lParam.value, GetTickCount()});
    return true;
}

void PostQuitMessage(int exitCode) {
    gExitCode = exitCode;
}

bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT flags) {
    const Filter filter{window, first, last};
    if (!gPosted.empty() && (!gRoundAge.isValid() || gRoundAge.hasExpired(kLongestRound)))
        RunToolkit(QEventLoop::ExcludeSocketNotifiers);
    if (Take(filter, flags & PM_REMOVE, *message)) return true;
    RunToolkit(QEventLoop::AllEvents);
    // Looking for a key in the middle of a drawing is no reason to let that window be painted again first.
    if (filter.Takes(window, WM_TIMER) || filter.Takes(window, WM_PAINT)) ++gRound;
    return Take(filter, flags & PM_REMOVE, *message);
}

bool GetMessage(MSG* message, HWND window, UINT first, UINT last) {
    const Filter filter{window, first, last};
    while (!PeekMessage(message, window, first, last, PM_REMOVE)) SleepInToolkit(1000, filter);
    return message->message != WM_QUIT;
}

void WaitMessage(DWORD milliseconds) {
    if (MSG message; !PeekMessage(&message, nullptr, 0, 0, PM_NOREMOVE)) SleepInToolkit(milliseconds, {});
}

bool TranslateMessage(const MSG* message) {
    const int character = message->input & 0xFF;
    if (message->message != WM_KEYDOWN || character == 0 || !IsWindow(message->hwnd)) return false;
    gPosted.push_front({message->hwnd, WM_CHAR, static_cast<WPARAM>(character), 0, message->time});
    return true;
}

LRESULT DispatchMessage(const MSG* message) {
    const WindowRef window = Find(message->hwnd);
    if (!window) return 0;
    switch (message->message) {
        case kToolkitMoved: AdoptToolkitPlace(*window); return 0;
        case kToolkitActivated:
            if (window->widget == QApplication::activeWindow())
                ActivateByUser(message->hwnd, message->time, false, message->wParam);
            ReturnToOwners(message->hwnd);
            return 0;
        case WM_PAINT: SendPaint(*window); return 0;
    }
    if (message->input & kFromUser && message->message >= WM_MOUSEFIRST && message->message <= WM_MOUSELAST)
        BeforeMouseMessage(*message);
    const bool outer = std::exchange(gIsUsersAct, (message->input & kFromUser) != 0);
    const LRESULT result = SendMessage(message->hwnd, message->message, message->wParam, message->lParam);
    gIsUsersAct = outer;
    return result;
}

bool SetTimer(HWND window, int id, UINT milliseconds) {
    if (!IsWindow(window)) return false;
    Start({window, WM_TIMER, id, std::max(milliseconds, 10u)});
    return true;
}

bool KillTimer(HWND window, int id) {
    return std::erase_if(gTimers, [&](const Timer& timer) {
        return timer.window == window && timer.message == WM_TIMER && timer.id == id;
    });
}
