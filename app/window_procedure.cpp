// Makes the main window and hands its messages on: timers, sockets, size, mouse, leaving.
#include "app/window_procedure.h"

#include <utility>

#include "app/events.h"
#include "app/map_input.h"
#include "gateway/login.h"
#include "integration/companion.h"
#include "mapobjects/places/overlays.h"
#include "model/language.h"
#include "model/operator.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/socket.h"
#include "platform/window.h"
#include "routes/editor/editor.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/main_window/toggles.h"
#include "shell/startup/config.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/panel_layout.h"
#include "tracks/replay/replay.h"

namespace {

constexpr UINT kTickMilliseconds = 50;
constexpr DWORD kSocketEventWindow = 100;  // milliseconds after a tick in which socket events are handled at once
constexpr POINT kSmallestWindow{960, 540};
constexpr int kTitleBarRoom = 32;  // the frame lies outside the window's rectangle

constexpr int kFontFaceText = 300;

std::vector<std::pair<WPARAM, LPARAM>> gLateSocketEvents;
DWORD gLastTick = 0;
RECT gLaidOutFor{};  // empty until the panels exist

// A socket reports each event once, so one that comes out of the tick's rhythm waits for the next tick.
void TakeSocketEvent(WPARAM socket, LPARAM event) {
    if (GetTickCount() - gLastTick > kSocketEventWindow || !gLateSocketEvents.empty()) {
        gLateSocketEvents.emplace_back(socket, event);
    } else {
        const InDataFolder folder;
        OnSocket(static_cast<int>(socket), WSAGETSELECTEVENT(event));
    }
}

void Tick() {
    gLastTick = GetTickCount();
    for (const auto& [socket, event] : std::exchange(gLateSocketEvents, {})) {
        OnSocket(static_cast<int>(socket), WSAGETSELECTEVENT(event));
    }
    OnTick();
    WatchRestingPointer();
}

void OnTimer(int id) {
    const InDataFolder folder;
    RedrawPendingOverlays();
    switch (id) {
        case kTickTimer: Tick(); break;
        case kSecondTimer: OnSecond(); break;
        case kAlarmUserTimer: CloseAlarmUserWindow(); break;
        default:
            if (id >= 0) ReplayTick(id);
    }
}

void LayOutIfResized() {
    RECT client{};
    GetClientRect(gMainWindow, &client);
    if (IsIconic(gMainWindow) || IsRectEmpty(&gLaidOutFor) || IsRectEmpty(&client) || client == gLaidOutFor) return;
    gLaidOutFor = client;
    LayoutMapPanels();
}

bool MayExit() {
    const bool isSupervisor = gUserLevel == kSupervisorLevel || gUserLevel == kServerLevel;
    return !ConfirmExitWithPreview() &&
           (!isSupervisor || MessageBox(gMainWindow, Translate("Close this client?"), "Exit Confirmation!!!!",
                                        MB_YESNO | MB_ICONQUESTION) == IDYES) &&
           MayDiscardRoute();
}

void Exit(bool ask) {
    static bool leaving = false, mustLeave = false;  // messages go on during a question and the log-out
    mustLeave |= !ask;
    if (std::exchange(leaving, true)) return;
    const bool sure = !ask || MayExit();
    if ((sure || mustLeave) && CloseCompanionDb() != 0 && LogoutFromGateway()) QuitApplication();
    leaving = mustLeave = false;
}

void OnDestroy() {
    FreeOffscreen();
    FreeKeptObjects();
    FreeMapLists();
    gMainWindow = gStatusLine = nullptr;
    gLaidOutFor = {};
    PostQuitMessage(0);
}

void CreatePanels() {
    GetClientRect(gMainWindow, &gLaidOutFor);
    gViewWidth = gLaidOutFor.right;
    gViewHeight = gLaidOutFor.bottom - kStatusLineHeight;
    gStatusLine = CreateWindowEx(gHebrew ? WS_EX_RTLREADING : 0, "EDIT", "", WS_CHILD | WS_VISIBLE | ES_READONLY, 0,
                                 gViewHeight, gViewWidth, kStatusLineHeight, gMainWindow);
    CreateToolBar();
    SetMapScale(gMapScale);
    CreateTrackPanels();
    LayoutMapPanels();
}

HICON ProgramIcon() {
    const size_t dot = gLogoName.find('.');
    const HICON logo = dot == std::string::npos ? nullptr : LoadIconFile(gLogoName.substr(0, dot) + ".ico");
    return logo ? logo : LoadIcon("VQXMapIco");
}

}  // namespace

bool CreateMainWindow() {
    const WNDCLASS windowClass{.style = CS_DBLCLKS,
                               .lpfnWndProc = MapWndProc,
                               .hIcon = ProgramIcon(),
                               .lpszMenuName = "MapMenuClient",
                               .lpszClassName = kMainWindowClass};
    if (!RegisterClass(&windowClass)) return false;

    RECT area = GetWorkArea();
    area.top += kTitleBarRoom;
    constexpr DWORD kStyle = WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN;
    gMainWindow = CreateWindow(kMainWindowClass, gWindowTitleBase, kStyle, area.left, area.top, RectWidth(area),
                               RectHeight(area), nullptr);
    if (!gMainWindow) return false;

    if (const std::string face = LoadResString(kFontFaceText); !face.empty()) gMapFontFace = face;
    SetCommand(kCmdExit, [] { PostMessage(gMainWindow, kMsgExitRequest); });
    SetCommand(kCmdDisconnect, [] {
        if (MayDiscardRoute() && LogoutFromGateway() && gRouteEdit.changed) DiscardRoute();
    });
    LoadEdgePanCursors();
    LoadMapData();
    CreatePanels();
    ShowOptionsInMenu();

    gLastTick = GetTickCount();
    SetTimer(gMainWindow, kTickTimer, kTickMilliseconds);
    SetTimer(gMainWindow, kSecondTimer, 1000);
    return true;
}

LRESULT MapWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_TIMER: OnTimer(static_cast<int>(wParam)); return 0;
        case WM_PAINT: PaintMainWindow(); return 0;
        case WM_COMMAND: RunCommand(LOWORD(wParam)); return 0;
        case WM_SIZE: LayOutIfResized(); return 0;
        case WM_GETMINMAXINFO: reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = kSmallestWindow; return 0;
        case WM_QUERYENDSESSION: return 0;
        case WM_CLOSE: PostMessage(window, kMsgExitRequest); return 0;
        case WM_DESTROY: OnDestroy(); return 0;
        case kMsgIncomingText: ShowPostedText(static_cast<unsigned>(wParam), lParam); return 0;
        case kMsgSocketEvent: TakeSocketEvent(wParam, lParam); return 0;
        case kMsgExitRequest: Exit(true); return 0;
        case kMsgExitNow: Exit(false); return 0;
        case kMsgQuit:
            OnQuit();
            DestroyWindow(window);
            return 0;
    }
    if (HandleMapInput(message, wParam, lParam)) return message == WM_SETCURSOR;
    if (CallMessageHandler(message, wParam, lParam)) return 0;
    return DefWindowProc(window, message, wParam, lParam);
}
