// Asks for a route, takes the answer, and draws it.
#include "search/planning/planned_route.h"

#include <cmath>
#include <utility>

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/primitives.h"
#include "mapobjects/map_places.h"
#include "mapobjects/objects/shape_drawing.h"
#include "model/field_escape.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/paint_layers.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr char kAccountFile[] = "routing.cfg";  // the organisation's code at the routing service
constexpr int32_t kUsualAccount = 730915;
constexpr COLORREF kRouteBlue = RGB(0, 0, 255), kEndGreen = RGB(0, 200, 0);
constexpr double kBesideStart = 1000;  // metres to the nearest road
constexpr int kFarOutside = 10'000, kLineWidth = 3, kDotRadius = 3, kEndRadius = 7, kArrowSize = 12;

GeoPoint gStart;  // of the way that was asked for last

int32_t RoutingAccount() {
    int32_t account = kUsualAccount;
    Scan(ReadWholeFile(kAccountFile).value_or(""), "%ld", account);
    return account;
}

// "text", "latitude" and "longitude" of each direction.
std::vector<std::string> DirectionFields(std::string_view answer) {
    size_t start = answer.size();
    Scan(answer, "%*[^,],%*[^,],%n", start);
    return SplitFields(answer.substr(start), ';');
}

void EndWaiting() {
    if (std::exchange(gRouteRequestPending, false) && gMapCursor == LoadCursor(IDC_WAIT)) EndMouseTool();
}

void ShowRouteChanged() {
    for (const int command : {kCmdDeletePlannedRoute, kCmdShowPlannedRoute})
        EnableCommand(command, !gRouteLinePoints.empty());
    RefreshRouteDirections();
    RedrawMap();
}

void DeletePlannedRoute() {
    EndWaiting();
    gPlannedRoutePoints.clear();
    gRouteLinePoints.clear();
    ShowRouteChanged();
}

bool IsNearView(POINT pixel) {
    return std::abs(i64{pixel.x}) <= kFarOutside && std::abs(i64{pixel.y}) <= kFarOutside;
}

void DrawDisc(HDC dc, POINT pixel, int radius, COLORREF colour) {
    const ScopedObject brush(dc, CreateSolidBrush(colour));
    if (IsNearView(pixel)) DrawDot(dc, pixel, radius);
}

void DrawSegments(HDC dc, const std::vector<POINT>& pixels) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, kLineWidth, kRouteBlue));
    for (size_t i = 1; i < pixels.size(); ++i) {
        POINT ends[] = {pixels[i - 1], pixels[i]};
        if (ClipSegment(ends[0].x, ends[0].y, ends[1].x, ends[1].y, 0, 0, gViewWidth, gViewHeight))
            Polyline(dc, ends, 2);
    }
}

// In the middle of the segments that have room for one.
void DrawArrows(HDC dc, const std::vector<POINT>& pixels) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, kRed)), brush(dc, CreateSolidBrush(kRed));
    for (size_t i = 1; i < pixels.size(); ++i) {
        const POINT from = pixels[i - 1], to = pixels[i];
        if (!IsNearView(from) || !IsNearView(to) || std::hypot(to.x - from.x, to.y - from.y) < 3 * kArrowSize) continue;
        DrawArrowHead(dc, (from.x + to.x) / 2, (from.y + to.y) / 2, std::atan2(to.y - from.y, to.x - from.x),
                      kArrowSize);
    }
}

void DrawPointLabels(HDC dc) {
    const ScopedObject font(dc, CreateShapeFont());
    SetBkMode(dc, TRANSPARENT);
    SetTextHalo(dc, kWhite);
    SetTextAlign(dc, TA_CENTER | (gHebrew ? TA_RTLREADING : TA_LEFT));
    for (const PlannedRoutePoint& point : gPlannedRoutePoints) {
        const POINT pixel = MapPixelOf(point.position.lat, point.position.lon);
        if (IsNearView(pixel)) TextOut(dc, pixel.x, pixel.y + kEndRadius + 2, point.text);
    }
}

