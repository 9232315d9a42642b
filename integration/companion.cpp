// Opening and ending the conversation with the companion application, and what it is told first.
#include "integration/companion.h"

#include <utility>

#include "base/scan.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/switches.h"
#include "platform/dialog.h"
#include "platform/process.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

HCONV gCompanionConv = nullptr;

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

bool ConfirmExitWithPreview() {
    if (gCloseAllowed) return false;
    MessageBox(gMainWindow, "You must close the preview window before exiting the program", "", MB_ICONINFORMATION);
    return true;
}
