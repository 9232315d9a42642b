// The controls of a dialog by id, their groups, and the keys that move between them.
#include "platform/widgets/widgets.h"
#include "platform/windowing/access_keys.h"
#include "platform/windowing/dialog.h"

using namespace platform;

namespace {

DWORD gTypedAt = 0;  // when the last letter came of a text that is being typed

DWORD StyleOf(HWND control) {
    return static_cast<DWORD>(GetWindowLong(control, GWL_STYLE));
}

bool IsShownAndEnabled(HWND control) {
    return (StyleOf(control) & (WS_VISIBLE | WS_DISABLED)) == WS_VISIBLE;
}

bool IsButton(HWND control, DWORD type) {
    return GetClassName(control) == "BUTTON" && (StyleOf(control) & BS_TYPEMASK) == type;
}

// The edit field of a combo box stands for the box.
HWND AsItem(HWND control) {
    return GetClassName(GetParent(control)) == "COMBOBOX" ? GetParent(control) : control;
}

// The usable controls in the order of the Tab key; a panel or a page stands for its own controls.
void CollectItems(HWND dialog, HWND current, std::vector<HWND>& items) {
    for (const HWND child : Find(dialog)->children) {
        if (GetClassName(child) == kDialogClass) {
            if (IsShownAndEnabled(child)) CollectItems(child, current, items);
        } else if (child == current || IsShownAndEnabled(child)) {
            items.push_back(child);
        }
    }
}

// Of a group of radio buttons, Tab goes to the checked one.
bool IsTabStop(HWND control) {
    if (!IsRadio(control)) return StyleOf(control) & WS_TABSTOP;
    std::vector<HWND> radios = GroupOf(control);
    std::erase_if(radios, [](HWND other) { return !IsRadio(other) || !IsShownAndEnabled(other); });
    const auto checked = std::ranges::find_if(radios, [](HWND other) { return SendMessage(other, BM_GETCHECK); });
    return !radios.empty() && control == (checked != radios.end() ? *checked : radios.front());
}

template <class Test>
HWND NextInRing(const std::vector<HWND>& ring, HWND current, bool previous, Test test) {
    const auto count = std::ssize(ring);
    auto at = std::ranges::find(ring, current) - ring.begin();
    if (at == count && !previous) at = -1;
    for (auto step = count; step > 0; --step) {
        at = (at + (previous ? count - 1 : 1)) % count;
        if (test(ring[at])) return ring[at];
    }
    return current;
}

void PressDefault(HWND dialog, HWND focus) {
    HWND button = IsButton(focus, BS_PUSHBUTTON) || IsButton(focus, BS_DEFPUSHBUTTON) ? focus : nullptr;
    for (const HWND child : Find(dialog)->children)
        if (!button && IsButton(child, BS_DEFPUSHBUTTON)) button = child;
    if (!button) button = GetDlgItem(dialog, IDOK);
    if (!button)
        SendMessage(dialog, WM_COMMAND, IDOK);
    else if (IsWindowEnabled(button))
        NotifyParent(*Find(button), BN_CLICKED);
}

void MoveInGroup(HWND focus, bool previous) {
    const HWND next = NextInRing(GroupOf(focus), focus, previous, [&](HWND other) {
        return IsShownAndEnabled(other) &&
               (IsRadio(focus) ? IsRadio(other) : GetClassName(other) == "BUTTON" && IsTabStop(other));
    });
    SetFocus(next);
    if (next != focus && IsRadio(next)) SendMessage(next, BM_CLICK);
}

void NoteLetter(const MSG& message) {
    if ((message.input & 0xFF) > ' ') gTypedAt = message.time;
}

// Who goes on typing when a message box opens has not read it, and the next blank would answer it.
bool BelongsToText(const MSG& message) {
    constexpr DWORD kTypingPause = 1000;  // milliseconds
    if (gTypedAt == 0 || message.time - gTypedAt >= kTypingPause) return false;
    NoteLetter(message);
    return message.wParam != VK_ESCAPE;
}

bool HandleKey(HWND dialog, const MSG& message) {
    const bool isMessageBox = GetDlgItem(dialog, kMessageBoxText) != nullptr;
    if (isMessageBox && BelongsToText(message)) return true;
    const LRESULT wanted = SendMessage(message.hwnd, WM_GETDLGCODE, message.wParam, &message);
    if (wanted & DLGC_WANTALLKEYS) return false;
    switch (message.wParam) {
        case VK_TAB:
            if (wanted & DLGC_WANTTAB) return false;
            FocusItem(GetNextDlgTabItem(dialog, message.hwnd, GetKeyState(VK_SHIFT) < 0));
            return true;
        case VK_LEFT:
        case VK_UP:
        case VK_RIGHT:
        case VK_DOWN:
            if (wanted & DLGC_WANTARROWS || GetClassName(message.hwnd) != "BUTTON") return false;
            MoveInGroup(message.hwnd, message.wParam == VK_UP ||
                                          message.wParam == (Find(message.hwnd)->RunsFromRight() ? VK_RIGHT : VK_LEFT));
            return true;
        case VK_RETURN: PressDefault(dialog, message.hwnd); return true;
        case VK_ESCAPE: SendMessage(dialog, WM_COMMAND, IDCANCEL, GetDlgItem(dialog, IDCANCEL)); return true;
    }
    // A question is answered by a letter alone. In other dialogs a slip of the hand could lock a vehicle's engine.
    if (!isMessageBox) return false;
    if (PressAccessKey(*Find(dialog), static_cast<UINT>(message.wParam))) return true;
    NoteLetter(message);
    return false;
}

}  // namespace

