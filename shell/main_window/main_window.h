// The main window and the messages that the subsystems send it.
#pragma once

#include <functional>
#include <string>

#include "platform/messages.h"

inline constexpr char kMainWindowClass[] = "MapWClass";
inline constexpr int kStatusLineHeight = 22;

inline HWND gMainWindow{};
inline std::string gWindowTitleBase;  // its caption, which others extend
inline HWND gStatusLine{};            // the read-only line at the bottom that says where the marked point is

inline constexpr UINT kMsgIncomingText = WM_USER + 101;       // see PostIncomingMessage
inline constexpr UINT kMsgDisableAutoAnswer = WM_USER + 109;  // wParam: port
inline constexpr UINT kMsgToolResult = WM_USER + 113;         // wParam: shape letter; lParam: its points
inline constexpr UINT kMsgExitRequest = WM_USER + 116;
inline constexpr UINT kMsgSocketEvent = WM_USER + 118;  // gateway and unit sockets; wParam: socket; lParam: event
inline constexpr UINT kMsgDbClientData = WM_USER + 119;
inline constexpr UINT kMsgDbClientAccept = WM_USER + 120;
inline constexpr UINT kMsgUnitNotice = WM_USER + 121;  // wParam: track; lParam: text of three fields
inline constexpr UINT kMsgOpenLocalSocket = WM_USER + 125;
inline constexpr UINT kMsgHistoryInRect = WM_USER + 129;  // lParam: two corners
inline constexpr UINT kMsgExitNow = WM_USER + 133;
inline constexpr UINT kMsgQuit = WM_USER + 134;  // see QuitApplication

// Makes a subsystem the receiver of one of these messages. It is called with the data folder as the current folder.
void SetMessageHandler(UINT message, std::function<void(WPARAM, LPARAM)> handler);
// False when nobody receives it.
bool CallMessageHandler(UINT message, WPARAM wParam, LPARAM lParam);

inline std::string gStartFolder;  // the data folder

// Timers and sockets open their files by plain names, wherever the operator's work has left the current folder.
class InDataFolder {
public:
    InDataFolder();
    ~InDataFolder();

private:
    const std::string before_;
};

// The main window's own timers have negative ids. Those from 0 are the numbers of the tracks that are replayed.
inline constexpr int kTickTimer = -1;  // 50 ms
inline constexpr int kAlarmUserTimer = -2;
inline constexpr int kSecondTimer = -3;

// Tells the database clients and destroys the main window, without a question.
void QuitApplication();
