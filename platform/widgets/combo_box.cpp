// Combo boxes: a field, perhaps with an edit control in it, and a list box that drops down.

#include "platform/testing.h"
#include "platform/widgets/list_box.h"
#include "platform/widgets/look.h"
#include "platform/widgets/widgets.h"
#include "platform/windowing/dialog.h"

using namespace platform;

namespace {

constexpr int kClosedHeight = 24, kArrowWidth = 18, kRowHeight = 20, kUsualListHeight = 10 * kRowHeight;

struct Combo {
    HWND list = nullptr, edit = nullptr;
    int listHeight = kUsualListHeight;
    int before = -1;           // the choice that holds while the list is open
    bool markedByKey = false;  // the row in the open list; where the pointer rests is no choice
    bool settingText = false;
};

// The messages that a combo box only passes on to its list.
constexpr std::pair<UINT, UINT> kListMessages[] = {
    {CB_ADDSTRING, LB_ADDSTRING},       {CB_INSERTSTRING, LB_INSERTSTRING},
    {CB_DELETESTRING, LB_DELETESTRING}, {CB_RESETCONTENT, LB_RESETCONTENT},
    {CB_GETCOUNT, LB_GETCOUNT},         {CB_SETCURSEL, LB_SETCURSEL},
    {CB_SELECTSTRING, LB_SELECTSTRING}, {CB_FINDSTRINGEXACT, LB_FINDSTRINGEXACT},
    {CB_GETITEMDATA, LB_GETITEMDATA},   {CB_SETITEMDATA, LB_SETITEMDATA}};

int Current(const Combo& combo) {
    return static_cast<int>(SendMessage(combo.list, LB_GETCURSEL));
}

bool IsDropped(const Combo& combo) {
    return IsWindowVisible(combo.list);
}

// While the list is open the pointer moves its selection, which is not yet a choice.
int Chosen(const Combo& combo) {
    return IsDropped(combo) ? combo.before : Current(combo);
}

bool HasFocus(const Window& window) {
    return GetFocus() == window.handle || IsChild(window.handle, GetFocus());
}

QRect FieldOf(const Window& window) {
    return Mirrored(window, window.ClientArea().adjusted(2, 2, -kArrowWidth, -2));
}

std::string ReadText(Window& window) {
    const Combo& combo = window.State<Combo>();
    return combo.edit ? GetWindowText(combo.edit) : GetItemText(combo.list, Chosen(combo));
}

void SetEditText(Combo& combo, TextArg text) {
    combo.settingText = true;
    SetWindowText(combo.edit, text);
    combo.settingText = false;
}

void ShowSelection(Window& window) {
    Combo& combo = window.State<Combo>();
    SetEditText(combo, GetItemText(combo.list, Current(combo)));
    if (HasFocus(window)) SendMessage(combo.edit, EM_SETSEL, 0, -1);
    InvalidateRect(window.handle, nullptr, false);
}

int WidestItem(Window& list) {
    constexpr size_t kMostMeasured = 200;
    const std::vector<ListItem>& items = list.State<ListBox>().items;
    int widest = 0;
    for (size_t i = 0; i < std::min(items.size(), kMostMeasured); ++i)
        widest = std::max(widest, TextSize(FontOf(list.font), items[i].text, INT16_MAX, 0).width());
    return widest + 10 + kScrollBarWidth;
}

void PlaceList(Window& window) {
    const Combo& combo = window.State<Combo>();
    const WindowRef list = Find(combo.list);
    if (!list) return;
    const ListBox& rows = list->State<ListBox>();
    const int shown = std::clamp(rows.Count(), 1, std::max(combo.listHeight / rows.itemHeight, 4));
    const QRect box(ClientOrigin(window), window.client.size());
    const RECT screen = WorkAreaAround(box.center());
    QRect place(box.x(), box.bottom() + 1, std::max(box.width(), WidestItem(*list)), shown * rows.itemHeight + 2);
    if (window.RunsFromRight()) place.moveRight(box.right());
    if (place.bottom() >= screen.bottom) place.moveBottom(box.top() - 1);
    place.moveLeft(std::max(screen.left, std::min(place.x(), screen.right - place.width())));
    MoveWindow(combo.list, place.x(), place.y(), place.width(), place.height());
}

void DropDown(Window& window) {
    Combo& combo = window.State<Combo>();
    if (IsDropped(combo)) return;
    NotifyParent(window, CBN_DROPDOWN);
    combo.before = Current(combo);
    combo.markedByKey = false;
    PlaceList(window);
    SendMessage(combo.list, LB_SETTOPINDEX, 0);
    SendMessage(combo.list, LB_SETCURSEL, combo.before);
    ShowWindow(combo.list, SW_SHOWNA);
    SetCapture(combo.list);
}

void AnnounceChoice(Window& window) {
    ShowSelection(window);
    NotifyParent(window, CBN_SELENDOK);
    NotifyParent(window, CBN_SELCHANGE);
}

void CloseUp(Window& window, bool chosen) {
    Combo& combo = window.State<Combo>();
    if (!IsDropped(combo)) return;
    ShowWindow(combo.list, SW_HIDE);
    if (chosen && Current(combo) >= 0)
        AnnounceChoice(window);
    else
        SendMessage(combo.list, LB_SETCURSEL, combo.before);
    NotifyParent(window, CBN_CLOSEUP);
}

// Returns whether the key was one for the list.
bool HandleKey(Window& window, UINT message, WPARAM key) {
    Combo& combo = window.State<Combo>();
    const bool isKey = message == WM_KEYDOWN;
    if ((isKey && key == VK_F4) || (message == WM_SYSKEYDOWN && key == VK_DOWN) ||
        (isKey && key == VK_SPACE && !combo.edit && !IsBlankOfName(*Find(combo.list)))) {
        IsDropped(combo) ? CloseUp(window, true) : DropDown(window);
        return true;
    }
    if (isKey && IsDropped(combo) && (key == VK_RETURN || key == VK_ESCAPE)) {
        CloseUp(window, key == VK_RETURN);
        return true;
    }
    const bool moves = isKey && (key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT);
    if (!moves && (combo.edit || (!isKey && message != WM_CHAR))) return false;
    const int before = Current(combo);
    SendMessage(combo.list, message, key);
    if (Current(combo) == before) return true;
    combo.markedByKey = true;
    // What stands in the text field is chosen, also while the list is open.
    if (combo.edit) combo.before = Current(combo);
    if (combo.edit || !IsDropped(combo)) AnnounceChoice(window);
    return true;
}

LRESULT WantedKeys(const Combo& combo, WPARAM key) {
    return DLGC_WANTARROWS | DLGC_WANTCHARS |
           (IsDropped(combo) && (key == VK_RETURN || key == VK_ESCAPE) ? DLGC_WANTALLKEYS : 0);
}

LRESULT InnerEditProc(HWND edit, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef window = Find(GetParent(edit));
    if (message == WM_GETDLGCODE) return WantedKeys(window->State<Combo>(), wParam);
    return HandleKey(*window, message, wParam) ? 0 : EditProc(edit, message, wParam, lParam);
}

LRESULT InnerListProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef list = Find(handle), window = Find(list->State<ListBox>().combo);
    const QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
    const bool isMouse = message >= WM_MOUSEMOVE && message < WM_MOUSEWHEEL;
    if (!window || (!isMouse && message != WM_CANCELMODE)) return ListBoxProc(handle, message, wParam, lParam);
    const bool onItem =
        isMouse && list->ClientArea().contains(point) && list->State<ListBox>().Holds(ItemAt(*list, point));
    if (onItem && SendMessage(handle, LB_GETCURSEL) != ItemAt(*list, point)) {
        window->State<Combo>().markedByKey = false;
        SendMessage(handle, LB_SETCURSEL, ItemAt(*list, point));
    }
    if (onItem && message == WM_LBUTTONUP) CloseUp(*window, true);
    if (!onItem && message != WM_MOUSEMOVE && message != WM_LBUTTONUP) CloseUp(*window, false);
    return 0;
}

