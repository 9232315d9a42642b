// Reads and draws shapefiles: the shapes of the ".shp" file, and the names of points from the ".dbf" table.
#include "mapobjects/base_map/shapefile.h"

#include <map>

#include "base/files.h"
#include "base/text.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/polygons.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/draw/shape_projection.h"
#include "mapengine/map_file.h"
#include "mapengine/streets/geometry.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/options.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr uint32_t kFileCode = 9994, kVersion = 1000;
constexpr size_t kHeaderSize = 100, kRecordHeaderSize = 8, kShapeBoxSize = 32, kPointSize = 16;
constexpr size_t kDbfDescriptorSize = 32;
constexpr int kMargin = 50;  // pixels by which a symbol or a pen reaches beyond its shape

enum ShapeType : uint32_t { kPointShape = 1, kLineShape = 3, kPolygonShape = 5 };

constexpr std::pair<std::string_view, ShapeProjection> kBuiltInProjections[] = {
    {"CA state plane", {true, kNorthAmericanDatum, -119, 35.33333333333334, 36, 37.25, 1999996, 499999.0000000001}},
    {"MD state plane", {true, kNorthAmericanDatum, -77, 37.6666666667, 38.3, 39.45, 400000, 0}},
    {"Lat/Lon WGS84", {}}};
constexpr std::pair<std::string_view, double> kBuiltInUnits[] = {{"feet", 0.3048}, {"meters", 1.0}};

struct ShapeLayer {
    std::string basePath;
    ShapeProjection projection;
};

std::vector<ShapeLayer> gShapeLayers;
std::string gFileWithoutProjection;  // of which the operator has been told

struct Target {
    HDC dc;
    const MapView& view;
    int width;
    int height;
    RECT update;
};

// One field of a ".dbf" table.
class DbfColumn {
public:
    DbfColumn(MapFile file, std::string_view name) : file_(std::move(file)) {
        ByteReader header(file_.Bytes(), 8);
        firstRecord_ = header.U16();
        recordLength_ = header.U16();
        size_t place = 1;  // behind the deletion flag
        for (size_t at = kDbfDescriptorSize; at + kDbfDescriptorSize < firstRecord_; at += kDbfDescriptorSize) {
            const bool found = header.Seek(at).Text(11) == name;
            const size_t length = header.Seek(at + 16).U8();
            if (found && place + length <= recordLength_) {
                place_ = place;
                length_ = length;
                return;
            }
            place += length;
        }
    }

    std::string Text(size_t record) const {
        const std::string_view text = TextAt(file_.Bytes(), firstRecord_ + record * recordLength_ + place_, length_);
        return std::string(text.substr(0, text.find_last_not_of(' ') + 1));
    }

private:
    MapFile file_;
    size_t firstRecord_ = 0, recordLength_ = 0, place_ = 0, length_ = 0;
};

std::optional<GeoPoint> ReadPoint(ByteReader& reader, const ShapeProjection& projection) {
    const double x = reader.F64(), y = reader.F64();
    return reader.Ok() ? ProjectToGeo(projection, x, y) : std::nullopt;
}

// The points of each part of a line or polygon, the last part first; none when the counts do not fit the record.
std::vector<std::vector<GeoPoint>> ReadParts(ByteReader shape, const ShapeProjection& projection) {
    const size_t partCount = shape.Skip(kShapeBoxSize).U32(), pointCount = shape.U32();
    ByteReader starts(shape.Bytes(partCount * 4)), coordinates(shape.Bytes(pointCount * kPointSize));
    if (!shape.Ok()) return {};
    std::vector<std::vector<GeoPoint>> parts;
    for (size_t part = partCount, end = pointCount; part-- > 0;) {
        const size_t start = starts.Seek(part * 4).U32();
        if (start > end) return {};
        coordinates.Seek(start * kPointSize);
        std::vector<GeoPoint>& points = parts.emplace_back();
        for (size_t i = start; i < end; ++i)
            if (const auto point = ReadPoint(coordinates, projection)) points.push_back(*point);
        end = start;
    }
    return parts;
}

// Where the shapes of a file lie, so that a drawing reads only those that it shows.
struct ShapeIndex {
    struct Entry {
        MapBounds box;
        uint32_t offset = 0;
        uint32_t record = 0;
    };

    MapFile file;
    ShapeProjection projection;
    std::vector<Entry> entries{};
};
std::map<std::string, ShapeIndex> gIndexes;  // by the path

// The content of the record at the offset, from its type on.
ByteReader ShapeAt(const MapFile& file, size_t offset) {
    ByteReader record(file.Bytes(), offset);
    const size_t words = record.Skip(4).BigEndian(4);
    return ByteReader(record.Bytes(2 * words));
}

MapBounds BoxOfShape(ByteReader shape, uint32_t type, const ShapeProjection& projection) {
    MapBounds box = kNoMapBounds;
    if (type != kPointShape) {
        for (const std::vector<GeoPoint>& part : ReadParts(shape, projection))
            for (const GeoPoint point : part) box.Widen(point);
    } else if (const auto point = ReadPoint(shape, projection)) {
        box.Widen(*point);
    }
    return box.east - box.west > kHalfTurn ? MapBounds{box.north, box.south, kFullTurn, 0} : box;
}

