// The sound, the line and the relay of a region's event, and the window that lists the lines.
#include "alerts/regions/crossings.h"

#include "alerts/events/alarm_lists.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/sound.h"
#include "shell/ui/list_window.h"
#include "shell/windows/traffic_log.h"

namespace {

constexpr char kWindowName[] = "TRACKALERT";
constexpr int kAlertList = 402, kDeleteAllButton = 397;
constexpr int kClearAllQuestion = 606, kEnteredText = 692, kExitedText = 693, kReturnedText = 711, kLeftText = 712;

void GoToTrackOfRow(HWND dialog) {
    if (const auto row = RequiredRow(dialog, kAlertList)) GoToTrack(dialog, TrackOfAlarm(row->data), GoTo::InView);
}

void DeleteAll(HWND dialog) {
    const LRESULT asked = SendDlgItemMessage(dialog, kAlertList, LB_GETCOUNT);
    if (MessageBox(dialog, LoadResString(kClearAllQuestion), GetWindowText(dialog), MB_YESNO | MB_ICONQUESTION) !=
        IDYES)
        return;
    // Lines that came while the question was open have not been seen.
    if (SendDlgItemMessage(dialog, kAlertList, LB_GETCOUNT) == asked) return void(DestroyWindow(dialog));
    for (int row = int(asked) - 1; row >= 0; --row) DeleteListRow(dialog, kAlertList, row);
}

INT_PTR TrackAlertDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == kAlertLineMessage)
        RaiseAlarm(dialog, kAlertList, reinterpret_cast<const char*>(lParam), LPARAM(wParam));
    if (message == WM_COMMAND && LOWORD(wParam) == kDeleteAllButton) DeleteAll(dialog);
    if (message != WM_COMMAND || LOWORD(wParam) != IDCANCEL)
        return HandleAlarmList(dialog, kAlertList, GoToTrackOfRow, message, wParam, lParam);
    if (!SparesNewAlarm(dialog)) ShowWindow(dialog, SW_HIDE);  // with its lines, until the next event
    return TRUE;
}

void Sound(const AlertRegion& region) {
    if (region.record.flags & kSilentRegion) return;
    if (region.record.soundPosition < 0) {
        MessageBeep(MB_ICONEXCLAMATION);
    } else if (!region.soundFile.empty() && gSoundOn) {
        // The file must not cut an alarm short. The beep is heard beside one, and stands in for a missing file.
        if (!sndPlaySound(region.soundFile, SND_ASYNC | SND_NOSTOP | SND_NODEFAULT)) MessageBeep(MB_ICONEXCLAMATION);
    }
}

// Each plug-in stands for a receiver of its own, so the log, the gateway and the clients get the line once for each.
void Relay(int track, const AlertRegion& region, bool entry) {
    const std::string name = gTracks[track].name;
    const std::string line = Format(entry ? "Entry Event To:%s,%s" : "Exit Event From:%s,%s", region.Name(), name);
    for (const PluginRecord& plugin : gPluginTable) {
        if (!plugin.module || !plugin.deliverMessage) continue;
        plugin.deliverMessage(line.c_str());
        AppendLogLine(TrackLogWindow(track), "\r\n" + line);
        if (gUserLevel != kServerLevel) continue;
        SendGatewayTextMessage(name, kRegionEventKind, line);
        BroadcastDbMessage(DbLine("$A,%s", line));
    }
}

}  // namespace

void RaiseAlertEvent(int track, const AlertRegion& region, RegionCrossing crossing, uint32_t time) {
    if (!IsTrack(track)) return;
    const bool entry = crossing == RegionCrossing::Entry, isLine = region.record.shape == 'T';
    Sound(region);
    if (gOrgRelayMode) {
        if (!isLine) Relay(track, region, entry);
        return;
    }
    const int wording = isLine ? (entry ? kReturnedText : kLeftText) : (entry ? kEnteredText : kExitedText);
    const std::string text = Format(LoadResString(wording), gTracks[track].name, region.ShownName()) +
                             FormatDate(time) + " " + FormatTimeOfDay(time, true);
    const HWND window = AlarmWindow(kWindowName, TrackAlertDialogProc, MapPlace::BottomLeft);
    SendMessage(window, kAlertLineMessage, track, text);
}

void DetachRegionAlertsFromTracks() {
    DetachRowsFromTracks(GetDlgItem(FindDialog(kWindowName), kAlertList));
}
