// The list of incoming messages, and the alarm of one vehicle.
#include "alerts/events/popups.h"

#include <map>
#include <set>

#include "alerts/events/alarm_lists.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/sound.h"
#include "shell/ui/colours.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr char kMessageWindow[] = "MESSAGEIN";
constexpr int kMessageList = 221;
constexpr int kTrackNameField = 150;

constexpr int kNameHeight = 26;
constexpr uint32_t kBeepMilliseconds = 1000;

struct Alert {
    std::string templateName;
    GeoPoint place;  // where it was raised; {0, 0}: it is not known
};
std::map<HWND, Alert> gOpenAlerts;  // each holds its track in DWL_USER
std::set<HWND> gUnseenAlerts;

void NoteAlertSeen(HWND alert) {
    gUnseenAlerts.erase(alert);
    gAlarmPending = !gUnseenAlerts.empty();
}

void ShowSenderOfSelectedMessage(HWND dialog) {
    const LRESULT row = SendDlgItemMessage(dialog, kMessageList, LB_GETCURSEL);
    if (row < 0) return;
    const int track = TrackOfAlarm(SendDlgItemMessage(dialog, kMessageList, LB_GETITEMDATA, row));
    GoToTrack(dialog, track, GoTo::InView);
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    LocateOnNextFix(track);
    RequestUnitPosition(track);
}

void OpenAlert(HWND dialog, int track) {
    SetWindowLong(dialog, DWL_USER, track);
    gOpenAlerts[dialog];
    if (!IsTrack(track)) return;
    gTrackActivity[track].window = dialog;
    gUnseenAlerts.insert(dialog);
    gAlarmPending = true;
    for (const int id : {kHeadline, kTrackNameField})
        SetControlColors(GetDlgItem(dialog, id), RGB(255, 255, 255), kAlarmRed);
    static const HFONT nameFont = CreateFont(kNameHeight, FW_BOLD);
    SendDlgItemMessage(dialog, kTrackNameField, WM_SETFONT, nameFont);
    SetDlgItemText(dialog, kTrackNameField, gTracks[track].name);
}

void GoToAlert(HWND dialog, int track) {
    NoteAlertSeen(dialog);
    // Of a vehicle that is not followed, only the alarm tells where it has been since.
    const GeoPoint place = gOpenAlerts[dialog].place;
    const bool followed = IsTrack(track) && gTrackActivity[track].IsActive() && gTrackActivity[track].HasFix();
    followed || place == GeoPoint{} ? GoToTrack(dialog, track) : GoToPlace(dialog, track, place);
}

void CloseAlert(HWND dialog, int track) {
    gOpenAlerts.erase(dialog);
    NoteAlertSeen(dialog);
    EndAlarmSound(dialog);
    if (IsTrack(track) && gTrackActivity[track].window == dialog) gTrackActivity[track].window = nullptr;
}

}  // namespace

void BeepWhileAlarmPending() {
    static uint32_t lastBeep = 0;
    if (!gAlarmPending || !gSoundOn || GetTickCount() - lastBeep < kBeepMilliseconds) return;
    lastBeep = GetTickCount();
    MessageBeep();
}

void ShowUnitMessagePopup(int track, const std::string& text) {
    constexpr int kTabWidth = 4;  // small, so that each text follows close behind its date
    const HWND window = AlarmWindow(kMessageWindow, UnitMessagePopupProc, MapPlace::TopRight);
    SendDlgItemMessage(window, kMessageList, LB_SETTABSTOPS, 1, &kTabWidth);
    RaiseAlarm(window, kMessageList, text, track);
}

void CloseAlertPopup(int track, const char* templateName) {
    const auto open = std::ranges::find_if(gOpenAlerts, [&](const auto& alert) {
        return alert.second.templateName == templateName && TrackOfAlarm(GetWindowLong(alert.first, DWL_USER)) == track;
    });
    if (open != gOpenAlerts.end()) DestroyWindow(open->first);
}

HWND ShowAlertPopup(int track, const char* templateName, const AlarmSound& sound, GeoPoint place) {
    CloseAlertPopup(track, templateName);
    if (!gOpenAlerts.contains(gTrackActivity[track].window)) DestroyWindow(gTrackActivity[track].window);
    const HWND popup = CreateAlarmWindow(templateName, AlertPopupProc, MapPlace::Right, track);
    gOpenAlerts[popup] = {templateName, place};
    ShowAlarmWindow(popup, gTracks[track].name + " " + GetDlgItemText(popup, kHeadline), sound);
    return popup;
}

void DetachPopupsFromTracks() {
    for (const auto& [alert, details] : gOpenAlerts) {
        const int track = int(GetWindowLong(alert, DWL_USER));
        SetWindowLong(alert, DWL_USER, VehicleWithoutTrack(track));
        if (IsTrack(track) && gTrackActivity[track].window == alert) gTrackActivity[track].window = nullptr;
    }
    DetachRowsFromTracks(GetDlgItem(FindDialog(kMessageWindow), kMessageList));
}

INT_PTR AlertPopupProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const int track = TrackOfAlarm(GetWindowLong(dialog, DWL_USER));
    if (message == WM_INITDIALOG) OpenAlert(dialog, int(lParam));
    if (message == WM_COMMAND && LOWORD(wParam) == kGoToAlarmButton) GoToAlert(dialog, track);
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) CloseReadAlarms(dialog);
    if (message == WM_DESTROY) CloseAlert(dialog, track);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

INT_PTR UnitMessagePopupProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    return HandleAlarmList(dialog, kMessageList, ShowSenderOfSelectedMessage, message, wParam, lParam);
}
