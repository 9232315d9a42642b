// The windows that work on one unit. Each is known by its track and its template, so that a report reaches only the
// window of the unit that sent it, and a command only the unit that the window names.
//
//     RegisterUnitDialog({.name = "ZPUKTZMODEMSET", .open = AskDelays, .buttons = {{IDOK, SendDelays}}});
//
// Such a window is opened like any registered dialog, with its track as the parameter. It shows the track's name in
// control 150, and closes at IDCANCEL, when its track stops and when the log-in ends.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "platform/messages.h"

constexpr int kUnitNameControl = 150;

using UnitAction = std::function<void(HWND window, int track)>;

struct UnitButton {
    int id;
    UnitAction press;
};

// For a button that only closes, and for one of two check boxes that exclude each other.
void JustClose(HWND window, int track);
UnitButton Clearing(int box, int otherBox);

enum class UnitDialogScope {
    EachUnit,  // a second window for the same unit replaces the first
    OneUnit,   // a second window for any unit does
    Fleet,     // the same, and it has no track of its own (-1); it may hold track numbers
};

struct UnitDialog {
    const char* name;
    UnitDialogScope scope = UnitDialogScope::EachUnit;
    UnitAction open = {};
    std::vector<UnitButton> buttons = {};  // also check boxes and radio buttons
    // Every other message; true when it is handled.
    std::function<bool(HWND window, int track, UINT message, WPARAM wParam, LPARAM lParam)> other = {};
    UnitAction close = {};
    bool outlastsStop = false;  // of its track

    // NotifyUnitPicker with this type is passed on; for a fleet window that of any unit.
    uint8_t ackType = 0;
    UnitAction acknowledged = {};
};

void RegisterUnitDialog(UnitDialog dialog);

// For a window with a procedure of its own. It is forgotten when it is destroyed. It may be given another track.
void RegisterUnitWindow(int track, std::string_view name, HWND window);

// What the unit has last reported there, behind the head of its message, kept by whoever fills the window: a command
// begins with it, where the window cannot show all that it sends.
std::string& ReportInUnitWindow(HWND window);

// Null when the track has no such window.
HWND FindUnitWindow(int track, std::string_view name);
// -1 for a window that is not registered, or gone.
int TrackOfUnitWindow(HWND window);

// The track's window, modeless over the map, which is created when it is not open. It comes to the front only over the
// map and over windows of the same unit, and not while the operator is writing in a panel; SetActiveWindow brings it
// there when he has asked for it elsewhere.
HWND OpenUnitWindow(int track, const char* name, bool takesKeyboard = true);

// Modal or not; null is harmless.
void CloseUnitWindow(HWND window);
void CloseUnitWindows(int track);

void NotifyUnitWindows(uint8_t ackType, int track);

constexpr UINT kUnitAcknowledgedMessage = WM_USER + 126;
