// Windows, the order of messages, timers, painting and menus.
#include "tests/support/windows.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>

#include "platform/draw.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/print.h"
#include "platform/process.h"

namespace {

std::function<void(HWND, UINT, WPARAM, LPARAM)> gOnMessage;

LRESULT PlainProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (gOnMessage) gOnMessage(window, message, wParam, lParam);
    return DefWindowProc(window, message, wParam, lParam);
}

HWND OpenWindow(DWORD style = WS_OVERLAPPEDWINDOW, HWND parent = nullptr) {
    const WNDCLASS kind{.style = CS_DBLCLKS,
                        .lpfnWndProc = PlainProc,
                        .hbrBackground = CreateSolidBrush(RGB(10, 200, 30)),
                        .lpszClassName = "Plain"};
    RegisterClass(&kind);
    const HWND window = CreateWindow("Plain", "", style | WS_VISIBLE, 40, 50, 300, 200, parent);
    PumpMessages();
    return window;
}

std::vector<UINT>& Record(std::vector<UINT> wanted) {
    static std::vector<UINT> seen;
    gOnMessage = [wanted](HWND, UINT message, WPARAM, LPARAM) {
        if (std::ranges::count(wanted, message)) seen.push_back(message);
    };
    return seen;
}

TEST(Windows, PostedMessagesComeBeforeInputBeforePaintBeforeOneTimer) {
    const HWND window = OpenWindow();
    const auto& seen = Record({WM_USER, WM_KEYDOWN, WM_PAINT, WM_TIMER});
    StopClock();
    SetTimer(window, -3, 50);
    AdvanceClock(500);
    InvalidateRect(window, nullptr, true);
    InjectKey('A');
    PostMessage(window, WM_USER);
    PumpMessages();
    EXPECT_EQ(seen, (std::vector{WM_USER, WM_KEYDOWN, WM_PAINT, WM_TIMER}));
}

TEST(Windows, TimersKeepTheirBeatAndGoOnWhileAWindowKeepsRepainting) {
    const HWND window = OpenWindow();
    std::vector<int> ids;
    gOnMessage = [&](HWND, UINT message, WPARAM wParam, LPARAM) {
        if (message == WM_TIMER) ids.push_back(static_cast<int>(wParam));
    };
    StopClock();
    SetTimer(window, 0, 100);
    SetTimer(window, -1, 250);
    RunFor(330, 30);
    KillTimer(window, 0);
    RunFor(200, 30);
    EXPECT_EQ(ids, (std::vector{0, 0, -1, 0, -1}));
    AdvanceClock(30 * 86'400'000u);  // while the computer slept
    PumpMessages();
    EXPECT_EQ(ids.size(), 6u);

    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM) {
        if (message == WM_ERASEBKGND) InvalidateRect(window, nullptr, true);
        if (message == WM_TIMER) ids.clear();
    };
    InvalidateRect(window, nullptr, true);
    AdvanceClock(250);
    EXPECT_TRUE(RunUntil([&] { return ids.empty(); }));
}

TEST(Windows, AKeyCanBeTakenOutOfTheQueueInTheMiddleOfADrawing) {
    const HWND window = OpenWindow();
    MSG key{};
    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM) {
        if (message != WM_PAINT) return;
        PostMessage(window, WM_USER);
        InjectKey(VK_ESCAPE);
        PeekMessage(&key, nullptr, WM_KEYFIRST, WM_KEYLAST, PM_REMOVE);
    };
    InvalidateRect(window, nullptr, false);
    PumpMessages();
    EXPECT_EQ(key.wParam, VK_ESCAPE);
}

TEST(Windows, AWindowMayDestroyItselfAndItsHandleIsThenHarmless) {
    const HWND window = OpenWindow(), child = OpenWindow(WS_CHILD, window), owned = OpenWindow(WS_POPUP, window);
    std::vector<HWND> destroyed;
    gOnMessage = [&](HWND receiver, UINT message, WPARAM, LPARAM) {
        if (message == WM_LBUTTONDOWN || message == WM_DESTROY) DestroyWindow(window);
        if (message == WM_DESTROY) destroyed.push_back(receiver);
    };
    SetTimer(child, 1, 10);
    Click(child, {3, 3});
    EXPECT_EQ(destroyed, (std::vector{owned, window, child}));

    RECT rect;
    EXPECT_FALSE(PostMessage(child, WM_USER) || SetTimer(child, 1, 10) || GetClientRect(child, &rect) || GetDC(child) ||
                 SetFocus(child) || ShowWindow(child, SW_SHOW) || InvalidateRect(child, nullptr, true));
    EXPECT_EQ(GetFocus(), nullptr);
    EXPECT_LE(reinterpret_cast<std::uintptr_t>(child), UINT32_MAX);
}

