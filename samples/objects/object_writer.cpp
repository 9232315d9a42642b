// The files "client.*" from a text.
#include "samples/objects/object_writer.h"

#include <cstring>

#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/objects/text_labels.h"

namespace {

enum Column { kKind, kName, kColour, kPoints, kColumnCount };

struct Document {
    std::string base;
    File points = OpenOrCreateDataFile(base + ".crd"), words = OpenOrCreateDataFile(base + ".ttx");
    RecordTable<ClientObjectRecord> icons{};
    RecordTable<ShapeRecord> shapes{};
    RecordTable<TextLabelRecord> texts{};
};

std::vector<GeoPoint> PointsOf(const std::string& text) {
    std::vector<GeoPoint> points;
    for (const std::string& pair : SplitFields(text, ' '))
        if (double lat = 0, lon = 0; Scan(pair, "%f,%f", lat, lon) == 2)
            points.push_back({NearestInt(lat * kUnitsPerDegree), WrapLongitude(NearestInt(lon * kUnitsPerDegree))});
    return points;
}

bool Add(Document& document, const std::vector<std::string>& columns) {
    uint32_t rgb = 0, number = 0;
    if (columns.size() != kColumnCount || Scan(columns[kColour], "%x", rgb) != 1) return false;
    const COLORREF colour = RGB(rgb >> 16, rgb >> 8, rgb);
    const std::vector<GeoPoint> points = PointsOf(columns[kPoints]);
    const std::string& name = columns[kName];
    if (points.empty()) return false;

    if (Scan(columns[kKind], "icon %u", number) == 1) {
        InsertRecordSorted(document.icons, MakeClientObject(points[0], colour, number, name));
        return true;
    }
    if (Scan(columns[kKind], "polygon %u", number) == 1) {
        ShapeRecord& shape = document.shapes.emplace_back(ShapeRecord{{}, number << 24 | colour, 'P'});
        SetFieldText(shape.name, name);
        return StoreRecordPoints(document.points, shape, points);
    }
    if (Scan(columns[kKind], "text %u", number) != 1) return false;
    const LOGFONT font{.lfHeight = -int(number), .lfItalic = 1, .lfFaceName = "Arial"};
    TextLabelRecord text{points[0].lat, points[0].lon, StoreDataText(document.words, name)};
    std::memcpy(text.fontBytes, &font, sizeof font);
    text.colour = colour;
    text.width = name.size() * number / 2;  // a letter is about half as wide as high
    InsertRecordSorted(document.texts, text);
    return text.textPosition != 0;
}

}  // namespace

bool WriteMapObjects(const std::string& source, const std::string& folder) {
    const auto lines = ReadTextLines(source);
    if (!lines) return false;
    Document document{folder + "/client"};
    for (const std::string& line : *lines)
        if (!line.empty() && line[0] != '#' && !Add(document, SplitFields(line, '\t'))) return false;
    return SaveRecordTable(document.icons, document.base + ".idb") &&
           SaveRecordTable(document.shapes, document.base + ".sdb") &&
           SaveRecordTable(document.texts, document.base + ".tdb");
}
