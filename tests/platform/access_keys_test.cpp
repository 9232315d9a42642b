// Alt with a marked letter, in dialogs and on the menu bar.
#include <gtest/gtest.h>

#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "tests/support/program.h"

namespace {

constexpr int kName = 101, kLoud = 102, kLocked = 103, kSend = 104, kSave = 105, kCancel = 106;
constexpr const char* kScript = R"(
LETTERS DIALOGEX 0, 0, 200, 80
STYLE WS_POPUP | WS_CAPTION | WS_VISIBLE
BEGIN
    PUSHBUTTON "&Send", 104, 7, 60, 50, 14
    PUSHBUTTON "&Save", 105, 60, 60, 50, 14
    PUSHBUTTON "Cance&l", 106, 113, 60, 50, 14
    LTEXT "Name:", -1, 7, 9, 35, 8
    EDITTEXT 101, 45, 7, 90, 12
    AUTOCHECKBOX "Loud", 102, 7, 23, 90, 10
    LTEXT "Loc&ked:", -1, 7, 39, 35, 8
    EDITTEXT 103, 45, 37, 90, 12, WS_DISABLED
END
)";

std::vector<int> gPressed;

HWND OpenLetters() {
    EXPECT_TRUE(AddResourceScript(kScript).empty());
    return CreateDialogParam("LETTERS", nullptr, [](HWND, UINT message, WPARAM wParam, LPARAM) -> INT_PTR {
        if (message == WM_COMMAND && LOWORD(wParam) >= kSend) gPressed.push_back(LOWORD(wParam));
        return message == WM_INITDIALOG;
    });
}

TEST(AccessKeys, ReachTheControlsOfADialog) {
    const HWND dialog = OpenLetters();
    const std::pair<UINT, int> focusAfter[] = {{'N', kName}, {'K', kName}, {'X', kName}, {'O', kLoud},
                                               {'S', kSend}, {'S', kSave}, {'S', kSend}, {'L', kCancel}};
    for (const auto& [key, id] : focusAfter) {
        PressKey(key, MK_ALT);
        EXPECT_EQ(GetDlgCtrlID(GetFocus()), id) << char(key);
    }
    EXPECT_TRUE(IsDlgButtonChecked(dialog, kLoud));
    EXPECT_EQ(GetDlgItemText(dialog, kLoud), "Loud");  // it was given the first letter that is free
    EXPECT_EQ(GetDlgItemText(dialog, kName) + GetDlgItemText(dialog, kLocked), "");
    EXPECT_EQ(gPressed, std::vector{kCancel});
    PressKey('L');
    EXPECT_EQ(gPressed.size(), 1u) << "without Alt a letter presses nothing";
}

TEST(AccessKeys, AHebrewTextGetsALetterOfItsOwn) {
    SetHebrewInterface(true);
    const HWND dialog = OpenLetters();
    EXPECT_EQ(GetDlgItemText(dialog, kCancel), "&" + Translate("Cancel"));
    PressKey('C', MK_ALT);  // the key of its first letter, Bet
    EXPECT_EQ(gPressed, std::vector{kCancel});
}

TEST(AccessKeys, OpenAMenuWhoseItemsHaveLettersToo) {
    RunningProgram program;
    bool chosen = false;
    SetCommand(kCmdAbout, [&] { chosen = true; });
    PressKey('H', MK_ALT);
    PressKey('A');
    EXPECT_TRUE(RunUntil([&] { return chosen; }));
}

TEST(AccessKeys, AltAloneAndF10OpenTheFirstMenu) {
    RunningProgram program;
    int chosen = 0;
    SetCommand(kCmdExit, [&] { ++chosen; });
    for (const UINT key : {VK_F10, VK_MENU}) {
        PressKey(key);
        PressKey('X');
    }
    EXPECT_TRUE(RunUntil([&] { return chosen == 2; }));
}

TEST(AccessKeys, AltAloneLeavesTheKeyboardToAField) {
    RunningProgram program;
    bool isEnded = false;
    SetCommand(kCmdExit, [&] { isEnded = true; });
    const HWND field = CreateWindow("EDIT", "", WS_CHILD | WS_VISIBLE, 0, 0, 90, 20, gMainWindow, 1);
    SetFocus(field);
    PressKey(VK_MENU);  // all that is seen of Alt+Shift where the desktop keeps the Shift
    InjectText("exit");
    PumpMessages();
    EXPECT_EQ(GetWindowText(field), "exit");
    EXPECT_FALSE(isEnded);
}

}  // namespace