TEST(Windows, ARubberBandFollowsACapturedMouseAndLeavesNoTrace) {
    const HWND window = OpenWindow();
    POINT corner{};
    const auto flip = [&] {
        const HDC dc = GetDC(window);
        SetROP2(dc, R2_NOT);
        const POINT band[] = {{50, 50}, {corner.x, 50}, corner, {50, corner.y}, {50, 50}};
        Polyline(dc, band, 5);
        ReleaseDC(window, dc);
    };
    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM lParam) {
        if (message == WM_LBUTTONDOWN) SetCapture(window);
        if (GetCapture() != window || message < WM_MOUSEMOVE || message > WM_LBUTTONUP) return;
        if (message != WM_LBUTTONDOWN) flip();
        corner = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
        if (message != WM_LBUTTONUP) flip();
    };
    InjectMouse(window, WM_LBUTTONDOWN, {50, 50});
    InjectMouse(window, WM_MOUSEMOVE, {-20, 120});
    PumpMessages();
    EXPECT_EQ(corner, (POINT{-20, 120}));
    EXPECT_EQ(ShownPixel(window, 20, 120), RGB(245, 55, 225));
    InjectMouse(window, WM_LBUTTONUP, {-20, 120});
    PumpMessages();
    EXPECT_EQ(ShownPixel(window, 20, 120), RGB(10, 200, 30));
}

TEST(Windows, OwnedAndTopmostWindowsStayAboveAndAPassiveOneLeavesTheFocus) {
    const HWND main = OpenWindow(), owned = OpenWindow(WS_POPUP, main), other = OpenWindow();
    const HWND alarm =
        CreateWindowEx(WS_EX_TOPMOST | WS_EX_NOACTIVATE, "Plain", "", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9, nullptr);
    EXPECT_EQ(GetFocus(), other);
    Click(main, {1, 1});
    EXPECT_EQ(TopLevelWindows(), (std::vector{alarm, owned, main, other}));
    EXPECT_EQ(GetActiveWindow(), main);
}

TEST(Windows, AnAlarmCanBeAnsweredWhileAChooserIsOpenAndTheChooserGoesWithItsOwner) {
    StopClock();  // a print server is waited for only so long
    COLORREF color = 0;
    const std::function<bool(HWND)> choosers[] = {
        [](HWND owner) { return GetOpenFileName({.owner = owner}).has_value(); },
        [&](HWND owner) { return ChooseColor(owner, &color, nullptr); },
        [](HWND owner) { return PrintDlg(owner) != nullptr; }};
    for (const auto& choose : choosers) {
        const HWND alarm = OpenWindow(), owner = OpenWindow();
        std::vector<HWND> clicked;
        gOnMessage = [&](HWND window, UINT message, WPARAM, LPARAM) {
            if (message == WM_LBUTTONDOWN) clicked.push_back(window);
            if (message != WM_USER) return;
            for (const HWND target : {owner, alarm}) Click(target, {5, 5});
            DestroyWindow(owner);
        };
        PostMessage(owner, WM_USER);
        EXPECT_FALSE(choose(owner));
        EXPECT_EQ(clicked, std::vector{alarm});
        gOnMessage = nullptr;
    }
}

TEST(Windows, TimersGoOnWhileAChooserAsksWhetherToReplaceAFileBelowANotice) {
    ReplaceFile("there.txt", "");
    const HWND owner = OpenWindow(), other = OpenWindow();
    HWND notice = nullptr;
    int beats = 0;
    WhenDialogOpens("MessageBox", [&](HWND box) {
        notice = box;
        EnterInFileDialog("there.txt");
    });
    gOnMessage = [&](HWND window, UINT message, WPARAM, LPARAM) {
        if (message != WM_TIMER) return;
        if (window == owner) {
            KillTimer(owner, 1);
            MessageBox(other, "Notice", "", MB_OK);
        } else if (++beats == 20) {
            EndDialog(notice, IDOK);
            DestroyWindow(owner);
        }
    };
    SetTimer(owner, 1, 10);
    SetTimer(other, 1, 10);
    EXPECT_FALSE(GetSaveFileName({.owner = owner, .flags = OFN_OVERWRITEPROMPT}));
}

