// What an order to a unit is about. Those about the same thing reach the unit one by one, as they were given.
#pragma once

#include <string_view>

#include "model/track_types.h"

struct OrderSubject {
    enum { Region = 1, Shape = 2, Display = 4, Terminal = 8, List = 16, Selection = 32, Other = 64 };
    int kinds;
    std::string_view name;  // in the order; without one it is about all of these kinds
    uint32_t number = 0;    // of a region, a route or a list: its parts share it

    bool Touches(const OrderSubject& other) const;
};

OrderSubject SubjectOf(const UnitMessageNode& order);