void MakeParts(Window& window) {
    Combo& combo = window.State<Combo>();
    const DWORD listStyle = WS_POPUP | WS_BORDER | WS_VSCROLL | (window.Has(CBS_SORT) ? LBS_SORT : 0) |
                            (window.Has(CBS_OWNERDRAWFIXED) ? LBS_OWNERDRAWFIXED : 0) |
                            (window.Has(CBS_HASSTRINGS) ? LBS_HASSTRINGS : 0);
    combo.list = CreateWindowEx(WS_EX_NOACTIVATE | WS_EX_TOPMOST | (window.exStyle & WS_EX_RTLREADING), "LISTBOX", "",
                                listStyle, 0, 0, 100, kUsualListHeight, window.handle);
    Find(combo.list)->State<ListBox>().combo = window.handle;
    SetWindowProc(combo.list, InnerListProc);

    MEASUREITEMSTRUCT size{ODT_COMBOBOX, window.id, 0, kRowHeight};
    if (window.Has(CBS_OWNERDRAWFIXED)) SendMessage(window.parent, WM_MEASUREITEM, window.id, &size);
    SendMessage(combo.list, LB_SETITEMHEIGHT, 0, size.itemHeight);

    if (!window.Has(CBS_DROPDOWNLIST)) {
        combo.edit = CreateWindowEx(window.exStyle, "EDIT", "", WS_CHILD | WS_VISIBLE | (window.style & WS_DISABLED), 0,
                                    0, 0, 0, window.handle, 1001);
        SetWindowProc(combo.edit, InnerEditProc);
    }
    window.readText = ReadText;
    SetWindowPos(window.handle, nullptr, 0, 0, window.place.width(), window.place.height(), SWP_NOMOVE | SWP_NOZORDER);
}

