// Draws the gateway's areas and streets into the kept picture of the base map.
#include "mapobjects/places/overlays.h"

#include <cmath>

#include "gateway/packets.h"
#include "gateway/services.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "mapengine/draw/polygon_geometry.h"
#include "mapengine/draw/polygons.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/legend.h"
#include "mapengine/streets/markers.h"
#include "mapobjects/places/overlay_records.h"
#include "mapobjects/register.h"
#include "model/login_steps.h"
#include "platform/clock.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"

namespace {

void RequestServerMap() {
    const GeoPoint southWest = MapPointAt({0, gViewHeight});
    const GeoPoint northEast = MapPointAt({gViewWidth, 0});
    SendGatewayPacket31(southWest.lat, southWest.lon, northEast.lat, northEast.lon, TruncateInt(gMapScale));
}

constexpr double kCloseScale = 1600;  // up to this map width streets are drawn at once, as bands with markers
constexpr DWORD kRedrawDelay = 250;
constexpr int kShortestMarkedSegment = 10, kDotRadius = 4;

enum StreetLayer { kLines = 1, kCentres = 2, kMarksAndNames = 4 };

std::optional<DWORD> gRedrawAskedAt;

struct Segment {
    POINT from, to;

    double Length() const { return std::hypot(to.x - from.x, to.y - from.y); }
    POINT Middle() const { return {(from.x + to.x) / 2, (from.y + to.y) / 2}; }
};

template <class Draw>
void DrawOnBaseMap(Draw draw) {
    const HDC dc = BeginOffscreen(nullptr);
    SetSmoothing(dc, true);
    SetBkMode(dc, TRANSPARENT);
    SetTextHalo(dc, kWhite);
    draw(dc);
    DeleteDC(dc);
    RedrawMap();
}

// In the middle of what the view shows of the area, when it fits there.
void DrawOverlayPolygonLabel(HDC dc, std::span<const POINT> pixels, const std::string& name) {
    const auto [leftmost, rightmost] = std::ranges::minmax(pixels, {}, &POINT::x);
    const auto [highest, lowest] = std::ranges::minmax(pixels, {}, &POINT::y);
    const RECT box{std::clamp(leftmost.x, 0, gViewWidth), std::clamp(highest.y, 0, gViewHeight),
                   std::clamp(rightmost.x, 0, gViewWidth), std::clamp(lowest.y, 0, gViewHeight)};
    const SIZE size = GetTextExtent(dc, name);
    if (RectWidth(box) < size.cx || RectHeight(box) < size.cy) return;
    const int left = box.left + (RectWidth(box) - size.cx) / 2, top = box.top + (RectHeight(box) - size.cy) / 2;
    for (const int x : {left, left + size.cx})
        for (const int y : {top, top + size.cy})
            if (!PointInPixelPolygon(x, y, pixels)) return;
    TextOut(dc, left, top, name);
}

void DrawArea(HDC dc, const OverlayArea& area) {
    const std::vector<POINT> pixels = ProjectPolygon(gMainView, gViewWidth, gViewHeight, area.points);
    if (pixels.size() < 3) return;
    const bool filled = area.fillColour != kUnfilledArea, outlined = area.outlineWidth > 0;
    const ScopedObject brush(dc, filled ? CreateSolidBrush(PaletteColor(area.fillColour)) : GetStockObject(NULL_BRUSH));
    const ScopedObject pen(dc, CreatePen(filled || outlined ? PS_SOLID : PS_NULL, area.outlineWidth,
                                         PaletteColor(outlined ? area.outlineColour : area.fillColour)));
    DrawPixelPolygon(dc, pixels);
    DrawOverlayPolygonLabel(dc, pixels, area.name);
}

std::vector<Segment> VisibleSegments(const OverlayStreet& street) {
    const std::vector<POINT> pixels = ProjectPolygon(gMainView, gViewWidth, gViewHeight, street.points);
    std::vector<Segment> segments;
    for (size_t i = 1; i < pixels.size(); ++i) {
        auto [from, to] = Segment{pixels[i - 1], pixels[i]};
        if (ClipSegment(from.x, from.y, to.x, to.y, 0, 0, gViewWidth, gViewHeight)) segments.push_back({from, to});
    }
    return segments;
}

void DrawOverlaySegments(HDC dc, const std::vector<Segment>& segments, int streetClass, int width, uint8_t colour) {
    std::vector<POINT> ends;
    RailwayTicks ticks;
    for (const Segment& segment : segments) {
        ends.push_back(segment.from);
        ends.push_back(segment.to);
        if (streetClass == kRailwayClass) ticks.Add(segment.from, segment.to, ends);
    }
    const ScopedObject pen(dc, CreatePen(PS_SOLID, width, PaletteColor(colour)));
    for (size_t i = 0; i < ends.size(); i += 2) Polyline(dc, &ends[i], 2);
}

void DrawEndMarkers(HDC dc, const OverlayStreet& street, const Segment& first, const Segment& last) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 2, PaletteColor(street.lineColour)));
    const ScopedObject brush(dc, CreateSolidBrush(PaletteColor(street.lineColour)));
    if (street.kind == kStreetOneWay) DrawOneWayArrow(dc, last.from, last.to);
    if (street.kind == kStreetOneWayReversed) DrawOneWayArrow(dc, first.to, first.from);
    if (street.kind != kStreetDotted) return;
    for (const POINT end : {first.from, last.to}) DrawDot(dc, end, kDotRadius);
}

