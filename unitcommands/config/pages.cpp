// Pages under tabs, and the one configuration window.
#include "unitcommands/config/pages.h"

#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/windows/unit_windows.h"
#include "tracks/list/list.h"
#include "tracks/track_windows.h"

namespace {

INT_PTR PageProc(HWND page, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_COMMAND && message != WM_HSCROLL) return FALSE;
    SendMessage(GetParent(page), message, wParam, lParam);
    return TRUE;
}

void ShowChosenPage(HWND window, int tabs, std::span<const char* const> names) {
    const size_t chosen = SendDlgItemMessage(window, tabs, TCM_GETCURSEL);
    for (size_t i = 0; i < names.size(); ++i) ShowWindow(PageOf(window, names[i]), i == chosen ? SW_SHOWNA : SW_HIDE);
}

bool IsOfSensors(HWND window) {
    return window && (window == FindDialog("TEMPCONFIG") || window == FindDialog("TEMPHUMICONFIG"));
}

}  // namespace

void CreatePages(HWND window, int tabs, std::span<const char* const> names) {
    for (size_t i = 0; i < names.size(); ++i) {
        const HWND page = CreateDialogParam(names[i], window, PageProc);
        SetProp(window, names[i], page);
        SendDlgItemMessage(window, tabs, TCM_INSERTITEM, i, GetWindowText(page));
        // The Tab key goes from the tabs into the page.
        SetWindowPos(page, GetDlgItem(window, tabs), 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    }
    ShowChosenPage(window, tabs, names);
}

HWND PageOf(HWND window, const char* name) {
    return HandleFrom<HWND>(GetProp(window, name));
}

bool TurnPages(HWND window, int tabs, std::span<const char* const> names, UINT message, LPARAM lParam) {
    if (message != WM_NOTIFY || reinterpret_cast<const NMHDR*>(lParam)->code != TCN_SELCHANGE) return false;
    ShowChosenPage(window, tabs, names);
    return true;
}

bool ReadPage(HWND window, int tabs, std::span<const char* const> names, size_t page, FieldTable fields,
              UnitMessage& command) {
    const HWND form = PageOf(window, names[page]);
    const auto isWrong = [&](const Field& field) {
        return field.kind == Field::Number && !HoldsNumber(form, field.control);
    };
    if (std::ranges::any_of(fields, isWrong)) {
        SendDlgItemMessage(window, tabs, TCM_SETCURSEL, page);
        ShowChosenPage(window, tabs, names);
    }
    return ReadForm(form, fields, command);
}

bool MayShowUnit(HWND openWindow, int track) {
    return !openWindow || TrackOfUnitWindow(openWindow) == track || SelectedTrack() == track;
}

HWND OpenInPlaceOf(std::initializer_list<const char*> group, int track, const char* name) {
    for (const char* member : group) {
        const HWND open = FindDialog(member);
        if (!MayShowUnit(open, track)) return nullptr;
        if (open != FindUnitWindow(track, name)) CloseUnitWindow(open);
    }
    return OpenUnitWindow(track, name);
}

HWND TakeUnitConfigWindow(const char* name, int track) {
    const HWND open = FindUnitConfigWindow();
    if (!open) return OpenUnitWindow(track, name);
    if (IsOfSensors(open) || !MayShowUnit(open, track)) return nullptr;
    if (open == FindDialog(name)) {
        RegisterUnitWindow(track, name, open);
        return open;
    }
    CloseUnitWindow(open);
    return OpenUnitWindow(track, name, false);  // the operator may go on in the vehicle list
}

bool ShowOpenUnitConfig(int track) {
    const HWND open = FindUnitConfigWindow();
    if (IsOfSensors(open) || TrackOfUnitWindow(open) != track) {
        CloseUnitWindow(open);
        return false;
    }
    SetActiveWindow(open);
    return true;
}

bool HasCompressedLink(int track) {
    return gTrackActivity[track].ipLinkState != 0;
}
