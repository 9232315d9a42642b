// An event as a unit keeps it in its log, and what it is called.
#pragma once

#include <cstdint>
#include <string>

#include "model/language.h"

struct StoredEvent {
    bool oldForm = false;  // has nothing behind the position
    uint8_t eventClass = 0;
    uint8_t code = 0;  // for kInputsClass the states of inputs 1 to 8
    uint32_t time = 0;
    int32_t latitude = 0;
    int32_t longitude = 0;
    std::string data;
    int16_t stopNumber = 0;
    uint8_t speedKmh = 0;
};

// It is about the unit itself, and its position says nothing about the vehicle.
bool IsSystemEvent(const StoredEvent& event);

std::string StoredEventText(const StoredEvent& event, StringLoader load = LoadPassedOnString);