void platform::NoteTyping(const MSG& key) {
    // On a button a letter is an answer.
    if (GetClassName(GetFocus()) == "BUTTON" || key.wParam == VK_SPACE || key.wParam == VK_SHIFT) return;
    // With another key he may open a question that he expects, and answer it at once.
    gTypedAt = 0;
    if (key.message == WM_KEYDOWN) NoteLetter(key);
}

std::vector<HWND> platform::GroupOf(HWND control) {
    const WindowRef window = Find(control);
    if (!window) return {};
    const std::vector<HWND>& all = SiblingsOf(*window);
    const auto beginsGroup = [](HWND other) { return StyleOf(other) & WS_GROUP; };
    auto first = std::ranges::find(all, control);
    const auto end = std::find_if(first + 1, all.end(), beginsGroup);
    while (first != all.begin() && !beginsGroup(*first)) --first;
    return {first, end};
}

bool IsDialogMessage(HWND dialog, MSG* message) {
    if (message->hwnd != dialog && !IsChild(dialog, message->hwnd)) return false;
    if (GetClassName(dialog) != kDialogClass) return false;
    if (message->message == WM_KEYDOWN && HandleKey(dialog, *message)) return true;
    TranslateMessage(message);
    DispatchMessage(message);
    return true;
}

HWND GetDlgItem(HWND handle, int id) {
    if (const WindowRef dialog = Find(handle))
        for (const HWND child : dialog->children)
            if (Find(child)->id == id) return child;
    return nullptr;
}

int GetDlgCtrlID(HWND control) {
    return static_cast<int>(GetWindowLong(control, GWL_ID));
}

HWND GetNextDlgTabItem(HWND dialog, HWND control, bool previous) {
    std::vector<HWND> items;
    if (IsWindow(dialog)) CollectItems(dialog, AsItem(control), items);
    return NextInRing(items, AsItem(control), previous, IsTabStop);
}

LRESULT SendDlgItemMessage(HWND dialog, int id, UINT message, MessageArg wParam, MessageArg lParam) {
    return SendMessage(GetDlgItem(dialog, id), message, wParam, lParam);
}

bool SetDlgItemText(HWND dialog, int id, TextArg text) {
    return SetWindowText(GetDlgItem(dialog, id), text);
}

std::string GetDlgItemText(HWND dialog, int id) {
    return GetWindowText(GetDlgItem(dialog, id));
}

bool SetDlgItemInt(HWND dialog, int id, i64 value) {
    return SetDlgItemText(dialog, id, std::to_string(value));
}

i32 GetDlgItemInt(HWND dialog, int id, bool* valid) {
    bool isNumber = false;
    const i32 value = ToQt(GetDlgItemText(dialog, id)).toInt(&isNumber);
    if (valid) *valid = isNumber;
    return value;
}

bool CheckDlgButton(HWND dialog, int id, bool checked) {
    SendDlgItemMessage(dialog, id, BM_SETCHECK, checked);
    return GetDlgItem(dialog, id) != nullptr;
}

bool IsDlgButtonChecked(HWND dialog, int id) {
    return SendDlgItemMessage(dialog, id, BM_GETCHECK);
}

bool CheckRadioButton(HWND dialog, int firstId, int lastId, int checkedId) {
    for (const HWND child : ChildWindows(dialog))
        if (const int id = GetDlgCtrlID(child); id >= firstId && id <= lastId && GetParent(child) == dialog)
            SendMessage(child, BM_SETCHECK, id == checkedId);
    return IsWindow(dialog);
}

void EnableDlgItem(HWND dialog, int id, bool enable) {
    EnableWindow(GetDlgItem(dialog, id), enable);
}

void ShowDlgItem(HWND dialog, int id, bool show) {
    ShowWindow(GetDlgItem(dialog, id), show ? SW_SHOWNA : SW_HIDE);
}
