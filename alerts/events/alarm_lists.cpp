// Opens, places and fills the windows that list alarms.
#include "alerts/events/alarm_lists.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/options.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "platform/sound.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/colours.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_window.h"
#include "shell/ui/subclass.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/operator_windows.h"

namespace {

HFONT HeadlineFont() {
    constexpr int kHeight = 22;
    static const HFONT font = CreateFont(kHeight, FW_BOLD);
    return font;
}

constexpr uint32_t kDoubleClickTime = 500;  // milliseconds

// Properties of a window.
constexpr char kRowChosen[] = "RowChosen";      // the operator has selected its row, or gone to the place of that
constexpr char kMeantUntil[] = "MeantUntil";    // until then "Go To" means that row, whatever comes; in milliseconds
constexpr char kNewRow[] = "NewRow";            // of the last alarm that has come since, counted from 1; 0: none
constexpr char kLastArrival[] = "LastArrival";  // in milliseconds
constexpr char kLastDeleted[] = "LastDeleted";  // when he deleted a row; in milliseconds

void NoteChoice(HWND window, uint32_t meantFor) {
    SetProp(window, kRowChosen, true);
    SetProp(window, kMeantUntil, GetTickCount() + meantFor);
}

// A new alarm has scrolled the list: who clicks now has aimed at another row than he hits.
bool HasJustMoved(HWND list) {
    constexpr uint32_t kReactionTime = 400;
    const uint32_t age = GetTickCount() - uint32_t(GetProp(GetParent(list), kLastArrival));
    return age < kReactionTime && SendMessage(list, LB_GETTOPINDEX) > 0;
}

LRESULT AlarmListProc(HWND list, UINT message, WPARAM wParam, LPARAM lParam) {
    constexpr uint32_t kTimeToPressButton = 10'000;
    if (message == WM_LBUTTONDOWN || message == WM_KEYDOWN) {
        NoteChoice(GetParent(list), kTimeToPressButton);
        SetProp(GetParent(list), kNewRow, 0);
    }
    if (message == WM_LBUTTONUP && GetCapture() == list && HasJustMoved(list)) SendMessage(list, LB_SETCURSEL, -1);
    return CallSavedWindowProc(list, AlarmListProc, message, wParam, lParam);
}

std::vector<std::string> gFormerTracks;  // names

std::set<HWND> gSoundingWindows;  // each has raised an alarm with a sound

// Nothing lesser takes the place of an emergency's sound. Played once, a sound would leave silence behind where another
// alarm is still waiting.
void Sound(const AlarmSound& sound) {
    if (!gSoundOn) return;
    const bool repeats = sound.repeats || !GetSoundLog().looping.empty();
    const std::string emergency = kEmergencySound.file;
    sndPlaySound(SoundBeingPlayed() == emergency ? emergency : sound.file, repeats ? SND_ASYNC | SND_LOOP : SND_ASYNC);
    for (int beep = 0; beep < sound.beeps; ++beep) MessageBeep();
}

// Above another program. It may be waiting for this one to be restored.
bool HasComeAlone(HWND window) {
    return !GetForegroundWindow() && GetWindowLong(window, GWL_EXSTYLE) & WS_EX_TOPMOST;
}

// Above a program that fills the screen lie only passing notes.
void TellInPassing(HWND window, std::string news) {
    std::ranges::replace(news, '\t', ' ');
    PostMainWindowText(GetWindowText(window) + ": " + news, kTransientMessage);
}

// Later alarms may have scrolled the row away.
bool HadToScrollTo(HWND window, int list, int row) {
    const LRESULT top = SendDlgItemMessage(window, list, LB_GETTOPINDEX);
    SendDlgItemMessage(window, list, LB_SETCURSEL, row);
    return SendDlgItemMessage(window, list, LB_GETTOPINDEX) != top;
}

// Returns whether any row is left. One that was out of sight is only shown.
bool DeleteAlarmRow(HWND window, int list) {
    const bool isChosen = GetProp(window, kRowChosen);
    const uint32_t now = GetTickCount();
    if (!isChosen && SparesNewAlarm(window)) {
        // Who is emptying the list presses on: the alarm is spared until he pauses.
        SetProp(window, kLastArrival, now);
        return true;
    }
    if (!isChosen && now - uint32_t(GetProp(window, kLastDeleted)) < kDoubleClickTime) return true;  // a double click
    const std::optional<ListRow> row = RequiredRow(window, list);
    if (!row || HadToScrollTo(window, list, row->index)) return true;
    SetProp(window, kLastDeleted, now);
    SetProp(window, kRowChosen, false);
    SetProp(window, kNewRow, 0);
    return DeleteListRow(window, list, row->index);
}

// The row that the operator has chosen stays selected for "Delete". "Go To" leads to the alarm that has come since.
void SelectNewRow(HWND window, int list) {
    const LPARAM row = GetProp(window, kNewRow);
    constexpr uint32_t kLongest = 60'000;  // once the time is over, the difference wraps round to weeks
    const bool meansChosen = uint32_t(GetProp(window, kMeantUntil)) - GetTickCount() < kLongest;
    if (row == 0 || meansChosen) return;
    SendDlgItemMessage(window, list, LB_SETCURSEL, row - 1);
    SendMessage(window, WM_COMMAND, MAKEWPARAM(list, LBN_SELCHANGE));
}

// Most of these rows have a place as their data, and "Go To" finds the vehicle by the name with which they begin.
void RenameInRows(int track, const std::string& oldName) {
    for (const HWND window : TopLevelWindows()) {
        if (!GetProp(window, kLastArrival)) continue;
        const HWND list = GetDlgItem(window, kEventList);
        for (int row = int(SendMessage(list, LB_GETCOUNT)) - 1; row >= 0; --row)
            if (const std::string text = GetItemText(list, row); text.starts_with(oldName + '\t'))
                SetItemText(list, row, gTracks[track].name + text.substr(oldName.size()));
        SendMessage(window, WM_COMMAND, MAKEWPARAM(kEventList, LBN_SELCHANGE));  // shows the selected line anew
    }
}

}  // namespace