TEST(Windows, AFileIsChosenAtOnceAlsoBelowANotice) {
    const HWND owner = OpenWindow();
    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM) {
        if (message != WM_TIMER) return;
        KillTimer(owner, 1);
        OpenNotice(owner, "Notice", MB_ICONEXCLAMATION);
        EnterInFileDialog("new.txt");
    };
    SetTimer(owner, 1, 10);
    EXPECT_TRUE(GetSaveFileName({.owner = owner, .flags = OFN_OVERWRITEPROMPT}));
}

TEST(Windows, AnOpenPopUpMenuOutlastsAWindowThatTakesNoFocusButNotAMessageBox) {
    const HWND window = OpenWindow();
    const HMENU menu = CreatePopupMenu();
    AppendMenu(menu, MF_STRING, 7, "Seven");
    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM) {
        if (message == WM_USER) {
            ShowWindow(CreateWindow("STATIC", "Alerts", WS_POPUP | WS_CAPTION, 0, 0, 90, 90, window), SW_SHOWNA);
            SetTimer(window, 1, 100);
        }
        if (message == WM_TIMER && KillTimer(window, 1)) MessageBox(window, "Alarm", "", MB_OK);
    };
    PostMessage(window, WM_USER);
    EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 0, 0, window), 0);
    EXPECT_EQ(MessageBoxTexts().size(), 1u);
}

TEST(Windows, ASignalToEndArrivesAsAMessageAndEndsAnOpenQuestion) {
    const HWND window = OpenWindow();
    const auto& seen = Record({WM_USER});
    PostOnTermination(window, WM_USER);
    std::raise(SIGTERM);
    WhenDialogOpens("MessageBox", [](HWND) {});
    EXPECT_EQ(MessageBox(window, "Save?", "", MB_YESNO), 0);
    EXPECT_EQ(seen.size(), 1u);
}

TEST(Windows, MenusFindCommandsInSubMenusAndTakeRoomFromTheClientArea) {
    const HWND window = OpenWindow();
    const HMENU bar = CreatePopupMenu(), view = CreatePopupMenu();
    AppendMenu(bar, MF_POPUP, view, "View");
    AppendMenu(view, MF_STRING, 7, "Seven");
    AppendMenu(view, MF_GRAYED, 9, "Nine");
    SetMenu(window, bar);
    InsertMenu(bar, 9, MF_BYCOMMAND, 8, "Eight");
    EXPECT_EQ(GetMenuItemID(view, 1), 8);
    EXPECT_EQ(CheckMenuItem(bar, 8, MF_CHECKED), 0);
    EXPECT_EQ(GetMenuState(bar, 8), static_cast<int>(MF_CHECKED));
    EXPECT_EQ(EnableMenuItem(bar, 10, MF_GRAYED), -1);
    AnswerNextPopupMenu(9);
    EXPECT_EQ(TrackPopupMenu(view, TPM_RETURNCMD, 0, 0, window), 0);

    RECT client;
    GetClientRect(window, &client);
    EXPECT_LT(client.bottom, 200);
}

TEST(Windows, AClosedNoticeGivesTheKeyboardBackToAnOpenDialogAndNotToAnAlarm) {
    const HWND main = OpenWindow();
    WhenDialogOpens("MessageBox", [&](HWND question) {
        ShowWindow(CreateWindow("Plain", "Alarm", WS_POPUP | WS_CAPTION, 400, 50, 200, 100, main), SW_SHOWNA);
        WhenDialogOpens("MessageBox", [&](HWND notice) {
            EXPECT_EQ(GetActiveWindow(), question);
            ClickItem(notice, IDOK);
            EXPECT_EQ(GetActiveWindow(), question);
        });
        OpenNotice(main, "The call has failed", MB_ICONSTOP);
        PressKey(VK_ESCAPE);
    });
    MessageBox(main, "Where to?", "");
    EXPECT_EQ(GetActiveWindow(), main);

    ShowWindow(CreateWindowEx(WS_EX_TOPMOST, "Plain", "Alarm", WS_POPUP | WS_CAPTION, 400, 200, 200, 100, main),
               SW_SHOW);
    MessageBox(main, "Where to?", "");
    EXPECT_EQ(GetActiveWindow(), main) << "not the alarm, although he has used that before";
}

