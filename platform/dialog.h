// Dialogs from templates, their items, the registry of dialogs by name, message boxes and file choosers.
#pragma once

#include <optional>
#include <string>

#include "platform/window.h"

// Returns non-zero when it has handled the message; for WM_INITDIALOG, when the first control is to get the focus.
using DLGPROC = INT_PTR (*)(HWND, UINT, WPARAM, LPARAM);

constexpr int IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7;

// Styles of a template. A dialog at 0, 0 is centred over its owner too.
constexpr DWORD DS_CENTER = 0x800;

// WM_INITDIALOG runs inside, with `param` as its lParam. The owner and the procedure may be null.
// A modeless dialog is shown when its template has WS_VISIBLE. Null, or -1, when there is no such template.
HWND CreateDialogParam(TextArg templateName, HWND owner, DLGPROC procedure, MessageArg param = 0);
INT_PTR DialogBoxParam(TextArg templateName, HWND owner, DLGPROC procedure, MessageArg param = 0);
bool EndDialog(HWND dialog, INT_PTR result);

// Handles a message for the window or its children with the keys of a dialog (Tab, arrows, Enter, Esc) and
// dispatches it. False, and nothing done, for any other message and when the window is no dialog.
bool IsDialogMessage(HWND dialog, MSG* message);

HWND FindDialog(TextArg templateName);        // the newest open dialog made from that template
void MapDialogRect(HWND dialog, RECT* rect);  // dialog units to pixels: 4 across are 7, 8 down are 16

// Dialogs by name, so that one folder can open another's window without knowing it. An unregistered name opens nothing.
void RegisterDialog(TextArg templateName, DLGPROC procedure);
bool IsDialogRegistered(TextArg templateName);
HWND CreateRegisteredDialog(TextArg templateName, HWND owner, MessageArg param = 0);
INT_PTR RegisteredDialogBox(TextArg templateName, HWND owner, MessageArg param = 0);

// Items. A missing one reads as empty or zero and takes nothing.

HWND GetDlgItem(HWND dialog, int id);
int GetDlgCtrlID(HWND control);
HWND GetNextDlgTabItem(HWND dialog, HWND control, bool previous);
LRESULT SendDlgItemMessage(HWND dialog, int id, UINT message, MessageArg wParam = 0, MessageArg lParam = 0);
bool SetDlgItemText(HWND dialog, int id, TextArg text);
std::string GetDlgItemText(HWND dialog, int id);
bool SetDlgItemInt(HWND dialog, int id, i64 value);
// 0, with `*valid` false, when the text is not a number.
i32 GetDlgItemInt(HWND dialog, int id, bool* valid = nullptr);
bool CheckDlgButton(HWND dialog, int id, bool checked);
bool IsDlgButtonChecked(HWND dialog, int id);
bool CheckRadioButton(HWND dialog, int firstId, int lastId, int checkedId);
void EnableDlgItem(HWND dialog, int id, bool enable);
void ShowDlgItem(HWND dialog, int id, bool show);

// Message boxes. They are dialogs named "MessageBox": the text is item kMessageBoxText, each button has its answer as
// id.

constexpr UINT MB_OK = 0, MB_OKCANCEL = 1, MB_YESNOCANCEL = 3, MB_YESNO = 4, MB_ICONERROR = 0x10, MB_ICONSTOP = 0x10,
               MB_ICONQUESTION = 0x20, MB_ICONWARNING = 0x30, MB_ICONEXCLAMATION = 0x30, MB_ICONINFORMATION = 0x40,
               MB_DEFBUTTON2 = 0x100;

constexpr int kMessageBoxText = 0xFFFF;

int MessageBox(HWND owner, TextArg text, TextArg caption, UINT type = MB_OK);
// One that nobody waits for: it leaves the keyboard where it is, and blocks nothing. A text that is still unread only
// comes to the front again.
void OpenNotice(HWND owner, TextArg text, UINT type);

// File choosers. They never change the current folder. Nothing comes back when the user cancels.

constexpr DWORD OFN_OVERWRITEPROMPT = 2, OFN_FILEMUSTEXIST = 0x1000;

struct OPENFILENAME {
    HWND owner = nullptr;
    std::string title;
    std::string filter;  // "Sound Files (*.wav)|*.wav|All Files|*.*|"
    std::string file;    // the name offered at first
    std::string initialFolder;
    std::string defaultExtension;  // without the dot
    DWORD flags = 0;
};

std::optional<std::string> GetOpenFileName(const OPENFILENAME& request);
std::vector<std::string> GetOpenFileNames(const OPENFILENAME& request);  // of several existing files
std::optional<std::string> GetSaveFileName(const OPENFILENAME& request);