HWND CreateAlarmWindow(const char* name, DLGPROC procedure, MapPlace place, LPARAM param) {
    WhenTrackRenamed(RenameInRows);
    const HWND window = CreateDialogParam(name, gMainWindow, procedure, param);
    PlaceOverMap(window, place);
    KeepInSight(window);
    KeepForNextOperator(window);
    return window;
}

HWND AlarmWindow(const char* name, DLGPROC procedure, MapPlace place, const RECT& saved) {
    if (const HWND open = FindDialog(name)) return open;
    const HWND window = CreateAlarmWindow(name, procedure, place);
    RestoreWindowRect(window, saved);
    return window;
}

void ShowAlarmWindow(HWND window, const std::string& news, const AlarmSound& sound) {
    SetProp(window, kLastArrival, GetTickCount());
    BringForward(window);
    if (HasComeAlone(window)) TellInPassing(window, news);
    if (!sound.file) return;
    gSoundingWindows.insert(window);
    Sound(sound);
}

bool SparesNewAlarm(HWND window) {
    constexpr uint32_t kReadingTime = 1000;
    const LPARAM arrival = GetProp(window, kLastArrival);
    const uint32_t now = GetTickCount(), age = now - uint32_t(arrival);
    if (arrival == 0 || age >= kReadingTime) return false;
    if (age < kDoubleClickTime) SetProp(window, kLastArrival, now - (kReadingTime - kDoubleClickTime));
    return true;
}

void CloseReadAlarms(HWND window) {
    if (!SparesNewAlarm(window)) DestroyWindow(window);
}

void NoteChosenRows(HWND window, int list) {
    SubclassWindow(GetDlgItem(window, list), AlarmListProc);
}

void AddAlarmRow(HWND window, int list, const std::string& text, LPARAM data) {
    NoteChosenRows(window, list);
    const int row = AddColumnRow(window, list, text, data);
    OfferAlarmRow(window, list, row);
    SetProp(window, kNewRow, row + 1);
}

void OfferAlarmRow(HWND window, int list, int row) {
    const bool chosen = SelectedRow(window, list) && GetProp(window, kRowChosen);
    SetProp(window, kRowChosen, chosen);
    SendDlgItemMessage(window, list, chosen ? LB_SETTOPINDEX : LB_SETCURSEL, row);
}

void RaiseAlarm(HWND window, int list, const std::string& text, LPARAM data, const AlarmSound& sound) {
    AddAlarmRow(window, list, text, data);
    ShowAlarmWindow(window, text, sound);
}

INT_PTR HandleAlarmList(HWND window, int list, void (*goTo)(HWND), UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithColumns(window, list, message, lParam);
    if (message == WM_DESTROY) EndAlarmSound(window);
    if (message != WM_COMMAND) return FALSE;
    if (LOWORD(wParam) == kGoToAlarmButton) SelectNewRow(window, list);
    if (IsGoTo(wParam, list)) goTo(window);
    if (LOWORD(wParam) == kDeleteButton && !DeleteAlarmRow(window, list)) DestroyWindow(window);
    if (LOWORD(wParam) == IDCANCEL) CloseReadAlarms(window);
    return TRUE;
}

