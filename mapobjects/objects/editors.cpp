// What the editors of icons, shapes and texts have in common.
#include "mapobjects/objects/editors.h"

#include "base/text.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/placement.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"

HWND EditorKind::Window() const {
    const HWND fresh = FindDialog(newTemplate);
    return fresh ? fresh : FindDialog(modifyTemplate);
}

bool EditorKind::Raise() const {
    const HWND dialog = Window();
    if (!dialog) return false;
    EndMouseToolOf(dialog);
    ShowWindow(dialog, SW_SHOW);
    SetActiveWindow(dialog);
    return true;
}

void EditorKind::Begin(HWND dialog) const {
    if (GetParent(dialog) != gMainWindow) ShowWindow(GetParent(dialog), SW_HIDE);
    for (const int command : {newCommand, editCommand}) EnableCommand(command, false);
    PlaceOverMap(dialog, MapPlace::TopRight);
}

void EditorKind::End(HWND dialog) const {
    EndMouseToolOf(dialog);
    for (const int command : {newCommand, editCommand}) EnableCommand(command, true);
    if (GetParent(dialog) != gMainWindow) ShowWindow(GetParent(dialog), SW_SHOW);
}

void FollowRenamedDocument(const std::string& oldTitle) {
    for (const char* editor : {"NEWICON", "NEWSHAPE"}) {
        const HWND combo = GetDlgItem(FindDialog(editor), kSourceField);
        const LRESULT row = SendMessage(combo, CB_FINDSTRINGEXACT, -1, oldTitle);
        if (!combo || row < 0) continue;
        const bool chosen = row == SendMessage(combo, CB_GETCURSEL);
        SendMessage(combo, CB_DELETESTRING, row);
        const LRESULT renamed = SendMessage(combo, CB_ADDSTRING, 0, gObjectFileName);
        if (chosen) SendMessage(combo, CB_SETCURSEL, renamed);
    }
    for (const char* editor : {"MODIFYICON", "MODIFYSHAPE"})
        if (const HWND dialog = FindDialog(editor); GetDlgItemText(dialog, kSourceField) == oldTitle)
            SetDlgItemText(dialog, kSourceField, gObjectFileName);
}

void FollowOtherDocument(const std::string& oldTitle) {
    for (const char* editor : {"MODIFYICON", "MODIFYSHAPE", "MODIFYTEXT"}) {
        const HWND dialog = FindDialog(editor);
        const std::string source = GetDlgItemText(dialog, kSourceField);  // texts are always the document's
        if (source.empty() || source == oldTitle) DestroyWindow(dialog);
    }
    FollowRenamedDocument(oldTitle);
}

void FinishSaving(HWND dialog, int button) {
    RedrawMap();
    if (button != IDOK) return EnableDlgItem(dialog, IDOK, false);
    if (GetParent(dialog) != gMainWindow) PostMessage(GetParent(dialog), kMsgObjectSaved);
    DestroyWindow(dialog);
}

void TellNotSaved(HWND dialog) {
    MessageBox(dialog, Translate("The change could not be saved."), GetWindowText(dialog), MB_ICONERROR);
}

void UpdateSourceCombo(HWND dialog, UINT message, LPARAM lParam) {
    const HWND combo = GetDlgItem(dialog, kSourceField);
    const std::string& name = *reinterpret_cast<const std::string*>(lParam);
    const LRESULT row = SendMessage(combo, CB_FINDSTRINGEXACT, -1, name);
    if (message == kMsgAddSource) SendMessage(combo, CB_ADDSTRING, 0, name);
    if (message != kMsgRemoveSource || row < 0) return;
    if (row == SendMessage(combo, CB_GETCURSEL)) SendMessage(combo, CB_SETCURSEL, -1);
    SendMessage(combo, CB_DELETESTRING, row);
}

std::optional<std::string> RequiredSource(HWND dialog, int complaint) {
    const std::string source = GetDlgItemText(dialog, kSourceField);
    if (!source.empty()) return source;
    ComplainAboutField(dialog, kSourceField, LoadResString(complaint));
    return std::nullopt;
}

// The answers of the tables part their fields and rows with these two.
std::optional<std::string> RequiredName(HWND dialog, const std::string& source, const char* complaint) {
    const std::string name = Trimmed(GetDlgItemText(dialog, kObjectNameField));
    if (name.empty()) {
        PostIncomingMessage(complaint, kTransientMessage);
        SetFocus(GetDlgItem(dialog, kObjectNameField));
    } else if (!IsLocalSource(source) && name.find_first_of(",;") != name.npos) {
        ComplainAboutField(dialog, kObjectNameField, Translate("A name cannot hold a comma or a semicolon."));
    } else {
        return name;
    }
    return std::nullopt;
}

void ShowOverlayLayer() {
    if (gOverlayLayerOn != kOptionOn) RunCommand(kCmdOverlayLayer);
}
