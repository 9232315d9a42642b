// IMMOBILIZER: the fleet by the state of output 1, which keeps the engine from starting ("garage mode").
#include "model/language.h"
#include "model/track_tables.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr int kGarageList = 2183, kWorkingList = 1069, kUnknownList = 2169;
constexpr int kToWorkingButton = 2181, kToGarageButton = 2179, kFetchButton = 361;
constexpr int kSilentUnitText = 1260;

void Open(HWND window, int) {
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kGatewayTrack) continue;
        const TrackActivity& activity = gTrackActivity[track];
        const std::string& name = gTracks[track].name;
        if (activity.outputsKnown)
            AddListRow(window, activity.outputs & kEngineOutput ? kGarageList : kWorkingList, name, track);
        else
            AddListRow(window, kUnknownList,
                       activity.linkState < kLinkOnLine ? name + LoadResString(kSilentUnitText) : name, track);
    }
}

void QueueMode(int track, bool garage) {
    if (CanQueueFor(track))
        QueueUnitMessage(EngineOutputCommand(gTrackActivity[track], garage, !garage), AckPattern(kOutputsType), track);
}

void MoveToWorking(HWND window, int) {
    for (const int track : SelectedUnits(window, kGarageList)) QueueMode(track, false);
}

void MoveToGarage(HWND window, int) {
    for (const int track : SelectedUnits(window, kWorkingList)) QueueMode(track, true);
}

void Fetch(HWND window, int) {
    for (const int track : SelectedUnits(window, kUnknownList)) {
        if (HasServingPort(track) && !gTrackActivity[track].outputsKnown)
            QueueUnitMessage(BlankUnitMessage(kOutputsType), AckPattern(kOutputsType, 12), track);
    }
}

}  // namespace

void RegisterImmobilizerWindow() {
    RegisterUnitDialog(
        {.name = "IMMOBILIZER",
         .scope = UnitDialogScope::Fleet,
         .open = Open,
         .buttons = {{kToWorkingButton, MoveToWorking}, {kToGarageButton, MoveToGarage}, {kFetchButton, Fetch}}});
}
