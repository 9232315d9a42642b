// Starts the program: options, main window, ports, plug-ins, log-in; and ends it.
#include "app/startup.h"

#include <optional>

#include "app/events.h"
#include "app/settings.h"
#include "app/window_procedure.h"
#include "base/scan.h"
#include "gateway/login.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/primitives.h"
#include "mapobjects/places/landmarks.h"
#include "model/lifetime.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/process.h"
#include "platform/resource.h"
#include "platform/types.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/toggles.h"
#include "shell/settings/record.h"
#include "shell/startup/about.h"
#include "shell/startup/config.h"
#include "shell/startup/message_loop.h"
#include "shell/ui/colours.h"
#include "shell/view/map_view.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/controls.h"

namespace {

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

// Two programs in one folder would overwrite each other's files.
std::optional<FileLock> gFolderLock;

}  // namespace

bool StartApplication() {
    gStartFolder = GetCurrentDirectory();
    LoadStartupConfig();
    if (!gFolderLock.emplace("ktz.lock")) {
        MessageBox(nullptr, Translate("The program is already running in this data folder."), kProductTitle,
                   MB_ICONEXCLAMATION);
        return false;
    }
    if (!IsFolderWritable(gStartFolder)) {
        const std::string text = Translate(
            "The program cannot write in its data folder %s. It keeps nothing, and some alarms will not be raised.");
        MessageBox(nullptr, Format(text, gStartFolder), kProductTitle, MB_ICONEXCLAMATION);
    }
    InitOptions();
    InitCustomColours();
    BelongsToOperator{gCustomColours};
    CreateMapPens();
    SetMapYieldHook(PollAbortKeyWhenSlow);
    RegisterToggles();
    LoadLandmarkTypes();

    gWindowTitleBase = Format("%s%.3lf", kProductTitle, kProgramVersion);
    if (!CreateMainWindow()) return false;
    ShowLoginInMenu();
    ShowWindow(gMainWindow, SW_SHOWMAXIMIZED);
    ShowMarkedPlace();
    ShowFirstMapIfNoneIsInView();
    gAccelerators = LoadAccelerators("MapAcc");
    FinishStart();
    UpdateWindow(gMainWindow);
    gSettingsChanged = 0;
    KeepFirstSettings();

    gStartupLogin = 1;
    PostCommand(kCmdConnect);
    if (gAutoActivateUnits == kOptionOn) PostMessage(gTrackControlsWindow, WM_COMMAND, kActivateAllButton.id);
    return true;
}

void StopApplication() {
    SetCurrentDirectory(gStartFolder);
    OnShutdown();
    DeleteMapPens();
    UnregisterClass(kMainWindowClass);
    gFolderLock.reset();
}
