// The three dialogs that archive, restore and purge whole sets of history files.
#include <chrono>

#include "base/files.h"
#include "base/scan.h"
#include "model/formats.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/long_work.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/air_time.h"
#include "tracks/history/file_list.h"
#include "tracks/history/rewrite.h"
#include "tracks/history/search.h"
#include "tracks/register.h"

namespace {

constexpr int kTimeField = 218, kFolderCombo = 1227, kClashName = 150, kNoteText = 262;
constexpr int kLongestTime = 18, kLongestFolder = 16;
constexpr size_t kMostFailuresShown = 10;

enum ClashAnswer { kSkip = 1229, kSkipAll, kMerge, kMergeAll, kOverwrite, kOverwriteAll };

void Complain(HWND dialog, const char* text, int control) {
    MessageBox(dialog, text, "");
    SetFocus(GetDlgItem(dialog, control));
    if (control == kTimeField) SendDlgItemMessage(dialog, control, EM_SETSEL, 0, -1);
    if (control == kFolderCombo) SendDlgItemMessage(dialog, control, CB_SETEDITSEL, 0, MAKELPARAM(0, -1));
}

void EndForWantOfFiles(HWND dialog, const char* text) {
    MessageBox(gMainWindow, text, "");
    EndDialog(dialog, IDCANCEL);
}

void ShowTime(HWND dialog, int64_t stored) {
    const std::tm time = ShownTime(uint32_t(std::max<int64_t>(stored, 0)));
    SetDlgItemText(dialog, kTimeField,
                   Format("%02d/%02d/%02d, %02d:%02d:%02d", time.tm_mon + 1, time.tm_mday, time.tm_year % 100,
                          time.tm_hour, time.tm_min, time.tm_sec));
}

// A day typed before its month must not be taken for a later month: a purge would delete too much.
std::optional<int64_t> TypedTime(HWND dialog, const char* complaint) {
    unsigned month = 0, day = 0, year = 0, hour = 0, minute = 0, second = 0;
    const bool read =
        Scan(GetDlgItemText(dialog, kTimeField), "%d/%d/%d, %d:%d:%d", month, day, year, hour, minute, second) == 6;
    year += year < 70 ? 2000 : year < 100 ? 1900 : 0;
    const std::chrono::year_month_day date{std::chrono::year(int(year)), std::chrono::month(month),
                                           std::chrono::day(day)};
    if (read && date.ok() && year < 10000 && hour <= 24 && minute < 60 && second < 60)
        return StoredTime(int(year), month, day, hour, minute, second);
    Complain(dialog, complaint, kTimeField);
    return {};
}

std::vector<std::string> RequiredHistories(HWND dialog) {
    const std::vector<std::string> names = ChosenHistories(dialog);
    if (names.empty()) Complain(dialog, "At least one Track History must be selected", kHistoryList);
    return names;
}

std::optional<uint32_t> TimeOfRecord(const std::string& path, bool last) {
    const File file(path, FileMode::Read);
    uint32_t time = 0;
    if (file.Size() < kFixSize) return {};
    file.ReadAt(last ? (file.Size() / kFixSize - 1) * kFixSize : 0, &time, sizeof time);
    return time;
}

// Proposes the time that takes in every record.
void ListOwnHistories(HWND dialog, const char* whenNone) {
    const std::vector<std::string> names = ListHistories(dialog);
    if (names.empty()) return EndForWantOfFiles(dialog, whenNone);
    int64_t latest = 0;
    for (const std::string& name : names)
        latest = std::max<int64_t>(latest, TimeOfRecord(name + ".bin", true).value_or(0));
    ShowTime(dialog, latest + 1);
}

struct Outcome {
    std::string failure = {};
    bool skipped = false;
    bool stopped = false;
};

// Works through the files from the last to the first. Positions and alarms have their turn between them. Then the
// dialog ends.
void WorkThrough(HWND dialog, const std::vector<std::string>& names,
                 const std::function<Outcome(const std::string& file)>& work) {
    EnableDlgItem(dialog, IDOK, false);
    LongWork turns(dialog);
    std::vector<std::string> failures;
    size_t done = 0;
    std::string shown;
    for (auto name = names.rbegin(); name != names.rend(); ++name) {
        if (name == names.rbegin() || turns.IsPauseDue()) {
            PostMainWindowText(shown = *name, kTransientMessage);
            if (!turns.Pause() || !IsWindowVisible(dialog)) break;
        }
        const auto [failure, skipped, stopped] = work(*name + ".bin");
        if (stopped) break;
        if (!failure.empty()) failures.push_back(failure);
        done += failure.empty() && !skipped;
    }
    EndDialog(dialog, IDOK);
    if (GetDlgItemText(gAlarmUserWindow, kNoteText) == shown) CloseAlarmUserWindow();
    if (done > 0) PostMainWindowText(Format(Translate("Histories finished: %d"), done), kTransientMessage);
    if (failures.empty()) return;
    std::string text = Format(Translate("Histories left as they were: %d"), failures.size());
    for (size_t i = 0; i < std::min(failures.size(), kMostFailuresShown); ++i) text += '\n' + failures[i];
    PostMainWindowText(text, MB_ICONSTOP);
}

INT_PTR HistoryFileClashDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetDlgItemText(dialog, kClashName, reinterpret_cast<const char*>(lParam));
        SetFocus(GetDlgItem(dialog, IDCANCEL));
    }
    const int id = LOWORD(wParam);
    if (message != WM_COMMAND || (id != IDCANCEL && (id < kSkip || id > kOverwriteAll))) return FALSE;
    return EndDialog(dialog, id);
}

