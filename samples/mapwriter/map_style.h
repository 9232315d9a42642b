// How written maps look: which legend record each kind of street and area has, and what stands in it.
#pragma once

#include <map>
#include <string>

#include "mapengine/legend.h"
#include "samples/mapwriter/town.h"

// Styles are drawn in the order of their numbers: the greater roads have the higher ones.
// `route` asks for the copy of a street that carries its route number.
int StreetStyle(RoadClass roadClass, bool route = false);
int AreaStyle(AreaKind kind);

struct LegendEntry {
    StreetStyleRecord style;
    std::string text{};
};
// By record number. Every other record is never drawn.
using LegendEntries = std::map<int, LegendEntry>;
LegendEntries StandardLegend();

// Writes the legend with records of 17 bytes, and the ".lgt" file of its texts.
void WriteLegend(const std::string& path, const LegendEntries& entries);