void DrawPlannedRoute(HDC dc, const RECT&) {
    if (gRouteLinePoints.empty()) return;
    std::vector<POINT> pixels;
    for (const GeoPoint point : gRouteLinePoints) pixels.push_back(MapPixelOf(point.lat, point.lon));
    pixels.erase(std::unique(pixels.begin(), pixels.end()), pixels.end());
    SetSmoothing(dc, true);
    DrawSegments(dc, pixels);
    const ScopedObject rim(dc, CreatePen(PS_SOLID, 1, kWhite));
    for (const POINT pixel : pixels) DrawDisc(dc, pixel, kDotRadius, kRouteBlue);
    DrawDisc(dc, pixels.front(), kEndRadius, kRed);
    DrawDisc(dc, pixels.back(), kEndRadius, kEndGreen);
    DrawPointLabels(dc);
    DrawArrows(dc, pixels);
}

}  // namespace

bool RequestRoute(HWND dialog, const std::vector<GeoPoint>& points) {
    if (!gGatewayLoggedIn) {
        MessageBox(dialog, Translate("A route can be planned only while you are connected."), GetWindowText(dialog),
                   MB_ICONEXCLAMATION);
        return false;
    }
    std::string request = Format("Get-Route-Info,DuvirU,%ld,1", RoutingAccount());
    for (size_t i = 0; i < points.size(); ++i) {
        request += Format(",%lf,%lf", LatitudeToDms(points[i].lat), LongitudeToDms(points[i].lon));
        if (i == 0) request += Format(",%d", int(points.size()) - 2);
    }
    SendGatewayCommand(request);
    gStart = points.front();
    gRouteRequestPending = true;
    gMapCursor = LoadCursor(IDC_WAIT);
    SetCursor(gMapCursor);
    return true;
}

bool MayBeAwaitedRoute(std::string_view answer) {
    const std::vector<std::string> fields = DirectionFields(answer);
    const auto first = fields.size() < 3 ? std::nullopt : ParsePositionText(fields[1] + ',' + fields[2]);
    return gRouteRequestPending &&
           (!first || GeoDistance(first->lat, first->lon, gStart.lat, gStart.lon) <= kBesideStart);
}

void HandleRouteInfoResponse(std::string_view answer) {
    const bool asked = gRouteRequestPending;
    EndWaiting();
    const std::vector<std::string> fields = DirectionFields(answer);

    std::vector<std::string> lines;
    if (gPlannedRoutePoints.size() >= 2)
        lines.push_back(Format("%s===>%s", gPlannedRoutePoints.front().text, gPlannedRoutePoints.back().text));
    gRouteLinePoints.clear();
    for (size_t i = 0; i + 2 < fields.size(); i += 3) {
        const auto point = ParsePositionText(fields[i + 1] + ',' + fields[i + 2]);
        if (!point) continue;
        gRouteLinePoints.push_back(*point);
        lines.push_back(UnescapeField(fields[i]));
        std::ranges::replace_if(
            lines.back(), [](char c) { return uint8_t(c) < ' '; }, ' ');
    }
    if (!WriteTextLines(kDirectionsFile, lines)) {
        DeleteFile(kDirectionsFile);  // the directions of the last route must not be sent for this one
        NoteNotWritten(kDirectionsFile);
    }
    if (asked && gRouteLinePoints.empty()) PostIncomingMessage(Translate("No route was found"), kTransientMessage);
    ShowRouteChanged();
}

void RegisterRoutePlanning() {
    SetCommand(kCmdPlanRoute, OpenRoutePlanning);
    SetCommand(kCmdDeletePlannedRoute, DeletePlannedRoute);
    WhenOperatorChanges(DeletePlannedRoute);
    SetPaintLayer(Layer::PlannedRoute, DrawPlannedRoute);
    SetStep(LinkDownStep::GiveUpRouteRequest, EndWaiting);
}
