// The main window's procedure: its creation and end, its timers, and the messages that subsystems send it.
#include "shell/main_window/main_window.h"

#include <map>
#include <utility>

#include "integration/clients/reports.h"
#include "integration/dde/companion.h"
#include "integration/dde/server.h"
#include "mapobjects/places/overlays.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/steps.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/map_input.h"
#include "shell/main_window/paint_layers.h"
#include "shell/main_window/toggles.h"
#include "shell/startup/app.h"
#include "shell/ui/port_lamps.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/disc_watch.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"
#include "shell/view/messages.h"
#include "tracks/panel_layout.h"
#include "tracks/replay/replay.h"

namespace {

constexpr UINT kTickMilliseconds = 50;
constexpr DWORD kSocketEventWindow = 100;  // milliseconds after a tick in which socket events are handled at once
constexpr POINT kSmallestWindow{960, 540};
constexpr int kTitleBarRoom = 32;  // the frame lies outside the window's rectangle

enum Text {
    kFontFaceText = 300,
    kLoadingShieldsText = 685,
    kLoadingSymbolsText = 686,
    kLoadingLayersText = 687,
    kLoadedText = 690,
    kLoadingMapsText = 699,
};

std::map<UINT, std::function<void(WPARAM, LPARAM)>> messageHandlers;
std::vector<std::pair<WPARAM, LPARAM>> lateSocketEvents;
DWORD lastTick = 0;
RECT laidOutFor{};  // empty until the panels exist

// Timers and sockets open their files by plain names, wherever the operator's work has left the current folder.
class InDataFolder {
public:
    InDataFolder() {
        if (before_ != gStartFolder) SetCurrentDirectory(gStartFolder);
    }
    ~InDataFolder() {
        if (before_ != gStartFolder) SetCurrentDirectory(before_);
    }

private:
    const std::string before_ = GetCurrentDirectory();
};

bool CallMessageHandler(UINT message, WPARAM wParam, LPARAM lParam) {
    const auto row = messageHandlers.find(message);
    if (row == messageHandlers.end()) return false;
    const InDataFolder folder;
    row->second(wParam, lParam);
    return true;
}

// A socket reports each event once, so one that comes out of the tick's rhythm waits for the next tick.
void OnSocketEvent(WPARAM socket, LPARAM event) {
    if (GetTickCount() - lastTick > kSocketEventWindow || !lateSocketEvents.empty()) {
        lateSocketEvents.emplace_back(socket, event);
    } else {
        CallMessageHandler(kMsgSocketEvent, socket, event);
    }
}

void Tick() {
    lastTick = GetTickCount();
    for (const auto& [socket, event] : std::exchange(lateSocketEvents, {})) {
        CallMessageHandler(kMsgSocketEvent, socket, event);
    }
    RunSteps<TickStep>();
    WatchMapDiscs();
    WatchPortLamps();
    WatchRestingPointer();
}

void OnTimer(int id) {
    const InDataFolder folder;
    RedrawPendingOverlays();
    switch (id) {
        case kTickTimer: Tick(); break;
        case kSecondTimer: RunSteps<SecondStep>(); break;
        case kAlarmUserTimer: CloseAlarmUserWindow(); break;
        default:
            if (id >= 0) ReplayTick(id);
    }
}

void LayOutIfResized() {
    RECT client{};
    GetClientRect(gMainWindow, &client);
    if (IsIconic(gMainWindow) || IsRectEmpty(&laidOutFor) || IsRectEmpty(&client) || client == laidOutFor) return;
    laidOutFor = client;
    LayoutMapPanels();
}

void Exit(bool ask) {
    static bool leaving = false;  // the log-out waits for the server, and messages go on meanwhile
    if (leaving || ConfirmExitWithPreview()) return;
    leaving = true;
    const bool sure = !ask || (gUserLevel != kSupervisorLevel && gUserLevel != kServerLevel) ||
                      MessageBox(gMainWindow, Translate("Close this client?"), "Exit Confirmation!!!!",
                                 MB_YESNO | MB_ICONQUESTION) == IDYES;
    if (sure && CloseCompanionDb() != 0) {
        RunStep(QuitStep::LogOut);
        QuitApplication();
    }
    leaving = false;
}

void OnDestroy() {
    FreeOffscreen();
    FreeKeptObjects();
    FreeMapLists();
    gMainWindow = gStatusLine = nullptr;
    laidOutFor = {};
    PostQuitMessage(0);
}

void LoadMapData() {
    OpenProgressDialog(gMainWindow);
    ShowProgressPercent(LoadResString(kLoadingMapsText), 0);
    LoadVectorMapList();
    LoadRasterMapList();
    ShowProgressPercent(LoadResString(kLoadingShieldsText), 10);
    RunSteps(LoadStep::RoadShields, LoadStep::StopMark);
    ShowProgressPercent(LoadResString(kLoadingSymbolsText), 20);
    RunSteps(LoadStep::PlaceTags, LoadStep::SymbolLibraries);
    ShowProgressPercent(LoadResString(kLoadingLayersText), 30);
    RunSteps(LoadStep::ClientObjects, LoadStep::PortLines);
    ShowProgressPercent(LoadResString(kLoadedText), 100);
    CloseProgressDialog();
}

void CreatePanels() {
    GetClientRect(gMainWindow, &laidOutFor);
    gViewWidth = laidOutFor.right;
    gViewHeight = laidOutFor.bottom - kStatusLineHeight;
    gStatusLine = CreateWindowEx(gHebrew ? WS_EX_RTLREADING : 0, "EDIT", "", WS_CHILD | WS_VISIBLE | ES_READONLY, 0,
                                 gViewHeight, gViewWidth, kStatusLineHeight, gMainWindow);
    CreateToolBar();
    SetMapScale(gMapScale);
    RunStep(StartStep::CreatePanels);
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
    LoadEdgePanCursors();
    LoadMapData();
    CreatePanels();
    ShowOptionsInMenu();

    lastTick = GetTickCount();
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
        case kMsgSocketEvent: OnSocketEvent(wParam, lParam); return 0;
        case kMsgExitRequest: Exit(true); return 0;
        case kMsgExitNow: Exit(false); return 0;
    }
    if (HandleMapInput(message, wParam, lParam)) return message == WM_SETCURSOR;
    if (CallMessageHandler(message, wParam, lParam)) return 0;
    return DefWindowProc(window, message, wParam, lParam);
}

void SetMessageHandler(UINT message, std::function<void(WPARAM, LPARAM)> handler) {
    messageHandlers[message] = std::move(handler);
}

void RedrawTracks() {
    InvalidateRect(gMainWindow, nullptr, false);
}

void RedrawMap() {
    gMapRedrawFlags |= kObjectsChanged;
    RedrawTracks();
}

void RedrawBaseMap() {
    gMapRedrawFlags |= kBaseMapChanged;
    RedrawMap();
}

void QuitApplication() {
    BroadcastDbMessage("$O\r\n");
    RunSteps(QuitStep::DisconnectCompanionDb, QuitStep::CloseObjectTables);
    DestroyWindow(gMainWindow);
}
