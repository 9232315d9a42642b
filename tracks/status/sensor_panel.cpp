// The status panel of one live track: its newest fix, its temperatures and the log of its traffic.
#include <functional>

#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/operator.h"
#include "model/readings.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/placement.h"
#include "shell/windows/chosen_track.h"
#include "tracks/status/status.h"
#include "tracks/status/track_combo.h"
#include "tracks/track_messages.h"
#include "tracks/track_windows.h"

namespace {

enum Control {
    kControlsButton = 182,
    kLogFrame = 199,
    kCoordinatesText = 216,
    kTimeText = 218,
    kPlaceText = 220,
    kLog = 221,
    kSpeedText = 1006,
    kTemperatureCaption = 1276,
    kExclusiveBox = 1343,
    kFirstReadingLabel = 1412,
};
constexpr char kModelsShown[] = "CBONSxLVsgab", kModelsWithoutPanel[] = "MPTp";
constexpr int kReadingFields[kTemperatureSensors] = {1272, 1908, 1270, 1909, 1271, 1910, 1273};

constexpr int kTemplateWidth = 240;  // dialog units

// In dialog units too: where the log's frame begins without and with the temperatures above it.
constexpr int kLogTop = 63;
constexpr int kLogTopBelowTemperatures = 101;
constexpr int kLeastLogHeight = 47;

bool MayOpenControls() {
    return gUserIsAdmin || gUserLevel == kServerLevel;
}

void FillTrackCombo(HWND window, const std::function<bool(const TrackRecord&, const TrackActivity&)>& wanted,
                    bool withSource) {
    const HWND combo = GetDlgItem(window, kTrackCombo);
    SendMessage(combo, CB_RESETCONTENT);
    for (int track = 0; track < gTrackCount; ++track) {
        if (!gTrackActivity[track].IsActive() || !wanted(gTracks[track], gTrackActivity[track])) continue;
        AddComboItem(combo, withSource ? NameAndSource(track) : gTracks[track].name, track);
    }
}

int LogTop() {
    return gTempSensorCount != 0 ? kLogTopBelowTemperatures : kLogTop;
}

POINT LeastSize(HWND panel) {
    RECT least{0, 0, kTemplateWidth, LogTop() + kLeastLogHeight};
    MapDialogRect(panel, &least);
    return {least.right, least.bottom};
}

void ArrangeLog(HWND panel) {
    RECT client{}, margins{5, LogTop(), 4, 11};
    GetClientRect(panel, &client);
    // The temperatures may have been switched on since the panel was opened.
    if (const int least = LeastSize(panel).y; client.bottom < least) {
        SetWindowPos(panel, nullptr, 0, 0, client.right, least, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        return;  // its new size arranges the log
    }
    MapDialogRect(panel, &margins);
    RECT box{margins.left, margins.top, client.right - margins.left, client.bottom - margins.left};
    MoveWindow(GetDlgItem(panel, kLogFrame), box.left, box.top, RectWidth(box), RectHeight(box));
    box = {box.left + margins.right, box.top + margins.bottom, box.right - margins.right, box.bottom - margins.right};
    MoveWindow(GetDlgItem(panel, kLog), box.left, box.top, RectWidth(box), RectHeight(box));
}

const char* TemperatureCaption(int display) {
    switch (display) {
        case 0: return "Temperature: PT1000";
        case 1: return "Temperature: MicroLog";
        case kShowAllReadings: return "Temperature: Multi";
    }
    return "Temperature:";
}

void ShowTemperatures(HWND panel, const TrackActivity& activity) {
    const int display = activity.sensorDisplay;
    const int shown = gTempSensorCount == 0 ? 0 : display == kShowAllReadings ? kTemperatureSensors : 1;
    ShowDlgItem(panel, kTemperatureCaption, shown > 0);
    SetDlgItemText(panel, kTemperatureCaption, Translate(TemperatureCaption(display)));
    for (int sensor = 0; sensor < kTemperatureSensors; ++sensor) {
        const TemperatureReading& reading = activity.temperatures[sensor];
        const bool present = activity.HasFix() && reading.value != kNoTemperature && display != kShowNoReadings;
        const char* absent = activity.HasFix() && display == kShowNoReadings ? "OFF" : "";
        SetDlgItemText(panel, kReadingFields[sensor], present ? Format("%.2lf%s", reading.value, kCelsius) : absent);
        SetDlgItemText(panel, kFirstReadingLabel + sensor,
                       Format("%d:", present && display > 1 ? reading.aux2 : sensor + 1));
        ShowDlgItem(panel, kReadingFields[sensor], sensor < shown);
        ShowDlgItem(panel, kFirstReadingLabel + sensor, sensor < shown);
    }
}

void ShowFix(HWND panel, int track) {
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    SetDlgItemText(panel, kTimeText, FormatDate(fix.time) + " " + FormatTimeOfDay(fix.time));
    SetDlgItemText(panel, kCoordinatesText, FormatCoordinates(fix.latitude, fix.longitude));
    SetDlgItemText(panel, kSpeedText, CredibleSpeedText(track));
    SetLocationText(GetDlgItem(panel, kPlaceText), fix.latitude, fix.longitude);
}

void ShowTrack(HWND panel, int track) {
    if (!IsTrack(track)) return;
    const TrackRecord& record = gTracks[track];
    if (record.kind == kHistoryTrack) {
        ShowTrackStatusPanel(track);
    } else if (record.kind == kDataLinkTrack && !IsOneOf(record.subKind, kModelsShown)) {
        DestroyWindow(panel);
    } else if (ChooseComboTrack(panel, track)) {
        FillSensorStatusPanel(panel, track);
    }
}

void Initialise(HWND panel) {
    gSensorStatusPanel = panel;
    const POINT size = LeastSize(panel);
    SetWindowPos(panel, nullptr, 0, 0, size.x, size.y, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    PlaceOverMap(panel, MapPlace::BottomRight);
    ShowDlgItem(panel, kControlsButton, MayOpenControls());
    CheckDlgButton(panel, kExclusiveBox, true);
    ShowTemperatures(panel, TrackActivity{});
    ArrangeLog(panel);
}

void OnCommand(HWND panel, int id, int code) {
    if (id == IDOK || id == IDCANCEL) DestroyWindow(panel);
    if (id == kTrackCombo && code == CBN_SELCHANGE) ShowTrack(panel, SensorStatusTrack());
    if (id == kControlsButton) OpenTrackControl(panel, SensorStatusTrack());
}

INT_PTR SensorStatusDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Initialise(panel); return TRUE;
        case kShowTrackMessage: ShowTrack(panel, wParam); return TRUE;
        case kTrackStartedMessage:
            if (IsTrack(wParam)) InsertComboTrack(panel, wParam, NameAndSource(wParam));
            return TRUE;
        case kTrackStoppedMessage: RemoveComboTrack(panel, wParam); return TRUE;
        case WM_COMMAND: OnCommand(panel, LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_SIZE: ArrangeLog(panel); return TRUE;
        case WM_GETMINMAXINFO: reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = LeastSize(panel); return TRUE;
        case WM_DESTROY: gSensorStatusPanel = nullptr; return FALSE;
    }
    return FALSE;
}

void ShowInReplayStatus(int track) {
    DestroyWindow(gSensorStatusPanel);
    if (!gReplayStatusPanel) CreateRegisteredDialog("REPLAYSTATUS", gMainWindow);
    FillTrackCombo(
        gReplayStatusPanel,
        [](auto& record, auto& activity) { return record.kind == kHistoryTrack && activity.IsOnLine(); }, true);
    SendMessage(gReplayStatusPanel, kShowTrackMessage, track);
}

}  // namespace

void ShowTrackStatusPanel(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].IsActive()) return;
    const char kind = gTracks[track].kind;
    const char model = kind == kDataLinkTrack ? gTracks[track].subKind : '\0';
    if (kind == kHistoryTrack) return ShowInReplayStatus(track);
    if (kind == 0 || IsOneOf(model, kModelsWithoutPanel)) return;

    DestroyWindow(gReplayStatusPanel);
    if (!gSensorStatusPanel) CreateDialogParam("SENSORSTATUS", gMainWindow, SensorStatusDialogProc);
    const bool onlyDataLinks = kind == kDataLinkTrack && model != kBenefonUnit;
    const auto wanted = [&](const TrackRecord& record, const TrackActivity& activity) {
        return onlyDataLinks ? record.kind == kDataLinkTrack && activity.IsOnLine() : record.kind != kHistoryTrack;
    };
    const int shownBefore = SensorStatusTrack();
    FillTrackCombo(gSensorStatusPanel, wanted, model == kBenefonUnit);
    ChooseComboTrack(gSensorStatusPanel, shownBefore);
    SendMessage(gSensorStatusPanel, kShowTrackMessage, track);
}

void FillSensorStatusPanel(HWND panel, int track) {
    if (!IsTrack(track)) return;
    const TrackActivity& activity = gTrackActivity[track];
    EnableAllControls(panel, true);
    EnableDlgItem(panel, kControlsButton, MayOpenControls() && HasTrackControl(track));
    for (const int id : {kTimeText, kCoordinatesText, kSpeedText}) SetDlgItemText(panel, id, "");
    SetLocationText(GetDlgItem(panel, kPlaceText), 0, 0);
    if (activity.HasFix()) ShowFix(panel, track);
    ShowTemperatures(panel, activity);
    ArrangeLog(panel);
}

void RefreshSensorStatusPanel(int track) {
    if (!gSensorStatusPanel || track != SensorStatusTrack()) return;
    ShowFix(gSensorStatusPanel, track);
    // Where none are shown and none are to be, the many fields need not be touched for every fix.
    if (gTempSensorCount == 0 && !IsWindowVisible(GetDlgItem(gSensorStatusPanel, kTemperatureCaption))) return;
    ShowTemperatures(gSensorStatusPanel, gTrackActivity[track]);
    ArrangeLog(gSensorStatusPanel);
}
