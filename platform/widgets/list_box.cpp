// The messages of a list box: its items, its selection, the mouse and the keys.
#include "platform/widgets/list_box.h"

#include <strings.h>

#include <optional>
#include <utility>

#include "platform/testing.h"
#include "platform/widgets/widgets.h"
#include "platform/windowing/dialog.h"

using namespace platform;

namespace {

constexpr int kRowsPerNotch = 3;
constexpr DWORD kTypingPause = 1000;  // milliseconds

bool HasStrings(const Window& window) {
    return !window.Has(LBS_OWNERDRAWFIXED) || window.Has(LBS_HASSTRINGS);
}

const char* TextOf(LPARAM lParam) {
    return TextArg(reinterpret_cast<const char*>(lParam)).chars;
}

void Redraw(Window& window) {
    if (gIsUsersAct) window.State<ListBox>().shown.clear();  // he knows what he has changed
    InvalidateRect(window.handle, nullptr, false);
}

// In a list that is scrolled down, no row may slip away under the pointer because another comes or goes above.
void KeepRowsInPlace(Window& window, int index, int change) {
    ListBox& list = window.State<ListBox>();
    if (list.top > 0 && index <= list.top && !window.Has(LBS_MULTICOLUMN)) list.top += change;
}

int Insert(Window& window, int index, LPARAM lParam) {
    ListBox& list = window.State<ListBox>();
    if (index == -1) index = list.Count();
    if (index < 0 || index > list.Count()) return LB_ERR;
    // What the user has selected stays where he goes on from, when rows come by themselves.
    for (int* place : {&list.caret, &list.anchor})
        if (*place >= index && list.Holds(*place) && list.items[*place].selected) ++*place;
    list.items.insert(list.items.begin() + index, HasStrings(window) ? ListItem{TextOf(lParam)} : ListItem{"", lParam});
    if (list.current >= index) list.caret = ++list.current;
    KeepRowsInPlace(window, index, 1);
    Redraw(window);
    return index;
}

int SortedPlace(Window& window, LPARAM lParam) {
    const std::vector<ListItem>& items = window.State<ListBox>().items;
    if (!window.Has(LBS_SORT) || !HasStrings(window)) return -1;
    const auto place = std::ranges::partition_point(
        items, [&](const ListItem& item) { return strcasecmp(item.text.c_str(), TextOf(lParam)) <= 0; });
    return static_cast<int>(place - items.begin());
}

int Delete(Window& window, int index) {
    ListBox& list = window.State<ListBox>();
    if (!list.Holds(index)) return LB_ERR;
    list.items.erase(list.items.begin() + index);
    list.current = list.current == index ? -1 : list.current - (list.current > index);
    KeepRowsInPlace(window, index + 1, -1);
    for (int* place : {&list.caret, &list.anchor})
        *place = std::max(std::min(*place - (*place > index), list.Count() - 1), 0);
    Redraw(window);
    return list.Count();
}

// Searches from behind `after` round to it.
int FindItem(Window& window, int after, LPARAM wanted, bool exact) {
    const ListBox& list = window.State<ListBox>();
    if (!list.Holds(after)) after = -1;
    const size_t length = HasStrings(window) ? std::strlen(TextOf(wanted)) + exact : 0;
    for (int step = 1; step <= list.Count(); ++step) {
        const int index = (after + step) % list.Count();
        const ListItem& item = list.items[index];
        if (HasStrings(window) ? strncasecmp(item.text.c_str(), TextOf(wanted), length) == 0 : item.data == wanted)
            return index;
    }
    return LB_ERR;
}

int SelectOne(Window& window, int index) {
    ListBox& list = window.State<ListBox>();
    if (AllowsSeveral(window) || (!list.Holds(index) && index != -1)) return LB_ERR;
    list.current = index;
    if (index >= 0) ScrollIntoView(window, list.caret = index);
    Redraw(window);
    return index;
}

int SelectRange(Window& window, int from, int to, bool selected) {
    ListBox& list = window.State<ListBox>();
    if (!AllowsSeveral(window)) return LB_ERR;
    for (int index = std::max(std::min(from, to), 0); index <= std::max(from, to) && index < list.Count(); ++index)
        list.items[index].selected = selected;
    Redraw(window);
    return 0;
}

int CopySelection(Window& window, int room, int* indexes) {
    if (!AllowsSeveral(window)) return LB_ERR;
    int count = 0;
    for (int index = 0; index < window.State<ListBox>().Count() && count < room; ++index) {
        if (!IsSelected(window, index)) continue;
        if (indexes) indexes[count] = index;
        ++count;
    }
    return count;
}

void Notify(Window& window, int code) {
    if (window.Has(LBS_NOTIFY)) NotifyParent(window, code);
}

// Scrolling by the user goes through the list's procedure, where a swapped one sees it.
void ReportScroll(Window& window, int before) {
    if (const int top = window.State<ListBox>().top; top != before)
        SendMessage(window.handle, WM_VSCROLL, SB_THUMBPOSITION, top);
}

// Who clicks right after another row has come to that place by itself has aimed at the one before.
bool HasJustSlipped(const ListBox& list, int row) {
    constexpr DWORD kReactionTime = 400;
    const size_t place = row - list.top;
    return !list.combo && place < list.shown.size() && GetTickCount() - list.shown[place].since < kReactionTime;
}

// With Control, or in a list of ticks, the other rows stay chosen.
LRESULT SelectNone(Window& window, WPARAM keys) {
    SelectOne(window, -1);
    if (window.Has(LBS_EXTENDEDSEL) && !(keys & MK_CONTROL))
        SelectRange(window, 0, window.State<ListBox>().Count(), false);
    Notify(window, LBN_SELCHANGE);
    return 0;
}

void SelectAsUser(Window& window, int index, WPARAM keys, bool toggles) {
    ListBox& list = window.State<ListBox>();
    if (list.items.empty()) return;
    const int top = list.top;
    list.caret = index = std::clamp(index, 0, list.Count() - 1);
    if (!(keys & MK_SHIFT)) list.anchor = index;
    if (!AllowsSeveral(window)) {
        list.current = index;
    } else if (window.Has(LBS_EXTENDEDSEL) && !(keys & MK_CONTROL)) {
        SelectRange(window, 0, list.Count(), false);
        SelectRange(window, list.anchor, index, true);
    } else if (toggles) {
        list.items[index].selected ^= true;
    }
    ScrollIntoView(window, index);
    Redraw(window);
    ReportScroll(window, top);
}

std::optional<int> TargetOfKey(Window& window, WPARAM key) {
    const ListBox& list = window.State<ListBox>();
    const int page = RowsPerPage(window), from = AllowsSeveral(window) ? list.caret : list.current;
    const int sideways = (window.Has(LBS_MULTICOLUMN) ? page : 1) * (window.RunsFromRight() ? -1 : 1);
    switch (key) {
        case VK_UP: return from - 1;
        case VK_DOWN: return from + 1;
        case VK_LEFT: return from - sideways;
        case VK_RIGHT: return from + sideways;
        case VK_PRIOR: return from - page;
        case VK_NEXT: return from + page;
        case VK_HOME: return 0;
        case VK_END: return list.Count() - 1;
        case VK_SPACE: return list.caret;
    }
    return std::nullopt;
}

bool IsTyping(const ListBox& list) {
    return !list.typed.empty() && GetTickCount() - list.typedAt < kTypingPause;
}

std::vector<std::pair<int, LPARAM>> SelectedRows(Window& window) {
    const std::vector<ListItem>& items = window.State<ListBox>().items;
    std::vector<std::pair<int, LPARAM>> rows;
    for (int index = 0; index < std::ssize(items); ++index)
        if (IsSelected(window, index)) rows.push_back({index, items[index].data});
    return rows;
}

// Rows may have come, gone or changed places since.
void SelectAsBeforeTyping(Window& window) {
    ListBox& list = window.State<ListBox>();
    const int top = list.top;
    const auto before = std::exchange(list.before, std::nullopt);
    SelectOne(window, -1);
    SelectRange(window, 0, list.Count(), false);
    for (auto [row, data] : *before) {
        if (!list.Holds(row) || list.items[row].data != data)
            row = static_cast<int>(std::ranges::find(list.items, data, &ListItem::data) - list.items.begin());
        if (!list.Holds(row)) continue;
        AllowsSeveral(window) ? SelectRange(window, row, row, true) : SelectOne(window, row);
    }
    ReportScroll(window, top);
    Notify(window, LBN_SELCHANGE);
}

// The row whose text begins with all that has been typed. When none does, it was no name, and what was selected before
// is selected again. The same letter again goes on to the next row.
std::optional<int> TargetOfLetter(Window& window, char letter) {
    ListBox& list = window.State<ListBox>();
    if (!IsTyping(list)) list.typed.clear();
    if (!HasStrings(window) || u8(letter) < ' ' || (letter == ' ' && list.typed.empty())) return std::nullopt;
    if (list.typed.empty()) list.before.reset();
    list.typed += letter;
    list.typedAt = GetTickCount();
    const bool mayStay = list.typed.size() > 1 || !IsSelected(window, list.caret);
    const bool repeats = list.typed.find_first_not_of(letter) == std::string::npos;
    int found = FindItem(window, list.caret - mayStay, MessageArg(list.typed.c_str()).value, false);
    if (found < 0 && repeats) found = FindItem(window, list.caret, MessageArg(&list.typed.back()).value, false);
    if (found >= 0) {
        if (!list.before) list.before = SelectedRows(window);
        return found;
    }
    if (list.before) SelectAsBeforeTyping(window);
    return std::nullopt;
}

void TurnWheel(Window& window, int turn) {
    ListBox& list = window.State<ListBox>();
    list.wheelRest += turn * (window.Has(LBS_MULTICOLUMN) ? RowsPerPage(window) : kRowsPerNotch);
    const int top = list.top;
    ScrollTo(window, top - list.wheelRest / WHEEL_DELTA);
    list.wheelRest %= WHEEL_DELTA;
    ReportScroll(window, top);
}

LRESULT UserMessage(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    ListBox& list = window.State<ListBox>();
    const int pointed = ItemAt(window, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
    switch (message) {
        case WM_LBUTTONDOWN:
            SetFocus(window.handle);
            list.typed.clear();
            if (!list.Holds(pointed)) return 0;
            // With Control he takes a chosen row out, and an order must not go there.
            if (HasJustSlipped(list, pointed) && !(wParam & MK_CONTROL && IsSelected(window, pointed)))
                return SelectNone(window, wParam);
            SetCapture(window.handle);
            list.pointed = pointed;
            SelectAsUser(window, pointed, wParam, true);
            return 0;
        case WM_MOUSEMOVE:
            if (GetCapture() == window.handle && std::exchange(list.pointed, pointed) != pointed &&
                !window.Has(LBS_MULTIPLESEL))
                SelectAsUser(window, pointed, wParam | MK_SHIFT, false);
            return 0;
        case WM_LBUTTONUP:
            if (GetCapture() != window.handle) return 0;
            ReleaseCapture();
            Notify(window, LBN_SELCHANGE);
            return 0;
        case WM_LBUTTONDBLCLK:
            if (list.Holds(pointed)) Notify(window, LBN_DBLCLK);
            return 0;
        case WM_MOUSEWHEEL: TurnWheel(window, GET_WHEEL_DELTA_WPARAM(wParam)); return 0;
        case WM_VSCROLL:
            list.shown.clear();  // he has scrolled
            ScrollTo(window, static_cast<int>(lParam));
            return 0;
        case WM_KEYDOWN:
        case WM_CHAR: {
            if (message == WM_KEYDOWN && wParam == VK_SPACE && IsBlankOfName(window)) return 0;
            const std::optional<int> target =
                message == WM_KEYDOWN ? TargetOfKey(window, wParam) : TargetOfLetter(window, static_cast<char>(wParam));
            if (!target || list.items.empty()) return 0;
            if (message == WM_KEYDOWN) list.typed.clear();
            SelectAsUser(window, *target, message == WM_KEYDOWN ? HeldKeys() : 0,
                         message == WM_KEYDOWN && wParam == VK_SPACE);
            Notify(window, LBN_SELCHANGE);
            return 0;
        }
        case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    }
    return DefPaintedProc(window.handle, message, wParam, lParam);
}

void Measure(Window& window) {
    ListBox& list = window.State<ListBox>();
    if (!window.Has(LBS_OWNERDRAWFIXED)) return;
    MEASUREITEMSTRUCT size{ODT_LISTBOX, window.id, list.columnWidth, list.itemHeight};
    SendMessage(window.parent, WM_MEASUREITEM, window.id, &size);
    list.columnWidth = std::max(size.itemWidth, 1);
    list.itemHeight = std::max(size.itemHeight, 1);
}

}  // namespace

bool platform::IsBlankOfName(Window& window) {
    const ListBox& list = window.State<ListBox>();
    // It ticks a row where several may be, and chooses from an open combo box, once the letters have led to one.
    const bool isKey = list.before && (AllowsSeveral(window) || (list.combo && IsWindowVisible(window.handle)));
    return IsTyping(list) && (!isKey || FindItem(window, -1, MessageArg((list.typed + ' ').c_str()).value, false) >= 0);
}

LRESULT platform::ListBoxProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef held = Find(handle);
    Window& window = *held;
    ListBox& list = window.State<ListBox>();
    const int index = static_cast<int>(wParam), number = static_cast<int>(lParam);
    const auto change = [&](int& field, int value) {
        field = value;
        Redraw(window);
        return 0;
    };
    switch (message) {
        case WM_CREATE: Measure(window); return 0;
        case WM_PAINT: PaintList(window); return 0;

        case LB_ADDSTRING: return Insert(window, SortedPlace(window, lParam), lParam);
        case LB_INSERTSTRING: return Insert(window, index, lParam);
        case LB_DELETESTRING: return Delete(window, index);
        case LB_RESETCONTENT:
            list.items.clear();
            list.caret = list.anchor = list.top = 0;
            return change(list.current, -1);
        case LB_GETCOUNT: return list.Count();
        case LB_GETITEMDATA: return list.Holds(index) ? list.items[index].data : LB_ERR;
        case LB_SETITEMDATA:
            if (!list.Holds(index)) return LB_ERR;
            list.items[index].data = lParam;
            return 0;
        case LB_FINDSTRING: return FindItem(window, index, lParam, false);
        case LB_FINDSTRINGEXACT: return FindItem(window, index, lParam, true);

        case LB_SELECTSTRING: {
            const int found = FindItem(window, index, lParam, false);
            return found < 0 ? LB_ERR : SelectOne(window, found);
        }
        case LB_SETCURSEL: return SelectOne(window, index);
        case LB_GETCURSEL: return AllowsSeveral(window) && list.Count() ? list.caret : list.current;
        case LB_SETSEL:
            return number == -1 ? SelectRange(window, 0, list.Count(), wParam)
                                : SelectRange(window, number, number, wParam);
        case LB_SELITEMRANGE: return SelectRange(window, LOWORD(lParam), HIWORD(lParam), wParam);
        case LB_GETSEL: return list.Holds(index) ? IsSelected(window, index) : LB_ERR;
        case LB_GETSELCOUNT: return CopySelection(window, INT32_MAX, nullptr);
        case LB_GETSELITEMS: return CopySelection(window, index, reinterpret_cast<int*>(lParam));
        case LB_GETCARETINDEX: return list.caret;
        case LB_SETCARETINDEX: return list.Holds(index) ? change(list.caret, index) : LB_ERR;

        case LB_GETTOPINDEX: return list.top;
        case LB_SETTOPINDEX: ScrollTo(window, index); return list.Holds(index) ? 0 : LB_ERR;
        case LB_SETITEMHEIGHT: return change(list.itemHeight, std::max(number, 1));
        case LB_SETCOLUMNWIDTH: return change(list.columnWidth, std::max(index, 1));
        case LB_SETTABSTOPS:
            list.tabStops.resize(index);
            std::transform(reinterpret_cast<const int*>(lParam), reinterpret_cast<const int*>(lParam) + index,
                           list.tabStops.begin(), PixelsAcross);
            return InvalidateRect(handle, nullptr, false);
        case LB_GETITEMRECT:
            if (!list.Holds(index)) return LB_ERR;
            *reinterpret_cast<RECT*>(lParam) = FromQt(ItemRect(window, index));
            return 0;
    }
    return UserMessage(window, message, wParam, lParam);
}

std::string GetItemText(HWND control, int index) {
    const WindowRef window = Find(GetClassName(control) == "COMBOBOX" ? DroppedList(control) : control);
    if (!window || window->kind.name != "LISTBOX") return "";
    const ListBox& list = window->State<ListBox>();
    return list.Holds(index) ? list.items[index].text : "";
}

void SetItemText(HWND control, int index, const std::string& text) {
    const WindowRef window = Find(control);
    if (!window || window->kind.name != "LISTBOX" || !window->State<ListBox>().Holds(index)) return;
    window->State<ListBox>().items[index].text = text;
    const RECT row = FromQt(ItemRect(*window, index));
    InvalidateRect(control, &row, false);
}
