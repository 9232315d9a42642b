// REPORTHISTORY writes the fixes of chosen vehicles into a text file; REQUESTDISTANCE adds up the way of one.
#include <algorithm>
#include <chrono>

#include "base/scan.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/long_work.h"
#include "shell/view/file_choosers.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/file_list.h"
#include "tracks/history/history_files.h"
#include "tracks/history/reports.h"
#include "tracks/history/search.h"
#include "tracks/register.h"

namespace {

// REPORTHISTORY

constexpr int kLastHoursButton = 11, kWholeFileButton = 123, kHoursField = 218;
constexpr int kCoordinatesBox = 216, kPlaceBox = 220, kSpeedBox = 1006, kDistanceBox = 1057;

void ChooseSpan(HWND dialog, int button) {
    CheckDlgButton(dialog, kLastHoursButton, button == kLastHoursButton);
    CheckDlgButton(dialog, kWholeFileButton, button == kWholeFileButton);
    EnableDlgItem(dialog, kHoursField, button == kLastHoursButton);
    if (button != kLastHoursButton) return;
    SetDlgItemText(dialog, kHoursField, "24");
    SendDlgItemMessage(dialog, kHoursField, EM_SETSEL, 0, -1);
    SetFocus(GetDlgItem(dialog, kHoursField));
}

void MakeReport(HWND dialog) {
    const std::vector<std::string> vehicles = ChosenHistories(dialog);
    if (vehicles.empty()) return RefuseField(dialog, kHistoryList, "At least one Track History must be selected");
    const HistoryReportOptions options{
        .hours = IsDlgButtonChecked(dialog, kLastHoursButton) ? GetDlgItemInt(dialog, kHoursField) : 0,
        .coordinates = IsDlgButtonChecked(dialog, kCoordinatesBox),
        .distance = IsDlgButtonChecked(dialog, kDistanceBox),
        .speed = IsDlgButtonChecked(dialog, kSpeedBox),
        .place = IsDlgButtonChecked(dialog, kPlaceBox)};
    // An existing report is extended, so there is nothing to ask before it is chosen.
    const std::optional<std::string> path =
        GetSaveFileName({.owner = dialog, .filter = LoadResString(kTrackListFiles), .defaultExtension = "txt"});
    if (!path) return;
    if (IsVehicleRecord(*path)) return ComplainNotWritten(dialog, *path);

    File output(*path, FileMode::Append);
    const size_t sizeBefore = output.Size();
    bool written = bool(output);
    EnableDlgItem(dialog, IDOK, false);
    ShowWaitCursor();
    for (const std::string& vehicle : vehicles)
        if (written && IsWindow(dialog)) written = WriteHistoryReport(dialog, vehicle, output, options);
    HideWaitCursor();
    EnableDlgItem(dialog, IDOK, true);

    if (!written) {
        output.Truncate(sizeBefore);  // or this part would keep the disk full
        return ComplainNotWritten(IsWindow(dialog) ? dialog : gMainWindow, *path);
    }
    if (gMainWindow) ShowWrittenText(*path, sizeBefore);
    DestroyWindow(dialog);
}

INT_PTR ReportHistoryDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        ListHistories(dialog);
        ChooseHistoryOfSelectedTrack(dialog);
        for (const int box : {kCoordinatesBox, kPlaceBox, kSpeedBox, kDistanceBox}) CheckDlgButton(dialog, box, true);
        ChooseSpan(dialog, kLastHoursButton);
    }
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    if (id == kLastHoursButton || id == kWholeFileButton) ChooseSpan(dialog, id);
    if (id == IDOK) MakeReport(dialog);
    if (id == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

// REQUESTDISTANCE

constexpr int kComputeButton = 1336, kResultField = 1057;

// Year, month, day, hour, minute, second.
using Calendar = std::array<int, 6>;
constexpr Calendar kStartFields{1341, 1342, 1343, 1344, 1345, 1346}, kEndFields{1225, 1228, 1229, 2223, 1230, 1231};

// A power cut may leave an empty record, whose year would be read as 2070.
void ShowTime(HWND dialog, const Calendar& fields, const std::optional<PositionFix>& fix) {
    constexpr uint32_t kEarliest = 315'619'200;  // 2 January 1980
    if (!fix) return;
    const std::tm time = ShownTime(std::max(fix->time, kEarliest));
    const Calendar values{time.tm_year % 100, time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec};
    for (size_t i = 0; i < fields.size(); ++i) SetDlgItemText(dialog, fields[i], Format("%02d", values[i]));
}

// An empty field leaves its value as it is. A day that the month does not have is refused: it would count as one of the
// next month.
std::optional<int64_t> ReadTime(HWND dialog, const Calendar& fields, Calendar& values, bool isEnd) {
    for (size_t i = 0; i < fields.size(); ++i) Scan(GetDlgItemText(dialog, fields[i]), "%2d", values[i]);
    const auto& [shortYear, month, day, hour, minute, second] = values;
    const int year = shortYear + (shortYear < 80 ? 2000 : 1900);
    if ((std::chrono::year(year) / month / day).ok()) return StoredTime(year, month, day, hour, minute, second, isEnd);
    RefuseField(dialog, fields[2], Translate("This value cannot be used."));
    return {};
}

HistoryFile OpenInOrder(const std::string& vehicle) {
    SortTrackHistory(TrackFileName(vehicle, ".bin"));
    return HistoryFile(vehicle);
}

void ShowWholeSpan(HWND dialog, const std::string& vehicle) {
    const HistoryFile file = OpenInOrder(vehicle);
    ShowTime(dialog, kStartFields, file.Read(0));
    ShowTime(dialog, kEndFields, file.Read(file.LastOffset()));
    SetDlgItemText(dialog, kResultField, "");
}

void Compute(HWND dialog, const std::string& vehicle) {
    SetDlgItemText(dialog, kResultField, "");
    Calendar values{80, 1, 1, 0, 0, 0};
    const auto start = ReadTime(dialog, kStartFields, values, false);
    const auto end = start ? ReadTime(dialog, kEndFields, values, true) : std::nullopt;
    if (!end) return;
    const HistoryFile file = OpenInOrder(vehicle);
    if (!file) return;
    double metres = 0;
    PositionFix previous;
    file.ForEach(0, file.LastOffset(), [&](int32_t, const PositionFix& fix) {
        if (fix.time < *start || fix.time > *end || fix.IsNull()) return true;
        if (!previous.IsNull()) metres += MetresBetween(previous, fix);
        previous = fix;
        return true;
    });
    SetDlgItemText(dialog, kResultField,
                   Format(ShowsKilometres() ? "%.2lf  KM." : "%.2lf  Miles.", InChosenUnit(metres * 0.001)));
}

INT_PTR RequestDistanceDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        ListHistories(dialog);
        for (const Calendar& fields : {kStartFields, kEndFields})
            for (const int field : fields) SendDlgItemMessage(dialog, field, EM_LIMITTEXT, 2);
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const HWND list = GetDlgItem(dialog, kHistoryList);
    const std::string vehicle = GetItemText(list, int(SendMessage(list, LB_GETCURSEL)));
    const int id = LOWORD(wParam);
    if (id == IDCANCEL || (id == kComputeButton && vehicle.empty()))
        DestroyWindow(dialog);
    else if (id == kComputeButton)
        Compute(dialog, vehicle);
    else if (wParam == MAKEWPARAM(kHistoryList, LBN_SELCHANGE))
        ShowWholeSpan(dialog, vehicle);
    return TRUE;
}

}  // namespace

void RegisterReportDialogs() {
    RegisterDialog("REPORTHISTORY", ReportHistoryDialogProc);
    RegisterDialog("REQUESTDISTANCE", RequestDistanceDialogProc);
}
