// The kinds of a driver's free text that ask for more than to be read.
#pragma once

#include "integration/clients/reports.h"

// DriverMessage::code; any other is a plain message.
enum DriverMessageKind : uint8_t {
    kTextForVehicle = 1,
    kCustomerCheck = 2,
    kTerminalCheck = 3,
    kRegionRequest = 7,
    kPointRequest = 9,
    kAirTimeNotice = 200,
};

// Passes the text on to the gateway's track that has this number as its name.
void RelayToVehicle(const DriverMessage& message, int32_t vehicleNumber);

// The driver says at which customer or terminal he stands. When the regions say otherwise, he and the operator are
// told.
void CheckDriversPlace(const DriverMessage& message, int32_t placeNumber);

// Each takes its name from behind the first '#' of the text.
void AddRequestedRegion(const DriverMessage& message);
void AddRequestedPoint(const DriverMessage& message);

void NoteAirTime(const DriverMessage& message);
