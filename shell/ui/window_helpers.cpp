// Windows that cover each other, and moving the pointer by keys.
#include "shell/ui/window_helpers.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/dialog.h"

namespace {

std::vector<HWND> gHiddenChildren;
int gArrowStep = 1;

std::vector<HWND> WindowsAbove(HWND window) {
    std::vector<HWND> above;
    while ((window = GetWindow(window, GW_HWNDPREV))) above.push_back(window);
    return above;
}

std::vector<HWND> WindowsCovering(const RECT& rect, HWND window) {
    std::vector<HWND> covering = WindowsAbove(window);
    std::erase_if(covering, [&](HWND other) {
        RECT place{};
        return !IsWindowVisible(other) || !GetWindowRect(other, &place) || !IntersectRect(&place, &place, &rect);
    });
    return covering;
}

}  // namespace

RECT PlaceInParent(HWND control) {
    RECT rect{};
    POINT origin{};
    GetWindowRect(control, &rect);
    ClientToScreen(GetParent(control), &origin);
    OffsetRect(&rect, -origin.x, -origin.y);
    return rect;
}

bool IsRectUncovered(const RECT& rect, HWND window) {
    return WindowsCovering(rect, window).empty();
}

bool HideOwnedWindowsOver(const RECT& rect, HWND window) {
    for (HWND other : WindowsCovering(rect, window))
        if (GetWindow(other, GW_OWNER) == window) ShowWindow(other, SW_HIDE);
    return IsRectUncovered(rect, window);
}

void ShowOwnedWindowsAbove(HWND window) {
    for (HWND other : WindowsAbove(window))
        if (GetWindow(other, GW_OWNER) == window) ShowWindow(other, SW_SHOW);
}

void KeepWidthAndLeastHeight(HWND dialog, MINMAXINFO& limits) {
    constexpr int kLeastHeight = 100;
    RECT rect{};
    GetWindowRect(dialog, &rect);
    limits.ptMinTrackSize = {RectWidth(rect), kLeastHeight};
    limits.ptMaxTrackSize.x = RectWidth(rect);
}

void StretchListsDownToButton(HWND dialog, std::initializer_list<int> lists, int button) {
    constexpr int kMargin = 8;
    RECT client{};
    GetClientRect(dialog, &client);
    const RECT face = PlaceInParent(GetDlgItem(dialog, button));
    const int buttonTop = client.bottom - kMargin - RectHeight(face);
    MoveWindow(GetDlgItem(dialog, button), face.left, buttonTop, RectWidth(face), RectHeight(face));
    for (const int id : lists) {
        const RECT list = PlaceInParent(GetDlgItem(dialog, id));
        MoveWindow(GetDlgItem(dialog, id), list.left, list.top, RectWidth(list),
                   std::max(buttonTop - kMargin - list.top, 1));
    }
}

void HideOrRestoreChildren(HWND parent, bool restore) {
    if (restore) {
        for (HWND child : std::exchange(gHiddenChildren, {})) ShowWindow(child, SW_SHOW);
        return;
    }
    for (HWND child : ChildWindows(parent))
        if (ShowWindow(child, SW_HIDE)) gHiddenChildren.push_back(child);
}

void MoveCursorByArrowKey(HWND window, int virtualKey) {
    const UINT key = virtualKey;
    RECT client{};
    POINT pointer{};
    if (key < VK_LEFT || key > VK_DOWN || !GetClientRect(window, &client) || IsRectEmpty(&client)) return;
    GetCursorPos(&pointer);
    ScreenToClient(window, &pointer);
    pointer.x =
        std::clamp(pointer.x + gArrowStep * ((key == VK_RIGHT) - (key == VK_LEFT)), client.left, client.right - 1);
    pointer.y = std::clamp(pointer.y + gArrowStep * ((key == VK_DOWN) - (key == VK_UP)), client.top, client.bottom - 1);
    ++gArrowStep;
    ClientToScreen(window, &pointer);
    SetCursorPos(pointer.x, pointer.y);
}

void ResetArrowStep() {
    gArrowStep = 1;
}
