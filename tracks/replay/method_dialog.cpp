// REPLAYMODE: whether a replay advances on command, at a constant interval or in relative time, and how fast.
#include <algorithm>
#include <cmath>

#include "base/scan.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "shell/ui/field_helpers.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"

namespace {

constexpr int kMethodCombo = 201, kEstimateText = 1001, kUnitCombo = 1005, kValueField = 1006;

// Both in the order of their texts in the string table. Each timed method has two of the units.
enum Method { kStepByStep, kConstantInterval, kRelativeTime };
enum Unit { kSeconds, kMinutes, kFaster, kSlower };
constexpr int kTextFirstUnit = 703, kTextFirstMethod = 707;

int TrackOf(HWND dialog) {
    return GetWindowLong(dialog, DWL_USER);
}

int ChosenMethod(HWND dialog) {
    return SendDlgItemMessage(dialog, kMethodCombo, CB_GETCURSEL);
}

int FirstUnit(int method) {
    return method == kRelativeTime ? kFaster : kSeconds;
}

int ChosenUnit(HWND dialog) {
    return FirstUnit(ChosenMethod(dialog)) + (SendDlgItemMessage(dialog, kUnitCombo, CB_GETCURSEL) == 1);
}

double ChosenValue(HWND dialog, double least) {
    double value = 1;
    Scan(GetDlgItemText(dialog, kValueField), "%lf", value);
    return std::max(value, least);
}

double ChosenRate(HWND dialog) {
    if (ChosenMethod(dialog) == kStepByStep) return 0;
    const double value = ChosenValue(dialog, 0.1), byUnit[] = {value, value * 60, -value, -1 / value};
    return byUnit[ChosenUnit(dialog)];
}

std::string Estimate(HWND dialog) {
    const int track = TrackOf(dialog);
    const HistoryFile file(IsReplaying(track) ? gTracks[track].name : "");
    if (!file) return "0 seconds";
    ResolveReplaySpan(track, file);
    const int steps = ReplaySpanRecords(track);
    if (ChosenMethod(dialog) == kStepByStep) return Format("%ld steps", steps);

    const auto timeAt = [&](int32_t offset) { return double(file.Read(offset).value_or(PositionFix{}).time); };
    const double recorded = timeAt(gTrackActivity[track].historyEnd) - timeAt(gTrackActivity[track].historyStart);
    const double value = ChosenValue(dialog, 1), factor = std::trunc(value);
    const double byUnit[] = {steps * value, steps * std::trunc(value * 60), recorded / factor, recorded * factor};
    const int64_t seconds = TruncateInt(byUnit[ChosenUnit(dialog)]);
    return seconds > 99 ? Format("%ld minutes", (seconds + 30) / 60) : Format("%ld seconds", seconds);
}

void ShowChoice(HWND dialog, int method, int unit, const std::string& value) {
    const bool timed = method != kStepByStep;
    SendDlgItemMessage(dialog, kMethodCombo, CB_SETCURSEL, method);
    SendDlgItemMessage(dialog, kUnitCombo, CB_RESETCONTENT);
    for (int row = 0; timed && row < 2; ++row)
        SendDlgItemMessage(dialog, kUnitCombo, CB_ADDSTRING, 0,
                           LoadResString(kTextFirstUnit + FirstUnit(method) + row));
    SendDlgItemMessage(dialog, kUnitCombo, CB_SETCURSEL, unit - FirstUnit(method));
    SetDlgItemText(dialog, kValueField, timed ? value : "");
    EnableDlgItem(dialog, kValueField, timed);
    EnableDlgItem(dialog, kUnitCombo, timed);
    SetDlgItemText(dialog, kEstimateText, Estimate(dialog));
}

void ShowRate(HWND dialog, double rate) {
    const auto show = [&](Method method, Unit unit, double value) {
        ShowChoice(dialog, method, unit, Format("%.1lf", value));
    };
    if (std::abs(rate) < kLeastReplayRate) return show(kStepByStep, kSeconds, 0);
    if (rate <= -1) return show(kRelativeTime, kFaster, -rate);
    if (rate < 0) return show(kRelativeTime, kSlower, -1 / rate);
    if (rate > 99.9) return show(kConstantInterval, kMinutes, rate / 60);
    show(kConstantInterval, kSeconds, std::max(rate, 1.0));
}

void Open(HWND dialog, int track) {
    SetWindowLong(dialog, DWL_USER, track);
    for (const int method : {kStepByStep, kConstantInterval, kRelativeTime})
        SendDlgItemMessage(dialog, kMethodCombo, CB_ADDSTRING, 0, LoadResString(kTextFirstMethod + method));
    SendDlgItemMessage(dialog, kValueField, EM_LIMITTEXT, 5);
    ShowRate(dialog, IsReplaying(track) ? gTrackActivity[track].speed : 0);
}

void Apply(HWND dialog) {
    const int track = TrackOf(dialog);
    const double rate = ChosenRate(dialog);
    if (IsReplaying(track)) {
        gTrackActivity[track].replayMethod = ChosenMethod(dialog);
        gTrackActivity[track].speed = rate;
        RunReplayCommand(track, rate != 0 ? kPlayButton : kStopButton);
    }
    EndDialog(dialog, rate != 0 ? kReplayStarted : 0);
}

void RunCommand(HWND dialog, int command, int notification) {
    if (command == IDOK) {
        Apply(dialog);
    } else if (command == IDCANCEL) {
        EndDialog(dialog, 0);
    } else if (command == kMethodCombo && notification == CBN_SELCHANGE) {
        const int method = ChosenMethod(dialog);
        ShowChoice(dialog, method, FirstUnit(method), method == kRelativeTime ? "1" : "2");
    } else if (command == kValueField && notification == EN_CHANGE) {
        FilterNumericField(dialog, kValueField);
        SetDlgItemText(dialog, kEstimateText, Estimate(dialog));
    } else if (command == kUnitCombo && notification == CBN_SELCHANGE) {
        SetDlgItemText(dialog, kEstimateText, Estimate(dialog));
    }
}

}  // namespace

INT_PTR ReplaySpeedDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog, lParam); return TRUE;
        case WM_COMMAND: RunCommand(dialog, LOWORD(wParam), HIWORD(wParam)); return TRUE;
    }
    return FALSE;
}
