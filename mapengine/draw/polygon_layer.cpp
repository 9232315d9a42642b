// The areas of a map. A box is four i32: north, south, east, west.
//
//   ".bnd"  the layer's box; for each block its box and its u32 offset in ".ply"; a last such record marks the end
//   ".ply"  for each area its box, u32 offset and u16 count of its points, u32 offset of its name, u8 type, u8 subtype
//   ".pnm"  the points (i32 latitude, i32 longitude) and the names
#include "mapengine/draw/polygon_layer.h"

#include <set>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/polygon_geometry.h"
#include "mapengine/draw/polygons.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/legend.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/streets/labels.h"

namespace {

constexpr size_t kBlockRecordSize = 20;
constexpr size_t kLabelLength = 49, kListedNameLength = 199;
constexpr int kSmallestArea = 4;  // pixels
constexpr int kLabelMargin = 10;
constexpr double kWideRowShare = 0.75;  // of the widest row

struct AreaRecord {
    uint32_t offset = 0;
    MapBounds box;
    uint32_t pointsOffset = 0;
    uint16_t pointCount = 0;
    uint32_t nameOffset = 0;
    uint8_t type = 0;
    uint8_t subtype = 0;
};

// Boxes hold the least and the greatest longitude. One of more than half a turn lies across longitude 0, so that what
// it holds is found beyond both.
bool MayMeet(MapBounds stored, const MapBounds& box) {
    if (int64_t{stored.east} - stored.west > kHalfTurn) stored.west = 0, stored.east = kFullTurn;
    return BoxesOverlap(stored, box);
}

class LayerFiles {
public:
    explicit LayerFiles(const std::string& basePath) : index_(OpenMapFile(basePath + ".bnd")) {
        if (!index_) return;
        records_ = OpenMapFile(basePath + ".ply");
        data_ = OpenMapFile(basePath + ".pnm");
    }

    std::optional<AreaRecord> Record(uint64_t offset) const {
        ByteReader reader(records_.Bytes(), offset);
        const AreaRecord record{uint32_t(offset), ReadMapBounds(reader), reader.U32(), reader.U16(),
                                reader.U32(),     u8(reader.U8() & 7),   reader.U8()};
        return data_ && reader.Ok() ? std::optional(record) : std::nullopt;
    }

    std::vector<GeoPoint> Points(const AreaRecord& record) const {
        ByteReader reader(data_.Bytes(), record.pointsOffset);
        return ReadGeoPoints(reader, record.pointCount);
    }

    std::string Name(const AreaRecord& record, size_t limit) const {
        return std::string(record.nameOffset != 0 ? TextAt(data_.Bytes(), record.nameOffset, limit) : "");
    }

    AreaPolygon Describe(const AreaRecord& record) const {
        return {record.box,     record.offset / kPolygonRecordSize, record.pointCount, record.type,
                record.subtype, Name(record, kLabelLength)};
    }

