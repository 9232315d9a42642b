// TRACKREPLAY: choosing a history track and the span to replay, and steering the replay.
#include <algorithm>

#include "base/scan.h"
#include "model/language.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/placement.h"
#include "shell/view/main_map.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/time_picker.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/history/history_files.h"
#include "tracks/history/reports.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"
#include "tracks/status/status.h"
#include "tracks/status/track_combo.h"
#include "tracks/track_messages.h"

namespace {

enum Control {
    kApplyTimes = 108,
    kFollow = 179,
    kStatus = 181,
    kEndTime = 310,
    kStartTime = 376,
    kMiniControls = 377,
    kLimitToArea = 382,
    kSortHistory = 387,
    kReset = 390,
    kTimesAtMark = 391,
    kRecordCount = 425,
    kMethod = 426,
    kStartLabel = 428,
    kToNearest = 429,
    kExport = 430,
    kReport = 431,
    kLastDay = 506,  // the three in the order of the span choices
    kWholeFile = 507,
    kBetweenTimes = 508,
    kEndLabel = 562,
    kDistance = 1057,
};

constexpr int kTextBadStart = 622, kTextBadEnd = 623;

void CloseMiniControls() {
    if (gMiniReplayWindow) DestroyWindow(gMiniReplayWindow);
}

void ReleaseTracks(HWND dialog) {
    for (TrackActivity& activity : gTrackActivity)
        if (activity.window == dialog) activity.window = nullptr;
}

void AddTrackRow(HWND dialog, int track) {
    if (IsReplaying(track)) InsertComboTrack(dialog, track, gTracks[track].name);
}

void Open(HWND dialog) {
    gTrackReplayDialog = dialog;
    PlaceOverMap(dialog, MapPlace::BottomLeft);
    PrepareTransportButtons(dialog);
    for (int track = 0; track < gTrackCount; ++track) AddTrackRow(dialog, track);
    for (const int id : {kStartTime, kEndTime}) SetDlgItemText(dialog, id, "01/01/70 00:00:00");
}

bool ShowTrack(HWND dialog, int track) {
    AddTrackRow(dialog, track);
    if (!ChooseComboTrack(dialog, track)) return false;
    ReleaseTracks(dialog);
    gTrackActivity[track].window = dialog;
    SetupTrackPlayback(dialog, track);
    RedrawMap();
    if (gMiniReplayWindow) SendMessage(gMiniReplayWindow, kShowTrackMessage, track, dialog);
    return true;
}

bool RemoveTrack(HWND dialog, int track) {
    if (track == ChosenComboTrack(dialog)) {
        ReleaseTracks(dialog);
        if (gMiniReplayWindow) ShowWindow(dialog, SW_SHOWNORMAL);
        CloseMiniControls();
    }
    return RemoveComboTrack(dialog, track);
}

void ChooseSpan(HWND dialog, int track, uint8_t choice) {
    TrackActivity& activity = gTrackActivity[track];
    activity.fixSource = choice;
    if (choice != kSpanBetweenTimes) activity.historyStart = activity.historyEnd = activity.historyCursor = -1;
    SetupTrackPlayback(dialog, track);
    if (choice != kSpanBetweenTimes) ShowReplayRecord(track);
}

std::optional<uint32_t> ParseDialogDateTime(HWND dialog, int id, int errorText) {
    const auto time = ParseHistoryTime(GetDlgItemText(dialog, id), id == kEndTime);
    if (!time) MessageBox(dialog, LoadResString(errorText), "");
    return time;
}

void ApplyReplayTimes(HWND dialog, int track) {
    const auto start = ParseDialogDateTime(dialog, kStartTime, kTextBadStart);
    const auto end = start ? ParseDialogDateTime(dialog, kEndTime, kTextBadEnd) : std::nullopt;
    if (!end) return;
    const int32_t first = FindHistoryOffsetByTime(gTracks[track].name, std::min(*start, *end));
    const int32_t last = FindHistoryOffsetByTime(gTracks[track].name, std::max(*start, *end));
    if (first < 0 || last < 0) return;
    gTrackActivity[track].historyStart = first;
    gTrackActivity[track].historyEnd = last;
    SetupTrackPlayback(dialog, track);
    ShowReplayRecord(track);
}

void ShowStatus(int track) {
    if (!gReplayStatusPanel) return ShowTrackStatusPanel(track);
    BringWindowToTop(gReplayStatusPanel);
    SendMessage(gReplayStatusPanel, kShowTrackMessage, track);
}

// The dialog is hidden rather than minimised: desktops minimise an owned window only together with its owner.
void OpenMiniControls(HWND dialog, int track) {
    if (gMiniReplayWindow || !CreateRegisteredDialog("MINIREPLAY", gMainWindow)) return;
    PlaceOverMap(gMiniReplayWindow, MapPlace::BottomLeft);
    SendMessage(gMiniReplayWindow, kShowTrackMessage, track, dialog);
    ShowWindow(dialog, SW_HIDE);
    ShowWindow(gMiniReplayWindow, SW_SHOWNORMAL);
}

void RunCommand(HWND dialog, int track, int command, int notification) {
    switch (command) {
        case kTrackCombo:
            if (notification == CBN_SELCHANGE) ShowTrack(dialog, track);
            return;
        case kLastDay:
        case kWholeFile:
        case kBetweenTimes: return ChooseSpan(dialog, track, command - kLastDay);
        case kReset: return ChooseSpan(dialog, track, kSpanLastDay);
        case kStartTime:
        case kEndTime: return PickHistoryTime(dialog, command, command == kStartTime);
        case kApplyTimes: return ApplyReplayTimes(dialog, track);
        case kLimitToArea:
            BeginMouseTool(RectangleToolProc, dialog, LoadCursor(IDC_CROSS));
            ShowWindow(dialog, SW_HIDE);
            return;
        case kTimesAtMark: return FindHistoryPointNear(track);
        case kToNearest: return JumpToNearestHistoryPoint(track);
        case kMethod:
            if (RegisteredDialogBox("REPLAYMODE", dialog, track) != kReplayStarted)
                RunReplayCommand(track, kPlayButton);
            return;
        case kExport:
        case kReport: return ExportHistoryText(dialog, track);
        case kSortHistory: return SortTrackHistory(TrackFileName(gTracks[track].name, ".bin"));
        case kFollow: return FollowOnMap(track);
        case kStatus: return ShowStatus(track);
        case kMiniControls: return OpenMiniControls(dialog, track);
        case kRewindButton:
        case kReverseButton:
        case kStopButton:
        case kPlayButton:
        case kForwardButton:
        case kFastForwardButton: return RunReplayCommand(track, command);
    }
}

void Closed(HWND dialog) {
    CloseMiniControls();
    ReleaseTracks(dialog);
    EndMouseToolOf(dialog);
    if (gTrackReplayDialog == dialog) gTrackReplayDialog = nullptr;
}

}  // namespace

