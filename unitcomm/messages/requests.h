// The small requests to units that several windows send.
#pragma once

#include <cstdint>

#include "model/unit_message.h"

struct AwaitedAnswers;

// The number by which a unit acknowledges a text; shared by all commands.
inline uint8_t gUnitMessageNumber = 0;

inline uint8_t NextUnitMessageNumber() {
    return gUnitMessageNumber++;
}

// Sends at once, over whatever serves the track; false when nothing does. Windows and buttons use SendNow, which tells
// the operator so.
bool SendToUnit(int track, UnitMessageView message);

// The same for what the operator asks. The answer belongs into a window here.
bool SendForOperator(int track, UnitMessageView message);
// What he has asked the unit for. After some minutes without an answer he waits for none.
AwaitedAnswers& AwaitedFrom(int track);
// Whether a message of that type answers him; this settles his question. SetAnswerHandler asks it for most of them.
bool TakeAnswer(int track, uint8_t type);

// Asks the unit where it is.
void RequestUnitPosition(int track);

// Has the database clients report the unit, which only they can reach, every half minute.
void SendRemoteSetLine(int track);

// Asks for the state of the unit's inputs, until it answers.
void RequestUnitInputs(int track);
void WithdrawInputsRequest(int track);

// On a port with a 220 MHz trunked radio, calls the unit by its address and returns true.
bool PollUnitByRadioAddress(int track);

// The rest goes to the clients only. A unit sends its analog readings when it is asked for them.
void RequestUnitAnalogs(int track);
