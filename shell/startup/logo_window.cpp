// The logo window.
#include "shell/startup/logo_window.h"

#include "platform/draw.h"
#include "platform/window.h"

namespace {

constexpr char kLogoClass[] = "LogoWClass";
constexpr POINT kLogoCorner{12, 10};
constexpr int kLogoSize = 256;

LRESULT LogoWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DESTROY) gLogoWindow = nullptr;
    if (message != WM_PAINT) return DefWindowProc(window, message, wParam, lParam);
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint);
    FillSolidRect(dc, paint.rcPaint, GetSysColor(COLOR_WINDOW));
    const HBITMAP logo = LoadBitmap("VQXMapIco", kLogoSize, kLogoSize);
    DrawBitmap(dc, kLogoCorner.x, kLogoCorner.y, logo);
    DeleteObject(logo);
    EndPaint(window, &paint);
    return 0;
}

}  // namespace

void ShowLogoWindow() {
    if (gLogoWindow) return;
    const WNDCLASS logoClass{.lpfnWndProc = LogoWindowProc, .lpszClassName = kLogoClass};
    RegisterClass(&logoClass);
    const RECT screen = GetWorkArea();
    gLogoWindow = CreateWindow(kLogoClass, "", WS_POPUP | WS_VISIBLE, screen.left, screen.top, RectWidth(screen),
                               RectHeight(screen), nullptr);
    gLogoShown = true;
}
