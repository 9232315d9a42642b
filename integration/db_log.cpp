// Writes the traffic log, and the window that shows and switches it.
#include "integration/db_log.h"

#include "platform/dialog.h"
#include "platform/socket.h"
#include "shell/files.h"
#include "shell/settings/options.h"
#include "tracks/track_log.h"

namespace {

constexpr int kLogField = 221, kLogFileBox = 1099, kBackUpBox = 1100;

HWND gDbLogWindow = nullptr;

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

std::string WithoutSecret(std::string_view request) {
    if (request.starts_with("$F,")) return Hide(request, "$F", 4, ",", ',');  // a card number
    // A log-in with a blank in place of the comma is refused, but its password is real.
    for (const std::string_view keyword : {"$L", "$Route-Server-Login"})
        if (request.starts_with(keyword) && !request.starts_with("$List")) return Hide(request, keyword, 1, ", \t");
    return std::string(request);
}

bool IsLogging() {
    return gDbTrafficLog || gDbLogWindow;
}

void Log(const std::string& entry) {
    if (gDbTrafficLog) AppendTextLine("DbLog.txt", entry);
    AppendLogLine(GetDlgItem(gDbLogWindow, kLogField), entry + "\r\n");
}

}  // namespace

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
    if (message == WM_DESTROY) gDbLogWindow = nullptr;
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    if (id == kLogFileBox) gDbTrafficLog = IsDlgButtonChecked(dialog, id);
    if (id == kBackUpBox) gDbBackUp = IsDlgButtonChecked(dialog, id);
    if (id == IDOK || id == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}
