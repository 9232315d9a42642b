// The strip under the map that shows one gateway track: time, place, area, speed, temperatures, inputs, last event.
#include <algorithm>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/lifetime.h"
#include "model/organisation.h"
#include "model/readings.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/window_helpers.h"
#include "shell/windows/chosen_track.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/status/status.h"
#include "tracks/track_messages.h"

const BelongsToOperator kOwner{gStatusTempChoice};

namespace {

enum Control {
    kTimeField = 215,
    kPlaceField = 220,
    kSpeedField = 1006,
    kTemperatureCombo = 1269,
    kInputCombo = 1329,
    kAreaField = 1550,
    kEventTimeField = 1840,
    kEventField = 1953,
};

constexpr int kInputCount = 17;
constexpr int kDropDownHeight = 300;
constexpr size_t kLongestInputLine = 80;

struct EventText {
    int code;
    const char* format;  // of the region's name
};
constexpr EventText kEventTexts[] = {
    {2, "Entry: %s"},          {4, "Exit: %s"},        {5, "Leave Route"},
    {6, "Return Route"},       {7, "Early Arrival"},   {8, "On Time Arrival"},
    {9, "Arrival Time"},       {10, "Late Arrival"},   {11, "Early Departure"},
    {12, "On Time Departure"}, {13, "Departure Time"}, {14, "Late Departure"},
    {15, "Speeding"},          {16, "Still"},          {17, "Have Antenna"},
    {18, "Lost Antenna"},      {21, "End Speeding"},   {23, "Hot"},
    {24, "Still Hot"},         {25, "End Hot"},        {26, "Cold"},
    {27, "Still Cold"},        {28, "End Cold"},       {32, "End Of Route"},
    {34, "Start Of Route"},    {99, "Moving"},
};

bool gRefreshPosted = false;

HWND Item(int id) {
    return GetDlgItem(gTrackStatusWindow, id);
}

bool CanBeShown(int track) {
    return gTracks[track].kind == kGatewayTrack && gTrackActivity[track].IsActive() && gTrackActivity[track].IsOnLine();
}

void FillTrackCombo() {
    SendMessage(Item(kTrackCombo), CB_RESETCONTENT);
    for (int track = 0; track < gTrackCount; ++track) {
        if (CanBeShown(track) || track == gStatusTrack) AddComboItem(Item(kTrackCombo), gTracks[track].name, track);
    }
    SelectComboItem(Item(kTrackCombo), gStatusTrack);
}

std::string LastEventText(const TrackActivity& activity) {
    const auto row = std::ranges::find(kEventTexts, activity.lastEventCode, &EventText::code);
    return row == std::end(kEventTexts) ? "" : Format(row->format, activity.lastEventRegion);
}

std::vector<std::string> TemperatureLines(const TrackActivity& activity) {
    std::vector<std::string> lines;
    for (const TemperatureReading& reading : activity.temperatures) {
        if (gTempSensorCount == 0 || reading.value == kNoTemperature) continue;
        const bool sensorOff = reading.value == -50.0 || reading.value == -400.0;
        lines.push_back(sensorOff ? "OFF" : Format("%.1lf%s:%d", reading.value, kCelsius, reading.aux2));
    }
    return lines;
}

std::vector<std::string> InputLines(const TrackActivity& activity) {
    std::vector<std::string> lines;
    for (int input = 0; input < kInputCount; ++input) {
        const std::string& on = gSwitchTexts[2 * input].text;
        const std::string& off = gSwitchTexts[2 * input + 1].text;
        const std::string line =
            (on.empty() ? "" : Format("%d:", input + 1)) + (activity.inputStates >> input & 1 ? on : off);
        lines.push_back(activity.inputsKnown ? line.substr(0, kLongestInputLine) : std::to_string(input + 1));
    }
    std::erase(lines, "");
    return lines;
}

// A list that the operator is reading is left alone.
void FillLines(int id, const std::vector<std::string>& lines, int choice) {
    if (SendMessage(Item(id), CB_GETDROPPEDSTATE)) return;
    SendMessage(Item(id), CB_RESETCONTENT);
    for (const std::string& line : lines) SendMessage(Item(id), CB_ADDSTRING, 0, line);
    SendMessage(Item(id), CB_SETCURSEL, choice < std::ssize(lines) ? choice : 0);
}

void Refresh() {
    gRefreshPosted = false;
    if (!IsTrack(gStatusTrack)) return;
    const TrackActivity& activity = gTrackActivity[gStatusTrack];
    const PositionFix fix = activity.CurrentFix();
    SetLocationText(Item(kPlaceField), fix.latitude, fix.longitude);
    if (activity.HasFix()) {
        SetWindowText(Item(kTimeField), FormatDate(fix.time) + " " + FormatTimeOfDay(fix.time));
        SetWindowText(Item(kEventTimeField), activity.lastEventTime > 0 ? FormatTimeOfDay(activity.lastEventTime) : "");
        SetWindowText(Item(kAreaField), AlertRegionNameAt(fix.latitude, fix.longitude));
    } else {
        for (const int id : {kTimeField, kEventTimeField, kAreaField}) SetWindowText(Item(id), "");
    }
    SetWindowText(Item(kSpeedField), CredibleSpeedText(gStatusTrack));
    SetWindowText(Item(kEventField), LastEventText(activity));
    EnableWindow(Item(kTemperatureCombo), gTempSensorCount != 0);
    FillLines(kTemperatureCombo, TemperatureLines(activity), gStatusTempChoice);
    FillLines(kInputCombo, InputLines(activity), gStatusInputChoice);
}

void OnCommand(int id, int code) {
    const int line = code == CBN_SELCHANGE ? SendMessage(Item(id), CB_GETCURSEL) : -1;
    if (id == IDCANCEL) ToggleTrackListWindow();
    if (id == kRefreshTrackStatusCommand) Refresh();
    if (id == kTemperatureCombo && line >= 0) gStatusTempChoice = line;
    if (id == kInputCombo && line >= 0) gStatusInputChoice = line;
    if (id == kTrackCombo && code == CBN_DROPDOWN) FillTrackCombo();
    if (id == kTrackCombo && line >= 0) {
        gStatusTrack = SelectedComboNumber(Item(kTrackCombo));
        Refresh();
    }
}

// The template has the strip at its narrowest. The fields share what room there is beyond that.
void Stretch(HWND window, int width) {
    constexpr char kLeft[] = "left", kRight[] = "right", kFullWidth[] = "width";
    for (HWND control = GetWindow(window, GW_CHILD); control; control = GetWindow(control, GW_HWNDNEXT)) {
        const RECT place = PlaceInParent(control);
        if (!GetProp(control, kFullWidth)) {
            SetProp(control, kFullWidth, width);
            SetProp(control, kLeft, place.left);
            SetProp(control, kRight, place.right);
        }
        const auto scaled = [&](const char* edge) {
            return GetProp(control, edge) * width / GetProp(control, kFullWidth);
        };
        const int height = GetClassName(control) == "COMBOBOX" ? kDropDownHeight : RectHeight(place);
        MoveWindow(control, scaled(kLeft), place.top, scaled(kRight) - scaled(kLeft), height);
    }
}

INT_PTR TrackStatusDialogProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: {
            gTrackStatusWindow = window;
            RECT client{};
            GetClientRect(window, &client);
            Stretch(window, client.right);
            EnableWindow(Item(kTemperatureCombo), gTempSensorCount != 0);
            FillTrackCombo();
            ShowTrackInStatusWindow(SelectedTrack());
            return FALSE;
        }
        case WM_SIZE:
            if (LOWORD(lParam) > 0) Stretch(window, LOWORD(lParam));
            return FALSE;
        case WM_COMMAND: OnCommand(LOWORD(wParam), HIWORD(wParam)); return TRUE;
        case WM_DESTROY:
            gTrackStatusWindow = nullptr;
            gStatusTrack = -1;
            gRefreshPosted = false;
            return FALSE;
    }
    return FALSE;
}

}  // namespace

