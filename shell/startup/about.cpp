// The about box and the rest of the Help menu.
#include "shell/startup/about.h"

#include "base/scan.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/process.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/register.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kContactSupplierText = 764;

INT_PTR AboutBoxDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: SetWindowText(dialog, GetWindowText(dialog) + " " + kProductTitle); return TRUE;
        case WM_DRAWITEM: DrawVersionText(*reinterpret_cast<DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL) EndDialog(dialog, TRUE);
            return TRUE;
    }
    return FALSE;
}

// The supplier puts its help file, its support page and its remote-support program into the data folder.
void ReferToSupplierUnless(bool opened) {
    if (!opened) MessageBox(gMainWindow, LoadResString(kContactSupplierText), kProductTitle, MB_ICONINFORMATION);
}

}  // namespace

void DrawVersionText(const DRAWITEMSTRUCT& item) {
    constexpr int kIconSize = 64, kTitleHeight = 30, kGap = 10;
    const HDC dc = item.hDC;
    const ScopedDCState state(dc);
    RECT rest = item.rcItem;

    const HBITMAP icon = LoadBitmap("VQXMapIco", kIconSize, kIconSize);
    DrawBitmap(dc, (rest.left + rest.right - kIconSize) / 2, rest.top, icon);
    DeleteObject(icon);
    rest.top += kIconSize + kGap;

    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
    {
        const ScopedObject font(dc, CreateFont(kTitleHeight, FW_BOLD, gMapFontFace));
        DrawText(dc, Format("%s Version %.3lf", kProductTitle, kProgramVersion), -1, &rest, DT_CENTER | DT_SINGLELINE);
    }
    rest.top += kTitleHeight + kGap;
    DrawText(dc, LoadResString(kContactSupplierText), -1, &rest, DT_CENTER | DT_WORDBREAK);
}

void RegisterAboutDialogs() {
    RegisterDialog("AboutBox", AboutBoxDialogProc);
    SetCommand(kCmdHelp, [] { ReferToSupplierUnless(OpenDocument("zxWebClient.chm")); });
    SetCommand(kCmdWebSupport, [] { ReferToSupplierUnless(OpenDocument("support.html")); });
    SetCommand(kCmdRemoteSupport, [] { ReferToSupplierUnless(StartProgram("ktzsupport.exe")); });
}
