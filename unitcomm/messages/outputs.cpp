// What a unit's outputs are, and what they are to be.
#include "unitcomm/messages/outputs.h"

#include <utility>

#include "platform/clock.h"

namespace {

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

uint16_t OutputsAfter(uint16_t outputs, UnitMessageView command) {
    const auto model = std::ranges::find(kOutputModels, command.size(), &OutputModel::length);
    if (model == std::end(kOutputModels)) return outputs;
    return (outputs & ~model->Mask()) | (command.u16(kUnitMessageHead) & model->Mask());
}

void NoteOrderedOutputs(TrackActivity& activity, UnitMessageView command) {
    if (std::ranges::count(kOutputModels, command.size(), &OutputModel::length) == 0) return;
    activity.outputsOrderedAt = CurrentUnixTime();
    activity.orderedOutputs = OutputsAfter(OutputsToKeep(activity), command);
}

bool HasOrderedOutputs(const TrackActivity& activity, uint32_t seconds) {
    return CurrentUnixTime() - activity.outputsOrderedAt < seconds;
}

void TakeOverOrderedOutputs(TrackActivity& activity) {
    if (activity.orderedOutputs >= 0) activity.outputs = std::exchange(activity.orderedOutputs, -1);
}
