// Adds lines to the traffic logs without disturbing whoever is reading them.
#include "shell/windows/traffic_log.h"

#include <algorithm>
#include <utility>

#include "base/files.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/windows/chosen_track.h"

namespace {

// Controls of the status panel; other windows with a log may have the same pause box.
constexpr int kLogField = 221, kPauseBox = 1342, kExclusiveBox = 1343;

constexpr int kLinesKept = 500;

int gBatches = 0;
struct {
    HWND log = nullptr;
    std::string text;
} gGathered;

// The window of the database clients writes its own lines to the file.
void CopyToLogFile(HWND log, const std::string& text) {
    if (!gDbTrafficLog) return;
    const HWND clientLog = FindDialog("DBLOGINDEBUG");
    if (clientLog && GetParent(log) != clientLog) AppendTextLine("DbLog.txt", text);
}

int LineCount(HWND log) {
    return SendMessage(log, EM_GETLINECOUNT);
}

int TopLine(HWND log) {
    return SendMessage(log, EM_GETFIRSTVISIBLELINE);
}

bool ShowsLastLine(HWND log) {
    RECT client;
    GetClientRect(log, &client);
    return HIWORD(SendMessage(log, EM_CHARFROMPOS, 0, MAKELPARAM(0, client.bottom - 8))) >= LineCount(log) - 1;
}

void Replace(HWND log, int from, int to, const char* text) {
    SendMessage(log, EM_SETSEL, from, to);
    SendMessage(log, EM_REPLACESEL, FALSE, text);
}

void ScrollToEnd(HWND log) {
    const int end = SendMessage(log, WM_GETTEXTLENGTH);
    SendMessage(log, EM_SETSEL, end, end);
    SendMessage(log, EM_SCROLLCARET);
}

void ShowText(HWND log, const std::string& text) {
    const HWND parent = GetParent(log);
    if (!parent || IsDlgButtonChecked(parent, kPauseBox)) return;

    SendMessage(log, WM_SETREDRAW, FALSE);
    const bool followsEnd = ShowsLastLine(log);
    const int top = TopLine(log), end = SendMessage(log, WM_GETTEXTLENGTH);
    const bool continuesLine = text.starts_with('\b');
    const int skipped = continuesLine ? 1 : end == 0 && text.starts_with("\r\n") ? 2 : 0;  // no empty line at the top
    Replace(log, continuesLine && end > 2 ? end - 2 : end, end, text.c_str() + skipped);
    if (followsEnd) ScrollToEnd(log);

    // What a control without a scroll bar has pushed out of sight can never be read again.
    const bool scrollable = GetWindowLong(log, GWL_STYLE) & WS_VSCROLL;
    const int dropped = std::max(scrollable ? LineCount(log) - kLinesKept : TopLine(log), 0);
    if (dropped > 0) Replace(log, 0, SendMessage(log, EM_LINEINDEX, dropped), "");

    if (!followsEnd)
        SendMessage(log, EM_LINESCROLL, 0, std::max(top - dropped, 0) - TopLine(log));
    else if (dropped > 0)
        ScrollToEnd(log);
    SendMessage(log, WM_SETREDRAW, TRUE);
    InvalidateRect(log, nullptr, true);
}

void ShowGatheredText() {
    if (!gGathered.text.empty()) ShowText(gGathered.log, std::exchange(gGathered.text, {}));
}

}  // namespace

void AppendLogLine(HWND log, const std::string& text) {
    if (!log) return;
    CopyToLogFile(log, text);
    if (log != gGathered.log || text.starts_with('\b')) ShowGatheredText();
    gGathered.log = log;
    gGathered.text += text.c_str();
    if (gBatches == 0) ShowGatheredText();
}

ScopedLogBatch::ScopedLogBatch() {
    ++gBatches;
}

ScopedLogBatch::~ScopedLogBatch() {
    --gBatches;
    ShowGatheredText();
}

HWND TrackLogWindow(int track) {
    const int shown = SensorStatusTrack();
    if (shown < 0 || (shown != track && IsDlgButtonChecked(gSensorStatusPanel, kExclusiveBox))) return nullptr;
    return GetDlgItem(gSensorStatusPanel, kLogField);
}
