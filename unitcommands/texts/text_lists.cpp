// Two lists of texts from files: MESSAGELISTIN has today's messages of the drivers, APP the ready-made texts for the
// applications in the units.
#include "unitcommands/texts/text_lists.h"

#include "alerts/events/popups.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/sound.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "unitcommands/register.h"
#include "unitcommands/texts/text_commands.h"

namespace {

constexpr int kList = 155, kEditButton = 419, kEditField = 419;
constexpr char kAppListFile[] = "AppList.txt";

void ListFile(HWND window, const std::string& file) {
    for (const std::string& line : LinesOf(file)) AddListRow(window, kList, line, 0);
}

INT_PTR IncomingMessagesDialogProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithList(window, kList, message, lParam);
    if (message == WM_INITDIALOG) ListFile(window, TodaysMessagesFile());
    if (message == WM_COMMAND && (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL)) DestroyWindow(window);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

INT_PTR AppEditDialogProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, DWL_USER, lParam);
        SendDlgItemMessage(window, kEditField, EM_LIMITTEXT, 300);
        return SetDlgItemText(window, kEditField, *reinterpret_cast<const std::string*>(lParam));
    }
    if (message != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL)) return FALSE;
    *reinterpret_cast<std::string*>(GetWindowLong(window, DWL_USER)) = GetDlgItemText(window, kEditField);
    return EndDialog(window, LOWORD(wParam));
}

// Without a selection the text is a new line. None is left afterwards, so that the next one can be.
void EditLine(HWND window, int) {
    const HWND list = GetDlgItem(window, kList);
    const int row = SendMessage(list, LB_GETCURSEL);
    std::string text = GetItemText(list, row);
    if (DialogBoxParam("APPEDIT", window, AppEditDialogProc, &text) != IDOK) return;
    if (row == LB_ERR)
        AddListRow(list, text, 0);
    else
        ReplaceListItemText(list, row, text);
    SendMessage(list, LB_SETCURSEL, -1);
}

void SaveLines(HWND window, int) {
    const HWND list = GetDlgItem(window, kList);
    std::vector<std::string> lines;
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row) lines.push_back(GetItemText(list, row));
    if (!WriteTextLines(kAppListFile, lines)) NoteNotWritten(kAppListFile);
    CloseUnitWindow(window);
}

// These texts may be longer than a message.
void OpenAppList(HWND window, int) {
    SendDlgItemMessage(gTrackControlsWindow, kMessageField, EM_LIMITTEXT, 200);
    ListFile(window, kAppListFile);
}

void CloseAppList(HWND, int) {
    SendDlgItemMessage(gTrackControlsWindow, kMessageField, EM_LIMITTEXT, kOneLineTextLength);
}

bool TakeLine(HWND window, int, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || wParam != MAKEWPARAM(kList, LBN_DBLCLK)) return false;
    const HWND list = GetDlgItem(window, kList);
    SetDlgItemText(gTrackControlsWindow, kMessageField, GetItemText(list, SendMessage(list, LB_GETCURSEL)));
    return true;
}

}  // namespace

std::string TodaysMessagesFile() {
    const std::tm today = ShownTime(CurrentUnixTime());
    return Format("in%02d%02d%02d.txt", today.tm_mday, today.tm_mon + 1, today.tm_year % 100);
}

// It must not silence an alarm.
void SoundDriverText(int beeps) {
    if (!gSoundOn) return;
    sndPlaySound("message.wav", SND_ASYNC | SND_NOSTOP);
    while (beeps-- > 0) MessageBeep();
}

void TakeDriverText(int track, uint32_t time, const std::string& text) {
    const std::string name = gTracks[track].name, sent = "->" + EventTimeText(TimeOrNow(time));
    // In a line that runs from the left, the date would else be drawn as a part of a Hebrew name. A Hebrew text has a
    // column that runs from the right, or "2 light, 1 severe" would read "light, 1 severe 2".
    const char* nameEnd = !gHebrew && HasHebrewLetter(name) ? "\xFD" : "";
    const char* textStart = HasHebrewLetter(text) ? "\t\t\xFE" : gHebrew ? "\t\t" : "  ";
    SoundDriverText(2);
    if (gShowIncomingMessages && !gHidePopups) ShowUnitMessagePopup(track, name + nameEnd + sent + textStart + text);
    AppendTextLine(TodaysMessagesFile(), name + sent + "  " + text);
}

void RegisterTextListWindows() {
    RegisterDialog("MESSAGELISTIN", IncomingMessagesDialogProc);
    RegisterUnitDialog({.name = "APP",
                        .scope = UnitDialogScope::Fleet,
                        .open = OpenAppList,
                        .buttons = {{kEditButton, EditLine}, {IDOK, SaveLines}},
                        .other = TakeLine,
                        .close = CloseAppList});
}
