// Post-its and tool tips. A note is a small window that paints its own window text.
#include "shell/ui/notes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/geo/projection.h"
#include "base/text.h"
#include "platform/draw.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"

namespace {

constexpr COLORREF kPostItColor = RGB(0xFF, 0xFF, 0x64);
constexpr COLORREF kTooltipColor = RGB(0xFF, 0xFF, 0xCD);
constexpr COLORREF kBorderColor = RGB(0xB5, 0xA6, 0x42);
constexpr SIZE kPadding{6, 3};

HWND gPostItAnchor;
HWND gMapTooltip;
HWND gDiagramTooltip;

UINT TextFormat(const std::string& text) {
    return DT_NOPREFIX | (HasHebrewLetter(text) ? DT_RIGHT | DT_RTLREADING : DT_LEFT);
}

SIZE NoteSize(const std::string& text) {
    HDC dc = GetDC(nullptr);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    RECT needed{};
    DrawText(dc, text, -1, &needed, TextFormat(text) | DT_CALCRECT);
    ReleaseDC(nullptr, dc);
    return {RectWidth(needed) + 2 * kPadding.cx, RectHeight(needed) + 2 * kPadding.cy};
}

void PaintNote(HWND note, HDC dc, COLORREF color) {
    RECT rect{};
    GetClientRect(note, &rect);
    FillSolidRect(dc, rect, kBorderColor);
    InflateRect(&rect, -1, -1);
    FillSolidRect(dc, rect, color);
    InflateRect(&rect, 1 - kPadding.cx, 1 - kPadding.cy);

    ScopedSelect font(dc, GetStockObject(DEFAULT_GUI_FONT));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
    const std::string text = GetWindowText(note);
    DrawText(dc, text, -1, &rect, TextFormat(text) | DT_NOCLIP);
}

template <COLORREF Color>
LRESULT NoteWndProc(HWND note, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_PAINT) return DefWindowProc(note, message, wParam, lParam);
    PAINTSTRUCT paint;
    PaintNote(note, BeginPaint(note, &paint), Color);
    EndPaint(note, &paint);
    return 0;
}

// Hidden, and without a size yet. Registering a class a second time does no harm.
HWND CreateNote(const char* className, WNDPROC procedure, DWORD style, HWND owner, const std::string& text) {
    const WNDCLASS noteClass{.lpfnWndProc = procedure, .hCursor = LoadCursor(IDC_ARROW), .lpszClassName = className};
    RegisterClass(&noteClass);
    const DWORD floating = style & WS_POPUP ? WS_EX_TOPMOST | WS_EX_TOOLWINDOW : 0;
    return CreateWindowEx(WS_EX_NOACTIVATE | floating, className, text, style, 0, 0, 1, 1, owner);
}

void DestroyNote(HWND& note) {
    DestroyWindow(std::exchange(note, nullptr));
}

// Centred above the anchor and within the main window; below the anchor where there is no room above.
POINT PostItPlace(SIZE size, HWND anchor) {
    constexpr int kGap = 3, kPointerHeight = 20;
    RECT main{}, target{};
    GetWindowRect(gMainWindow, &main);
    if (anchor == gMainWindow) {
        POINT pointer{};
        GetCursorPos(&pointer);
        target = {pointer.x, pointer.y, pointer.x, pointer.y + kPointerHeight};
    } else {
        GetWindowRect(anchor, &target);
    }
    const int left = target.left + RectWidth(target) / 2 - size.cx / 2;
    const int top = target.top - kGap - size.cy;
    return {std::min(std::max(left, main.left), main.right - size.cx), top >= main.top ? top : target.bottom + kGap};
}

bool CreateTooltip(HWND& tooltip, const char* className, HWND owner) {
    DestroyNote(tooltip);
    tooltip = CreateNote(className, NoteWndProc<kTooltipColor>, WS_CHILD, owner, "");
    return tooltip != nullptr;
}

