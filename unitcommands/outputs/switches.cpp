// SWITCHES and its twins for the two larger units: which outputs are to be on. IMMOBILIZER: the fleet by the state of
// output 1, which keeps the engine from starting ("garage mode").
#include "base/scan.h"
#include "gateway/services.h"
#include "integration/clients/reports.h"
#include "model/language.h"
#include "model/login_steps.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr int kFirstOutput = 1168;

void TellClients(int track, uint8_t outputs) {
    std::array<uint8_t, 11> digits;
    digits.fill(9);  // no reading
    for (int output = 0; output < 3; ++output) digits[8 + output] = outputs >> output & 1;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    ReportTrackInputsToDb(track, digits, CurrentUnixTime(), fix.latitude, fix.longitude, 0, 0, 0);
}

void Send(HWND window, int track, const OutputModel& model) {
    if (!HasServingPort(track)) return;
    std::vector<Field> fields;
    for (int box = 0; box < model.outputs; ++box)
        fields.push_back(CheckField(kFirstOutput + box, kUnitMessageHead, box));
    const UnitMessage command = FormCommand(window, fields, kOutputsType, model.length);
    const uint8_t outputs = command[kUnitMessageHead];
    const bool isAudited = &model == kOutputModels;
    if (isAudited)
        SendGatewayCommand(
            Format("Audit,PT,%s,1;%d,2;3,3;3,4;3,5;3,6;3,7;3", gTracks[track].name, outputs & 1 ? 0 : 3));
    if (SendNow(track, command) && isAudited) TellClients(track, outputs);
}

// The fleet

constexpr int kGarageList = 2183, kWorkingList = 1069, kUnknownList = 2169;
constexpr int kToWorkingButton = 2181, kToGarageButton = 2179, kFetchButton = 361;
constexpr int kSilentUnitText = 1260;

void Open(HWND window, int) {
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kGatewayTrack) continue;
        const TrackActivity& activity = gTrackActivity[track];
        const std::string& name = gTracks[track].name;
        if (activity.IsSureOfOutputs())
            AddListRow(window, activity.outputs & kEngineOutput ? kGarageList : kWorkingList, name, track);
        else
            AddListRow(window, kUnknownList,
                       activity.linkState < kLinkOnLine ? name + LoadResString(kSilentUnitText) : name, track);
    }
}

// The link is lost, and a colleague may switch them meanwhile.
void DoubtOutputs() {
    for (TrackActivity& activity : gTrackActivity) activity.outputsStale = true;
    const HWND window = FindDialog("IMMOBILIZER");
    if (!window) return;
    for (const int list : {kGarageList, kWorkingList, kUnknownList}) SendDlgItemMessage(window, list, LB_RESETCONTENT);
    Open(window, -1);
}

void SetMode(HWND window, int list, bool garage) {
    for (const int track : SelectedUnits(window, list))
        if (CanQueueFor(track))
            QueueUnitMessage(EngineOutputCommand(gTrackActivity[track], garage, !garage), AckPattern(kOutputsType),
                             track);
}

void Fetch(HWND window, int) {
    for (const int track : SelectedUnits(window, kUnknownList)) {
        if (HasServingPort(track) && !gTrackActivity[track].IsSureOfOutputs())
            QueueUnitMessage(BlankUnitMessage(kOutputsType), AckPattern(kOutputsType, 12), track);
    }
}

}  // namespace

void RegisterOutputWindows() {
    SetStep(LinkDownStep::DoubtOutputs, DoubtOutputs);
    for (const OutputModel& model : kOutputModels) {
        RegisterUnitDialog({.name = model.window,
                            .scope = UnitDialogScope::OneUnit,
                            .buttons = {{IDOK, [&](HWND window, int track) { Send(window, track, model); }}}});
    }
    RegisterUnitDialog({.name = "IMMOBILIZER",
                        .scope = UnitDialogScope::Fleet,
                        .open = Open,
                        .buttons = {{kToWorkingButton, [](HWND window, int) { SetMode(window, kGarageList, false); }},
                                    {kToGarageButton, [](HWND window, int) { SetMode(window, kWorkingList, true); }},
                                    {kFetchButton, Fetch}}});
}
