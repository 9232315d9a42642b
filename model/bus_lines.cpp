// Finds and sorts bus lines. They are filled by routes/lines/bus_lines.cpp.
#include "model/bus_lines.h"

#include <algorithm>

#include "model/operator.h"

bool WatchesBusLines() {
    return IsRouteOperator() && !gBusLines.empty();
}

int FindBusLineByName(std::string_view name) {
    const std::string forward = ForwardLineName(name);
    const auto line = std::ranges::find_if(gBusLines, [&](const BusLineRecord& line) {
        return name.size() == kLineNumberLength ? line.name.starts_with(name) : line.name == forward;
    });
    return line == gBusLines.end() ? -1 : int(line - gBusLines.begin());
}

LineDirection* FindLineDirection(std::string_view name) {
    const int line = FindBusLineByName(name);
    return line < 0 ? nullptr : &gBusLines[line].Direction(DirectionOfLine(name));
}

int CompareLinesByName(int a, int b) {
    const int order = gBusLines[a].name.compare(gBusLines[b].name);
    return order != 0 ? order : gBusLines[a].displayName.compare(gBusLines[b].displayName);
}

std::vector<std::string> AllRouteNames() {
    std::vector<std::string> names;
    for (const BusLineRecord& line : gBusLines)
        for (const int direction : DirectionsOf(line.name)) names.push_back(line.NameOf(direction));
    return names;
}
