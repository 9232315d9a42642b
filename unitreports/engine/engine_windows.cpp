// ENGINESTATUS with its six pages and its three options, and ENGINEFAULT.
#include "unitreports/engine/engine_windows.h"

#include "alerts/events/alarm_lists.h"
#include "model/options.h"
#include "platform/resource.h"
#include "shell/ui/list_window.h"
#include "shell/ui/window_helpers.h"

namespace {

constexpr int kTabs = 2104;
constexpr int kRowsKept = 1000;

struct Page {
    const char* name;
    const char* tab;
};
constexpr Page kPages[] = {{"ENGINESTATUSMAIN", "Main"},
                           {"ENGINESTATUSRPM", "RPM"},
                           {"ENGINESTATUSLIQUID", "Liquid"},
                           {"ENGINESTATUSBRAKE", "Brake"},
                           {"ENGINESTATUSBRAKELINING", "Brake Lining"},
                           {"ENGINESTATUSGENERAL", "General"}};

constexpr std::pair<int, uint16_t*> kOptions[] = {
    {1168, &gShowEngineEvents}, {1169, &gShowEngineFaults}, {181, &gAutoShowEngineReadings}};

INT_PTR EngineStatusPageProc(HWND page, UINT message, WPARAM, LPARAM) {
    if (message == WM_INITDIALOG) AlignColumnsToHeads(page, kEventList);
    return FALSE;
}

void ShowChosenPage(HWND dialog) {
    const LRESULT chosen = SendDlgItemMessage(dialog, kTabs, TCM_GETCURSEL);
    for (int page = 0; page < std::ssize(kPages); ++page)
        ShowWindow(FindDialog(kPages[page].name), page == chosen ? SW_SHOWNA : SW_HIDE);
}

void OpenStatus(HWND dialog) {
    const RECT tabs = PlaceInParent(GetDlgItem(dialog, kTabs));
    for (int page = 0; page < std::ssize(kPages); ++page) {
        SendDlgItemMessage(dialog, kTabs, TCM_INSERTITEM, page, Translate(kPages[page].tab));
        SetWindowPos(CreateDialogParam(kPages[page].name, dialog, EngineStatusPageProc), HWND_TOP, tabs.left,
                     tabs.bottom + 4, 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
    }
    ShowChosenPage(dialog);
    for (const auto& [box, option] : kOptions) CheckDlgButton(dialog, box, *option != 0);
}

INT_PTR EngineStatusDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) OpenStatus(dialog);
    if (message == WM_NOTIFY) ShowChosenPage(dialog);
    if (message != WM_COMMAND) return FALSE;
    for (const auto& [box, option] : kOptions) {
        if (LOWORD(wParam) != box) continue;
        *option = IsDlgButtonChecked(dialog, box);
        NoteSettingsChanged();
    }
    if (LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

INT_PTR EngineFaultDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) AlignColumnsToHeads(dialog, kEventList);
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return message == WM_COMMAND;
}

// It comes by itself, so it does not take the keyboard.
HWND OpenQuietly(const char* name, DLGPROC procedure, MapPlace place, const std::string& row) {
    if (const HWND open = FindDialog(name)) return open;
    const HWND window = CreateAlarmWindow(name, procedure, place);
    ShowAlarmWindow(window, row);
    return window;
}

void AddOnTop(HWND window, int track, const std::string& row) {
    const HWND list = GetDlgItem(window, kEventList);
    SendMessage(list, LB_INSERTSTRING, 0, row);
    SendMessage(list, LB_SETITEMDATA, 0, track);
    SendMessage(list, LB_DELETESTRING, kRowsKept);
}

}  // namespace

void AddEngineStatusRow(EnginePage page, int track, const std::string& row) {
    OpenQuietly("ENGINESTATUS", EngineStatusDialogProc, MapPlace::Bottom, row);
    AddOnTop(FindDialog(kPages[int(page)].name), track, row);
}

void AddEngineFaultRow(int track, const std::string& row) {
    AddOnTop(OpenQuietly("ENGINEFAULT", EngineFaultDialogProc, MapPlace::Top, row), track, row);
}
