// NEWICON and MODIFYICON.
#include "mapengine/draw/colours.h"
#include "mapengine/draw/symbol_library.h"
#include "mapobjects/map_places.h"
#include "mapobjects/objects/editors.h"
#include "mapobjects/symbols/picker.h"
#include "mapobjects/tables/icon_sources.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/ui/field_helpers.h"

namespace {

constexpr EditorKind kEditor{"NEWICON", "MODIFYICON", kCmdNewIcon, kCmdEditIcon};
constexpr int kPositionField = 216, kMarkButton = 279;
constexpr int kNoSourceText = 608, kNoPositionText = 609;

std::optional<IconRow> gOriginal;  // none for a new icon
SymbolChoice gChoice{0, kRed};     // the colour stays for the next
const BelongsToOperator kOwner{gChoice};

int FirstSymbol() {
    return int(std::ranges::find(gSymbolCodeMap, 0) - gSymbolCodeMap.begin()) % int(gSymbolCodeMap.size());
}

void Fill(HWND dialog) {
    kEditor.Begin(dialog);
    if (gIconTables.tables.empty()) SendDlgItemMessage(dialog, kObjectNameField, EM_LIMITTEXT, kMaxObjectName);
    if (gOriginal) {
        gChoice = {gOriginal->symbol, gOriginal->colour};
        SetDlgItemText(dialog, kSourceField, gOriginal->source);
        SetDlgItemText(dialog, kObjectNameField, gOriginal->name);
    } else {
        gChoice.symbol = FirstSymbol();
        gIconTables.AddSourceWindow(dialog);
        if (gIconTables.tables.size() < 2)
            SendDlgItemMessage(dialog, kSourceField, CB_SETCURSEL, gIconTables.tables.size());
    }
    SetDlgItemText(dialog, kPositionField,
                   PositionText(gOriginal && gOriginal->IsPlaced() ? gOriginal->position : MarkedPoint()));
    FillSymbolPicker(dialog, gChoice);
    SetFocus(GetDlgItem(dialog, kObjectNameField));
    SendDlgItemMessage(dialog, kObjectNameField, EM_SETSEL, 0, -1);
}

void Save(HWND dialog, int button) {
    const auto source = RequiredSource(dialog, kNoSourceText);
    if (!source) return;
    const auto position = ParsePositionText(GetDlgItemText(dialog, kPositionField));
    if (!position) return ComplainAboutField(dialog, kPositionField, LoadResString(kNoPositionText));
    const auto name = RequiredName(dialog, *source, "Missing a name for icon!!!");
    if (!name) return;
    const IconRow row{*source, *name, gChoice.symbol, gChoice.colour, *position};
    if (gOriginal) gOriginal->source = *source;  // the document may have got a new title
    if (!(gOriginal ? UpdateIconInAccess(*gOriginal, row) : InsertIconInAccess(row))) return TellNotSaved(dialog);
    ShowOverlayLayer();
    FinishSaving(dialog, button);
}

void OnCommand(HWND dialog, WPARAM command) {
    const int id = LOWORD(command), code = HIWORD(command);
    TakeSymbolChoice(dialog, command, gChoice);
    if (id == kMarkButton) SetDlgItemText(dialog, kPositionField, PositionText(MarkedPoint()));
    if (code == EN_CHANGE || code == LBN_SELCHANGE || id == kMarkButton) EnableDlgItem(dialog, IDOK, true);
    if (id == IDOK || id == kSaveButton) Save(dialog, id);
    if (id == IDCANCEL) DestroyWindow(dialog);
}

INT_PTR IconEditorDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Fill(dialog); return FALSE;
        case WM_COMMAND: OnCommand(dialog, wParam); return TRUE;
        case WM_DRAWITEM:
            DrawSymbolPickerItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), gChoice.colour);
            return TRUE;
        case kMsgAddSource:
        case kMsgRemoveSource: UpdateSourceCombo(dialog, message, lParam); return TRUE;
        case WM_DESTROY: kEditor.End(dialog); return TRUE;
    }
    return FALSE;
}

}  // namespace

void OpenIconEditor(HWND owner, const std::optional<IconRow>& row) {
    if (kEditor.Raise()) return;
    gOriginal = row;
    ShowWindow(CreateDialogParam(row ? kEditor.modifyTemplate : kEditor.newTemplate, owner, IconEditorDlgProc),
               SW_SHOW);
}

void FollowMovedIcon(const IconRow& before, const IconRow& after) {
    const HWND dialog = FindDialog(kEditor.modifyTemplate);
    if (!dialog) return;
    gOriginal->source = GetDlgItemText(dialog, kSourceField);
    if (gOriginal != before) return;
    gOriginal = after;
    if (GetDlgItemText(dialog, kPositionField) == PositionText(before.position))
        SetDlgItemText(dialog, kPositionField, PositionText(after.position));
}
