// The passing note at the top of the map, posted message boxes, the notices that stay, and the progress window.
#include "shell/view/operator_notes.h"

#include <map>
#include <ranges>
#include <utility>

#include "base/scan.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "platform/sound.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/about.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/windows/operator_windows.h"

namespace {

constexpr int kNoteText = 262, kNoticeText = 221, kProgressText = 294, kProgressPercent = 408;
constexpr UINT kNoteMilliseconds = 5000;

// A posted message carries only the ticket of its text, so one that is never delivered loses no memory.
std::map<LPARAM, std::string> gPostedTexts;
LPARAM gNextTicket = 1;
LPARAM gNewestNote = 0;  // those before it would be replaced before anybody saw them

std::string gPassingNote, gStandingNote;
std::map<std::string, DWORD> gFailures;  // the lines above it, and since when they are shown

HWND gProgressWindow{};

// Fits the note to its text and puts it into the top right corner of the map, clear of the edge zones.
void PlaceNote(HWND note, const std::string& text) {
    constexpr int kMargin = kEdgeBand + 8, kPaddingX = 12, kPaddingY = 7, kSlack = 6;
    RECT size{0, 0, std::max(gViewWidth - 2 * (kMargin + kPaddingX) - kSlack, 200), 0};
    const HDC dc = GetDC(nullptr);
    DrawText(dc, text, -1, &size, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
    ReleaseDC(nullptr, dc);

    const int width = size.right + kSlack + 2 * kPaddingX, height = size.bottom + 2 * kPaddingY;
    POINT corner{gViewWidth - kMargin - width, kMargin};
    ClientToScreen(gMainWindow, &corner);
    MoveWindow(GetDlgItem(note, kNoteText), kPaddingX, kPaddingY, size.right + kSlack, size.bottom + 2);
    SetWindowPos(note, HWND_TOPMOST, corner.x, corner.y, width, height, SWP_NOACTIVATE);
}

INT_PTR AlarmUserDialogProc(HWND dialog, UINT message, WPARAM, LPARAM) {
    constexpr COLORREF kText = RGB(255, 255, 255), kBackground = RGB(51, 65, 85);
    switch (message) {
        case WM_INITDIALOG:
            SetControlColors(dialog, kText, kBackground);
            SetControlColors(GetDlgItem(dialog, kNoteText), kText, kBackground);
            return FALSE;
        case WM_LBUTTONDOWN:
            gFailures.clear();
            SetDlgItemText(dialog, kNoteText, gPassingNote);  // what fails once more is shown once more
            gPassingNote = gStandingNote;
            ShowWindow(dialog, SW_HIDE);
            return TRUE;
        case WM_KEYDOWN:
        case WM_KEYUP:
        case WM_CHAR: MessageBeep(); return TRUE;
        case WM_DESTROY:
            gFailures.clear();
            gPassingNote = gStandingNote;
            gAlarmUserWindow = nullptr;
            return FALSE;
    }
    return FALSE;
}

// What has failed stands above the passing note until it has had its time.
std::string ShownText() {
    constexpr size_t kMostLines = 12;
    std::erase_if(gFailures, [](const auto& line) { return GetTickCount() - line.second >= kNoteMilliseconds; });
    std::string text;
    for (const auto& [line, since] : gFailures | std::views::take(kMostLines)) text += line + '\n';
    if (gFailures.size() > kMostLines) text += Format("+ %d\n", gFailures.size() - kMostLines);
    if (gPassingNote.empty() && !text.empty()) text.pop_back();
    return text + gPassingNote;
}

void ShowNote(const std::string& passing) {
    gPassingNote = passing;
    const std::string text = ShownText();
    if (text.empty()) {
        KillTimer(gMainWindow, kAlarmUserTimer);
        DestroyWindow(gAlarmUserWindow);
        return;
    }
    if (!gAlarmUserWindow) gAlarmUserWindow = CreateDialogParam("ALARMUSER", gMainWindow, AlarmUserDialogProc);
    if (GetDlgItemText(gAlarmUserWindow, kNoteText) != text) {
        SetDlgItemText(gAlarmUserWindow, kNoteText, text);
        PlaceNote(gAlarmUserWindow, text);
        ShowWindow(gAlarmUserWindow, SW_SHOWNOACTIVATE);
    }
    SetTimer(gMainWindow, kAlarmUserTimer, kNoteMilliseconds);
}

INT_PTR KtzMessageBoxDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) return SetDlgItemText(dialog, kNoticeText, reinterpret_cast<const char*>(lParam));
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) return DestroyWindow(dialog);
    return FALSE;
}

