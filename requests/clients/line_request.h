// The requests whose fields are a number, the name of a bus line, and 'F' or 'B' for its direction.
#pragma once

#include "integration/clients/server.h"
#include "model/bus_lines.h"

inline constexpr char kNoLines[] = "No Lines";

struct LineRequest {
    explicit LineRequest(const DbRequest& request);

    const char* refusal = nullptr;  // the code of the answer, when there is no such direction
    std::string name;               // as it was asked for
    char letter = 0;
    std::string route;        // the name of that direction
    LineDirection direction;  // a copy: whoever hears a broadcast may have the lines loaded anew
};