void DrawHighwayShield(HDC dc, const Segment& segment, int kind, const std::string& name) {
    const SIZE size = RoadShieldSize(kind);
    if (std::abs(segment.to.x - segment.from.x) < size.cx && std::abs(segment.to.y - segment.from.y) < size.cy) return;
    DrawRoadShield(dc, kind, segment.Middle(), name);
}

void DrawSegmentLabel(HDC dc, Segment segment, const std::string& name, bool centred) {
    const ScopedObject font(dc, CreateLabelFont());
    if (GetTextExtent(dc, name).cx > segment.Length()) return;
    if (segment.from.x > segment.to.x) std::swap(segment.from, segment.to);
    const double angle = std::atan2(segment.to.y - segment.from.y, segment.to.x - segment.from.x);
    DrawRotatedText(dc, name, segment.Middle().x, segment.Middle().y, angle, gViewHeight, centred);
}

void DrawStreet(HDC dc, const OverlayStreet& street, int layers) {
    const std::vector<Segment> segments = VisibleSegments(street);
    if (segments.empty()) return;
    const int code = street.widthCode;
    const bool close = gMapScale <= kCloseScale, band = close && street.streetClass != kRailwayClass;
    int lineWidth = std::min(code + 1, 3), centreWidth = code == 3 ? 1 : 0;
    if (band) {
        lineWidth = std::max(MetresToPixels(gMainView, gViewWidth, gViewHeight, (code + 1) * 3), code > 0 ? 14 : 12);
        centreWidth = lineWidth - (code > 0 ? 6 : 2);
    }
    if (layers & kLines) DrawOverlaySegments(dc, segments, street.streetClass, lineWidth, street.lineColour);
    if ((layers & kCentres) && centreWidth > 0)
        DrawOverlaySegments(dc, segments, street.streetClass, centreWidth, street.centreColour);
    if (!(layers & kMarksAndNames)) return;

    const Segment longest = std::ranges::max(segments, {}, &Segment::Length);
    if (close && longest.Length() > kShortestMarkedSegment)
        DrawEndMarkers(dc, street, segments.front(), segments.back());
    const std::optional<std::string>& name = street.texts[0];
    if (!name) return;
    if (street.streetClass >= 1 && street.streetClass <= kRoadShieldCount) {
        DrawHighwayShield(dc, longest, street.streetClass, *name);
    } else {
        DrawSegmentLabel(dc, longest, *name, band);
    }
}

}  // namespace

void DrawProjectedPolygon(ByteSpan packet) {
    std::optional<OverlayArea> area = ReadOverlayArea(packet);
    if (!area || !HasOffscreen()) return;
    DrawOnBaseMap([&](HDC dc) { DrawArea(dc, *area); });
    gOverlayAreas.push_back(std::move(*area));
}

void DrawOverlayMarkers(ByteSpan packet) {
    std::optional<OverlayStreet> street = ReadOverlayStreet(packet);
    if (!street || !HasOffscreen()) return;
    if (gMapScale <= kCloseScale) {
        DrawOnBaseMap([&](HDC dc) { DrawStreet(dc, *street, kLines | kCentres | kMarksAndNames); });
    } else if (!gRedrawAskedAt) {
        gRedrawAskedAt = GetTickCount();
    }
    gOverlayStreets.push_back(std::move(*street));
}

void RedrawPendingOverlays() {
    if (!gRedrawAskedAt || GetTickCount() - *gRedrawAskedAt <= kRedrawDelay) return;
    gRedrawAskedAt.reset();
    if (!HasOffscreen()) return;
    DrawOnBaseMap([](HDC dc) {
        for (const StreetLayer layer : {kLines, kCentres, kMarksAndNames})
            for (const OverlayStreet& street : gOverlayStreets) DrawStreet(dc, street, layer);
    });
}

void RegisterOverlays() {
    SetGatewayPacketHandler(PacketType::OverlayPolygon,
                            [](std::string_view packet) { DrawProjectedPolygon(AsBytes(packet)); });
    SetGatewayPacketHandler(PacketType::OverlayMarkers,
                            [](std::string_view packet) { DrawOverlayMarkers(AsBytes(packet)); });
    SetStep(LinkDownStep::FreeOverlays, FreeOverlayObjects);
    SetStep(ViewStep::RequestServerMap, RequestServerMap);
}

void SendGatewayPacket31(int32_t south, int32_t west, int32_t north, int32_t east, int32_t scale) {
    FreeOverlayObjects();  // the answer brings those of the new view
    SendToServer(PacketType::ViewRequest, ByteWriter().U32(south).U32(west).U32(north).U32(east).U32(scale));
}
