// Database clients manage the lists and the geo tickets that units keep. Nothing of this is queued.
#pragma once

#include <string>
#include <string_view>

#include "model/unit_message.h"

// Take what follows "$ZPU-LIST," and "$GeoTicket,", and return the answer line.
std::string HandleUnitListMessage(std::string_view fields);
std::string HandleGeoTicketMessage(std::string_view fields);

constexpr size_t kUnitListHeader = 14;

enum UnitListAction { kListAdd = 1, kListRemove, kListClear, kListSetTime, kListAskTime, kListAskCount, kListAskCodes };

struct UnitListRequest {
    int track;
    int number;  // by which the client knows the unit's answer
    int kind;
    std::string_view rest;  // the action's own fields, each behind a comma
};

// The header, and zeros for the body.
UnitMessage UnitListCommand(const UnitListRequest& request, UnitListAction action, int count = 0, size_t body = 0);

// False, and nothing is sent, when the records do not fit their kind.
bool SendUnitListAddCommand(const UnitListRequest& request);
