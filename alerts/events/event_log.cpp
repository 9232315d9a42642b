// The event messages: one file for each day of the week, the window that shows a day, and the popup of new alerts.
// A line is: track, kind, date, time of day, text, location, seconds since 1970; with tabs between them.
#include <algorithm>
#include <cstdlib>

#include "alerts/events/alarm_lists.h"
#include "alerts/events/unit_events.h"
#include "alerts/register.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr char kDayWindow[] = "EVENTMANAGEMENTUSER", kPopupWindow[] = "EVENTMANAGEMENTUSERPOPUP";
constexpr int kWeekdayList = 363, kRefreshButton = 1595, kSettingsButton = 1596;
constexpr size_t kEventColumn = 2;

enum Field { kTrack, kKind, kDate, kTimeOfDay, kText, kLocation, kSeconds, kFieldCount };

struct Weekday {
    const char* inFileName;
    const char* shown;
};
constexpr Weekday kWeekdays[] = {{"Sunday", "Sunday"},       {"Monday", "Monday"},     {"Tuesday", "Tuesday"},
                                 {"Wednesday", "Wednesday"}, {"Thursday", "Thursday"}, {"Friday", "Friday"},
                                 {"Shabbatday", "Saturday"}};

std::vector<std::string> gVehiclesInEmergency;  // of the popup's rows, the latest first

int Today() {
    constexpr int kFirstDayOf1970 = 4;
    return int(((int64_t{CurrentUnixTime()} + gTimeZoneOffset) / kSecondsPerDay + kFirstDayOf1970) % 7);
}

std::string FileOfDay(int weekday) {
    return Format("eventMessage-%s.txt", kWeekdays[weekday].inFileName);
}

// The file of today's weekday is either today's or about a week old. A clock that is wrong for a moment must not wipe
// out events, so this computer and the units, whose times are in the lines, both have to say that a week has passed. A
// unit with a clock of its own, far behind the last line, says nothing against it.
bool IsFromEarlierWeek(const std::string& path, uint32_t time) {
    constexpr int64_t kAlmostAWeek =
        6 * kSecondsPerDay - 7200;  // from one midnight to another, and an event may be late
    const std::optional<FileInfo> info = GetFileInfo(path);
    if (!info || CurrentUnixTime() - info->modified / 1'000'000'000 <= 3 * kSecondsPerDay) return false;
    const std::vector<std::string> lines = LinesOf(path);
    uint32_t last = 0;
    if (!lines.empty()) Scan(SplitFields(lines.back(), '\t').back(), "%lu", last);
    return std::abs(int64_t{time} - last) >= kAlmostAWeek;
}

std::string OnOneField(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == '\t' || c == '\r' || c == '\n'; }, ' ');
    return text;
}

// The file keeps the names of events as they are passed on. What follows a name, and the name of an input, are the
// organisation's words.
std::string ShownEventText(const std::string& text, bool ofInput) {
    constexpr int kNames[] = {kIgnitionOffEvent, kIgnitionOnEvent, kEntryEvent,     kExitEvent,
                              kSpeedingEvent,    kIdleEvent,       kIdleEndEvent,   kLostAntennaEvent,
                              kHaveAntennaEvent, kIdleGoesOnEvent, kEmergencyEvent, kUnauthorisedIgnitionEvent};
    if (!HasHebrewLetter(text)) return text;
    if (text.starts_with(LoadPassedOnString(5201)))  // the alarm of a tyre sensor is all in the program's words
        return WithShownStrings(text, {5201, 5202, 5203, 5204, 5205, 5206, 5207, 5208});
    for (const int id : kNames) {
        const std::string name = LoadPassedOnString(id);
        if (text == name || (!ofInput && text.starts_with(name + ' ')))
            return LoadResString(id) + text.substr(name.size());
    }
    return text;
}

std::string RowText(const std::vector<std::string>& fields) {
    return Format("%s\t%s %s\t%s\t%s", fields[kTrack], fields[kDate], fields[kTimeOfDay],
                  ShownEventText(fields[kText], fields[kKind] == std::to_string(int(EventKind::Input))),
                  ShownLocation(fields[kLocation]));
}

// The day that the open window shows as today's.
int gShownToday = -1;

int ShownWeekday(HWND dialog) {
    return std::max(int(SendDlgItemMessage(dialog, kWeekdayList, CB_GETCURSEL)), 0);
}

void FillDay(HWND dialog) {
    gShownToday = ShownWeekday(dialog) == Today() ? Today() : -1;
    std::vector<std::string> rows;
    for (const std::string& line : LinesOf(FileOfDay(ShownWeekday(dialog))))
        if (const auto fields = SplitFields(line, '\t'); fields.size() == kFieldCount) rows.push_back(RowText(fields));
    FillColumnRows(dialog, kEventList, rows);
    SendDlgItemMessage(dialog, kEventList, LB_SETCURSEL, rows.size() - 1);
}

void ShowToday(HWND dialog) {
    SendDlgItemMessage(dialog, kWeekdayList, CB_SETCURSEL, Today());
    FillDay(dialog);
}

void OpenDayWindow(HWND dialog) {
    for (const Weekday& day : kWeekdays)
        SendDlgItemMessage(dialog, kWeekdayList, CB_ADDSTRING, 0, Translate(day.shown));
    EnableDlgItem(dialog, kSettingsButton, gUserIsAdmin);
    RestoreWindowRect(dialog, gEventMessagesRect);
    NoteChosenRows(dialog, kEventList);
    ShowToday(dialog);
}

