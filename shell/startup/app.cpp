// Start-up, the message loop and shutdown, in their order.
#include "shell/startup/app.h"

#include "base/scan.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/primitives.h"
#include "mapobjects/places/landmarks.h"
#include "mapobjects/places/location_text.h"
#include "model/steps.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "platform/sound.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/map_input.h"
#include "shell/main_window/toggles.h"
#include "shell/view/messages.h"
#include "tracks/controls/controls.h"

namespace {

constexpr int kActivateAllButton = 1063;

HACCEL accelerators{};
HCURSOR cursorBeforeWait{};

// Looking for Esc swallows what the operator types, so only a drawing that takes noticeably long does it.
int PollAbortKeyWhenSlow() {
    constexpr DWORD kPauseBetweenDrawings = 100, kNoticeable = 300;
    static DWORD began = 0, lastAsked = 0;
    const DWORD now = GetTickCount();
    if (now == lastAsked) return 0;
    if (now - lastAsked > kPauseBetweenDrawings) began = now;
    lastAsked = now;
    return now - began >= kNoticeable ? PollAbortKey() : 0;
}

void InitCustomColours() {
    gCustomColours = {RGB(0, 0, 0),     RGB(255, 255, 255), RGB(255, 0, 0),   RGB(0, 255, 0),
                      RGB(0, 0, 255),   RGB(255, 255, 0),   RGB(0, 255, 255), RGB(255, 0, 255),
                      RGB(128, 0, 0),   RGB(0, 128, 0),     RGB(0, 0, 128),   RGB(128, 128, 128),
                      RGB(128, 128, 0), RGB(0, 128, 128),   RGB(128, 0, 128), RGB(164, 164, 164)};
    for (COLORREF& colour : gCustomColours) colour = PaletteColor(NearestPaletteIndex(colour));
}

void GreyCommandsUntilLogin() {
    EnableSubMenuOf(kCmdSaveObjects, false);
    EnableSubMenuOf(kCmdNewAlertRegion, false);
    for (int command :
         {kCmdValidIps, kCmdDisconnect, kCmdSaveOnServer, kCmdGatewayTalk, kCmdChangePassword, kCmdAccounts}) {
        EnableCommand(command, false);
    }
}

// The arrow keys pan the map, unless the operator is in a list or a field of a docked panel.
bool IsArrowKeyInPanel(const MSG& message) {
    return message.message == WM_KEYDOWN && message.wParam >= VK_LEFT && message.wParam <= VK_DOWN &&
           message.hwnd != gMainWindow && IsChild(gMainWindow, message.hwnd);
}

}  // namespace

bool StartApplication() {
    gStartFolder = GetCurrentDirectory();
    LoadStartupConfig();
    InitOptions();
    InitCustomColours();
    CreateMapPens();
    SetMapYieldHook(PollAbortKeyWhenSlow);
    RegisterToggles();
    LoadLandmarkTypes();

    gWindowTitleBase = Format("%s%.3lf", kProductTitle, kProgramVersion);
    if (!CreateMainWindow()) return false;
    GreyCommandsUntilLogin();
    ShowWindow(gMainWindow, SW_SHOWMAXIMIZED);
    UpdateLocationBox();
    accelerators = LoadAccelerators("MapAcc");
    RunSteps(StartStep::ShowTextLabels, StartStep::CreateTooltip);
    UpdateWindow(gMainWindow);
    gSettingsChanged = 0;

    gStartupLogin = 1;
    PostCommand(kCmdConnect);
    if (gAutoActivateUnits == kOptionOn) PostMessage(gTrackControlsWindow, WM_COMMAND, kActivateAllButton);
    return true;
}

void HandleMessage(MSG& message) {
    if (message.message == WM_KEYDOWN) DismissTips();
    const HWND active = GetActiveWindow();
    if (active != gMainWindow && IsDialogMessage(active, &message)) {
        if (active == gAlarmUserWindow && message.message == WM_KEYDOWN) CloseAlarmUserWindow();
    } else if (IsArrowKeyInPanel(message) || !TranslateAccelerator(gMainWindow, accelerators, &message)) {
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

int RunMessageLoop() {
    MSG message{};
    while (GetMessage(&message)) HandleMessage(message);
    return static_cast<int>(message.wParam);
}

void StopApplication() {
    SetCurrentDirectory(gStartFolder);
    RunSteps<ShutdownStep>();
    DeleteMapPens();
    UnregisterClass(kMainWindowClass);
}

int PollAbortKey() {
    MSG message;
    if (!PeekMessage(&message, nullptr, WM_KEYDOWN, WM_KEYLAST, PM_REMOVE)) return 0;
    if (message.wParam != VK_ESCAPE && message.wParam != VK_SPACE) return 0;
    MessageBeep();
    return message.wParam == VK_ESCAPE ? 2 : 1;
}

void ShowWaitCursor() {
    const HCURSOR wait = LoadCursor(IDC_WAIT);
    const HCURSOR before = SetCursor(wait);
    if (before != wait) cursorBeforeWait = before;
}

void HideWaitCursor() {
    SetCursor(cursorBeforeWait ? cursorBeforeWait : LoadCursor(IDC_ARROW));
    cursorBeforeWait = nullptr;
}

std::string FormatDateTime(int a, int b, int year, int hour, int minute, int seconds) {
    constexpr char kForm[] = "%02d/%02d/%02d %02d:%02d:%02d";
    return gDateOrderAmerican ? Format(kForm, a, b, year % 100, hour, minute, seconds)
                              : Format(kForm, year % 100, a, b, hour, minute, seconds);
}