INT_PTR ProgressDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            SetControlColors(GetDlgItem(dialog, kProgressPercent), RGB(255, 0, 0), CLR_DEFAULT);
            return TRUE;
        case WM_DRAWITEM: DrawVersionText(*reinterpret_cast<DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) != IDCANCEL) return FALSE;
            PostMessage(GetParent(dialog), kMsgExitRequest);
            CloseProgressDialog();
            return TRUE;
        case WM_DESTROY: gProgressWindow = nullptr; return FALSE;
    }
    return FALSE;
}

}  // namespace

void PostIncomingMessage(const std::string& text, unsigned style) {
    if (gShowIncomingMessages == kOptionOn) PostMainWindowText(text, style);
}

void PostMainWindowText(const std::string& text, unsigned style) {
    if (!gMainWindow || !PostMessage(gMainWindow, kMsgIncomingText, style, gNextTicket)) return;
    if (style == kTransientMessage) gNewestNote = gNextTicket;
    gPostedTexts[gNextTicket++] = text;
}

void NoteNotWritten(const std::string& file) {
    PostMainWindowText(Format(Translate("%s could not be written"), file), kFailureMessage);
}

void ComplainNotWritten(HWND owner, const std::string& path) {
    MessageBox(owner, Translate("This file could not be written:") + "\n" + path, "", MB_ICONERROR);
}

void ShowPostedText(unsigned style, LPARAM ticket) {
    auto posted = gPostedTexts.extract(ticket);
    if (!posted) return;
    if (style == kTransientMessage) {
        if (ticket == gNewestNote) ShowNote(posted.mapped());
    } else if (style == kFailureMessage) {
        for (const std::string& line : SplitFields(posted.mapped(), '\n')) gFailures[line] = GetTickCount();
        ShowNote(gPassingNote);
    } else if (style == MB_OK) {
        MessageBox(gMainWindow, posted.mapped(), "", style);
    } else {
        if (!GetForegroundWindow()) ShowNote(posted.mapped());  // another may fill the screen
        OpenNotice(gMainWindow, posted.mapped(), style);
    }
}

void ShowStandingNote(const std::string& text) {
    const std::string before = std::exchange(gStandingNote, text);
    if (!text.empty() || (!before.empty() && gPassingNote == before)) ShowNote(text);
}

void CloseAlarmUserWindow() {
    gFailures.clear();
    ShowNote(gStandingNote);
}

void OpenKtzMessageBox(const std::string& text) {
    // It opens by itself: the keys belong to the window in which the operator is typing.
    const HWND notice = CreateDialogParam("KTZMESSAGEBOX", gMainWindow, KtzMessageBoxDialogProc, text);
    KeepForNextOperator(notice);
    ShowWindow(notice, SW_SHOWNA);
}

HWND OpenProgressDialog(HWND parent) {
    CloseProgressDialog();
    if (gSoundOn) sndPlaySound("startup.wav", SND_ASYNC | SND_NODEFAULT | SND_NOSTOP);
    gProgressWindow = CreateDialogParam("PROGRESS", parent, ProgressDialogProc);
    return gProgressWindow;
}

void ShowProgressPercent(const std::string& text, int percent) {
    if (!gProgressWindow) return;
    if (!text.empty()) SetDlgItemText(gProgressWindow, kProgressText, text);
    SetDlgItemText(gProgressWindow, kProgressPercent, Format("%d %%", percent));
    UpdateWindow(gProgressWindow);
}

void CloseProgressDialog() {
    DestroyWindow(gProgressWindow);
}