// The file holds no position, so this shows where the vehicle is now.
void GoToTrackOfRow(HWND dialog) {
    if (const std::optional<ListRow> row = RequiredRow(dialog, kEventList))
        GoToTrack(dialog, FindVehicle(SplitFields(GetItemText(GetDlgItem(dialog, kEventList), row->index), '\t')[0]));
}

INT_PTR EventMessagesWindowProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithColumns(dialog, kEventList, message, lParam);
    if (message == WM_INITDIALOG) OpenDayWindow(dialog);
    if (message == WM_DESTROY && !IsIconic(dialog)) GetWindowRect(dialog, &gEventMessagesRect);
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == kRefreshButton || wParam == MAKEWPARAM(kWeekdayList, CBN_SELCHANGE)) FillDay(dialog);
    if (IsGoTo(wParam, kEventList)) GoToTrackOfRow(dialog);
    if (LOWORD(wParam) == kSettingsButton) RegisteredDialogBox("EVENTMANAGEMENT", dialog);
    if (LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

// As many names as there is room for, and how many more there are.
void ShowVehiclesInEmergency(HWND popup) {
    std::string names, headline;
    for (size_t shown = 0; shown < gVehiclesInEmergency.size(); ++shown) {
        names += (names.empty() ? "" : ", ") + gVehiclesInEmergency[shown];
        const size_t more = gVehiclesInEmergency.size() - shown - 1;
        const std::string longer =
            Format(Translate("Emergency: %s"), names + (more ? " " + Format(Translate("and %d more"), more) : ""));
        if (shown > 0 && !FitsHeadline(popup, longer)) break;
        headline = longer;
    }
    if (!headline.empty()) SetDlgItemText(popup, kHeadline, headline);
}

INT_PTR EventPopupDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        gVehiclesInEmergency.clear();
        PaintAlarmHeadline(dialog, Urgency::Notice);
    }
    if (message == WM_SIZE) ShowVehiclesInEmergency(dialog);
    if (message == WM_DESTROY && !IsIconic(dialog)) GetWindowRect(dialog, &gEventPopupRect);
    if (message == WM_COMMAND && LOWORD(wParam) == kEventList) ShowSelectedLine(dialog, kEventColumn);
    return HandleAlarmList(dialog, kEventList, GoToPlaceOfRow, message, wParam, lParam);
}

// Lesser events that follow an emergency take neither the headline nor the selection nor "Go To" from it.
void AddPopupRow(const std::string& row, LPARAM place, const std::string& vehicle, EventKind kind,
                 const AlarmSound& sound) {
    const HWND popup = AlarmWindow(kPopupWindow, EventPopupDialogProc, MapPlace::TopLeft, gEventPopupRect);
    const bool emergency = kind == EventKind::Emergency;
    if (emergency) {
        std::erase(gVehiclesInEmergency, vehicle);
        gVehiclesInEmergency.insert(gVehiclesInEmergency.begin(), vehicle);
        ShowVehiclesInEmergency(popup);
        PaintAlarmHeadline(popup);
    }
    if (emergency || gVehiclesInEmergency.empty())
        AddAlarmRow(popup, kEventList, row, place);
    else
        SendDlgItemMessage(popup, kEventList, LB_SETTOPINDEX, AddColumnRow(popup, kEventList, row, place));
    ShowSelectedLine(popup, kEventColumn);
    ShowAlarmWindow(popup, row, sound);
}

}  // namespace

void RecordEventMessage(int track, const std::string& vehicle, const std::string& text, uint32_t reported,
                        GeoPoint position, EventKind kind, const AlarmSound& sound) {
    const int options = EventOptions(kind);
    const bool alert = options & kEventAlerts;
    if (!(options & kEventRecorded)) return;
    if (!IsTrack(track)) {
        if (alert) AddEventWarning(vehicle, ShownEventText(text, false), reported, position, sound);
        return;
    }
    if (!IsTrackChosen(track) && !(alert && kind == EventKind::Emergency)) return;
    const uint32_t time = TimeOrNow(reported);
    const GeoPoint place = PlaceOrLastKnown(track, position.lat, position.lon);
    const std::string line = Format("%s\t%d\t%s\t%s\t%s\t%s\t%ld", OnOneField(gTracks[track].name), int(kind),
                                    FormatDate(time), FormatTimeOfDay(time), OnOneField(text),
                                    OnOneField(AlarmPlaceText(place.lat, place.lon, LocationForm::PassedOn)), time);
    const std::string path = FileOfDay(Today()), row = RowText(SplitFields(line, '\t'));
    if (IsFromEarlierWeek(path, time)) DeleteFile(path);
    if (!AppendTextLine(path, line)) NoteNotWritten(path);

    if (const HWND day = FindDialog(kDayWindow); day && gShownToday >= 0)
        gShownToday == Today() ? AddAlarmRow(day, kEventList, row, 0) : ShowToday(day);
    if (alert) AddPopupRow(row, PlaceAsRowData(place.lat, place.lon), gTracks[track].name, kind, sound);
}

void RegisterEventMessages() {
    WhenTrackRenamed([](int track, const std::string& oldName) {
        std::ranges::replace(gVehiclesInEmergency, oldName, gTracks[track].name);
        ShowVehiclesInEmergency(FindDialog(kPopupWindow));
    });
    RegisterDialog(kDayWindow, EventMessagesWindowProc);
}