    // Visits the records whose boxes may meet this one until `visit` returns true. False when the layer has nothing
    // there.
    bool Walk(const MapBounds& box, const std::function<bool(const AreaRecord&)>& visit) const {
        ByteReader index(index_.Bytes());
        const MapBounds layerBox = ReadMapBounds(index);
        if (!index.Ok() || !records_ || !data_ || !MayMeet(layerBox, box)) return false;
        uint64_t walked = 0;  // no record twice, whatever the offsets say
        while (index.Remaining() >= 2 * kBlockRecordSize) {
            const MapBounds blockBox = ReadMapBounds(index);
            const uint64_t start = index.U32(), end = ByteReader(index).Skip(kBlockRecordSize - 4).U32();
            if (start < walked || !MayMeet(blockBox, box)) continue;
            for (uint64_t offset = start; offset + kPolygonRecordSize <= end; offset += kPolygonRecordSize) {
                if (offset + kPolygonRecordSize > records_.Bytes().size()) break;
                walked = offset + kPolygonRecordSize;
                ByteReader reader(records_.Bytes(), offset);
                if (MayMeet(ReadMapBounds(reader), box) && visit(Record(offset).value())) return true;
            }
        }
        return true;
    }

private:
    MapFile index_, records_, data_;
};

// The box of an area that lies across longitude 0 spans nearly the whole earth; this gives its true edges.
MapBounds TrueBox(MapBounds box, std::span<const GeoPoint> points) {
    if (int64_t{box.east} - box.west <= kHalfTurn) return box;
    box.east = 0;
    box.west = kFullTurn - 1;
    for (const GeoPoint point : points) {
        if (point.lon <= kHalfTurn) box.east = std::max(box.east, point.lon);
        if (point.lon > kHalfTurn) box.west = std::min(box.west, point.lon);
    }
    return box;
}

void FillArea(HDC dc, std::span<const POINT> pixels, const AreaRecord& record, const Legend& legend) {
    const ScopedDCState state(dc);
    SetSmoothing(dc, true);
    if (!legend.Exists()) {
        const AreaTools tools = FixedAreaTools(record.type, record.subtype);
        SelectObject(dc, tools.pen);
        SelectObject(dc, tools.brush);
        return DrawPixelPolygon(dc, pixels);
    }
    const StreetStyleRecord style = legend.Style(StyleIndex(record.type, record.subtype));
    const bool outlined = style.widthCode != 0;
    const ScopedObject brush(dc, style.hollow ? GetStockObject(NULL_BRUSH) : CreateSolidBrush(style.lineColour));
    const ScopedObject pen(dc, CreatePen(style.hollow && !outlined ? PS_NULL : PS_SOLID, style.widthCode,
                                         outlined ? style.centreColour : style.lineColour));
    DrawPixelPolygon(dc, pixels);
}

// Where the name may stand, best first: the middles of the widest rows that the window shows, the central ones ahead.
std::vector<POINT> PlacesOfLabel(std::span<const POINT> pixels, int width, int height) {
    const auto [highest, lowest] = std::ranges::minmax(pixels, {}, &POINT::y);
    int top = std::max(highest.y, 0), bottom = std::min(lowest.y, height);
    if (top < kLabelMargin && bottom > 2 * kLabelMargin) top = kLabelMargin;
    if (bottom > height - kLabelMargin && top < height - 2 * kLabelMargin) bottom = height - kLabelMargin;
    std::vector<RowSpan> rows;
    int widest = 1;
    for (int y = top; y < bottom; ++y)
        widest = std::max(widest, rows.emplace_back(WidestSpanAtRow(pixels, y, width)).width);
    std::vector<POINT> places;
    for (int y = top; y < bottom; ++y) {
        if (rows[y - top].width >= widest * kWideRowShare) places.push_back({rows[y - top].middle, y});
    }
    const int centre = places.empty() ? 0 : places[places.size() / 2].y;
    std::ranges::stable_sort(places, {}, [&](POINT place) { return std::abs(place.y - centre); });
    return places;
}

// The names of one map: each once, whole, none on top of another or of a street's, all above the areas.
class AreaLabels {
public:
    AreaLabels(HWND window, std::vector<RECT>& taken) : window_(window), taken_(taken) {}

    void Add(HDC dc, const std::string& name, std::span<const POINT> pixels, int width, int height) {
        if (name.empty() || seen_.contains(name)) return;
        const SIZE size = GetTextExtent(dc, name);
        for (const POINT place : PlacesOfLabel(pixels, width, height)) {
            RECT box{0, 0, size.cx, size.cy}, shared;
            OffsetRect(&box, place.x - size.cx / 2, place.y - size.cy / 2);
            const auto inTheWay = [&](const RECT& other) { return IntersectRect(&shared, &other, &box); };
            if (box.left < 0 || box.right > width || std::ranges::any_of(taken_, inTheWay)) continue;
            if (CoversStreetLabel(window_, box) || !PointInPixelPolygon(place.x, place.y, pixels)) continue;
            labels_.emplace_back(box, name);
            taken_.push_back(box);
            seen_.insert(name);
            return;
        }
    }

