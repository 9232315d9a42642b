// The register of the units' windows, and the procedure that most of them share.
#include "shell/windows/unit_windows.h"

#include <map>
#include <utility>

#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/air_time.h"

namespace {

struct OpenWindow {
    int track = -1;
    std::string name;
    const UnitDialog* dialog = nullptr;  // null for one with a procedure of its own
    std::string report = {};
};

std::map<std::string, UnitDialog> gDialogs;
std::map<HWND, OpenWindow> gWindows;
bool gOpensWithoutKeyboard = false;  // the next one

// A list of its own, because what is done to one window may close others.
std::vector<HWND> WindowsWhere(const std::function<bool(const OpenWindow&)>& fits) {
    std::erase_if(gWindows, [](const auto& entry) { return !IsWindow(entry.first); });
    std::vector<HWND> found;
    for (const auto& [window, open] : gWindows)
        if (fits(open)) found.push_back(window);
    return found;
}

// A field in a panel of the main window that holds the beginning of a text; else null.
HWND FieldBeingWritten() {
    const HWND field = GetFocus();
    const bool writable = GetClassName(field) == "EDIT" && !(GetWindowLong(field, GWL_STYLE) & ES_READONLY);
    return writable && IsChild(gMainWindow, field) && !GetWindowText(field).empty() ? field : nullptr;
}

// A dialog is the newest of its template while it is being made.
const UnitDialog& DialogBeingMade(HWND window) {
    return std::ranges::find_if(gDialogs, [&](const auto& entry) { return FindDialog(entry.first) == window; })->second;
}

void Open(HWND window, int parameter) {
    const UnitDialog& dialog = DialogBeingMade(window);
    const bool leavesKeyboard = std::exchange(gOpensWithoutKeyboard, false);
    const int track = dialog.scope == UnitDialogScope::Fleet ? -1 : parameter;
    if (dialog.scope != UnitDialogScope::Fleet && !IsTrack(track)) return CloseUnitWindow(window);
    const auto isReplaced = [&](const OpenWindow& open) {
        return open.dialog == &dialog && (open.track == track || dialog.scope != UnitDialogScope::EachUnit);
    };
    for (const HWND older : WindowsWhere(isReplaced)) CloseUnitWindow(older);
    gWindows[window].dialog = &dialog;
    RegisterUnitWindow(track, dialog.name, window);
    if (dialog.open) dialog.open(window, track);
    // Once the window manager has been asked to give it the keyboard, that cannot be taken back.
    if (leavesKeyboard) ShowWindow(window, SW_SHOWNA);
}

// Some edit fields have the id of OK, and Enter comes as a click on that.
bool OnCommand(HWND window, const UnitDialog& dialog, int track, WPARAM wParam) {
    if (HIWORD(wParam) != BN_CLICKED) return false;
    const auto button = std::ranges::find(dialog.buttons, LOWORD(wParam), &UnitButton::id);
    if (button != dialog.buttons.end())
        button->press(window, track);
    else if (LOWORD(wParam) == IDCANCEL)
        CloseUnitWindow(window);
    else
        return false;
    return true;
}

INT_PTR UnitDialogProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        Open(window, lParam);
        return TRUE;
    }
    const auto found = gWindows.find(window);
    if (found == gWindows.end()) return FALSE;
    const UnitDialog& dialog = *found->second.dialog;
    const int track = found->second.track;
    if (message == WM_DESTROY) {
        gWindows.erase(found);
        if (dialog.close) dialog.close(window, track);
        return FALSE;
    }
    if (message == kUnitAcknowledgedMessage && dialog.acknowledged) {
        dialog.acknowledged(window, wParam);
        return TRUE;
    }
    if (message == WM_COMMAND && OnCommand(window, dialog, track, wParam)) return TRUE;
    return dialog.other && dialog.other(window, track, message, wParam, lParam);
}

}  // namespace

void JustClose(HWND window, int) {
    CloseUnitWindow(window);
}

UnitButton Clearing(int box, int otherBox) {
    return {box, [otherBox](HWND window, int) { CheckDlgButton(window, otherBox, false); }};
}

void RegisterUnitDialog(UnitDialog dialog) {
    RegisterDialog(dialog.name, UnitDialogProc);
    UnitDialog& entry = gDialogs[dialog.name];
    entry = std::move(dialog);
}

void RegisterUnitWindow(int track, std::string_view name, HWND window) {
    gWindows[window].track = track;
    gWindows[window].name = name;
    if (IsTrack(track)) SetDlgItemText(window, kUnitNameControl, gTracks[track].name);
}

std::string& ReportInUnitWindow(HWND window) {
    return gWindows[window].report;
}

HWND FindUnitWindow(int track, std::string_view name) {
    for (const auto& [window, open] : gWindows)
        if (open.track == track && open.name == name && IsWindow(window)) return window;
    return nullptr;
}

int TrackOfUnitWindow(HWND window) {
    const auto found = gWindows.find(window);
    return found != gWindows.end() && IsWindow(window) ? found->second.track : -1;
}

HWND OpenUnitWindow(int track, const char* name, bool takesKeyboard) {
    if (const HWND open = FindUnitWindow(track, name)) return open;
    const HWND active = GetActiveWindow();
    // A unit's report must not slip its window under the hands of an operator who is at work in another one.
    const bool isAtWork = IsTrack(track) && active && active != gMainWindow && TrackOfUnitWindow(active) != track;
    gOpensWithoutKeyboard = isAtWork || FieldBeingWritten() || !takesKeyboard;
    const HWND window = CreateRegisteredDialog(name, gMainWindow, track);
    gOpensWithoutKeyboard = false;
    if (isAtWork) BringWindowToTop(active);
    return window;
}

void CloseUnitWindow(HWND window) {
    EndDialog(window, 0);  // a modal one frees its owner
    DestroyWindow(window);
}

void CloseUnitWindows(int track) {
    const auto ends = [&](const OpenWindow& open) {
        return open.track == track && !(open.dialog && open.dialog->outlastsStop);
    };
    for (const HWND window : WindowsWhere(ends)) CloseUnitWindow(window);
}

void NotifyUnitWindows(uint8_t ackType, int track) {
    const auto waits = [&](const OpenWindow& open) {
        return open.dialog && open.dialog->ackType == ackType && (open.track == track || open.track < 0);
    };
    for (const HWND window : WindowsWhere(waits)) SendMessage(window, kUnitAcknowledgedMessage, track);
}