void OpenOrCloseTrackStatusWindow() {
    if (gStatusPanelMode <= 0 || gHistoryMode) {
        DestroyWindow(gTrackStatusWindow);
    } else if (!gTrackStatusWindow) {
        CreateDialogParam("TRACKSTATUS", gMainWindow, TrackStatusDialogProc);
    }
}

void ClearTrackStatusWindow() {
    gStatusTrack = -1;
    for (const int id : {kTrackCombo, +kTemperatureCombo, +kInputCombo}) SendMessage(Item(id), CB_RESETCONTENT);
    for (const int id : {kTimeField, kEventTimeField, kAreaField, kSpeedField, kEventField})
        SetWindowText(Item(id), "");
    SetLocationText(Item(kPlaceField), 0, 0);
}

void ShowTrackInStatusWindow(int track) {
    if (!gTrackStatusWindow || !IsTrack(track) || !CanBeShown(track)) return;
    gStatusTrack = track;
    const HWND combo = Item(kTrackCombo);
    if (!SelectComboItem(combo, track) || GetItemText(combo, FindComboItem(combo, track)) != gTracks[track].name)
        FillTrackCombo();
    RefreshTrackStatusWindow(track);
}

void RefreshTrackStatusWindow(int track) {
    if (track != gStatusTrack || gRefreshPosted) return;
    gRefreshPosted = PostMessage(gTrackStatusWindow, WM_COMMAND, kRefreshTrackStatusCommand);
}

void ToggleTrackListWindow() {
    if (gHistoryMode) return;
    gStatusPanelMode = gStatusPanelMode > 0 ? 0 : 1;
    RunStep(PanelStep::LayOutPanels);
    CheckCommand(kCmdStatusPanel, gStatusPanelMode > 0);
    NoteSettingsChanged();
}
