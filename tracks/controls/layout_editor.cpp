// TOOLBARCONFIG: the buttons of one layout beside all that there are. A line's item data is its row of the table.
#include "base/files.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/list_window.h"
#include "shell/ui/table_rows.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/layout_files.h"
#include "tracks/register.h"

namespace {

constexpr int kLayoutCombo = 1329, kChosenList = 1327, kAvailableList = 1328, kNameField = 1411;
constexpr int kAddButton = 1206, kRemoveButton = 4, kUpButton = 1386, kDownButton = 1387;
constexpr int kNewButton = 2339, kSendButton = 2340, kDeleteButton = 2341;
constexpr int kRowHeight = 28, kPictureSize = 24, kLongestName = 29;
constexpr char kFirstLabel[] = "Administrator";

bool gNewLayoutMode = false;
bool gEdited = false;  // since the lists were filled or saved
ButtonTable gTable;
std::string gShown;  // the file as the lists show it

std::string ChosenLabel(HWND dialog) {
    const HWND combo = GetDlgItem(dialog, kLayoutCombo);
    return GetItemText(combo, int(SendMessage(combo, CB_GETCURSEL)));
}

void ListLayouts(HWND dialog, const std::string& chosen) {
    const HWND combo = GetDlgItem(dialog, kLayoutCombo);
    SendMessage(combo, CB_RESETCONTENT);
    for (const std::string& label : LayoutLabels()) SendMessage(combo, CB_ADDSTRING, 0, label);
    SendMessage(combo, CB_SETCURSEL, SendMessage(combo, CB_FINDSTRINGEXACT, -1, chosen));
}

int AddButton(HWND dialog, int list, std::string_view caption) {
    const LPARAM row = std::ranges::find(gTable, caption, &CommandButton::caption) - gTable.begin();
    return AddListRow(dialog, list, std::string(caption), row);
}

int FindButton(HWND dialog, int list, std::string_view caption) {
    return int(SendDlgItemMessage(dialog, list, LB_FINDSTRINGEXACT, -1, std::string(caption)));
}

void ShowLayout(HWND dialog, ButtonTable table, const Layout& layout) {
    gTable = table;
    for (const int list : {kChosenList, kAvailableList}) SendDlgItemMessage(dialog, list, LB_RESETCONTENT);
    for (const CommandButton& button : layout) AddButton(dialog, kChosenList, button.caption);
    for (const CommandButton& button : table)
        if (FindButton(dialog, kAvailableList, button.caption) < 0) AddButton(dialog, kAvailableList, button.caption);
    SendDlgItemMessage(dialog, kAvailableList, LB_SETCURSEL, 0);
    gEdited = false;
}

void LoadLayoutLists(HWND dialog, const std::string& label) {
    const std::string file = LayoutFile(label);
    gShown = ReadWholeFile(file).value_or("");
    if (file == kHistoryLayoutFile)
        ShowLayout(dialog, ReplayCommandTable, ReadHistoryLayout());
    else
        ShowLayout(dialog, TrackCommandTable, ReadLayout(file, TrackCommandTable).value_or(Layout{}));
    EnableDlgItem(dialog, kDeleteButton, IsUserLayout(file));
}

void SetNewLayoutMode(HWND dialog, bool on, const std::string& label = kFirstLabel) {
    gNewLayoutMode = on;
    SetDlgItemText(dialog, kNewButton, Translate(on ? "Tlbs List" : "New Tlb"));
    SetDlgItemText(dialog, kNameField, "");
    EnableDlgItem(dialog, kNameField, on);
    EnableDlgItem(dialog, kLayoutCombo, !on);
    EnableDlgItem(dialog, kDeleteButton, false);
    SetFocus(GetDlgItem(dialog, on ? kNameField : kAvailableList));
    if (on) return ShowLayout(dialog, TrackCommandTable, {});
    ListLayouts(dialog, label);
    LoadLayoutLists(dialog, label);
}

void AddChosenButton(HWND dialog) {
    const std::optional<ListRow> row = SelectedRow(dialog, kAvailableList);
    if (!row) return;
    const CommandButton& button = gTable[row->data];
    const int present = button.id == kSpaceButton ? -1 : FindButton(dialog, kChosenList, button.caption);
    if (present >= 0) PostIncomingMessage("This control button is already in use !!!", kTransientMessage);
    gEdited |= present < 0;
    SendDlgItemMessage(dialog, kChosenList, LB_SETCURSEL,
                       present >= 0 ? present : AddButton(dialog, kChosenList, button.caption));
}

void MoveButton(HWND dialog, int step) {
    const HWND list = GetDlgItem(dialog, kChosenList);
    const std::optional<ListRow> row = SelectedRow(dialog, kChosenList);
    if (!row || row->index + step < 0 || row->index + step >= SendMessage(list, LB_GETCOUNT)) return;
    SendMessage(list, LB_DELETESTRING, row->index);
    SendMessage(list, LB_INSERTSTRING, row->index + step, std::string(gTable[row->data].caption));
    SendMessage(list, LB_SETITEMDATA, row->index + step, row->data);
    SendMessage(list, LB_SETCURSEL, row->index + step);
    gEdited = true;
}

// Empty when there is none, or it would be taken for one of the four that every organisation has.
std::string TypedName(HWND dialog) {
    const std::string typed = GetDlgItemText(dialog, kNameField);
    const std::string name = Trimmed(typed.substr(0, std::min<size_t>(typed.find('.'), kLongestName)));
    if (PlainFileName(name) && IsUserLayout(LayoutFile(name))) return name;
    if (!typed.empty()) MessageBox(dialog, Translate("A layout cannot have this name."), "", MB_ICONWARNING);
    SetFocus(GetDlgItem(dialog, kNameField));
    return {};
}

void Save(HWND dialog) {
    Layout layout;
    for (int row = 0; row < SendDlgItemMessage(dialog, kChosenList, LB_GETCOUNT); ++row)
        layout.push_back(gTable[SendDlgItemMessage(dialog, kChosenList, LB_GETITEMDATA, row)]);
    if (layout.empty()) return;
    const std::string label = gNewLayoutMode ? TypedName(dialog) : ChosenLabel(dialog);
    if (label.empty() || !MayChangeLayout(LayoutFile(label), dialog)) return;
    MarkServerFileEdited(LayoutFile(label), gNewLayoutMode ? "" : gShown);
    if (!WriteLayout(LayoutFile(label), gTable, layout)) return ComplainNotWritten(dialog, LayoutFile(label));
    gShown = ReadWholeFile(LayoutFile(label)).value_or("");
    gEdited = false;
    LayoutTrackControlButtons();
    PostIncomingMessage("TLB is saved !!!", kTransientMessage);
    if (gNewLayoutMode) SetNewLayoutMode(dialog, false, label);
}

void Delete(HWND dialog) {
    const std::string file = LayoutFile(ChosenLabel(dialog));
    if (!MayChangeLayout(file, dialog)) return;
    if (!DeleteLayout(file)) ComplainNotWritten(dialog, file);
    ListLayouts(dialog, "");
    SendDlgItemMessage(dialog, kChosenList, LB_RESETCONTENT);
    EnableDlgItem(dialog, kDeleteButton, false);
}

// Also what has not been saved here yet.
void SaveOnServer(HWND dialog) {
    if (gEdited) Save(dialog);
    SendLayoutsToServer(dialog);
}

void OnCommand(HWND dialog, int id, int notification) {
    switch (id) {
        case kLayoutCombo:
            // The users' layouts come from the server after the dialog has opened.
            if (notification == CBN_DROPDOWN) ListLayouts(dialog, ChosenLabel(dialog));
            if (notification == CBN_SELCHANGE) LoadLayoutLists(dialog, ChosenLabel(dialog));
            return;
        case kAvailableList:
            if (notification == LBN_DBLCLK) AddChosenButton(dialog);
            return;
        case kRemoveButton:
            if (const auto row = SelectedRow(dialog, kChosenList)) {
                DeleteListRow(dialog, kChosenList, row->index);
                gEdited = true;
            }
            return;
        case kAddButton: return AddChosenButton(dialog);
        case kUpButton: return MoveButton(dialog, -1);
        case kDownButton: return MoveButton(dialog, 1);
        case kNewButton: return SetNewLayoutMode(dialog, !gNewLayoutMode);
        case kDeleteButton: return Delete(dialog);
        case kSendButton: return SaveOnServer(dialog);
        case IDOK: return Save(dialog);
        case IDCANCEL: EndDialog(dialog, id);
    }
}

void DrawLine(const DRAWITEMSTRUCT& item) {
    if (size_t(item.itemData) >= gTable.size()) return;
    const CommandButton& button = gTable[item.itemData];
    const bool selected = item.itemState & ODS_SELECTED;
    RECT text = item.rcItem, tile = item.rcItem;
    if (gHebrew)
        text.right = tile.left = tile.right - kRowHeight - 2;
    else
        text.left = tile.right = tile.left + kRowHeight + 2;
    if (selected) FillSolidRect(item.hDC, text, GetSysColor(COLOR_HIGHLIGHT));
    if (const HBITMAP picture = LoadBitmap(button.picture, kPictureSize, kPictureSize)) {
        DrawBitmap(item.hDC, tile.left + 3, tile.top + (kRowHeight - kPictureSize) / 2, picture);
        DeleteObject(picture);
    }
    InflateRect(&text, -5, 0);
    DrawCellText(item.hDC, text, std::string(button.caption),
                 GetSysColor(selected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
}

void Draw(DRAWITEMSTRUCT item) {
    item.itemState &= ~ODS_FOCUS;
    item.CtlType == ODT_LISTBOX ? DrawLine(item) : DrawShadedButton(item);
}

void Open(HWND dialog) {
    RequestServerFile(kUserLayoutList);
    for (const int list : {kChosenList, kAvailableList})
        SendDlgItemMessage(dialog, list, LB_SETITEMHEIGHT, 0, kRowHeight);
    SendDlgItemMessage(dialog, kNameField, EM_LIMITTEXT, kLongestName);
    if (gHebrew) SetDlgItemText(dialog, kAddButton, "MoveToLeftBmp");
    SetNewLayoutMode(dialog, false);
}

INT_PTR ToolbarConfigDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return FALSE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DRAWITEM: Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        default: return FALSE;
    }
}

}  // namespace

void RegisterLayoutEditor() {
    RegisterDialog("TOOLBARCONFIG", ToolbarConfigDialogProc);
}
