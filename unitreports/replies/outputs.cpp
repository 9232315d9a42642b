// A unit tells the states of its outputs, or confirms that it has switched them. Output 1 immobilises the vehicle.
#include "unitcomm/messages/outputs.h"

#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/button_layouts.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/config/pages.h"
#include "unitreports/register.h"

namespace {

constexpr int kFirstOutputBox = 1168, kUnknownList = 2169, kWorkingList = 1069, kGarageList = 2183;
constexpr uint32_t kSecondsForAnswer = 50, kSecondsOfRepeats = 120;

void ShowOutput1(int track) {
    RefreshTrackControlButtons();
    const HWND window = FindDialog("IMMOBILIZER");
    const TrackActivity& activity = gTrackActivity[track];
    const int right = !activity.IsSureOfOutputs()        ? kUnknownList
                      : activity.outputs & kEngineOutput ? kGarageList
                                                         : kWorkingList;
    for (const int list : {kUnknownList, kWorkingList, kGarageList}) {
        const int row = window && list != right ? FindRowByData(GetDlgItem(window, list), track) : LB_ERR;
        if (row == LB_ERR) continue;
        SendDlgItemMessage(window, list, LB_DELETESTRING, row);
        AddListRow(window, right, gTracks[track].name, track);
        return;
    }
}

// A box that the operator has changed since the last report stays so.
void ShowOutputs(HWND window, const OutputModel& model, LPARAM states) {
    const LPARAM shown = SetWindowLong(window, DWL_USER, states);
    for (int output = 0; output < model.outputs; ++output) {
        const int box = kFirstOutputBox + output;
        if (IsDlgButtonChecked(window, box) == (shown >> output & 1)) CheckDlgButton(window, box, states >> output & 1);
    }
}

// It does not tell what has been switched, and answers other stations too. So whoever has sent a command asks the unit,
// and all hear its report.
void HandleOutputsAck(int, const UnitMessageView&, int track) {
    const UnitMessage answer = AckPattern(kOutputsType);
    const std::optional<UnitMessage> order = DequeueAnsweredCommand(kOutputsType, answer, track);
    TrackActivity& activity = gTrackActivity[track];
    if (order || activity.orderedOutputs >= 0) {
        // What the next order wants has not been switched while that waits for its turn.
        if (!FindQueuedUnitMessage(answer, track))
            TakeOverOrderedOutputs(activity);
        else if (order)
            activity.outputs = OutputsAfter(activity.outputs, *order);
        for (const OutputModel& model : kOutputModels) {
            const HWND window = FindUnitWindow(track, model.window);
            order ? CloseUnitWindow(window) : ShowOutputs(window, model, activity.outputs);
        }
    }
    if (HasOrderedOutputs(activity, kSecondsOfRepeats))
        SendToUnit(track, BlankUnitMessage(kOutputsType));
    else
        activity.outputsKnown = false;
    ShowOutput1(track);
}

void HandleOutputsReport(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track)) return;
    DequeueAckedUnitMessage(AckPattern(kOutputsType, 12), track);
    const OutputModel& model = *std::ranges::find(kOutputModels, report.size(), &OutputModel::length);
    TrackActivity& activity = gTrackActivity[track];
    activity.unitModel = &model - kOutputModels + 1;
    activity.outputs = report.u16(10) & model.Mask();
    activity.outputsKnown = true;
    activity.outputsStale = false;
    if (!FindQueuedUnitMessage(AckPattern(kOutputsType), track) && !HasOrderedOutputs(activity, kSecondsForAnswer))
        activity.orderedOutputs = -1;
    ShowOutput1(track);
    if (TakeAnswer(track, kOutputsType) && !FindDialog("IMMOBILIZER"))
        OpenInPlaceOf({"SWITCHES", "SWITCHES4000", "SWITCHES4500"}, track, model.window);
    ShowOutputs(FindUnitWindow(track, model.window), model, activity.outputs);
}

}  // namespace

void RegisterOutputReports() {
    SetUnitMessageHandler(kOutputsType, kUnitMessageHead, HandleOutputsAck);
    for (const OutputModel& model : kOutputModels)
        SetUnitMessageHandler(kOutputsType, model.length, HandleOutputsReport);
}
