// The outputs of a unit: relays and supplies that it switches. The first keeps the engine from starting.
#pragma once

#include "model/track_types.h"
#include "model/unit_message.h"

struct OutputModel {
    size_t length;  // of its commands and reports; the states stand in two bytes behind the head
    const char* window;
    int outputs;          // the last two of the largest are its supplies
    uint8_t releaseBits;  // which go with the order that lets the engine start

    uint16_t Mask() const { return (1 << outputs) - 1; }
};
// By TrackActivity::unitModel, from 1.
constexpr OutputModel kOutputModels[] = {
    {12, "SWITCHES", 3, 0xE0}, {14, "SWITCHES4000", 4, 0x30}, {16, "SWITCHES4500", 9, 0}};

constexpr uint16_t kEngineOutput = 1;

// Switches the first output and leaves the others as they were last ordered or reported. Empty for an unknown model.
UnitMessage EngineOutputCommand(const TrackActivity& activity, bool on, bool withReleaseBits);

// The states that a command leaves behind.
uint16_t OutputsAfter(uint16_t outputs, UnitMessageView command);

// The unit's acknowledgement will not say what it has switched, so each command is remembered as it leaves, or is to
// leave.
void NoteOrderedOutputs(TrackActivity& activity, UnitMessageView command);
// Whether one has left in the last `seconds`, so that an acknowledgement may be its own. It answers other stations too.
bool HasOrderedOutputs(const TrackActivity& activity, uint32_t seconds);
void TakeOverOrderedOutputs(TrackActivity& activity);