LPARAM VehicleWithoutTrack(int track) {
    if (!IsTrack(track)) return track;
    WhenTrackRenamed([](int renamed, const std::string& oldName) {
        std::ranges::replace(gFormerTracks, oldName, gTracks[renamed].name);
    });
    gFormerTracks.push_back(gTracks[track].name);
    return -1 - std::ssize(gFormerTracks);
}

int TrackOfAlarm(LPARAM data) {
    return data < -1 ? FindVehicle(gFormerTracks[size_t(-2 - data)]) : int(data);
}

void DetachRowsFromTracks(HWND list) {
    for (int row = int(SendMessage(list, LB_GETCOUNT)) - 1; row >= 0; --row)
        SendMessage(list, LB_SETITEMDATA, row, VehicleWithoutTrack(int(SendMessage(list, LB_GETITEMDATA, row))));
}

void ShowSelectedLine(HWND window, size_t firstColumn) {
    constexpr int kSelectedLineField = 1516;
    const std::optional<ListRow> row = SelectedRow(window, kEventList);
    const std::vector<std::string> cells =
        SplitFields(row ? GetItemText(GetDlgItem(window, kEventList), row->index) : "", '\t');
    std::string line;
    for (size_t column = firstColumn; column < cells.size(); ++column) {
        // Behind a Hebrew word, the parts of a position would change places.
        constexpr char kLeftToRightMark[] = "\xFD";
        line += (gHebrew && !HasHebrewLetter(cells[column]) ? kLeftToRightMark : "") + cells[column] + "    ";
    }
    SetDlgItemText(window, kSelectedLineField, Trimmed(line));
}

void EndAlarmSound(HWND window) {
    if (gSoundingWindows.erase(window) != 0 && gSoundingWindows.empty()) sndPlaySound(nullptr, 0);
}

bool FitsHeadline(HWND window, const std::string& text) {
    RECT headline{};
    GetClientRect(GetDlgItem(window, kHeadline), &headline);
    const HDC dc = GetDC(nullptr);
    SelectObject(dc, HeadlineFont());
    const int width = GetTextExtent(dc, text).cx;
    ReleaseDC(nullptr, dc);
    return width <= RectWidth(headline);
}

void PaintAlarmHeadline(HWND window, Urgency urgency) {
    SetControlColors(GetDlgItem(window, kHeadline), RGB(255, 255, 255),
                     urgency == Urgency::Alarm ? kAlarmRed : RGB(0xD9, 0x77, 0x06));
    SendDlgItemMessage(window, kHeadline, WM_SETFONT, HeadlineFont());
}

std::string AlarmPlaceText(int32_t latitude, int32_t longitude, LocationForm form) {
    if (latitude == 0 && longitude == 0) return "";
    const std::string address = DescribeLocationShort(latitude, longitude, form);
    return address.empty() ? FormatCoordinates(latitude, longitude) : address;
}

LPARAM PlaceAsRowData(int32_t latitude, int32_t longitude) {
    static_assert(sizeof(LPARAM) == 8);
    return LPARAM(uint64_t{uint32_t(latitude)} << 32 | uint32_t(longitude));
}

void GoToPlace(HWND window, int track, GeoPoint place, GoTo how) {
    NoteChoice(window, kDoubleClickTime);
    if (IsIconic(gMainWindow)) ShowWindow(gMainWindow, SW_RESTORE);
    if (!GetForegroundWindow()) SetForegroundWindow(gMainWindow);
    RunStep(AlarmStep::EndReplay);
    if (place == GeoPoint{}) {
        PostMainWindowText(Translate("The place is not known."), kTransientMessage);
    } else {
        if (how == GoTo::Centred) RecentreMap(place.lat, place.lon);
        ShowMapPoint(place.lat, place.lon);
    }
    gTrackListener.chosen(track);  // it may have left that place, and another may stand there
}

void GoToTrack(HWND window, int track, GoTo how) {
    const PositionFix fix = IsTrack(track) ? gTrackActivity[track].CurrentFix() : PositionFix{};
    GoToPlace(window, track, {fix.latitude, fix.longitude}, how);
}

void GoToPlaceOfRow(HWND window, GoTo how) {
    const std::optional<ListRow> row = RequiredRow(window, kEventList);
    if (!row) return;
    const std::string text = GetItemText(GetDlgItem(window, kEventList), row->index);
    const int track = FindVehicle(text.substr(0, text.find_first_of("\t;")));
    GoToPlace(window, track, {int32_t(row->data >> 32), int32_t(row->data)}, how);
}