TEST(Windows, WhoClosesAnAlarmBesideAFileChooserGoesOnThereAndNotInTheNextAlarm) {
    const HWND main = OpenWindow();
    HWND active = nullptr;
    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM) {
        if (message != WM_USER) return;
        HWND alarms[2];
        for (HWND& alarm : alarms) {
            alarm = CreateWindow("Plain", "Alarm", WS_POPUP | WS_CAPTION, 400, 200, 200, 100, main);
            ShowWindow(alarm, SW_SHOWNA);
        }
        SetActiveWindow(alarms[0]);
        DestroyWindow(alarms[0]);
        active = GetActiveWindow();
        EnterInFileDialog("schedule");
    };
    PostMessage(main, WM_USER);
    GetOpenFileName({.owner = main});
    EXPECT_EQ(active, main) << "for which the file chooser stands";
}

TEST(Windows, AFileChooserFreesItsWindowAlsoWhileAnotherWaitsForAnAnswer) {
    const HWND main = OpenWindow(), list = OpenWindow(WS_POPUP, main);
    bool isFree = false;
    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM) {
        if (message != WM_USER) return;
        WhenDialogOpens("MessageBox", [&](HWND) {
            EnterInFileDialog("schedule");
            isFree = RunUntil([&] { return IsWindowEnabled(main); }, 2000);
            PressKey(VK_ESCAPE);
        });
        MessageBox(list, "Delete all?", "");
    };
    SetActiveWindow(main);
    PostMessage(main, WM_USER);
    GetOpenFileName({.owner = main});
    EXPECT_TRUE(isFree);
}

TEST(Windows, WhoClosesANoticeWithTheMouseGoesOnWhereHeWasWriting) {
    const HWND main = OpenWindow(), letter = OpenWindow(WS_POPUP, main);
    HWND notice = nullptr;
    WhenDialogOpens("MessageBox", [&](HWND box) { notice = box; });
    OpenNotice(main, "The bridge is closed", MB_ICONEXCLAMATION);
    EXPECT_EQ(GetActiveWindow(), letter);
    ClickItem(notice, IDOK);
    EXPECT_FALSE(IsWindowVisible(notice));
    EXPECT_EQ(GetActiveWindow(), letter);
}

// What only a window manager can show. Without one these are skipped.
class Desktop : public testing::Test {
protected:
    void SetUp() override {
        if (std::getenv("QT_QPA_PLATFORM") == std::string("offscreen")) GTEST_SKIP() << "needs a screen";
        gOnMessage = [this](HWND window, UINT message, WPARAM, LPARAM) {
            if (message == WM_MOUSEMOVE) underPointer = window;
        };
        main = OpenWindow();
        for (int turn = 0; turn < 2; ++turn) Settle();  // the first number may be that of the test before
    }

    // The window manager works in order: once it has another number of desktops, it has done all that came before. The
    // program may still answer to that.
    static void Settle() {
        static int turn = 0;
        const std::string count = std::to_string(5 + turn++ % 2);
        const std::string change = "xdotool set_num_desktops " + count + " sleep 0.01 get_num_desktops";
        const auto receive = [] { RunUntil([] { return false; }, 50); };
        receive();
        ASSERT_EQ(std::system(("until [ $(" + change + ") = " + count + " ]; do :; done").c_str()), 0);
        receive();
    }

    static bool IsQuestionActive() {
        return std::system("[ \"$(xdotool getwindowfocus getwindowname)\" = Question ]") == 0;
    }

    HWND main = nullptr, underPointer = nullptr;
};

TEST_F(Desktop, AClosedDialogGivesTheKeyboardBackToItsOwnerAndNotToAnAlarm) {
    for (int turn = 0; turn < 5; ++turn) {
        HWND alarm = nullptr;
        WhenDialogOpens("MessageBox", [&](HWND box) {
            Settle();
            alarm = CreateWindow("Plain", "Alarm", WS_POPUP | WS_CAPTION, 400, 50, 200, 100, main);
            ShowWindow(alarm, SW_SHOWNA);
            Settle();
            EXPECT_TRUE(RunUntil([&] { return GetActiveWindow() == box; }));
            PressKey(VK_ESCAPE);
        });
        MessageBox(main, "Where to?", "");
        Settle();
        EXPECT_TRUE(RunUntil([&] { return GetActiveWindow() == main; }));
        DestroyWindow(alarm);
        Settle();
    }
}

