// The dialog that chooses which part of a vehicle's past is replayed, and where it comes from.
#include "tracks/replay/replay_windows.h"

#include <algorithm>
#include <utility>

#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/window.h"
#include "shell/windows/time_picker.h"
#include "tracks/history/history_files.h"
#include "tracks/history/search.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/server_history.h"

namespace {

constexpr int kTrackName = 150;
constexpr int kFrom = 376;
constexpr int kUntil = 310;
constexpr int kLocal = 506;
constexpr int kServer = 507;
constexpr int kProgress = 262;

constexpr UINT kHistoryArrivedMessage = WM_USER + 1;  // the wait is over; wParam: whether it came
constexpr INT_PTR kReplay = 0;
constexpr uint32_t kOfferedSeconds = 3600;

int gRequestNumber = 0;  // of the request that the operator waits for

void ShowTime(HWND dialog, int id, uint32_t time) {
    SendDlgItemMessage(dialog, id, DTM_SETFORMAT, 0,
                       gDateOrderAmerican ? "MM/dd/yyyy  HH:mm:ss" : "dd/MM/yyyy  HH:mm:ss");
    SetPickerTime(dialog, id, time);
}

std::pair<uint32_t, uint32_t> ReadSpan(HWND dialog) {
    return std::minmax({PickedTime(dialog, kFrom, kFrom), PickedTime(dialog, kUntil, kUntil, true)});
}

void ShowBusy(HWND dialog, bool busy) {
    for (int id : {kFrom, kUntil, kLocal, kServer, IDOK}) EnableDlgItem(dialog, id, !busy);
    ShowDlgItem(dialog, kProgress, busy);
    SetFocus(GetDlgItem(dialog, busy ? IDCANCEL : IDOK));
}

void Replay(HWND dialog) {
    const auto [from, until] = ReadSpan(dialog);
    if (PrepareReplay(GetDlgItemText(dialog, kTrackName), from, until))
        EndDialog(dialog, kReplay);
    else
        MessageBox(dialog, Translate("Nothing was recorded of this vehicle in that time."), GetWindowText(dialog),
                   MB_ICONINFORMATION);
}

void Confirm(HWND dialog) {
    const std::string name = GetDlgItemText(dialog, kTrackName);
    if (IsDlgButtonChecked(dialog, kLocal) || name.empty()) return Replay(dialog);
    const auto [from, until] = ReadSpan(dialog);
    ShowBusy(dialog, true);
    RequestTrackHistory(name, from, until, [=, number = ++gRequestNumber](bool came) {
        if (number == gRequestNumber) PostMessage(dialog, kHistoryArrivedMessage, came);
    });
}

void Fill(HWND dialog, int track) {
    if (IsTrack(track)) SetDlgItemText(dialog, kTrackName, gTracks[track].name);
    ShowTime(dialog, kFrom, CurrentUnixTime() - kOfferedSeconds);
    ShowTime(dialog, kUntil, CurrentUnixTime());
    CheckRadioButton(dialog, kLocal, kServer, gGatewayLoggedIn ? kServer : kLocal);
    EnableDlgItem(dialog, kServer, gGatewayLoggedIn);
    SetFocus(GetDlgItem(dialog, IDOK));
}

}  // namespace

INT_PTR ReplayDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Fill(dialog, static_cast<int>(lParam)); return false;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK && IsWindowEnabled(GetDlgItem(dialog, IDOK))) Confirm(dialog);
            if (LOWORD(wParam) != IDCANCEL) return true;
            ++gRequestNumber;
            EndDialog(dialog, IDCANCEL);
            return true;
        case kHistoryArrivedMessage:
            ShowBusy(dialog, false);
            if (wParam) Replay(dialog);
            return true;
        default: return false;
    }
}

bool PrepareReplay(const std::string& name, uint32_t from, uint32_t until) {
    const std::string fileName = TrackFileName(name, ".bin");
    SortTrackHistory(fileName);
    const HistoryFile file(name);
    int32_t first = from > 0 ? FindHistoryRecordByTime(file, from - 1) : 0;
    if (file.Read(first).value_or(PositionFix{}).time < from) first += kFixSize;
    if (const auto fix = file.Read(first); !fix || fix->time > until) return false;

    const int track = AddTrack(name, kHistoryTrack, kGatewaySource);
    if (track < 0) return false;
    TrackActivity& activity = gTrackActivity[track];
    activity.fetchFrom = from;
    activity.fetchTo = until;
    activity.fixSource = kSpanBetweenTimes;
    activity.historyStart = activity.historyCursor = first;
    activity.historyEnd = FindHistoryRecordByTime(file, until);
    activity.measuredSpan = {-1, -1};
    ShowFetchedHistory(fileName);
    ShowReplayRecord(track);
    return true;
}