void Paint(Window& window) {
    const Combo& combo = window.State<Combo>();
    ControlPainter painter(window);
    DrawRounded(painter, window.ClientArea(), window.Has(WS_DISABLED) ? kFace : kField,
                HasFocus(window) ? kAccent : kLine);
    const int shown = Chosen(combo);
    if (!combo.edit && window.Has(CBS_OWNERDRAWFIXED))
        AskOwnerToDraw(window, window.parent,
                       {.CtlType = ODT_COMBOBOX,
                        .CtlID = window.id,
                        .itemID = shown,
                        .itemState = ODS_COMBOBOXEDIT,
                        .hwndItem = window.handle,
                        .rcItem = FromQt(FieldOf(window)),
                        .itemData = SendMessage(combo.list, LB_GETITEMDATA, shown)},
                       painter.area);
    else if (!combo.edit)
        DrawLabel(painter, window, FieldOf(window).adjusted(3, 0, -3, 0), GetItemText(combo.list, shown),
                  Qt::AlignVCenter | Qt::TextSingleLine);

    painter.translate(
        QRectF(Mirrored(window, {window.client.width() - kArrowWidth - 1, 0, kArrowWidth, window.client.height()}))
            .center());
    painter.setPen(QPen(TextColorOf(window), 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(QPolygonF({{-3.5, -1.5}, {0, 2}, {3.5, -1.5}}));
}

void OnFocus(Window& window, bool gained) {
    if (!gained && HasFocus(window)) return;
    // Tab takes the row that the keys have marked, as Enter does. An alarm must not: some lists send orders.
    if (!gained) CloseUp(window, window.State<Combo>().markedByKey && GetKeyState(VK_TAB) < 0);
    InvalidateRect(window.handle, nullptr, false);
    NotifyParent(window, gained ? CBN_SETFOCUS : CBN_KILLFOCUS);
}

void OnEditNotice(Window& window, int code) {
    Combo& combo = window.State<Combo>();
    if (code != EN_CHANGE) return OnFocus(window, code == EN_SETFOCUS);
    if (combo.settingText) return;
    SendMessage(combo.list, LB_SETCURSEL, combo.before = -1);
    NotifyParent(window, CBN_EDITCHANGE);
}

// An item has come or gone before or at the row, perhaps while the list is open.
void KeepChoice(Combo& combo, UINT message, int row) {
    if (combo.before < row) return;
    if (message == LB_ADDSTRING || message == LB_INSERTSTRING) ++combo.before;
    if (message == LB_DELETESTRING) combo.before = combo.before == row ? -1 : combo.before - 1;
}

LRESULT PassToList(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    Combo& combo = window.State<Combo>();
    if (message == LB_SETCURSEL && static_cast<int>(wParam) >= SendMessage(combo.list, LB_GETCOUNT)) wParam = -1;
    const LRESULT result = SendMessage(combo.list, message, wParam, lParam);
    if (message == LB_SETCURSEL || message == LB_RESETCONTENT || (message == LB_SELECTSTRING && result >= 0)) {
        combo.before = Current(combo);
        combo.markedByKey = false;
        ShowSelection(window);
    }
    if (result >= 0) KeepChoice(combo, message, static_cast<int>(message == LB_DELETESTRING ? wParam : result));
    if (message >= LB_ADDSTRING && message <= LB_RESETCONTENT) {
        if (IsDropped(combo)) PlaceList(window);
        InvalidateRect(window.handle, nullptr, false);
    }
    return result;
}

}  // namespace

int platform::TakeComboHeight(Window& window, int wanted) {
    if (wanted > 2 * kClosedHeight) window.State<Combo>().listHeight = wanted - kClosedHeight;
    return kClosedHeight;
}

LRESULT platform::ComboBoxProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef held = Find(handle);
    Window& window = *held;
    Combo& combo = window.State<Combo>();
    for (const auto& [own, forList] : kListMessages)
        if (message == own) return PassToList(window, forList, wParam, lParam);
    if (HandleKey(window, message, wParam)) return 0;

    switch (message) {
        case WM_CREATE: MakeParts(window); return 0;
        case WM_DESTROY: return DestroyWindow(combo.list);
        case WM_PAINT: Paint(window); return 0;
        case WM_SIZE: {
            const QRect field = FieldOf(window);
            return MoveWindow(combo.edit, field.x(), field.y(), field.width(), field.height());
        }
        case WM_ENABLE: EnableWindow(combo.edit, wParam); break;
        case WM_SETFONT:
            for (const HWND part : {combo.edit, combo.list}) SendMessage(part, message, wParam, lParam);
            break;
        case WM_SETTEXT: SetEditText(combo, reinterpret_cast<const char*>(lParam)); return combo.edit != nullptr;
        case WM_GETTEXTLENGTH: return std::ssize(ReadText(window));
        case CB_LIMITTEXT: return SendMessage(combo.edit, EM_LIMITTEXT, wParam);
        case CB_GETEDITSEL: return SendMessage(combo.edit, EM_GETSEL, wParam, lParam);
        case CB_SETEDITSEL: return SendMessage(combo.edit, EM_SETSEL, GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
        case CB_SETITEMHEIGHT:
            return static_cast<int>(wParam) == -1 ? 0 : SendMessage(combo.list, LB_SETITEMHEIGHT, 0, lParam);
        case CB_GETCURSEL: return Chosen(combo);
        case CB_GETDROPPEDSTATE: return IsDropped(combo);
        case CB_SHOWDROPDOWN: wParam ? DropDown(window) : CloseUp(window, false); return TRUE;
        case WM_CANCELMODE: CloseUp(window, false); return 0;
        case WM_LBUTTONDOWN:
            SetFocus(combo.edit ? combo.edit : handle);
            DropDown(window);
            return 0;
        case WM_GETDLGCODE: return WantedKeys(combo, wParam);
        case WM_COMMAND:
            if (lParam == MessageArg(combo.edit).value) OnEditNotice(window, HIWORD(wParam));
            return 0;
        case WM_SETFOCUS:
            if (combo.edit)
                FocusItem(combo.edit);
            else
                OnFocus(window, true);
            return 0;
        case WM_KILLFOCUS: OnFocus(window, false); return 0;
    }
    return DefPaintedProc(handle, message, wParam, lParam);
}

HWND DroppedList(HWND handle) {
    const WindowRef window = Find(handle);
    return window && window->kind.name == "COMBOBOX" ? window->State<Combo>().list : nullptr;
}
