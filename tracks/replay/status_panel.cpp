// REPLAYSTATUS: the span of a history track and everything about the record at its cursor.
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/lifetime.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "shell/ui/placement.h"
#include "shell/windows/chosen_track.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"
#include "tracks/status/status.h"
#include "tracks/status/track_combo.h"
#include "tracks/track_messages.h"
#include "tracks/track_windows.h"

namespace {

enum Control {
    kOpenControls = 182,
    kFirstDate = 200,
    kRecordCount = 207,
    kFirstTime = 209,
    kLastDate = 210,
    kLastTime = 212,
    kSequenceNumber = 213,
    kDate = 215,
    kPosition = 216,
    kTime = 218,
    kPlace = 220,
    kShowNotes = 374,
    kNote = 401,
    kSpeed = 1006,
    kDeleteRecord = 1485,
};

bool gShowHistoryNotes = true;
const BelongsToOperator kOwner{gShowHistoryNotes};

void ShowTime(HWND panel, int dateId, int timeId, const std::optional<PositionFix>& fix) {
    SetDlgItemText(panel, dateId, fix ? FormatDate(fix->time) : "");
    SetDlgItemText(panel, timeId, fix ? FormatTimeOfDay(fix->time, true) : "");
}

// A note of another record is shown greyed.
void ShowNote(HWND panel, int track, uint32_t time) {
    const auto note = FindHistoryNote(gTracks[track].name, time);
    EnableDlgItem(panel, kNote, !note || note->time == time);
    SetDlgItemText(panel, kNote, note ? note->text : "");
}

void AddTrackRow(HWND panel, int track) {
    if (IsTrack(track)) InsertComboTrack(panel, track, NameAndSource(track));
}

void Open(HWND panel) {
    gReplayStatusPanel = panel;
    PlaceOverMap(panel, MapPlace::BottomRight);
    for (int track = 0; track < gTrackCount; ++track)
        if (IsReplaying(track)) AddTrackRow(panel, track);
    CheckDlgButton(panel, kShowNotes, gShowHistoryNotes);
}

void ShowTrack(HWND panel, int track) {
    if (!IsTrack(track)) return;
    if (gTracks[track].kind != kHistoryTrack) {
        ShowTrackStatusPanel(track);
        DestroyWindow(panel);
        return;
    }
    AddTrackRow(panel, track);
    ChooseComboTrack(panel, track);
    FillReplayStatus(panel, track);
}

void DeleteRecord(HWND panel, int track) {
    if (gTrackActivity[track].historyStart == gTrackActivity[track].historyEnd)
        MessageBox(panel, "There is only one point left", "", MB_ICONSTOP);
    else
        DeleteHistoryPoint(track);
}

void RunCommand(HWND panel, int command, int notification) {
    if (command == IDOK || command == IDCANCEL) DestroyWindow(panel);
    if (command == kShowNotes) gShowHistoryNotes = IsDlgButtonChecked(panel, kShowNotes);
    const int track = IsWindow(panel) ? ChosenComboTrack(panel) : -1;
    if (track < 0) return;
    if (command == kTrackCombo && notification == CBN_SELCHANGE) ShowTrack(panel, track);
    if (command == kShowNotes) FillReplayStatus(panel, track);
    if (command == kOpenControls) OpenTrackControl(panel, track);
    if (command == kDeleteRecord) DeleteRecord(panel, track);
}

}  // namespace

void FillReplayStatus(HWND panel, int track) {
    if (!IsWindowEnabled(GetDlgItem(panel, kDeleteRecord))) EnableAllControls(panel, true);
    const HistoryFile file(gTracks[track].name);
    if (!file) return;
    ResolveReplaySpan(track, file);
    TrackActivity& activity = gTrackActivity[track];
    SetDlgItemInt(panel, kRecordCount, ReplaySpanRecords(track));
    ShowTime(panel, kFirstDate, kFirstTime, file.Read(activity.historyStart));
    ShowTime(panel, kLastDate, kLastTime, file.Read(activity.historyEnd));

    const auto fix = file.Read(activity.historyCursor);
    const bool placed = fix && !fix->IsNull();
    SetDlgItemInt(panel, kSequenceNumber, activity.historyCursor / kFixSize + 1);
    ShowTime(panel, kDate, kTime, fix);
    SetDlgItemText(panel, kPosition, placed ? FormatCoordinates(fix->latitude, fix->longitude) : "");
    SetDlgItemText(panel, kPlace, placed ? DescribeLocationShort(fix->latitude, fix->longitude) : "");
    activity.replaySpeed = FindLegTo(file, activity.historyStart, activity.historyCursor).speed;
    SetDlgItemText(panel, kSpeed, FormatSecondSpeed(track));
    if (fix && gShowHistoryNotes) ShowNote(panel, track, fix->time);
}

INT_PTR ReplayStatusDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return TRUE;
        case kShowTrackMessage: ShowTrack(dialog, wParam); return Answer(dialog, true);
        case kTrackStartedMessage: AddTrackRow(dialog, wParam); return Answer(dialog, true);
        case kTrackStoppedMessage: return Answer(dialog, RemoveComboTrack(dialog, wParam));
        case WM_COMMAND: RunCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DESTROY:
            if (gReplayStatusPanel == dialog) gReplayStatusPanel = nullptr;
            return TRUE;
    }
    return FALSE;
}
