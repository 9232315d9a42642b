// Window classes, the life of a window, its properties and its family.
#include <strings.h>

#include <utility>

#include "platform/internal/handle_table.h"
#include "platform/menu.h"
#include "platform/windowing/access_keys.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

HandleTable<HWND, Window> gWindows;
std::vector<HWND> gTopLevels;
std::vector<WindowClass> gClasses;

auto FindClass(const char* name) {
    return std::ranges::find_if(gClasses,
                                [&](const WindowClass& kind) { return strcasecmp(kind.name.c_str(), name) == 0; });
}

QRect FirstPlace(int x, int y, int width, int height) {
    const QRect screen = ToQt(GetWorkArea());
    QRect place(QPoint(x == CW_USEDEFAULT ? 0 : x, y == CW_USEDEFAULT ? 0 : y),
                width == CW_USEDEFAULT ? screen.size() * 0.85 : QSize(std::max(width, 0), std::max(height, 0)));
    if (x == CW_USEDEFAULT) place.moveCenter(screen.center());
    return place;
}

void SendDestroy(Window& window) {
    window.dying = true;
    SendMessage(window.handle, WM_DESTROY);
    for (const HWND child : std::vector(window.children))
        if (const WindowRef found = Find(child); found && !found->dying) SendDestroy(*found);
}

void Remove(const WindowRef& window) {
    if (!window) return;
    for (const HWND child : std::vector(window->children)) Remove(Find(child));
    SendMessage(window->handle, WM_NCDESTROY);
    GiveUpFocus(*window);
    ForgetInQueue(window->handle);
    DestroyMenu(window->menu);
    DiscardWidgets(*window);
    std::erase(SiblingsOf(*window), window->handle);
    gWindows.Remove(window->handle);
}

void SetStyle(Window& window, DWORD style) {
    // Showing and enabling have calls of their own, which keep the widget in step.
    constexpr DWORD kKept = WS_VISIBLE | WS_DISABLED | WS_CHILD;
    window.style = (style & ~kKept) | (window.style & kKept);
    LayOutClient(window);
}

}  // namespace

WindowRef platform::Find(HWND window) {
    return gWindows.Find(window);
}

WindowRef platform::RootOf(HWND window) {
    WindowRef found = Find(window);
    while (found && found->parent) found = Find(found->parent);
    return found;
}

void platform::AddClass(WindowClass kind) {
    gClasses.push_back(std::move(kind));
}

std::vector<HWND>& platform::SiblingsOf(const Window& window) {
    const WindowRef parent = Find(window.parent);
    return parent ? parent->children : gTopLevels;
}

void platform::NotifyParent(const Window& control, int code) {
    SendMessage(GetParent(control.handle), WM_COMMAND, MAKEWPARAM(control.id, code), control.handle);
}

bool RegisterClass(const WNDCLASS* kind) {
    if (FindClass(kind->lpszClassName) != gClasses.end()) return false;
    AddClass({kind->lpszClassName, kind->lpfnWndProc, kind->style, kind->hCursor, kind->hIcon, kind->hbrBackground,
              TextArg(kind->lpszMenuName).chars});
    return true;
}

bool UnregisterClass(TextArg className) {
    const auto found = FindClass(className.chars);
    if (found == gClasses.end()) return false;
    gClasses.erase(found);
    return true;
}

HWND CreateWindowEx(DWORD exStyle, TextArg className, TextArg title, DWORD style, int x, int y, int width, int height,
                    HWND parent, MessageArg menuOrId, void* param) {
    const auto kind = FindClass(className.chars);
    const bool isChild = style & WS_CHILD;
    if (kind == gClasses.end() || (isChild && !IsWindow(parent))) return nullptr;

    const auto window = std::make_shared<Window>();
    const HWND handle = window->handle = gWindows.Add(window);
    window->kind = *kind;
    window->procedure = kind->procedure;
    window->style = (style & ~WS_VISIBLE) | (style & (WS_CHILD | WS_POPUP) ? 0 : WS_CAPTION);
    window->exStyle = exStyle;
    window->text = title.chars;
    window->place = FirstPlace(x, y, width, height);
    if (isChild) {
        window->parent = parent;
        window->id = static_cast<int>(menuOrId.value);
    } else if (const WindowRef owner = RootOf(parent); owner && !owner->dying) {
        window->owner = owner->handle;
    }
    SiblingsOf(*window).push_back(handle);
    MakeWidgets(*window);
    LayOutClient(*window);
    if (!isChild) SetMenu(handle, menuOrId.value ? HandleFrom<HMENU>(menuOrId.value) : LoadMenu(kind->menuName));
    window->created = true;

    const QRect place = window->place;
    const CREATESTRUCT create{param, parent, place.x(), place.y(), place.width(), place.height(), style};
    if (SendMessage(handle, WM_CREATE, 0, &create) == -1) DestroyWindow(handle);
    SendMessage(handle, WM_SIZE, SIZE_RESTORED, MAKELPARAM(window->client.width(), window->client.height()));
    if (style & WS_VISIBLE) ShowWindow(handle, SW_SHOW);
    return IsWindow(handle) ? handle : nullptr;
}

HWND CreateWindow(TextArg className, TextArg title, DWORD style, int x, int y, int width, int height, HWND parent,
                  MessageArg menuOrId, void* param) {
    return CreateWindowEx(0, className, title, style, x, y, width, height, parent, menuOrId, param);
}

bool DestroyWindow(HWND handle) {
    const WindowRef window = Find(handle);
    if (!window || std::exchange(window->dying, true)) return false;
    for (const HWND other : TopLevelWindows())
        if (GetWindow(other, GW_OWNER) == handle) DestroyWindow(other);
    GiveUpFocus(*window);
    SendDestroy(*window);
    Remove(Find(handle));
    return true;
}

