// IMMOBILIZER: the fleet by the state of output 1, which keeps the engine from starting ("garage mode").
#include "model/language.h"
#include "model/track_tables.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr int kGarageList = 2183, kWorkingList = 1069, kUnknownList = 2169;
constexpr int kToWorkingButton = 2181, kToGarageButton = 2179, kFetchButton = 361;
constexpr int kSilentUnitText = 1260;

constexpr uint8_t kKnown = 1, kImmobilised = 2;  // of TrackActivity::outputStatus

// By the model in TrackActivity::unitFamily, from 1.
struct Form {
    size_t length;
    uint16_t keptOutputs;
    uint8_t workingBits;
};
constexpr Form kForms[] = {{12, 0x00E, 0xE0}, {14, 0x00E, 0x30}, {16, 0x1FE, 0}};

void Open(HWND window, int) {
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kGatewayTrack) continue;
        const TrackActivity& activity = gTrackActivity[track];
        const std::string& name = gTracks[track].name;
        if (activity.outputStatus & kKnown)
            AddListRow(window, activity.outputStatus & kImmobilised ? kGarageList : kWorkingList, name, track);
        else
            AddListRow(window, kUnknownList,
                       activity.linkState < kLinkOnLine ? name + LoadResString(kSilentUnitText) : name, track);
    }
}

// The other outputs stay as they were last reported.
void QueueMode(int track, bool garage) {
    const TrackActivity& activity = gTrackActivity[track];
    const size_t model = activity.unitFamily >> 3;
    if (model < 1 || model > std::size(kForms)) return;
    const Form& form = kForms[model - 1];
    const uint16_t outputs = activity.outputStatus >> 1 | (activity.unitFamily & 3) << 7;
    UnitMessage command = BlankUnitMessage(kOutputsType, form.length);
    PutField<uint16_t>(command, kUnitMessageHead, (outputs & form.keptOutputs) | (garage ? 1 : form.workingBits));
    QueueUnitMessage(command, AckPattern(kOutputsType), track);
}

void MoveToWorking(HWND window, int) {
    for (const int track : SelectedUnits(window, kGarageList)) QueueMode(track, false);
}

void MoveToGarage(HWND window, int) {
    for (const int track : SelectedUnits(window, kWorkingList)) QueueMode(track, true);
}

void Fetch(HWND window, int) {
    for (const int track : SelectedUnits(window, kUnknownList)) {
        if (HasServingPort(track) && !(gTrackActivity[track].outputStatus & kKnown))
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
