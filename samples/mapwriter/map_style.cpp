// The colours, widths and scales of written maps, and the legend file that holds them.
#include "samples/mapwriter/map_style.h"

#include "base/files.h"
#include "samples/mapwriter/street_pieces.h"

namespace {

constexpr COLORREF Web(uint32_t rgb) {
    return RGB(rgb >> 16, rgb >> 8 & 255, rgb & 255);
}

constexpr int kAlways = 0;

struct RoadLook {
    RoadClass roadClass;
    const char* text;
    uint32_t casing;  // also the colour of the thin line of a wide view
    uint32_t centre;
    uint8_t widthCode;
    uint16_t limit;      // metres per pixel; names appear at a third of it
    uint8_t labelClass;  // which shield; the names of class 0 give way to all others
};

// From the bottom to the top. A wide view draws only the casing, so every casing is clearly darker than the ground.
// All colours are muted: the strong ones belong to the vehicles. Width code 0 keeps the band of a wide view narrow.
constexpr RoadLook kRoads[] = {
    {RoadClass::Path, "Path", 0xB0A48A, 0xEFE9DA, 0, 3, kPathClass},
    {RoadClass::Service, "Service road", 0xAAA598, 0xFFFFFF, 0, 3, kPathClass},
    {RoadClass::Residential, "Street", 0x8E897D, 0xFFFFFF, 0, 12, kPathClass},
    {RoadClass::Railway, "Railway", 0x9496A0, 0xFFFFFF, 0, 30, kRailwayClass},
    {RoadClass::Tertiary, "Local road", 0x756E5F, 0xFFFCE6, 0, 21, 5},
    {RoadClass::Secondary, "Secondary road", 0xB79F5C, 0xFFF7CC, 1, 30, 3},
    {RoadClass::Primary, "Main road", 0xC4965C, 0xFFEBC4, 2, 150, 2},
    {RoadClass::Motorway, "Motorway", 0xC0846C, 0xF8D3BC, 4, kAlways, 1},
};

struct AreaLook {
    const char* text;
    uint32_t fill;
};

// In the order of AreaKind.
constexpr AreaLook kAreas[] = {{"Residential area", 0xEAE7DF},
                               {"Industrial area", 0xDFDBE0},
                               {"Forest", 0xB7CDA8},
                               {"Park", 0xCADFB8},
                               {"Water", 0xA9CBE0}};
constexpr int kAreaType = 3;
constexpr int kFirstAreaSubtype = 100;

}  // namespace

int StreetStyle(RoadClass roadClass, bool route) {
    const int row = std::ranges::find(kRoads, roadClass, &RoadLook::roadClass) - std::begin(kRoads);
    return 1 + 2 * row + route;
}

int AreaStyle(AreaKind kind) {
    return StyleIndex(kAreaType, kFirstAreaSubtype + int(kind));
}

LegendEntries StandardLegend() {
    LegendEntries entries;
    for (const RoadLook& road : kRoads) {
        const uint8_t visibility = road.limit == kAlways ? kAlwaysVisible : kVisibleBelowLimit;
        const StreetStyleRecord style{0,          road.limit,     Web(road.casing), Web(road.centre), road.widthCode,
                                      visibility, road.labelClass};
        for (bool route : {false, true}) entries[StreetStyle(road.roadClass, route)] = {style, road.text};
    }
    for (int kind = 0; const AreaLook& area : kAreas) {
        entries[AreaStyle(AreaKind(kind++))] = {{.lineColour = Web(area.fill), .centreColour = Web(area.fill)},
                                                area.text};
    }
    return entries;
}

void WriteLegend(const std::string& path, const LegendEntries& entries) {
    // The texts lie in a heap data file: an empty free list, then blocks that begin with their size.
    ByteWriter legend, texts;
    texts.U16(0).U32(0);
    for (int index = 0; index < kLegendRecordCount; ++index) {
        const auto found = entries.find(index);
        const auto& [style, text] = found != entries.end() ? found->second : LegendEntry{{.visibility = kNeverVisible}};
        uint32_t textOffset = 0;
        if (!text.empty()) {
            const size_t room = std::max(text.size() + 1, sizeof(uint32_t));
            textOffset = texts.U16(sizeof(uint16_t) + room).Size();
            texts.Text(text, room);
        }
        legend.U32(textOffset).U16(style.switchOffLimit).U32(style.lineColour).U32(style.centreColour);
        legend.U8(style.widthCode).U8(style.visibility | style.hollow << 2).U8(style.streetClass);
    }
    SaveMapFile(path, legend);
    SaveMapFile(WithoutExtension(path) + ".lgt", texts);
}