// Null when the operator breaks off the first reading.
const ShapeIndex* IndexOf(const ShapeLayer& layer, const MapFile& shapes, uint32_t type) {
    ShapeIndex& index = gIndexes[layer.basePath];
    if (index.file == shapes && index.projection == layer.projection) return &index;
    index = {shapes, layer.projection};
    uint32_t offset = kHeaderSize;
    for (uint32_t record = 0;; ++record) {
        ByteReader shape = ShapeAt(shapes, offset);
        if (shape.Size() == 0) return &index;
        const MapBounds box = shape.U32() == type ? BoxOfShape(shape, type, layer.projection) : kNoMapBounds;
        if (box.north >= box.south) index.entries.push_back({box, offset, record});
        offset += kRecordHeaderSize + shape.Size();
        if (CheckMapAbort() == 0) continue;
        gIndexes.erase(layer.basePath);
        return nullptr;
    }
}

void DrawPoint(const ShapeIndex::Entry& entry, const DbfColumn& names, const Target& target) {
    const POINT pixel = GeoToScreen(target.view, target.width, target.height, entry.box.north, entry.box.west);
    DrawLabelledSymbol(target.dc, pixel.x, pixel.y, kBlack, 0, names.Text(entry.record), kNeverATrack);
}

void DrawOutline(ByteReader shape, bool isLine, const ShapeProjection& projection, const Target& target) {
    for (const std::vector<GeoPoint>& points : ReadParts(shape, projection)) {
        const std::vector<POINT> part = ProjectPolygon(target.view, target.width, target.height, points);
        if (isLine) {
            Polyline(target.dc, part.data(), static_cast<int>(part.size()));
        } else {
            DrawPixelPolygon(target.dc, part);
        }
    }
}

void DrawLayer(const ShapeLayer& layer, const Target& target, bool polygonPass) {
    const MapFile shapes = OpenMapFile(layer.basePath + ".shp");
    ByteReader file(shapes.Bytes());
    if (file.BigEndian(4) != kFileCode || file.Seek(24).BigEndian(4) != file.Size() / 2 || file.U32() != kVersion)
        return;
    const uint32_t type = file.U32();
    if (polygonPass ? type != kPolygonShape : type != kPointShape && type != kLineShape) return;
    const ShapeIndex* index = IndexOf(layer, shapes, type);
    if (!index) return;

    RECT around = target.update;
    InflateRect(&around, kMargin, kMargin);
    const MapBounds box = BoxOfPixels(target.view, target.width, target.height, around);
    const DbfColumn names(type == kPointShape ? OpenMapFile(layer.basePath + ".dbf") : MapFile(), "NAME");
    const HDC dc = target.dc;
    const ScopedDCState state(dc);
    const ScopedObject pen(dc,
                           polygonPass ? CreatePen(PS_SOLID, 2, kBlack) : CreatePen(PS_DASHDOTDOT, 0, RGB(0, 0, 255)));
    const ScopedObject brush(dc, CreateHatchBrush(HS_DIAGCROSS, RGB(255, 200, 150)));
    SetBkMode(dc, TRANSPARENT);
    SetSmoothing(dc, type != kPointShape);
    for (const ShapeIndex::Entry& entry : index->entries) {
        if (!BoxesOverlap(entry.box, box)) continue;
        if (CheckMapAbort() != 0) return;
        if (type == kPointShape)
            DrawPoint(entry, names, target);
        else
            DrawOutline(ShapeAt(shapes, entry.offset).Skip(4), type == kLineShape, layer.projection, target);
    }
}

template <class Value, size_t Count>
const Value* FindByName(const std::pair<std::string_view, Value> (&table)[Count], std::string_view name) {
    for (const auto& [known, value] : table)
        if (known == name) return &value;
    return nullptr;
}

// Fields between commas; those in double quotes may hold commas.
std::vector<std::string> ListFields(std::string_view line) {
    std::vector<std::string> fields(1);
    bool quoted = false;
    for (const char c : line) {
        if (c == '"') {
            quoted = !quoted;
        } else if (c == ',' && !quoted) {
            fields.emplace_back();
        } else {
            fields.back() += c;
        }
    }
    for (std::string& field : fields) field = Trimmed(field);
    return fields;
}

}  // namespace

void OpenShapefileWithProjection(const std::string& path, HDC dc, const MapView& view, int width, int height,
                                 const RECT& update, bool polygonPass) {
    if (path.empty()) return;
    const std::string basePath = WithoutExtension(path);
    std::optional<ShapeProjection> projection = ReadPrjFile(basePath + ".prj");
    if (!projection && !gProjectionFile.empty()) projection = ReadPrjFile(gProjectionFile);
    if (projection) {
        gFileWithoutProjection.clear();
        DrawLayer({basePath, *projection}, {dc, view, width, height, update}, polygonPass);
    } else if (gFileWithoutProjection != path) {
        gFileWithoutProjection = path;
        PostIncomingMessage("Configure Default PRJ Shape File!!", kTransientMessage);
    }
}

void LoadShapefileLayerList(const std::string& listPath) {
    gShapeLayers.clear();
    for (const std::string& line : LinesOf(listPath)) {
        std::vector<std::string> fields = ListFields(line);
        if (fields.size() == 2 && fields[1] == "MD state plane") fields.push_back("meters");
        fields.resize(3);
        const ShapeProjection* projection = FindByName(kBuiltInProjections, fields[1]);
        const double* unit = FindByName(kBuiltInUnits, fields[2]);
        if (!projection || !unit) continue;
        ShapeLayer& layer = gShapeLayers.emplace_back(ShapeLayer{fields[0], *projection});
        layer.projection.metresPerUnit = *unit;
        SetupLambertProjection(layer.projection);
    }
}

void DrawShapefileLayer(HDC dc, const MapView& view, int width, int height, const RECT& update, bool polygonPass) {
    for (const ShapeLayer& layer : gShapeLayers) DrawLayer(layer, {dc, view, width, height, update}, polygonPass);
}
