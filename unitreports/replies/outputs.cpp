// A unit tells the states of its outputs, or confirms that it has switched them. Output 1 immobilises the vehicle.
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/button_layouts.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcommands/config/pages.h"
#include "unitreports/register.h"

namespace {

constexpr int kFirstOutputBox = 1168, kUnknownList = 2169, kWorkingList = 1069, kGarageList = 2183;

constexpr uint8_t kKnown = 1, kOutput1 = 2;  // bits of TrackActivity::outputStatus
constexpr int kModelShift = 3;               // in TrackActivity::unitFamily

struct OutputModel {
    size_t length;  // of its report
    const char* window;
    int outputs;  // the ninth is the supply
    uint8_t code;
    uint16_t format;
};
constexpr OutputModel kModels[] = {
    {12, "SWITCHES", 3, 1, 1}, {14, "SWITCHES4000", 4, 2, 2}, {16, "SWITCHES4500", 9, 3, 2}};

void ShowOutput1(int track) {
    RefreshTrackControlButtons();
    const HWND window = FindDialog("IMMOBILIZER");
    const int right = gTrackActivity[track].outputStatus & kOutput1 ? kGarageList : kWorkingList;
    for (const int list : {kUnknownList, kWorkingList, kGarageList}) {
        const int row = window && list != right ? FindUnitRow(GetDlgItem(window, list), track) : LB_ERR;
        if (row == LB_ERR) continue;
        SendDlgItemMessage(window, list, LB_DELETESTRING, row);
        AddListRow(window, right, gTracks[track].name, track);
        return;
    }
}

// It does not say what was switched. When another station has sent the command, a change is the best guess.
void HandleOutputsAck(int, const UnitMessageView&, int track) {
    DequeueAckedUnitMessage(AckPattern(kOutputsType), track);
    TrackActivity& activity = gTrackActivity[track];
    const bool on = activity.orderedOutput1 < 0 ? !(activity.outputStatus & kOutput1) : activity.orderedOutput1;
    activity.outputStatus = (activity.outputStatus & ~kOutput1) | (on ? kOutput1 : 0);
    ShowOutput1(track);
    for (const OutputModel& model : kModels) CloseUnitWindow(FindUnitWindow(track, model.window));
}

// A box that the operator has ticked stays so.
void HandleOutputsReport(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track)) return;
    DequeueAckedUnitMessage(AckPattern(kOutputsType, 12), track);
    const OutputModel& model = *std::ranges::find(kModels, report.size(), &OutputModel::length);
    const unsigned states = report.u16(10) & ((1 << model.outputs) - 1);
    TrackActivity& activity = gTrackActivity[track];
    activity.outputFormat = model.format;
    activity.outputStatus = uint8_t(states << 1 | kKnown);
    activity.unitFamily = uint8_t(states >> 7 | model.code << kModelShift);
    if (!FindQueuedUnitMessage(AckPattern(kOutputsType), track)) activity.orderedOutput1 = -1;
    ShowOutput1(track);
    if (!FindDialog("IMMOBILIZER")) OpenInPlaceOf({"SWITCHES", "SWITCHES4000", "SWITCHES4500"}, track, model.window);
    const HWND window = FindUnitWindow(track, model.window);
    for (int output = 0; output < model.outputs; ++output)
        if (states >> output & 1) CheckDlgButton(window, kFirstOutputBox + output, true);
}

}  // namespace

void RegisterOutputReports() {
    SetUnitMessageHandler(kOutputsType, kUnitMessageHead, HandleOutputsAck);
    for (const OutputModel& model : kModels) SetUnitMessageHandler(kOutputsType, model.length, HandleOutputsReport);
}
