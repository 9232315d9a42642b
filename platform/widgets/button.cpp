// Push buttons, check boxes, radio buttons, group boxes and static texts.
#include <utility>

#include "platform/testing.h"
#include "platform/widgets/look.h"
#include "platform/widgets/widgets.h"
#include "platform/windowing/access_keys.h"

using namespace platform;

namespace {

constexpr int kMarkSize = 15, kMarkRoom = 21, kButtonPadding = 3, kTitleIndent = 8, kTitleHeight = 16;

struct Button {
    bool checked = false, pressed = false, hot = false;
};

DWORD TypeOf(const Window& button) {
    return button.style & BS_TYPEMASK;
}

bool HasMark(const Window& button) {
    return IsRadio(button.handle) || TypeOf(button) == BS_CHECKBOX || TypeOf(button) == BS_AUTOCHECKBOX;
}

struct Label {
    QRect rect;
    int flags;
};

Label ButtonLabel(const Window& button) {
    const QRect area = button.ClientArea();
    constexpr int kFlags = Qt::TextShowMnemonic | Qt::TextWordWrap;
    if (IsGroupBox(button))
        return {{kTitleIndent + 3, 0, area.width() - 2 * kTitleIndent - 6, kTitleHeight}, Qt::TextShowMnemonic};
    if (HasMark(button)) return {Mirrored(button, area.adjusted(kMarkRoom, 0, 0, 0)), kFlags | Qt::AlignVCenter};
    return {area.adjusted(kButtonPadding, 0, -kButtonPadding, 0), kFlags | Qt::AlignCenter};
}

Label StaticLabel(const Window& window) {
    const DWORD type = window.style & SS_TYPEMASK;
    int flags = Qt::TextExpandTabs;
    if (type == SS_CENTER) flags |= Qt::AlignHCenter;
    if (type == SS_RIGHT) flags |= Qt::AlignRight;
    if (!window.Has(SS_NOPREFIX)) flags |= Qt::TextShowMnemonic;
    if (window.Has(SS_CENTERIMAGE))
        flags |= Qt::AlignVCenter;
    else if (type != SS_LEFTNOWORDWRAP)
        flags |= Qt::TextWordWrap;
    const int inset = window.Has(SS_SUNKEN) ? 4 : 0;
    return {window.ClientArea().adjusted(inset, 0, -inset, 0), flags};
}

void DrawPicture(QPainter& painter, const Window& window, const QImage& picture) {
    QRect place = picture.rect();
    if (place.width() > window.client.width() || place.height() > window.client.height())
        place.setSize(place.size().scaled(window.client.size(), Qt::KeepAspectRatio));
    place.moveCenter(window.ClientArea().center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setOpacity(window.Has(WS_DISABLED) ? 0.35 : 1);
    painter.drawImage(place, picture);
}

void DrawMark(QPainter& painter, const Window& window, const Button& button) {
    const QRect box = Mirrored(window, {0, (window.client.height() - kMarkSize) / 2, kMarkSize, kMarkSize});
    const QColor accent = window.Has(WS_DISABLED) ? kLine : kAccent;
    const bool stressed = button.checked || button.hot || GetFocus() == window.handle;
    DrawRounded(painter, box,
                button.checked            ? accent
                : window.Has(WS_DISABLED) ? kFace
                                          : kField,
                stressed ? accent : kGreyText, IsRadio(window.handle) ? kMarkSize : 3);
    if (!button.checked) return;
    if (IsRadio(window.handle)) return DrawRounded(painter, box.adjusted(4, 4, -4, -4), kField, accent, kMarkSize);
    painter.save();
    painter.translate(box.topLeft());
    painter.setPen(QPen(kField, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(QPolygonF({{3.8, 7.8}, {6.5, 10.5}, {11.2, 4.8}}));
    painter.restore();
}

void DrawFace(QPainter& painter, const Window& window, const Button& button) {
    const bool enabled = !window.Has(WS_DISABLED), focused = GetFocus() == window.handle;
    const bool stressed = enabled && TypeOf(window) == BS_DEFPUSHBUTTON;
    QColor fill = stressed ? kAccent : enabled ? kField : kFace;
    if (enabled && (button.pressed || button.hot)) fill = fill.darker(button.pressed ? 116 : 106);
    DrawRounded(painter, window.ClientArea(), fill, stressed || focused ? kAccent : kLine);
    if (focused) DrawRounded(painter, window.ClientArea().adjusted(1, 1, -1, -1), fill, kAccentTint, 3);
    if (stressed) painter.setPen(kField);
}

void DrawGroupFrame(QPainter& painter, const Window& window) {
    DrawRounded(painter, window.ClientArea().adjusted(0, kTitleHeight / 2, 0, 0), Qt::transparent, kLine);
    const int width = TextSize(painter.font(), window.text, INT16_MAX, Qt::TextShowMnemonic).width();
    if (!window.text.empty())
        painter.fillRect(Mirrored(window, {kTitleIndent, 0, width + 6, kTitleHeight}), BackgroundOf(window));
}

void PaintByOwner(Window& window, UINT type, UINT state) {
    const QRegion area = ControlPainter(window).area;
    AskOwnerToDraw(window, window.parent,
                   {.CtlType = type,
                    .CtlID = window.id,
                    .itemState = state,
                    .hwndItem = window.handle,
                    .rcItem = FromQt(window.ClientArea())},
                   area);
}

void PaintButton(Window& window, const Button& button) {
    const bool focused = GetFocus() == window.handle;
    if (TypeOf(window) == BS_OWNERDRAW)
        return PaintByOwner(
            window, ODT_BUTTON,
            (button.pressed ? ODS_SELECTED : 0) | (button.hot ? ODS_HOTLIGHT : 0) | (focused ? ODS_FOCUS : 0));
    ControlPainter painter(window);
    if (IsGroupBox(window))
        DrawGroupFrame(painter, window);
    else if (HasMark(window))
        DrawMark(painter, window, button);
    else
        DrawFace(painter, window, button);
    if (HasMark(window) && focused) painter.setPen(kAccent);

    const Label label = ButtonLabel(window);
    DrawLabel(painter, window, label.rect, MarkedText(window), label.flags);
}

void PaintStatic(Window& window) {
    const DWORD type = window.style & SS_TYPEMASK;
    if (type == SS_OWNERDRAW) return PaintByOwner(window, ODT_STATIC, 0);
    ControlPainter painter(window);
    if (type == SS_ETCHEDHORZ) return painter.fillRect(0, 0, window.client.width(), 1, kLine);
    if (type == SS_BITMAP) return DrawPicture(painter, window, LoadPicture(window.text));
    if (window.Has(SS_SUNKEN)) DrawRounded(painter, window.ClientArea(), Qt::transparent, kLine);
    const Label label = StaticLabel(window);
    DrawLabel(painter, window, label.rect, MarkedText(window), label.flags);
}

void Set(const Window& window, bool& flag, bool value) {
    if (std::exchange(flag, value) != value) InvalidateRect(window.handle, nullptr, false);
}

void Click(const Window& window, Button& button) {
    if (TypeOf(window) == BS_AUTOCHECKBOX) Set(window, button.checked, !button.checked);
    if (TypeOf(window) == BS_AUTORADIOBUTTON)
        for (const HWND other : GroupOf(window.handle))
            if (IsRadio(other)) SendMessage(other, BM_SETCHECK, other == window.handle);
    NotifyParent(window, BN_CLICKED);
}

// The buttons of a tool bar leave the keyboard where it is.
bool TakesFocus(const Window& button) {
    return TypeOf(button) != BS_OWNERDRAW || button.Has(WS_TABSTOP);
}

// A click on a tool bar has also activated the window that it lies in. What the button has opened keeps the keyboard.
void ReturnFocus(const Window& button, HWND focusAtClick) {
    const WindowRef bar = Find(button.parent);
    if (!TakesFocus(button) && bar && !bar->IsTopLevel() && GetFocus() == focusAtClick) SetFocus(GetFocusBeforeClick());
}

// Returns whether it was pressed.
bool Release(const Window& window, Button& button) {
    const bool wasPressed = button.pressed;
    Set(window, button.pressed, false);
    if (GetCapture() == window.handle) ReleaseCapture();
    return wasPressed;
}

}  // namespace

bool platform::IsGroupBox(const Window& window) {
    return window.kind.name == "BUTTON" && TypeOf(window) == BS_GROUPBOX;
}

bool platform::IsRadio(HWND control) {
    const WindowRef window = Find(control);
    return window && window->kind.name == "BUTTON" &&
           (TypeOf(*window) == BS_RADIOBUTTON || TypeOf(*window) == BS_AUTORADIOBUTTON);
}

LRESULT platform::DefPaintedProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const bool textChanges =
        message == WM_SETTEXT && GetWindowText(handle) != TextArg(reinterpret_cast<const char*>(lParam)).chars;
    if (textChanges || message == WM_ENABLE || message == WM_SETFOCUS || message == WM_KILLFOCUS)
        InvalidateRect(handle, nullptr, false);
    return DefWindowProc(handle, message, wParam, lParam);
}

LRESULT platform::ButtonProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef window = Find(handle);
    Button& button = window->State<Button>();
    switch (message) {
        case WM_PAINT: PaintButton(*window, button); return 0;
        case WM_SIZE:
            // A group box is only its frame, whether it stands before or after what it surrounds.
            if (IsGroupBox(*window))
                window->widget->setMask(QRegion(window->ClientArea()) -
                                        window->ClientArea().adjusted(3, kTitleHeight, -3, -3));
            return 0;
        case BM_GETCHECK: return button.checked;
        case BM_SETCHECK: Set(*window, button.checked, wParam); return 0;
        case BM_CLICK:
            if (IsWindowEnabled(handle)) Click(*window, button);
            return 0;
        case WM_LBUTTONDOWN:
            if (IsGroupBox(*window)) return 0;
            if (TakesFocus(*window)) SetFocus(handle);
            SetCapture(handle);
            Set(*window, button.pressed, true);
            return 0;
        case WM_MOUSEMOVE:
            Set(*window, button.hot, window->ClientArea().contains(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)));
            if (GetCapture() == handle) Set(*window, button.pressed, button.hot);
            return 0;
        case WM_MOUSELEAVE: Set(*window, button.hot, false); return 0;
        case WM_KEYDOWN:
            if (wParam == VK_SPACE) Set(*window, button.pressed, true);
            return 0;
        case WM_KEYUP:
            if (wParam == VK_SPACE && Release(*window, button)) Click(*window, button);
            return 0;
        case WM_LBUTTONUP: {
            if (GetCapture() != handle) return 0;
            const HWND focus = GetFocus();
            if (Release(*window, button)) Click(*window, button);
            ReturnFocus(*window, focus);
            return 0;
        }
        case WM_CANCELMODE:
        case WM_KILLFOCUS: Release(*window, button); break;
    }
    return DefPaintedProc(handle, message, wParam, lParam);
}

LRESULT platform::StaticProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_PAINT) return DefPaintedProc(handle, message, wParam, lParam);
    const WindowRef window = Find(handle);
    PaintStatic(*window);
    return 0;
}

bool IsTextCutOff(HWND control) {
    const WindowRef window = Find(control);
    if (!window || window->text.empty()) return false;
    const bool isButton = window->kind.name == "BUTTON" && TypeOf(*window) != BS_OWNERDRAW;
    const bool isText = window->kind.name == "STATIC" && (window->style & SS_TYPEMASK) <= SS_LEFTNOWORDWRAP;
    if (!isButton && !isText) return false;
    const Label label = isButton ? ButtonLabel(*window) : StaticLabel(*window);
    const QSize needed = TextSize(FontOf(window->font), window->text, label.rect.width(), label.flags);
    return needed.width() > label.rect.width() || needed.height() > label.rect.height();
}