// Copies a span of each file between two folders, each "" or with its separator, and asks about those that exist.
void CopyHistories(HWND dialog, const std::vector<std::string>& names, const HistorySource& from, const std::string& to,
                   const char* clashDialog) {
    INT_PTR answer = 0;
    WorkThrough(dialog, names, [&](const std::string& file) -> Outcome {
        std::vector<HistorySource> sources = {{from.path + file, from.from, from.before}};
        if (!FileExists(to + file)) return {WriteHistoryFile(to + file, sources)};
        if (answer != kSkipAll && answer != kMergeAll && answer != kOverwriteAll)
            answer = DialogBoxParam(clashDialog, dialog, HistoryFileClashDialogProc, WithoutExtension(file));
        if (answer < kSkip) return {.stopped = true};
        if (answer == kSkip || answer == kSkipAll) return {.skipped = true};
        if (answer == kMerge || answer == kMergeAll) sources.insert(sources.begin(), {to + file});
        return {WriteHistoryFile(to + file, sources)};
    });
}

// A sub-folder, made when it is missing, or a drive. Never the data folder itself under another name.
bool PrepareArchiveFolder(std::string& folder) {
    if (folder[0] == '.') folder[0] = ' ';
    const bool isDrive = folder.size() == 2 && std::isalpha(uint8_t(folder[0])) && folder[1] == ':';
    if (!isDrive && !(PlainFileName(folder) && CreateDirectory(folder))) return false;
    return FolderExists(folder) && !(IsInsideFolder(folder, "") && IsInsideFolder("", folder));
}

void Archive(HWND dialog) {
    const std::vector<std::string> names = RequiredHistories(dialog);
    const auto time = names.empty() ? std::nullopt : TypedTime(dialog, "A valid break-off time must be selected");
    if (!time) return;
    std::string folder = GetDlgItemText(dialog, kFolderCombo);
    if (folder.empty()) return Complain(dialog, "A target directory must be selected", kFolderCombo);
    if (!PrepareArchiveFolder(folder))
        return Complain(dialog, "A valid target directory must be selected", kFolderCombo);
    CopyHistories(dialog, names, {.path = "", .before = *time}, folder + '\\', "BINCLASH");
}

