// Copying and printing a window as it is shown.
#include "shell/view/capture.h"

#include <algorithm>

#include "platform/clipboard.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/print.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/register.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"

namespace {

HBITMAP CaptureClientPart(HWND window, RECT part) {
    RECT client{};
    GetClientRect(window, &client);
    if (!IntersectRect(&part, &part, &client)) return nullptr;
    HDC source = GetDC(window), memory = CreateCompatibleDC(source);
    HBITMAP picture = CreateCompatibleBitmap(source, RectWidth(part), RectHeight(part));
    SelectObject(memory, picture);
    BitBlt(memory, 0, 0, RectWidth(part), RectHeight(part), source, part.left, part.top, SRCCOPY);
    DeleteDC(memory);
    ReleaseDC(window, source);
    return picture;
}

// A part of the main window's client area, or with null the whole window.
void CopyMapToClipboard(const RECT* part) {
    UpdateWindow(gMainWindow);
    HBITMAP picture = part ? CaptureClientPart(gMainWindow, *part) : CaptureWindow(gMainWindow);
    if (picture) SetClipboardBitmap(picture);
    DeleteObject(picture);
}

void CopyDraggedRegion(WPARAM shape, LPARAM result) {
    if (shape != kShapeRectangle) return;
    const auto& corners = *reinterpret_cast<const ToolCorners*>(result);
    const POINT a = MapPixelOf(corners.from.lat, corners.from.lon), b = MapPixelOf(corners.to.lat, corners.to.lon);
    const RECT part{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
    CopyMapToClipboard(&part);
}

bool PrintPicture(HDC printer, HBITMAP picture) {
    if (StartDoc(printer, "KTZ-Map") <= 0) return false;
    if (StartPage(printer) <= 0) {
        AbortDoc(printer);
        return false;
    }
    const SIZE size = GetBitmapSize(picture);
    const RECT place = PlaceOnPage(size, {GetDeviceCaps(printer, HORZRES), GetDeviceCaps(printer, VERTRES)});
    HDC memory = CreateCompatibleDC(nullptr);
    SelectObject(memory, picture);
    SetStretchBltMode(printer, HALFTONE);
    StretchBlt(printer, place.left, place.top, RectWidth(place), RectHeight(place), memory, 0, 0, size.cx, size.cy,
               SRCCOPY);
    DeleteDC(memory);
    const bool paged = EndPage(printer) > 0;
    return EndDoc(printer) > 0 && paged;
}

void PrintWindowImage(HWND window) {
    UpdateWindow(window);
    HBITMAP picture = CaptureWindow(window);
    if (!picture) {
        MessageBox(gMainWindow, "Not enough memory to print the screen.", "");
        return;
    }
    if (HDC printer = PrintDlg(window)) {
        if (!PrintPicture(printer, picture))
            MessageBox(window, Translate("The page could not be printed."), "", MB_ICONERROR);
        DeleteDC(printer);
    }
    DeleteObject(picture);
}

void PrintScreen() {
    PrintWindowImage(gMainWindow);
}

// Lets the operator drag the rectangle that is to be copied; does nothing while another tool waits.
void BeginCopyRegion() {
    if (IsMouseToolWaiting()) return;
    BeginMouseTool(RectangleToolProc, gMainWindow, LoadCursor(IDC_CROSS));
    SetCapture(gMainWindow);
}

}  // namespace

RECT PlaceOnPage(SIZE picture, SIZE page) {
    const double fitting = std::min(double(page.cx) / picture.cx, double(page.cy) / picture.cy);
    const double factor = fitting >= 1 ? TruncateInt(fitting) : fitting;
    const int width = NearestInt(picture.cx * factor), height = NearestInt(picture.cy * factor);
    const int left = (page.cx - width) / 2, top = (page.cy - height) / 2;
    return {left, top, left + width, top + height};
}

void RegisterCapture() {
    SetCommand(kCmdPrint, PrintScreen);
    SetCommand(kCmdCopyRegion, BeginCopyRegion);
    SetCommand(kCmdCopyAll, [] { CopyMapToClipboard(nullptr); });
    SetMessageHandler(kMsgToolResult, CopyDraggedRegion);
}
