// What a unit's outputs are, and what they are to be.
#include "unitcomm/messages/outputs.h"

#include <map>
#include <utility>

#include "model/track_tables.h"
#include "platform/clock.h"

namespace {

std::map<int, uint32_t> gOrderTimes;  // by track

uint16_t OutputsToKeep(const TrackActivity& activity) {
    return activity.orderedOutputs < 0 ? activity.outputs : activity.orderedOutputs;
}

}  // namespace

UnitMessage EngineOutputCommand(const TrackActivity& activity, bool on, bool withReleaseBits) {
    if (activity.unitModel < 1 || activity.unitModel > std::size(kOutputModels)) return {};
    const OutputModel& model = kOutputModels[activity.unitModel - 1];
    UnitMessage command = BlankUnitMessage(kOutputsType, model.length);
    PutField<uint16_t>(command, kUnitMessageHead,
                       (OutputsToKeep(activity) & ~kEngineOutput) | (on ? kEngineOutput : 0) |
                           (withReleaseBits ? model.releaseBits : 0));
    return command;
}

void NoteOrderedOutputs(int track, UnitMessageView command) {
    const auto model = std::ranges::find(kOutputModels, command.size(), &OutputModel::length);
    if (model == std::end(kOutputModels)) return;
    TrackActivity& activity = gTrackActivity[track];
    gOrderTimes[track] = CurrentUnixTime();
    activity.orderedOutputs =
        (OutputsToKeep(activity) & ~model->Mask()) | (command.u16(kUnitMessageHead) & model->Mask());
}

bool MayOutputsBeAcknowledged(int track) {
    constexpr uint32_t kSecondsForAnswer = 50;
    return gTrackActivity[track].orderedOutputs >= 0 && CurrentUnixTime() - gOrderTimes[track] < kSecondsForAnswer;
}

// When another station has sent the command, a change of the first is the best guess.
void TakeOverOrderedOutputs(TrackActivity& activity) {
    const int32_t ordered = std::exchange(activity.orderedOutputs, -1);
    activity.outputs = ordered < 0 ? activity.outputs ^ kEngineOutput : ordered;
}