void PrepareTransportButtons(HWND window) {
    const std::pair<int, const char*> tips[] = {{kRewindButton, "Rewind"},   {kReverseButton, "Reverse"},
                                                {kStopButton, "Stop"},       {kPlayButton, "Play"},
                                                {kForwardButton, "Forward"}, {kFastForwardButton, "Fast Forward"}};
    std::vector<POINT> places;
    for (const auto& [button, tip] : tips) {
        SetControlTip(GetDlgItem(window, button), Translate(tip));
        ClientToScreen(GetDlgItem(window, button), &places.emplace_back());
        ScreenToClient(window, &places.back());
    }
    std::ranges::sort(places, {}, &POINT::x);
    for (size_t i = 0; i < places.size(); ++i)
        SetWindowPos(GetDlgItem(window, tips[i].first), nullptr, places[i].x, places[i].y, 0, 0,
                     SWP_NOSIZE | SWP_NOZORDER);
}

void ShowHistoryDistance(HWND dialog, int track) {
    const HistoryFile file(gTracks[track].name);
    if (!file) return;
    ResolveReplaySpan(track, file);
    MeasureReplaySpan(track, file);
    const TrackActivity& activity = gTrackActivity[track];
    for (const auto& [id, offset] : {std::pair{kStartTime, activity.historyStart}, {kEndTime, activity.historyEnd}})
        if (const auto fix = file.Read(offset)) SetDlgItemText(dialog, id, FormatHistoryTime(fix->time));
    SetDlgItemInt(dialog, kRecordCount, ReplaySpanRecords(track));

    const double distance = InChosenUnit(activity.replayTotalDistance * 0.001);
    SetDlgItemText(dialog, kDistance,
                   distance > 0 ? Format(ShowsKilometres() ? "%.2lf; Kilometers." : "%.2lf; Miles.", distance) : "");
}

void SetupTrackPlayback(HWND dialog, int track) {
    if (dialog && ChosenComboTrack(dialog) != track) dialog = nullptr;  // it shows another track
    ShowHistoryDistance(dialog, track);
    if (ChosenComboTrack(gReplayStatusPanel) == track) FillReplayStatus(gReplayStatusPanel, track);
    if (!dialog) return;
    const uint8_t choice = gTrackActivity[track].fixSource;
    EnableAllControls(dialog, true);
    CheckRadioButton(dialog, kLastDay, kBetweenTimes, kLastDay + choice);
    for (const int id : {kStartLabel, kStartTime, kEndLabel, kEndTime, kApplyTimes})
        EnableDlgItem(dialog, id, choice == kSpanBetweenTimes);
    EnableTransportButtons(dialog, track);
    EnableTransportButtons(gMiniReplayWindow, track);
}

INT_PTR TrackReplayDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return TRUE;
        case kShowTrackMessage: return Answer(dialog, ShowTrack(dialog, wParam));
        case kTrackStartedMessage: AddTrackRow(dialog, wParam); return Answer(dialog, true);
        case kTrackStoppedMessage: return Answer(dialog, RemoveTrack(dialog, wParam));
        case kMsgToolResult:
            ShowWindow(dialog, SW_SHOWNORMAL);
            if (wParam == kShapeRectangle && lParam)
                LimitReplayToArea(dialog, ChosenComboTrack(dialog), *reinterpret_cast<const ToolCorners*>(lParam));
            return TRUE;
        case WM_SHOWWINDOW:
            if (wParam) CloseMiniControls();
            return FALSE;
        case WM_DRAWITEM: DrawShadedButton(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDCANCEL)
                DestroyWindow(dialog);
            else if (const int track = ChosenComboTrack(dialog); track >= 0)
                RunCommand(dialog, track, LOWORD(wParam), HIWORD(wParam));
            return TRUE;
        case WM_DESTROY: Closed(dialog); return TRUE;
    }
    return FALSE;
}