bool IsWindow(HWND window) {
    return Find(window) != nullptr;
}

LRESULT SendMessage(HWND handle, UINT message, MessageArg wParam, MessageArg lParam) {
    const WindowRef window = Find(handle);
    return window ? CallWindowProc(window->procedure, handle, message, wParam.value, lParam.value) : 0;
}

LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return procedure && IsWindow(window) ? procedure(window, message, wParam, lParam) : 0;
}

LRESULT DefWindowProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const WindowRef window = Find(handle);
    if (!window) return 0;
    switch (message) {
        case WM_SETTEXT:
            window->text = TextArg(reinterpret_cast<const char*>(lParam)).chars;
            if (window->IsTopLevel()) window->widget->setWindowTitle(ToQt(window->text));
            return TRUE;
        case WM_GETTEXTLENGTH: return static_cast<LRESULT>(window->text.size());
        case WM_SETFONT:
            window->font = HandleFrom<HFONT>(wParam);
            window->widget->setFont(FontOf(window->font));
            return InvalidateRect(handle, nullptr, true);
        case WM_SETREDRAW: window->redraws = wParam; return wParam && InvalidateRect(handle, nullptr, true);
        case WM_PAINT: {
            PAINTSTRUCT paint;
            BeginPaint(handle, &paint);
            EndPaint(handle, &paint);
            return 0;
        }
        case WM_ERASEBKGND: return EraseBackground(*window, HandleFrom<HDC>(wParam));
        case WM_SETCURSOR:
            if (window->kind.cursor) SetCursor(window->kind.cursor);
            return 0;
        case WM_CANCELMODE:
            if (GetCapture() == handle) ReleaseCapture();
            return 0;
        case WM_SYSKEYDOWN: return PressAccessKey(*RootOf(handle), static_cast<UINT>(wParam));
        case WM_CLOSE: return DestroyWindow(handle);
        case WM_QUERYENDSESSION: return TRUE;
    }
    return 0;
}

LPARAM GetWindowLong(HWND handle, int index) {
    const WindowRef window = Find(handle);
    if (!window) return 0;
    switch (index) {
        case GWL_WNDPROC: return reinterpret_cast<LPARAM>(window->procedure);
        case GWL_ID: return window->id;
        case GWL_STYLE: return window->style;
        case GWL_EXSTYLE: return window->exStyle;
    }
    return window->longs[index];
}

LPARAM SetWindowLong(HWND handle, int index, MessageArg value) {
    const WindowRef window = Find(handle);
    if (!window) return 0;
    const LPARAM old = GetWindowLong(handle, index);
    switch (index) {
        case GWL_WNDPROC: window->procedure = reinterpret_cast<WNDPROC>(value.value); break;
        case GWL_ID: window->id = static_cast<int>(value.value); break;
        case GWL_STYLE: SetStyle(*window, static_cast<DWORD>(value.value)); break;
        case GWL_EXSTYLE: window->exStyle = static_cast<DWORD>(value.value); break;
        default: window->longs[index] = value.value;
    }
    return old;
}

WNDPROC GetWindowProc(HWND window) {
    return reinterpret_cast<WNDPROC>(GetWindowLong(window, GWL_WNDPROC));
}

WNDPROC SetWindowProc(HWND window, WNDPROC procedure) {
    return reinterpret_cast<WNDPROC>(SetWindowLong(window, GWL_WNDPROC, reinterpret_cast<LPARAM>(procedure)));
}

bool SetProp(HWND handle, TextArg name, MessageArg value) {
    const WindowRef window = Find(handle);
    if (window) window->properties[name.chars] = value.value;
    return window != nullptr;
}

LPARAM GetProp(HWND handle, TextArg name) {
    const WindowRef window = Find(handle);
    return window && window->properties.contains(name.chars) ? window->properties[name.chars] : 0;
}

bool SetWindowText(HWND window, TextArg text) {
    return SendMessage(window, WM_SETTEXT, 0, text.chars);
}

std::string GetWindowText(HWND handle) {
    const WindowRef window = Find(handle);
    return !window ? "" : window->readText ? window->readText(*window) : window->text;
}

std::string GetClassName(HWND handle) {
    const WindowRef window = Find(handle);
    return window ? window->kind.name : "";
}

HWND GetWindow(HWND handle, UINT relation) {
    const WindowRef window = Find(handle);
    if (!window) return nullptr;
    const std::vector<HWND>& siblings = SiblingsOf(*window);
    const auto self = std::ranges::find(siblings, handle);
    switch (relation) {
        case GW_HWNDNEXT: return handle == siblings.back() ? nullptr : self[1];
        case GW_HWNDPREV: return handle == siblings.front() ? nullptr : self[-1];
        case GW_OWNER: return window->owner;
        case GW_CHILD: return window->children.empty() ? nullptr : window->children.front();
    }
    return nullptr;
}

HWND GetParent(HWND handle) {
    const WindowRef window = Find(handle);
    return !window ? nullptr : window->parent ? window->parent : window->owner;
}

bool IsChild(HWND parent, HWND handle) {
    const WindowRef window = Find(handle);
    return window && window->parent && (window->parent == parent || IsChild(parent, window->parent));
}

std::vector<HWND> ChildWindows(HWND parent) {
    std::vector<HWND> all;
    const WindowRef window = Find(parent);
    if (!window) return all;
    for (const HWND child : window->children) {
        all.push_back(child);
        std::ranges::copy(ChildWindows(child), std::back_inserter(all));
    }
    return all;
}

std::vector<HWND> TopLevelWindows() {
    return gTopLevels;
}
