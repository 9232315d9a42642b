// Changing a line of a list box in place, and keeping the lists of a group in step.
#include "shell/ui/list_helpers.h"

#include <vector>

#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"

namespace {

constexpr int kChooseFromListText = 592;

bool SelectsMany(HWND list) {
    return GetWindowLong(list, GWL_STYLE) & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL);
}

// The other controls of the list's dialog group, also those that are hidden or disabled.
std::vector<HWND> GroupSiblings(HWND list) {
    const auto beginsGroup = [](HWND control) { return GetWindowLong(control, GWL_STYLE) & WS_GROUP; };
    std::vector<HWND> siblings;
    for (HWND control = list; !beginsGroup(control) && (control = GetWindow(control, GW_HWNDPREV));)
        siblings.push_back(control);
    for (HWND control = list; (control = GetWindow(control, GW_HWNDNEXT)) && !beginsGroup(control);)
        siblings.push_back(control);
    return siblings;
}

void ClearSelection(HWND list) {
    if (SelectsMany(list))
        SendMessage(list, LB_SETSEL, FALSE, -1);
    else
        SendMessage(list, LB_SETCURSEL, -1);
}

}  // namespace

bool DeselectRow(HWND list, int row) {
    int first = 0;
    if (row == LB_ERR || SendMessage(list, LB_SETSEL, FALSE, row) == LB_ERR) return false;
    // Units answer much in the order of the list, so the next row mostly spares the search.
    return SendMessage(list, LB_GETSEL, row + 1) <= 0 && SendMessage(list, LB_GETSELITEMS, 1, &first) == 0;
}

int InvalidateListItem(HWND list, int index, bool erase) {
    RECT line{};
    if (SendMessage(list, LB_GETITEMRECT, index, &line) == LB_ERR) return LB_ERR;
    InvalidateRect(list, &line, erase);
    return 0;
}

void ReplaceListItemText(HWND list, int index, const std::string& text) {
    if (GetItemText(list, index) != text) SetItemText(list, index, text);
}

void SyncGroupListSelection(HWND, HWND list) {
    const bool many = SelectsMany(list);
    std::vector<int> selected(many ? std::max<LRESULT>(SendMessage(list, LB_GETSELCOUNT), 0) : 0);
    if (!selected.empty()) SendMessage(list, LB_GETSELITEMS, selected.size(), selected.data());

    for (HWND other : GroupSiblings(list)) {
        if (many)
            ClearSelection(other);
        else
            SendMessage(other, LB_SETCURSEL, SendMessage(list, LB_GETCURSEL));
        for (size_t first = 0, last = 0; first < selected.size(); first = ++last) {
            while (last + 1 < selected.size() && selected[last + 1] == selected[last] + 1) ++last;
            SendMessage(other, LB_SELITEMRANGE, TRUE, MAKELPARAM(selected[first], selected[last]));
        }
    }
    SyncGroupListTop(list);
}

void ClearGroupListSelection(HWND, HWND list) {
    for (HWND other : GroupSiblings(list)) ClearSelection(other);
}

void SyncGroupListTop(HWND list) {
    const LRESULT top = SendMessage(list, LB_GETTOPINDEX);
    for (HWND other : GroupSiblings(list)) SendMessage(other, LB_SETTOPINDEX, top);
}

void ShowListRequiredMessage(HWND owner) {
    MessageBox(owner, LoadResString(kChooseFromListText), "");
}

bool DeselectListItemByText(HWND dialog, const std::string& name) {
    const HWND list = GetDlgItem(dialog, kUnitPickerList);
    int row = SendMessage(list, LB_GETCOUNT) - 1;
    while (row >= 0 && GetItemText(list, row) != name) --row;
    return DeselectRow(list, row);
}
