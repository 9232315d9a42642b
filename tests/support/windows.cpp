// A user at the windows.
#include "tests/support/windows.h"

#include <gtest/gtest.h>
#include <strings.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <deque>
#include <fstream>

#include "platform/resource.h"

namespace {

struct AwaitedDialog {
    std::string templateName;
    std::function<void(HWND)> user;
};

std::deque<AwaitedDialog> gAwaited;
std::deque<int> gAnswers;

void AnswerMessageBox(HWND box) {
    MessageBoxTexts().push_back(GetDlgItemText(box, kMessageBoxText));
    const int answer = gAnswers.empty() ? GetDlgCtrlID(GetFocus()) : gAnswers.front();
    if (!gAnswers.empty()) gAnswers.pop_front();
    SendMessage(box, WM_COMMAND, answer);  // a notice has no loop that could end
    EndDialog(box, answer);
}

void OnModalDialog(HWND dialog, const std::string& name) {
    const auto awaited = std::ranges::find_if(
        gAwaited, [&](const AwaitedDialog& one) { return strcasecmp(one.templateName.c_str(), name.c_str()) == 0; });
    if (awaited == gAwaited.end()) {
        if (name == "MessageBox") AnswerMessageBox(dialog);
        return;
    }
    const auto user = std::move(awaited->user);
    gAwaited.erase(awaited);
    user(dialog);
    // A test that has failed half way must not wait for ever in the dialog's loop.
    if (testing::Test::HasFailure()) EndDialog(dialog, IDCANCEL);
}

bool HandleOneMessage() {
    MSG message;
    if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) return false;
    if (gTestMessageHandler) {
        gTestMessageHandler(message);
    } else if (!IsDialogMessage(GetActiveWindow(), &message)) {
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
    return true;
}

void Mouse(HWND window, POINT point, std::initializer_list<UINT> messages) {
    for (const UINT message : messages) {
        InjectMouse(window, message, point);
        PumpMessages();
    }
}

POINT Middle(const RECT& rect) {
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

POINT ShowRow(HWND list, int row) {
    RECT rect{}, client{};
    GetClientRect(list, &client);
    EXPECT_NE(SendMessage(list, LB_GETITEMRECT, row, &rect), LB_ERR) << "no row " << row;
    if (!PtInRect(&client, Middle(rect))) SendMessage(list, WM_VSCROLL, SB_THUMBPOSITION, row);
    SendMessage(list, LB_GETITEMRECT, row, &rect);
    return Middle(rect);
}

bool IsCombo(HWND control) {
    return GetClassName(control) == "COMBOBOX";
}

}  // namespace

void PumpMessages() {
    // Timers that fall due meanwhile would keep a slow machine here for ever.
    int timers = 0;
    for (MSG next; PeekMessage(&next, nullptr, 0, 0, PM_NOREMOVE);) {
        if (next.message == WM_TIMER && !IsClockStopped() && ++timers > 8) return;
        HandleOneMessage();
    }
}

bool RunUntil(const std::function<bool()>& condition, int realMilliseconds) {
    const double end = OwnMilliseconds() + realMilliseconds;
    while (!condition()) {
        if (OwnMilliseconds() > end) return false;
        if (!HandleOneMessage()) WaitMessage(2);
    }
    return true;
}

void RunFor(int milliseconds, int step) {
    StopClock();
    PumpMessages();
    for (int done = 0; done < milliseconds; done += step) {
        AdvanceClock(std::min(step, milliseconds - done));
        PumpMessages();
    }
}

double OwnMilliseconds() {
    uint64_t ran = 0, waited = 0;
    std::ifstream("/proc/thread-self/schedstat") >> ran >> waited;
    const std::chrono::duration<double, std::milli> now = std::chrono::steady_clock::now().time_since_epoch();
    return now.count() - double(waited) / 1e6;
}

void WatchForDialogs() {
    SetModalDialogHook(OnModalDialog);
    if (!std::getenv("KTZ_SHOTS")) return;
    SetClosingDialogHook([](HWND dialog, const std::string& name) {
        const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
        std::string shot = name + (IsHebrewInterface() ? "-he-" : "-en-") + test.test_suite_name() + "." + test.name();
        std::ranges::replace(shot, '/', '.');
        Screenshot(dialog, shot);
    });
}

void WhenDialogOpens(const std::string& templateName, std::function<void(HWND)> user) {
    gAwaited.push_back({templateName, std::move(user)});
}

void AnswerNextMessageBox(int answer) {
    gAnswers.push_back(answer);
}

std::vector<std::string>& MessageBoxTexts() {
    static std::vector<std::string> texts;
    return texts;
}

void Click(HWND window, POINT point) {
    Mouse(window, point, {WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP});
}

void RightClick(HWND window, POINT point) {
    Mouse(window, point, {WM_MOUSEMOVE, WM_RBUTTONDOWN, WM_RBUTTONUP});
}

void DoubleClick(HWND window, POINT point) {
    Click(window, point);
    Mouse(window, point, {WM_LBUTTONDBLCLK, WM_LBUTTONUP});
}

void Drag(HWND window, POINT from, POINT to) {
    Mouse(window, from, {WM_MOUSEMOVE, WM_LBUTTONDOWN});
    Mouse(window, {(from.x + to.x) / 2, (from.y + to.y) / 2}, {WM_MOUSEMOVE});
    Mouse(window, to, {WM_MOUSEMOVE, WM_LBUTTONUP});
}

void ClickItem(HWND dialog, int id) {
    const HWND item = GetDlgItem(dialog, id);
    ASSERT_TRUE(item) << "no item " << id;
    ASSERT_TRUE(IsWindowVisible(item)) << "item " << id << " is hidden";
    ASSERT_TRUE(IsWindowEnabled(item)) << "item " << id << " is disabled";
    RECT client{};
    GetClientRect(item, &client);
    Click(item, Middle(client));
}

void PressKey(UINT key, WPARAM keys) {
    InjectKey(key, keys);
    PumpMessages();
}

void TypeInto(HWND dialog, int id, const std::string& text) {
    const HWND field = GetDlgItem(dialog, id);
    ASSERT_TRUE(field) << "no item " << id;
    SetFocus(field);
    if (IsCombo(field))
        SendMessage(field, CB_SETEDITSEL, 0, MAKELPARAM(0, -1));
    else
        SendMessage(field, EM_SETSEL, 0, -1);
    if (text.empty()) InjectKey(VK_BACK);
    InjectText(text);
    PumpMessages();
}

void ChooseRow(HWND dialog, int id, int row) {
    HWND list = GetDlgItem(dialog, id);
    ASSERT_TRUE(list) << "no item " << id;
    if (IsCombo(list)) {
        SetFocus(list);
        SendMessage(list, CB_SHOWDROPDOWN, true);
        list = DroppedList(list);
    }
    Click(list, ShowRow(list, row));
}

void DoubleClickRow(HWND dialog, int id, int row) {
    const HWND list = GetDlgItem(dialog, id);
    DoubleClick(list, ShowRow(list, row));
}

std::vector<std::string> ItemTexts(HWND dialog, int id) {
    const HWND list = GetDlgItem(dialog, id);
    std::vector<std::string> texts(SendMessage(list, IsCombo(list) ? CB_GETCOUNT : LB_GETCOUNT));
    for (size_t row = 0; row < texts.size(); ++row) texts[row] = GetItemText(list, static_cast<int>(row));
    return texts;
}

RECT ScreenRectOf(HWND window) {
    RECT rect{};
    GetWindowRect(window, &rect);
    return rect;
}

void Screenshot(HWND window, const std::string& name) {
    if (const char* folder = std::getenv("KTZ_SHOTS"))
        SaveWindowPicture(window, std::string(folder) + "/" + name + ".png");
}