TEST_F(Desktop, WhoClosesAWindowGoesOnInTheOneFromWhichHeHasOpenedIt) {
    const HWND panel = OpenWindow(WS_POPUP | WS_CAPTION, main);
    for (const bool hides : {true, false}) {
        Settle();
        const HWND page = OpenWindow(WS_POPUP | WS_CAPTION, main);
        Settle();
        EXPECT_EQ(GetActiveWindow(), page);
        hides ? void(ShowWindow(page, SW_HIDE)) : void(DestroyWindow(page));
        Settle();
        EXPECT_EQ(GetActiveWindow(), panel);
    }
}

TEST_F(Desktop, WhoTurnsToAWindowThatWaitsForAQuestionSeesThatHisKeysGoToTheQuestion) {
    WhenDialogOpens("MessageBox", [&](HWND) {
        Settle();
        SetForegroundWindow(main);
        Settle();
        EXPECT_TRUE(RunUntil(IsQuestionActive));
        PressKey(VK_ESCAPE);
    });
    MessageBox(main, "Delete all?", "Question");
}

TEST_F(Desktop, AQuestionThatAMenuOpensHasTheKeyboard) {
    const HMENU bar = CreatePopupMenu(), edit = CreatePopupMenu();
    AppendMenu(bar, MF_POPUP, edit, "&Edit");
    AppendMenu(edit, MF_STRING, 7, "&Delete");
    SetMenu(main, bar);
    bool isActive = false, isTyped = false;
    gOnMessage = [&](HWND, UINT message, WPARAM wParam, LPARAM) {
        isTyped |= message == WM_KEYDOWN && wParam == 'Q';
        if (message != WM_COMMAND || LOWORD(wParam) != 7) return;
        WhenDialogOpens("MessageBox", [&](HWND) {
            isActive = RunUntil(IsQuestionActive);
            PressKey(VK_ESCAPE);
        });
        MessageBox(main, "Delete all?", "Question");
    };
    Settle();
    std::system("xdotool key alt+e sleep 0.5 key q key d &");
    EXPECT_TRUE(RunUntil([&] { return isActive; }));
    EXPECT_FALSE(isTyped) << "a letter without an item in the open menu";
}

TEST_F(Desktop, AQuestionWaitsForTheKeyboardUntilTheUserTurnsToTheProgram) {
    SetWindowText(main, "Main");
    ShowWindow(main, SW_MINIMIZE);
    RunUntil([] { return false; }, 1000);  // he works in another program
    WhenDialogOpens("MessageBox", [&](HWND) {
        Settle();
        EXPECT_FALSE(IsQuestionActive());
        std::system("xdotool search --name '^Main$' windowactivate");
        EXPECT_TRUE(RunUntil(IsQuestionActive));
        PressKey(VK_ESCAPE);
    });
    MessageBox(main, "Delete all?", "Question");
}

TEST_F(Desktop, WhileAnotherProgramHoldsBackWhatItHasCopiedOnlyTheNextKeysAndClicksWait) {
    const HWND text = CreateWindow("EDIT", "", WS_CHILD | WS_VISIBLE, 0, 0, 200, 30, main),
               next = CreateWindow("EDIT", "", WS_CHILD | WS_VISIBLE, 0, 40, 200, 30, main),
               send = CreateWindow("BUTTON", "", WS_CHILD | WS_VISIBLE, 0, 80, 200, 30, main);
    bool sent = false;
    gOnMessage = [&](HWND, UINT message, WPARAM wParam, LPARAM lParam) {
        sent |= message == WM_COMMAND && HIWORD(wParam) == BN_CLICKED && lParam == MessageArg(send).value;
    };
    const auto click = [](HWND control) {
        SetCursorPos(ScreenRectOf(control).left + 20, ScreenRectOf(control).top + 10);
        EXPECT_EQ(std::system("xdotool click 1"), 0);
        RunUntil([] { return false; }, 100);
    };
    SetFocus(text);
    Settle();
    ASSERT_EQ(std::system("echo copied | xclip -quiet -selection clipboard -i >log 2>&1 & echo $! >owner;"
                          "until [ \"$(xclip -selection clipboard -o 2>&1)\" = copied ]; do :; done;"
                          "kill -STOP $(cat owner)"),
              0);
    for (const UINT key : {'V', 'V'}) PressKey(key, MK_CONTROL);
    PressKey('Q');
    click(next);
    PressKey('R');
    EXPECT_EQ(GetWindowText(text), "");
    EXPECT_EQ(std::system("kill -CONT $(cat owner)"), 0);
    EXPECT_TRUE(RunUntil([&] { return GetWindowText(text) == "copiedq" && GetWindowText(next) == "r"; }));

    // Half a text is not sent.
    EXPECT_EQ(std::system("kill -STOP $(cat owner)"), 0);
    PressKey('V', MK_CONTROL);
    click(send);
    RunUntil([&] { return sent; }, 2500);
    EXPECT_FALSE(sent);
    EXPECT_EQ(std::system("kill -CONT $(cat owner); kill $(cat owner)"), 0);
    click(send);
    EXPECT_TRUE(sent);
}

