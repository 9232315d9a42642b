// Puts the new name of a track into the windows that are open: into the rows of their lists, the field that names the
// track of the window, and its caption. So none of them means another vehicle than it shows.
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/window.h"
#include "shell/register.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"

namespace {

// An alarm without a place has the number 0, as if it were the first vehicle's; and "Van 2" begins with "Van".
bool IsRowOf(const std::string& name, const std::string& row) {
    const std::string firstColumn = row.substr(0, row.find('\t'));
    return row.starts_with(name) && (firstColumn == name || FindVehicle(firstColumn) < 0);
}

// In a list of vehicles each row has its track's number, and begins with the name.
bool ListsTracks(HWND list, bool isCombo, int renamed, const std::string& oldName) {
    for (LRESULT row = SendMessage(list, isCombo ? CB_GETCOUNT : LB_GETCOUNT) - 1; row >= 0; --row) {
        const int track = int(SendMessage(list, isCombo ? CB_GETITEMDATA : LB_GETITEMDATA, row));
        if (!IsTrack(track) || !IsRowOf(track == renamed ? oldName : gTracks[track].name, GetItemText(list, int(row))))
            return false;
    }
    return true;
}

void RenameComboItem(HWND combo, int item, const std::string& text, int track) {
    const LRESULT chosen = SendMessage(combo, CB_GETCURSEL);
    SendMessage(combo, CB_DELETESTRING, item);
    AddComboItem(combo, text, track, item);
    SendMessage(combo, CB_SETCURSEL, chosen);
}

void RenameSortedRow(HWND list, int row, const std::string& text, int track) {
    const bool selected = SendMessage(list, LB_GETSEL, row) > 0;
    SendMessage(list, LB_DELETESTRING, row);
    row = AddListRow(list, text, track);
    if (selected && SendMessage(list, LB_SETSEL, TRUE, row) == LB_ERR) SendMessage(list, LB_SETCURSEL, row);
}

void RenameInList(HWND list, int track, const std::string& oldName) {
    const bool isCombo = GetClassName(list) == "COMBOBOX";
    const int first = isCombo ? FindComboItem(list, track) : FindRowByData(list, track);
    if (first < 0 || !ListsTracks(list, isCombo, track, oldName)) return;
    const auto newText = [&](int row) { return gTracks[track].name + GetItemText(list, row).substr(oldName.size()); };
    if (isCombo) return RenameComboItem(list, first, newText(first), track);
    if (GetWindowLong(list, GWL_STYLE) & LBS_SORT) return RenameSortedRow(list, first, newText(first), track);
    // A list of what the vehicles have reported may have many rows of one.
    for (LRESULT row = SendMessage(list, LB_GETCOUNT) - 1; row >= 0; --row)
        if (SendMessage(list, LB_GETITEMDATA, row) == track) SetItemText(list, int(row), newText(int(row)));
}

void RenameInCaption(HWND window, const std::string& oldName, const std::string& name) {
    const std::string caption = " " + GetWindowText(window) + " ";
    const size_t at = caption.find(" " + oldName + " ");
    if (at == caption.npos) return;
    const std::string renamed = caption.substr(0, at + 1) + name + caption.substr(at + 1 + oldName.size());
    SetWindowText(window, renamed.substr(1, renamed.size() - 2));
}

void ShowNewName(int track, const std::string& oldName) {
    const std::string& name = gTracks[track].name;
    for (const HWND window : TopLevelWindows()) {
        if (TrackOfUnitWindow(window) == track) RenameInCaption(window, oldName, name);
        for (const HWND control : ChildWindows(window)) {
            const std::string kind = GetClassName(control);
            if (kind == "LISTBOX" || kind == "COMBOBOX") RenameInList(control, track, oldName);
            if (kind == "STATIC" && GetDlgCtrlID(control) == kUnitNameControl && GetWindowText(control) == oldName)
                SetWindowText(control, name);
        }
    }
}

}  // namespace

void RegisterNewNames() {
    WhenTrackRenamed(ShowNewName);
}
