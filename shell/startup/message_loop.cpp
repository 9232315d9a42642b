// The message loop of the whole program.
#include "shell/startup/message_loop.h"

#include "platform/dialog.h"
#include "platform/menu.h"
#include "platform/sound.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/notes.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"

namespace {

// The arrow keys pan the map, unless the operator is in a list or a field of a docked panel.
bool IsArrowKeyInPanel(const MSG& message) {
    return message.message == WM_KEYDOWN && message.wParam >= VK_LEFT && message.wParam <= VK_DOWN &&
           message.hwnd != gMainWindow && IsChild(gMainWindow, message.hwnd);
}

// Copying there means the text. The others would change the map under the hands of somebody who types.
bool IsForTextField(const MSG& message) {
    const bool letter = message.wParam >= 'A' && message.wParam <= 'Z';
    return message.message == WM_KEYDOWN && letter && GetClassName(message.hwnd) == "EDIT" &&
           GetKeyState(VK_SHIFT) >= 0;
}

// From wherever the keyboard is: a window in which the operator writes must not be closed instead.
bool GivesUpDrawing(const MSG& message) {
    return message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE && IsMouseToolWaiting() &&
           IsWindowEnabled(gMainWindow);
}

}  // namespace

void HandleMessage(MSG& message) {
    if (message.message == WM_KEYDOWN) DismissTips();
    if (GivesUpDrawing(message)) return GiveUpMouseTool();
    const HWND active = GetActiveWindow();
    if (active != gMainWindow && IsDialogMessage(active, &message)) {
        if (active == gAlarmUserWindow && message.message == WM_KEYDOWN) CloseAlarmUserWindow();
    } else if (IsArrowKeyInPanel(message) || IsForTextField(message) ||
               !TranslateAccelerator(gMainWindow, gAccelerators, &message)) {
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

int RunMessageLoop() {
    MSG message{};
    while (GetMessage(&message)) HandleMessage(message);
    return static_cast<int>(message.wParam);
}

int PollAbortKey() {
    MSG message;
    const auto findKey = [&](UINT flags) { return PeekMessage(&message, gMainWindow, WM_KEYDOWN, WM_KEYLAST, flags); };
    // What is typed into another window, or into a field of a panel, belongs there.
    if (!findKey(PM_NOREMOVE) || message.hwnd != gMainWindow) return 0;
    findKey(PM_REMOVE);
    if (message.wParam != VK_ESCAPE && message.wParam != VK_SPACE) return 0;
    MessageBeep();
    return message.wParam == VK_ESCAPE ? 2 : 1;
}