void OpenArchive(HWND dialog) {
    SendDlgItemMessage(dialog, kFolderCombo, CB_LIMITTEXT, kLongestFolder);
    for (const std::string& folder : FindFolders("*"))
        SendDlgItemMessage(dialog, kFolderCombo, CB_ADDSTRING, 0, folder);
}

void ListForArchive(HWND dialog) {
    ListOwnHistories(dialog, "There are no track histories to archive");
    ChooseHistoryOfSelectedTrack(dialog);
}

std::string ChosenArchive(HWND dialog) {
    const HWND combo = GetDlgItem(dialog, kFolderCombo);
    return GetItemText(combo, int(SendMessage(combo, CB_GETCURSEL))) + '\\';
}

void Restore(HWND dialog) {
    const std::vector<std::string> names = RequiredHistories(dialog);
    const auto time = names.empty() ? std::nullopt : TypedTime(dialog, "A valid start time must be selected");
    if (time) CopyHistories(dialog, names, {ChosenArchive(dialog), *time}, "", "RESTOREBINCLASH");
}

void OpenRestore(HWND dialog) {
    for (const std::string& folder : FindFolders("*"))
        if (!FindFiles(folder + "\\*.bin").empty()) SendDlgItemMessage(dialog, kFolderCombo, CB_ADDSTRING, 0, folder);
    SendDlgItemMessage(dialog, kFolderCombo, CB_SETCURSEL, 0);
}

void ListForRestore(HWND dialog) {
    if (SendDlgItemMessage(dialog, kFolderCombo, CB_GETCOUNT) == 0)
        return EndForWantOfFiles(dialog, "There are no track histories to restore");
    const std::string folder = ChosenArchive(dialog);
    uint32_t earliest = UINT32_MAX;
    for (const std::string& name : ListHistories(dialog, folder))
        earliest = std::min(earliest, TimeOfRecord(folder + name + ".bin", false).value_or(earliest));
    ShowTime(dialog, earliest);
}

void Purge(HWND dialog) {
    const std::vector<std::string> names = RequiredHistories(dialog);
    if (names.empty()) return;
    EnableWindow(dialog, false);  // the warning belongs to the main window
    const bool confirmed = ConfirmPurge();
    EnableWindow(dialog, true);
    const auto time = confirmed ? TypedTime(dialog, "A valid break-off time must be selected") : std::nullopt;
    if (time)
        WorkThrough(dialog, names, [&](const std::string& file) { return Outcome{PurgeHistoryFile(file, *time)}; });
}

void ListForPurge(HWND dialog) {
    ListOwnHistories(dialog, "There are no track histories to purge");
}

template <void List(HWND), void Run(HWND), void (*... Open)(HWND)>
INT_PTR HistoriesDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        SendDlgItemMessage(dialog, kTimeField, EM_LIMITTEXT, kLongestTime);
        (Open(dialog), ...);
        List(dialog);
    } else if (message != WM_COMMAND) {
        return FALSE;
    } else if (LOWORD(wParam) == IDOK) {
        Run(dialog);
    } else if (LOWORD(wParam) == IDCANCEL) {
        EndDialog(dialog, IDCANCEL);
    } else if (Run == Restore && wParam == MAKEWPARAM(kFolderCombo, CBN_SELCHANGE)) {
        List(dialog);
    }
    return TRUE;
}

}  // namespace

void RegisterHistoryMaintenance() {
    SetCommand(kCmdMergeHistories, [] { MergeTrackHistories(gMainWindow); });
    RegisterDialog("ARCHIVETRACKHISTORY", HistoriesDialogProc<ListForArchive, Archive, OpenArchive>);
    RegisterDialog("RESTORETRACKHISTORY", HistoriesDialogProc<ListForRestore, Restore, OpenRestore>);
    RegisterDialog("PURGETRACKHISTORY", HistoriesDialogProc<ListForPurge, Purge>);
}
