// Icons and shapes as they pass between the editors and the places where they are kept.
#pragma once

#include <string>
#include <vector>

#include "mapengine/address_record.h"
#include "mapobjects/objects/document_name.h"

// A source is the open object document, named by its title, or a table of another program.
inline bool IsLocalSource(const std::string& source) {
    return source == gObjectFileName;
}

inline constexpr size_t kMaxObjectName = 19;  // in the document

struct IconRow {
    std::string source;
    std::string name;
    int symbol = 0;
    COLORREF colour = 0;
    GeoPoint position{};

    bool operator==(const IconRow&) const = default;

    // A table may hold icons that are still to be put on the map.
    bool IsPlaced() const { return position.lat != 0 && position.lon != 0; }
};

// The letters and points of the kinds are those of shape_drawing.h.
struct ShapeRow {
    std::string source;
    std::string name;
    char kind = 'R';
    int pattern = 0;
    COLORREF colour = 0;
    std::vector<GeoPoint> points{};
    MapBounds box{};
    uint32_t attribute = 0;  // the editor's time of saving
};