TEST_F(Desktop, WhatComesByItselfHearsNoKeyBeforeItIsClickedWhenTheWindowManagerGivesItTheKeyboard) {
    int keys = 0;
    gOnMessage = [&](HWND, UINT message, WPARAM, LPARAM) { keys += message == WM_KEYDOWN; };
    ShowWindow(main, SW_MINIMIZE);
    Settle();
    for (const int command : {SW_SHOWNA, SW_SHOW}) {  // an alarm, a question
        const HWND news =
            CreateWindowEx(WS_EX_TOPMOST, "Plain", "News", WS_POPUP | WS_CAPTION, 400, 50, 200, 100, main);
        ShowWindow(news, command);
        RunUntil([] { return false; }, 2500);  // he works in another program, and closes it
        std::system("xdotool search --name '^News$' windowactivate");
        RunUntil([&] { return GetActiveWindow() == news; });
        Settle();
        keys = 0;
        PressKey(VK_ESCAPE);
        EXPECT_EQ(keys, 0) << command;
        Click(news, {5, 5});
        PressKey(VK_ESCAPE);
        EXPECT_EQ(keys, 1) << command;
        DestroyWindow(news);
    }
}

TEST_F(Desktop, ATopmostWindowStaysBelowTheWindowsThatItOwns) {
    const HWND list = OpenWindow(WS_POPUP | WS_CAPTION, main);
    MoveWindow(main, 50, 50, 700, 500);
    MoveWindow(list, 300, 200, 200, 100);
    for (const HWND place : {HWND_TOPMOST, HWND_NOTOPMOST}) {
        SetWindowPos(main, place, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
        Settle();
        SetCursorPos(100, 400);
        EXPECT_TRUE(RunUntil([&] { return underPointer == main; }));
        SetCursorPos(400, 250);
        EXPECT_TRUE(RunUntil([&] { return underPointer == list; }));
    }
}

// The window manager activates the window of the bar before the program hears of the click.
TEST_F(Desktop, AButtonOfAToolBarLeavesTheKeyboardInTheWindowThatHasIt) {
    const HWND bar = OpenWindow(WS_CHILD, main), letter = OpenWindow(WS_POPUP | WS_CAPTION, main);
    CreateWindow("BUTTON", "", WS_CHILD | WS_VISIBLE | BS_OWNERDRAW, 0, 0, 100, 40, bar);
    const HWND text = CreateWindow("EDIT", "", WS_CHILD | WS_VISIBLE, 0, 0, 100, 30, letter);
    MoveWindow(letter, 500, 400, 200, 100);
    SetFocus(text);
    Settle();
    bool clicked = false;
    gOnMessage = [&](HWND window, UINT message, WPARAM, LPARAM) { clicked |= window == bar && message == WM_COMMAND; };
    const RECT place = ScreenRectOf(bar);
    SetCursorPos(place.left + 20, place.top + 20);
    ASSERT_EQ(std::system("xdotool click 1"), 0);
    EXPECT_TRUE(RunUntil([&] { return clicked; }));
    Settle();
    EXPECT_TRUE(RunUntil([&] { return GetFocus() == text; }));
}

TEST_F(Desktop, AMaximisedWindowComesBackAsLargeAsItWas) {
    const auto fillsTheScreen = [&] {
        return IsZoomed(main) && RectWidth(ScreenRectOf(main)) == RectWidth(GetWorkArea());
    };
    ShowWindow(main, SW_MAXIMIZE);
    EXPECT_TRUE(RunUntil(fillsTheScreen));
    ShowWindow(main, SW_MINIMIZE);
    Settle();
    EXPECT_TRUE(RunUntil([&] { return IsIconic(main) && !GetForegroundWindow(); }));
    ShowWindow(main, SW_RESTORE);
    Settle();
    EXPECT_TRUE(RunUntil(fillsTheScreen));
}

// To some window managers, to be raised is to be activated.
TEST_F(Desktop, AnAlarmThatComesUpAgainLeavesTheKeyboardToWhoIsWriting) {
    SetWindowText(main, "Letter");
    const HWND alarm = CreateWindow("Plain", "Alarm", WS_POPUP | WS_CAPTION, 300, 200, 200, 100, main);
    for (int turn = 0; turn < 3; ++turn) {
        ShowWindow(alarm, SW_SHOWNA);
        SetWindowPos(alarm, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        Settle();
        EXPECT_EQ(std::system("[ \"$(xdotool getwindowfocus getwindowname)\" = Letter ]"), 0);
        EXPECT_EQ(GetActiveWindow(), main);
    }
}

constexpr char kIsSeen[] = "xdotool search --onlyvisible --name '^Alarm$' >/dev/null";

TEST_F(Desktop, AnAlarmIsSeenOnEveryWorkspaceAndThenGoesWithItsOwnerAgain) {
    const HWND alarm = CreateWindow("Plain", "Alarm", WS_POPUP | WS_CAPTION, 300, 200, 200, 100, main);
    for (const char* workspace : {"1", "2"}) {
        ASSERT_EQ(std::system((std::string("xdotool set_desktop ") + workspace).c_str()), 0);
        Settle();
        ShowWindow(alarm, SW_SHOWNA);
        Settle();
        EXPECT_EQ(std::system(kIsSeen), 0) << workspace;
    }
    ASSERT_EQ(std::system("xdotool set_desktop 0"), 0);
    Settle();
    SetForegroundWindow(main);
    Settle();
    EXPECT_EQ(std::system(kIsSeen), 0);
    EXPECT_EQ(GetActiveWindow(), main);
    ShowWindow(main, SW_MINIMIZE);
    Settle();
    EXPECT_NE(std::system(kIsSeen), 0);
}

TEST_F(Desktop, AnAlarmThatWasLeftOnAnotherWorkspaceIsSeenWhenThereIsNews) {
    const HWND alarm = CreateWindow("Plain", "Alarm", WS_POPUP | WS_CAPTION, 300, 200, 200, 100, main);
    ShowWindow(alarm, SW_SHOWNA);
    Settle();
    ASSERT_EQ(std::system("xdotool search --name '^Alarm$' set_desktop_for_window 1"), 0);
    Settle();
    ASSERT_NE(std::system(kIsSeen), 0);
    ShowWindow(alarm, SW_SHOWNA);
    Settle();
    EXPECT_EQ(std::system(kIsSeen), 0);
}

TEST_F(Desktop, AWindowThatCameAboveItsMinimisedOwnerStaysAboveItLater) {
    const HWND alarm = OpenWindow(WS_POPUP | WS_CAPTION, main);
    MoveWindow(main, 50, 50, 700, 500);
    MoveWindow(alarm, 300, 200, 200, 100);
    ShowWindow(main, SW_MINIMIZE);
    Settle();
    SetWindowPos(alarm, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    ShowWindow(alarm, SW_SHOWNA);
    Settle();
    ShowWindow(main, SW_RESTORE);
    Settle();
    SetWindowPos(alarm, HWND_NOTOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    Settle();
    BringWindowToTop(main);
    Settle();
    SetCursorPos(100, 400);
    EXPECT_TRUE(RunUntil([&] { return underPointer == main; }));
    SetCursorPos(400, 250);
    EXPECT_TRUE(RunUntil([&] { return underPointer == alarm; }));
}

TEST_F(Desktop, LettersAreEnlargedAsThoseOfOtherPrograms) {
    const RECT area = GetWorkArea();
    EXPECT_EQ(area, (RECT{0, 0, 1280, 800}));
}

}  // namespace
