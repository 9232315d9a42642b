// DATETIMEPICKER4, and the captions that it reads and writes.
#include "shell/windows/time_picker.h"

#include <algorithm>
#include <ctime>
#include <utility>
#include <vector>

#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/zone.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/window.h"

namespace {

constexpr int kDatePicker = 1524, kTimePicker = 1525;

struct TimeChoice {
    uint32_t time;
    bool isStart;
};

uint32_t StoredTime(std::tm shown, bool isEnd) {
    return std::clamp<int64_t>(FromLocalClock(timegm(&shown), isEnd), 0, UINT32_MAX);
}

void Open(HWND dialog, const TimeChoice& choice) {
    SetWindowText(dialog,
                  Translate(choice.isStart ? "Begin History Date & Time Picker" : "End History Date & Time Picker"));
    SendDlgItemMessage(dialog, kDatePicker, DTM_SETFORMAT, 0, gDateOrderAmerican ? "MM/dd/yyyy" : "dd/MM/yyyy");
    for (const int id : {kDatePicker, kTimePicker}) SetPickerTime(dialog, id, choice.time);
}

INT_PTR HistoryDateTimeDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        Open(dialog, *reinterpret_cast<const TimeChoice*>(lParam));
        return TRUE;
    }
    if (message != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL)) return FALSE;
    reinterpret_cast<TimeChoice*>(GetWindowLong(dialog, DWL_USER))->time = PickedTime(dialog, kDatePicker, kTimePicker);
    EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

}  // namespace

std::string FormatHistoryTime(uint32_t time) {
    return FormatDate(time) + " " + FormatTimeOfDay(time);
}

std::optional<uint32_t> ParseHistoryTime(const std::string& caption, bool isEnd) {
    std::tm shown{};
    std::string half;
    if (Scan(caption, "%4d/%4d/%4d %4d:%4d:%4d %2s", shown.tm_mday, shown.tm_mon, shown.tm_year, shown.tm_hour,
             shown.tm_min, shown.tm_sec, half) < 6)
        return {};
    if (gDateOrderAmerican) std::swap(shown.tm_mday, shown.tm_mon);
    shown.tm_mon -= 1;
    if (shown.tm_year < 70) shown.tm_year += 100;
    if (gTimeDisplayFlags & kTwelveHourClock)
        shown.tm_hour = shown.tm_hour % 12 + (StartsWithNoCase(half, "p") ? 12 : 0);
    return StoredTime(shown, isEnd);
}

void ChangeTimeFormat(const std::function<void()>& change) {
    std::vector<std::pair<HWND, uint32_t>> shown;
    for (const HWND window : TopLevelWindows())
        for (const HWND button : ChildWindows(window))
            if (const auto time = ParseHistoryTime(GetWindowText(button)); time && GetClassName(button) == "BUTTON")
                shown.emplace_back(button, *time);
    change();
    for (const auto& [button, time] : shown) SetWindowText(button, FormatHistoryTime(time));
}

void SetPickerTime(HWND dialog, int id, uint32_t time) {
    const std::tm shown = ShownTime(time);
    const SYSTEMTIME value{WORD(shown.tm_year + 1900), WORD(shown.tm_mon + 1), WORD(shown.tm_wday), WORD(shown.tm_mday),
                           WORD(shown.tm_hour),        WORD(shown.tm_min),     WORD(shown.tm_sec),  0};
    SendDlgItemMessage(dialog, id, DTM_SETSYSTEMTIME, 0, &value);
}

std::tm PickedClock(HWND dialog, int dateId, int timeId) {
    SYSTEMTIME date{}, time{};
    SendDlgItemMessage(dialog, dateId, DTM_GETSYSTEMTIME, 0, &date);
    SendDlgItemMessage(dialog, timeId, DTM_GETSYSTEMTIME, 0, &time);
    std::tm shown{};
    shown.tm_year = date.wYear - 1900;
    shown.tm_mon = date.wMonth - 1;
    shown.tm_mday = date.wDay;
    shown.tm_hour = time.wHour;
    shown.tm_min = time.wMinute;
    shown.tm_sec = time.wSecond;
    return shown;
}

uint32_t PickedTime(HWND dialog, int dateId, int timeId, bool isEnd) {
    return StoredTime(PickedClock(dialog, dateId, timeId), isEnd);
}

void PickHistoryTime(HWND dialog, int button, bool isStart) {
    TimeChoice choice{ParseHistoryTime(GetDlgItemText(dialog, button)).value_or(CurrentUnixTime()), isStart};
    if (DialogBoxParam("DATETIMEPICKER4", dialog, HistoryDateTimeDialogProc, &choice) == IDOK)
        SetDlgItemText(dialog, button, FormatHistoryTime(choice.time));
}
