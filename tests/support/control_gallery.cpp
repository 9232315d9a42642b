// A dialog with every kind of control.
#include "tests/support/control_gallery.h"

#include <gtest/gtest.h>

#include "platform/draw.h"
#include "tests/support/windows.h"

namespace {

constexpr const char* kScript = R"(
GALLERY DIALOGEX 0, 0, 290, 190
STYLE WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_VISIBLE
CAPTION "Gallery"
BEGIN
    LTEXT "&Name:", -1, 7, 9, 35, 8
    EDITTEXT 101, 45, 7, 90, 12
    EDITTEXT 102, 45, 23, 90, 12, ES_NUMBER
    EDITTEXT 103, 7, 39, 128, 36, ES_MULTILINE | ES_WANTRETURN | WS_VSCROLL
    AUTOCHECKBOX "Say ""when""", 104, 7, 79, 128, 10
    AUTORADIOBUTTON "Slow", 105, 14, 104, 50, 10, WS_GROUP
    AUTORADIOBUTTON "Fast", 106, 70, 104, 50, 10
    GROUPBOX "Speed", -1, 7, 92, 128, 28
    LISTBOX 107, 145, 7, 66, 68, LBS_SORT | LBS_EXTENDEDSEL | LBS_USETABSTOPS | WS_VSCROLL
    LISTBOX 108, 217, 7, 66, 68, LBS_OWNERDRAWFIXED | WS_VSCROLL
    COMBOBOX 109, 145, 79, 66, 80, CBS_DROPDOWNLIST
    COMBOBOX 110, 217, 79, 66, 80, CBS_DROPDOWN
    CONTROL "MessageWarning", 111, "STATIC", SS_BITMAP, 145, 98, 20, 16
    CONTROL "", 112, "msctls_progress32", 0, 7, 125, 128, 8
    CONTROL "", 113, "msctls_trackbar32", WS_TABSTOP, 7, 138, 128, 12
    CONTROL "", 114, "SysTabControl32", WS_TABSTOP, 145, 122, 138, 14
    CONTROL "", 115, "SysDateTimePick32", WS_TABSTOP, 145, 140, 66, 12
    CONTROL "", 116, "BUTTON", BS_OWNERDRAW, 217, 98, 66, 16
    DEFPUSHBUTTON "OK", IDOK, 179, 169, 50, 14, WS_GROUP
    PUSHBUTTON "Cancel", IDCANCEL, 233, 169, 50, 14
END

GalleryKeys ACCELERATORS
BEGIN
    "G", 300, VIRTKEY, CONTROL
END
)";

void Fill(HWND dialog) {
    for (const char* text : {"pear\t3", "Apple\t12", "fig\t7", "date\t1"}) {
        for (const int combo : {kChoice, kStreet})
            SendDlgItemMessage(dialog, combo, CB_ADDSTRING, 0, std::string(text, std::strchr(text, '\t')));
        SendDlgItemMessage(dialog, kList, LB_ADDSTRING, 0, text);
    }
    for (int row = 0; row < 100; ++row)
        SendDlgItemMessage(dialog, kColours, LB_ADDSTRING, 0, RGB(row * 20, 160, 255 - row * 20));
    for (const char* text : {"General", "Power"}) SendDlgItemMessage(dialog, kTabs, TCM_INSERTITEM, 9, text);
    SendDlgItemMessage(dialog, kProgress, PBM_SETPOS, 40);
    CheckRadioButton(dialog, kSlow, kFast, kSlow);
}

void Draw(const DRAWITEMSTRUCT& item) {
    const HBRUSH brush =
        CreateSolidBrush(item.itemState & ODS_SELECTED ? RGB(255, 0, 0) : static_cast<COLORREF>(item.itemData));
    FillRect(item.hDC, &item.rcItem, brush);
    DeleteObject(brush);
}

}  // namespace

void AddGalleryResources() {
    static const std::vector<std::string> problems = AddResourceScript(kScript);
    EXPECT_EQ(problems, std::vector<std::string>());
}

INT_PTR GalleryProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Fill(dialog); return TRUE;
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = 20; return TRUE;
        case WM_DRAWITEM: Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND:
            gGalleryCommands.emplace_back(LOWORD(wParam), HIWORD(wParam));
            if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, 77);
            return TRUE;
    }
    return FALSE;
}

HWND OpenGallery() {
    AddGalleryResources();
    const HWND dialog = CreateDialogParam("gallery", nullptr, GalleryProc);
    PumpMessages();
    gGalleryCommands.clear();
    return dialog;
}
