// Writes the traffic log, and the window that shows and switches it.
#include "integration/clients/log.h"

#include <deque>
#include <utility>

#include "base/files.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/socket.h"
#include "shell/windows/traffic_log.h"

namespace {

constexpr int kLogField = 221, kLogFileBox = 1099, kBackUpBox = 1100;

constexpr int kShowTimer = 1;
constexpr UINT kShowMilliseconds = 100;
constexpr size_t kMostEntriesAtOnce = 500;  // the window keeps no more lines

HWND gDbLogWindow = nullptr;

// The window takes the entries of a burst in one step, and of a flood only the last; the file gets them all.
std::deque<std::string> gEntriesToShow;

// Hides what follows so many fields behind the keyword: up to the byte `end`, else all, for a password may hold commas.
std::string Hide(std::string_view line, std::string_view keyword, int fieldsBefore, std::string_view separators,
                 char end = 0) {
    size_t start = keyword.size() + 1;
    for (int field = 0; field < fieldsBefore; ++field) {
        start = line.find_first_of(separators, start);
        if (start++ == line.npos) return std::string(line);
    }
    return std::string(line).replace(start, line.find(end, start) - start, "***");
}

// Empty for a request that carries no password.
std::string_view LoginKeywordOf(std::string_view request) {
    for (const std::string_view keyword : {"$L", "$Route-Server-Login"})
        if (request.starts_with(keyword) && !request.starts_with("$List")) return keyword;
    return {};
}

std::string WithoutSecret(std::string_view request) {
    if (request.starts_with("$F,")) return Hide(request, "$F", 4, ",", ',');  // a card number
    // A log-in with a blank in place of the comma is refused, but its password is real.
    const std::string_view keyword = LoginKeywordOf(request);
    return keyword.empty() ? std::string(request) : Hide(request, keyword, 1, ", \t");
}

bool IsLogging() {
    return gDbTrafficLog || gDbLogWindow;
}

void Log(const std::string& entry) {
    if (gDbTrafficLog) AppendTextLine("DbLog.txt", entry);
    ShowInDbLogWindow(entry);
}

void ShowEntries() {
    KillTimer(gDbLogWindow, kShowTimer);
    std::string text;
    for (const std::string& entry : std::exchange(gEntriesToShow, {})) text += entry + "\r\n";
    AppendLogLine(GetDlgItem(gDbLogWindow, kLogField), text);
}

}  // namespace

void ShowInDbLogWindow(const std::string& entry) {
    if (!gDbLogWindow) return;
    if (gEntriesToShow.empty()) SetTimer(gDbLogWindow, kShowTimer, kShowMilliseconds);
    gEntriesToShow.push_back(entry);
    if (gEntriesToShow.size() > kMostEntriesAtOnce) gEntriesToShow.pop_front();
}

bool IsDbLoginRequest(std::string_view line) {
    return !LoginKeywordOf(line).empty();
}

void LogDbLineArrived(uint32_t address, std::string_view line) {
    if (IsLogging()) Log("Data arrived : " + FormatIpAddress(address) + " " + WithoutSecret(line));
}

void LogDbLinesSent(std::string_view lines) {
    if (lines.empty() || !IsLogging()) return;
    if (lines.ends_with("\r\n")) lines.remove_suffix(2);
    constexpr std::string_view kIdentity = "$ClientName";
    Log("Data send ==>:" + (lines.starts_with(kIdentity) ? Hide(lines, kIdentity, 2, ",") : std::string(lines)));
}

INT_PTR DbLogDebugDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        gDbLogWindow = dialog;
        CheckDlgButton(dialog, kLogFileBox, gDbTrafficLog);
        CheckDlgButton(dialog, kBackUpBox, gDbBackUp);
        return TRUE;
    }
    if (message == WM_TIMER) ShowEntries();
    if (message == WM_DESTROY) {
        gDbLogWindow = nullptr;
        gEntriesToShow.clear();
    }
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    if (id == kLogFileBox) gDbTrafficLog = IsDlgButtonChecked(dialog, id);
    if (id == kBackUpBox) gDbBackUp = IsDlgButtonChecked(dialog, id);
    if (id == IDOK || id == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}