void ShowTooltip(HWND tooltip, POINT point, const std::string& text, bool keepAboveBottom) {
    constexpr int kBelowPointer = 20;
    RECT owner{};
    if (text.empty() || !GetClientRect(GetParent(tooltip), &owner)) return;
    const SIZE size = NoteSize(text);
    const int x = std::min(point.x, owner.right - size.cx);
    const int y = keepAboveBottom ? std::min(point.y + kBelowPointer, owner.bottom - size.cy) : point.y + kBelowPointer;
    SetWindowText(tooltip, text);
    SetWindowPos(tooltip, HWND_TOP, x, y, size.cx, size.cy, SWP_NOACTIVATE | SWP_SHOWWINDOW);
    InvalidateRect(tooltip, nullptr, false);
}

void CreatePostItOver(const std::string& text, HWND anchor) {
    DestroyPostIt();
    const std::string shown = Trimmed(text);
    if (shown.empty()) return;
    gPostItAnchor = anchor;
    gPostItWindow = CreateNote("PostItMsgClass", NoteWndProc<kPostItColor>, WS_POPUP, gMainWindow, shown);
    const SIZE size = NoteSize(shown);
    const POINT place = PostItPlace(size, anchor);
    SetWindowPos(gPostItWindow, HWND_TOPMOST, place.x, place.y, size.cx, size.cy, SWP_NOACTIVATE | SWP_SHOWWINDOW);
}

}  // namespace

void ShowPostItMessage(const std::string& text, HWND anchor) {
    HWND active = GetForegroundWindow();
    while (active && active != gMainWindow) active = GetParent(active);
    if (active) CreatePostItOver(text, anchor);
}

void DestroyOrphanedPostIt() {
    if (gPostItWindow && !(IsWindowVisible(gPostItAnchor) && GetForegroundWindow())) DestroyPostIt();
}

void DestroyPostIt() {
    DestroyNote(gPostItWindow);
}

void ShowHelpFor(HWND control, const std::string& text) {
    static HWND explained;
    if (std::exchange(explained, control) == control && gPostItWindow) return;
    DestroyPostIt();
    if (!text.empty()) ShowPostItMessage(text, control);
}

void ShowTrackSpeedText(const std::string& text) {
    DestroyTrackSpeedWindow();
    gTrackSpeedWindow = CreateNote("TrackSpeedClass", NoteWndProc<kPostItColor>, WS_POPUP, gMainWindow, text);
}

void DestroyTrackSpeedWindow() {
    DestroyNote(gTrackSpeedWindow);
}

bool CreateRFTooltip(HWND owner) {
    return CreateTooltip(gMapTooltip, "RFTooltip", owner);
}
void ShowRFTooltip(POINT point, const std::string& text) {
    ShowTooltip(gMapTooltip, point, text, true);
}
void HideRFTooltip() {
    ShowWindow(gMapTooltip, SW_HIDE);
}
void DestroyRFTooltip() {
    DestroyNote(gMapTooltip);
}

bool CreateDiagramTooltip(HWND owner) {
    return CreateTooltip(gDiagramTooltip, "DiagramTooltip", owner);
}
void ShowDiagramTooltip(POINT point, const std::string& text) {
    ShowTooltip(gDiagramTooltip, point, text, false);
}
void HideDiagramTooltip() {
    ShowWindow(gDiagramTooltip, SW_HIDE);
}
void DestroyDiagramTooltip() {
    DestroyNote(gDiagramTooltip);
}

int RoundHalfUp(double x) {
    return TruncateInt(x - std::trunc(x) >= 0.499 ? x + 1 : x);
}

void DrawArrow(HDC dc, int x, int y, double angle, int length) {
    const auto stroke = [dc](POINT from, double direction, int size) {
        const POINT to{from.x + RoundHalfUp(std::cos(direction) * size),
                       from.y + RoundHalfUp(std::sin(direction) * size)};
        MoveToEx(dc, from.x, from.y);
        LineTo(dc, to.x, to.y);
        return to;
    };
    constexpr double kBarbAngle = 2.6179938779915;  // 150 degrees
    const POINT tip = stroke({x, y}, angle, length);
    stroke(tip, angle + kBarbAngle, length / 3);
    stroke(tip, angle - kBarbAngle, length / 3);
}

void DismissTips() {
    gRestedTicks = kMapTipTicks + 1;
    DestroyPostIt();
    HideRFTooltip();
}
