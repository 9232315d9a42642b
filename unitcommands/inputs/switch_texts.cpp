// SWITCHTEXT and SWITCHTEXT1000: what the organisation calls the two states of each input, and which raise an alert.
#include <map>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/server_files.h"
#include "integration/companion.h"
#include "model/organisation.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/register.h"

namespace {

constexpr int kInputList = 1423, kAlertBox = 1018, kStoreButton = 1020;
constexpr int kFirstAlertMark = 1168;  // a hidden check box for each input

// The active state, then the inactive one.
struct Column {
    int list, field;
};
constexpr Column kColumns[] = {{1424, 1449}, {1422, 1450}};

struct Model {
    const char* name;
    const char* file;
    std::span<SwitchText> texts;
    void (*read)();

    int Inputs() const { return texts.size() / 2; }
};
const Model kModels[] = {{"SWITCHTEXT", "switches", gSwitchTexts, ReadSwitchTexts},
                         {"SWITCHTEXT1000", "switches1000", gSwitchTexts1000, ReadSwitchTexts1000}};

std::map<std::string, std::string> gShown;  // the files as the windows have them

void ShowInput(HWND window, int input) {
    SendDlgItemMessage(window, kInputList, LB_SETCURSEL, input);
    CheckDlgButton(window, kAlertBox, IsDlgButtonChecked(window, kFirstAlertMark + input));
    for (const auto [list, field] : kColumns) {
        SendDlgItemMessage(window, list, LB_SETCURSEL, input);
        SetDlgItemText(window, field, GetItemText(GetDlgItem(window, list), input));
    }
}

void Open(HWND window, const Model& model) {
    gShown[model.file] = ReadWholeFile(model.file).value_or("");
    for (int input = 0; input < model.Inputs(); ++input) {
        const bool isIgnition = input + 1 == 8 || input + 1 == 17 || input + 1 == 24;
        AddListRow(window, kInputList, Format(isIgnition ? "Input %d(ign.)" : "Input %d", input + 1), input);
        CheckDlgButton(window, kFirstAlertMark + input, model.texts[2 * input].flagged);
        for (int state = 0; state < 2; ++state)
            AddListRow(window, kColumns[state].list, model.texts[2 * input + state].text, input);
    }
    for (const Column& column : kColumns) SendDlgItemMessage(window, column.field, EM_LIMITTEXT, 79);
    ShowInput(window, 0);
}

void StoreInput(HWND window, int) {
    const int input = SendDlgItemMessage(window, kInputList, LB_GETCURSEL);
    CheckDlgButton(window, kFirstAlertMark + input, IsDlgButtonChecked(window, kAlertBox));
    for (const auto [list, field] : kColumns)
        ReplaceListItemText(GetDlgItem(window, list), input, GetDlgItemText(window, field));
}

void Save(HWND window, const Model& model) {
    StoreInput(window, 0);
    if (!MayChangeServerFile(model.file, window)) return;
    std::vector<std::string> lines;
    for (int input = 0; input < model.Inputs(); ++input) {
        const char* mark = IsDlgButtonChecked(window, kFirstAlertMark + input) ? "$" : "";
        for (const Column& column : kColumns)
            lines.push_back(mark + GetItemText(GetDlgItem(window, column.list), input));
    }
    MarkServerFileEdited(model.file, gShown[model.file]);
    if (WriteTextLines(model.file, lines)) {
        model.read();
        SendSwitchText();
    } else {
        NoteNotWritten(model.file);
    }
    CloseUnitWindow(window);
}

// Only the three lists tell of a selection.
bool OnMessage(HWND window, int, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || HIWORD(wParam) != LBN_SELCHANGE) return false;
    ShowInput(window, SendDlgItemMessage(window, LOWORD(wParam), LB_GETCURSEL));
    return true;
}

}  // namespace

void RegisterSwitchTextWindows() {
    for (const Model& model : kModels) {
        RegisterUnitDialog(
            {.name = model.name,
             .scope = UnitDialogScope::Fleet,
             .open = [&](HWND window, int) { Open(window, model); },
             .buttons = {{kStoreButton, StoreInput}, {IDOK, [&](HWND window, int) { Save(window, model); }}},
             .other = OnMessage});
    }
}
