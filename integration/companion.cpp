// Opening and ending the conversation with the companion application, and what it is told first.
#include "integration/companion.h"

#include <algorithm>
#include <utility>

#include "base/scan.h"
#include "model/operator.h"
#include "model/options.h"
#include "platform/process.h"
#include "requests/dde/server.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/app.h"
#include "shell/view/messages.h"
#include "tracks/controls/controls.h"

namespace {

constexpr char kWindowTitle[] = "Kelvo - Microsoft Visual FoxPro";
constexpr int kActivateAllButton = 1063;

HCONV gCompanionConv = nullptr;

bool SendCompanionLogin() {
    return DdeExecute(ConnectCompanionDb(true), Format("PASSWORD %s, %s, %d", gUserName, gUserPassword, gUserLevel));
}

}  // namespace

bool SendSwitchText() {
    constexpr size_t kTextsSent = 16;
    std::string command = "SWITCHTEXT ";
    for (size_t i = 0; i < kTextsSent; ++i) command += (i > 0 ? "^" : "") + gSwitchTexts[i].text;
    return DdeExecute(ConnectCompanionDb(false), command);
}

void LaunchCompanionDb() {
    StartProgram("kelvo/kelvo.exe");
}

HCONV ConnectCompanionDb(bool report) {
    if (!gCompanionEnabled) return nullptr;
    if (IsDdeConnected(gCompanionConv)) return gCompanionConv;
    DdeDisconnect(gCompanionConv);
    gCompanionConv = DdeConnect(gDdeInstance, kCompanionService, "Kelvo");
    if (!gCompanionConv && report)
        PostIncomingMessage("The Kelvo Manager Application is not running!!", kTransientMessage);
    return gCompanionConv;
}

void CompanionDbConnected() {
    const std::vector<HWND> windows = TopLevelWindows();
    const auto found = std::ranges::find(windows, kWindowTitle, GetWindowText);
    if (found == windows.end()) return PostIncomingMessage("Kelvo registered, but he's not there", kTransientMessage);
    gCompanionWindow = *found;
    PostIncomingMessage("Kelvo Database is running!!!!", kTransientMessage);
    ShowWindow(gMainWindow, SW_SHOW);
    RedrawMap();
    SetActiveWindow(gMainWindow);

    SendCompanionLogin();
    SendDateFormatToCompanionDb(gDateLetter);
    SendSwitchText();
    if (gAutoActivateUnits == kOptionOn) {
        CheckCommand(kCmdAutoActivate, true);
        PostMessage(gTrackControlsWindow, WM_COMMAND, kActivateAllButton);
    }
    ReturnAllCompanionCommands();
}

void DisconnectCompanionDb() {
    DdeDisconnect(std::exchange(gCompanionConv, nullptr));
    gCompanionWindow = nullptr;
    RedrawMap();
}

int CloseCompanionDb() {
    const DdeAnswer answer = DdeRequest(gCompanionConv, "CLOSE");
    int closes = !answer;
    if (answer) Scan(*answer, "%d", closes);
    return closes;
}

bool SendDateFormatToCompanionDb(char dateLetter) {
    return DdeExecute(ConnectCompanionDb(false),
                      Format("DATE %c %2d %c %d", dateLetter, gTimeZoneOffset, gDistanceUnit, gTimeDisplayFlags));
}