    void Draw(HDC dc) const {
        const ScopedDCState state(dc);
        SetBkMode(dc, TRANSPARENT);
        SetTextHalo(dc, kWhite);
        for (const auto& [box, name] : labels_) TextOut(dc, box.left, box.top, name);
    }

private:
    HWND window_;
    std::vector<RECT>& taken_;
    std::set<std::string> seen_;
    std::vector<std::pair<RECT, std::string>> labels_;
};

}  // namespace

int DrawPolygonLayers(const std::string& basePath, HDC dc, HDC second, const MapView& view, int width, int height,
                      const RECT& update, const std::string& legendPath, int flags, HWND window,
                      std::vector<RECT>* taken) {
    const LayerFiles layer(basePath);
    const Legend legend(legendPath);
    if (legend.Exists() && !legend.Valid()) return 0;
    const MapBounds shown = BoxOfPixels(view, width, height, update);
    const int metresPerPixel = PixelsToMetres(view, width, height, 1);
    std::vector<HDC> targets{dc};
    if (second && second != dc) targets.push_back(second);

    std::vector<RECT> own;
    AreaLabels labels(window, taken ? *taken : own);
    int stop = 0;
    layer.Walk(shown, [&](const AreaRecord& record) {
        if ((stop = CheckMapAbort()) != 0) return true;
        const bool tiny = double(record.box.north) - record.box.south < kSmallestArea * view.latUnitsPerPixel &&
                          double(record.box.east) - record.box.west < kSmallestArea * view.lonUnitsPerPixel;
        if (tiny || !legend.Style(StyleIndex(record.type, record.subtype)).VisibleAt(metresPerPixel)) return false;
        const std::vector<GeoPoint> points = layer.Points(record);
        const std::vector<POINT> pixels = ProjectPolygon(view, width, height, points);
        if (pixels.size() < 3 || !BoxesOverlap(TrueBox(record.box, points), shown)) return false;

        if (flags & kDrawAreaNames) labels.Add(dc, layer.Name(record, kLabelLength), pixels, width, height);
        if (flags & kDrawAreas)
            for (const HDC target : targets) FillArea(target, pixels, record, legend);
        return false;
    });
    for (const HDC target : targets) labels.Draw(target);
    return stop;
}

std::optional<AreaPolygon> FindAreaPolygonAtPoint(const std::string& basePath, int32_t lat, int32_t lon,
                                                  const std::string& legendPath) {
    const LayerFiles layer(basePath);
    const Legend legend(legendPath);
    std::optional<AreaPolygon> found;
    layer.Walk({lat, lat, lon, lon}, [&](const AreaRecord& record) {
        if (legend.Style(StyleIndex(record.type, record.subtype)).findable &&
            PointInPolygon(lat, lon, layer.Points(record)))
            found = layer.Describe(record);
        return false;
    });
    return found;
}

std::optional<AreaPolygon> ReadPolygonRecord(const std::string& basePath, uint32_t offset) {
    const LayerFiles layer(basePath);
    const std::optional<AreaRecord> record = layer.Record(offset);
    return record ? std::optional(layer.Describe(*record)) : std::nullopt;
}

std::vector<GeoPoint> ReadPolygonPoints(const std::string& basePath, uint32_t recordNumber) {
    const LayerFiles layer(basePath);
    const std::optional<AreaRecord> record = layer.Record(uint64_t{recordNumber} * kPolygonRecordSize);
    return record ? layer.Points(*record) : std::vector<GeoPoint>();
}

int ForEachPolygonNameInBox(const std::string& basePath, int32_t minLat, int32_t west, int32_t maxLat, int32_t east,
                            const std::function<bool(uint32_t offset, const std::string& name)>& visit) {
    const LayerFiles layer(basePath);
    std::optional<uint32_t> lastName;
    bool stopped = false;
    const bool walked = layer.Walk({maxLat, minLat, east, west}, [&](const AreaRecord& record) {
        if (lastName == record.nameOffset) return false;
        lastName = record.nameOffset;
        return stopped = visit(record.offset, layer.Name(record, kListedNameLength));
    });
    return stopped ? -1 : walked;
}
