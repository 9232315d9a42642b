// The requests that move the operator's map, and put signs, points and notes on it.
#include "base/files.h"
#include "integration/clients/server.h"
#include "mapobjects/places/labels.h"
#include "mapobjects/points/named_points.h"
#include "model/field_escape.h"
#include "requests/clients/handlers.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"

namespace {

bool Adds(char action) {
    return action == '0' || action == 'A';
}

bool Removes(char action) {
    return action == '1' || action == 'R';
}

std::string ChangeSign(const char* word, char action, GeoPoint point, const std::string& escaped) {
    constexpr size_t kLongestSign = 100;
    const std::string text = UnescapeField(escaped).c_str();
    if (text.size() > kLongestSign) return {};
    if (Adds(action)) AddStreetSign(point.lat, point.lon, text);
    if (Removes(action)) DeleteStreetSignAt(point.lat, point.lon, text);
    return DbAnswer(word);
}

// The lines are "latitude,longitude,name".
void AddPointsOfFile(const std::string& file, COLORREF colour) {
    constexpr int kSymbol = 19;
    for (const std::string& line : LinesOf(ClientFilePath(file))) {
        std::string latitude, longitude, name;
        Scan(line, "%[^,],%[^,],%s", latitude, longitude, name);
        if (const auto point = PointOfTypedAngles(latitude, longitude))
            AddNamedPointToLayer(colour, kSymbol, point->lat, point->lon, name);
    }
}

}  // namespace

std::string HandleActivateWindow(const DbRequest&) {
    for (const HWND place : {HWND_TOP, HWND_TOPMOST})
        SetWindowPos(gMainWindow, place, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_SHOWWINDOW);
    if (IsIconic(gMainWindow)) ShowWindow(gMainWindow, SW_RESTORE);
    return DbAnswer("Active-Window");
}

std::string HandleDbZoomToArea(const DbRequest& request) {
    double corners[4] = {};
    if (Scan(request.line, "$Z,%lf,%lf,%lf,%lf", corners[0], corners[1], corners[2], corners[3]) < 4) return "$Z,S\r\n";
    const GeoPoint first = PointOfDms(corners[0], corners[1]), second = PointOfDms(corners[2], corners[3]);
    ZoomMapOn(MiddleOf(first, second), GeoDistance(first.lat, first.lon, first.lat, second.lon), MarkedBy::Program);
    return "$A,Z\r\n";
}

std::string HandleMoveMap(const DbRequest& request) {
    constexpr double kMetresPerMapMile = 1600;
    double miles = 0, latitude = 0, longitude = 0;
    if (Scan(request.line, "$X,%lf,%lf,%lf", miles, latitude, longitude) < 3) return DbAnswer("X", "S");
    ZoomMapOn(PointOfDms(latitude, longitude), miles < 0 ? gMapScale : miles * kMetresPerMapMile, MarkedBy::Program);
    return DbAnswer("X");
}

std::string HandleStreetSign(const DbRequest& request) {
    std::string text;
    char action = 0;
    double latitude = 0, longitude = 0;
    if (ScanWithRest(request.line, "$T,%c,%lf,%lf,%n", text, action, latitude, longitude) < 3)
        return DbAnswer("T", "S");
    return ChangeSign("T", action, PointOfDms(latitude, longitude), text);
}

std::string HandleStreetSignAtPixel(const DbRequest& request) {
    std::string text;
    char action = 0;
    POINT pixel{};
    if (ScanWithRest(request.line, "$TXY,%c,%ld,%ld,%n", text, action, pixel.x, pixel.y) < 3)
        return DbAnswer("TXY", "S");
    return ChangeSign("TXY", action, MapPointAt(pixel), text);
}

std::string HandleAddPoint(const DbRequest& request) {
    std::string name;
    int32_t colour = 0, symbol = 0;
    double latitude = 0, longitude = 0;
    const int count = Scan(request.line, "$D,%ld,%d,%lf,%lf,%8s", colour, symbol, latitude, longitude, name);
    if (count == 5 && !name.starts_with(',')) {
        const GeoPoint point = PointOfDms(latitude, longitude);
        AddNamedPointToLayer(colour, symbol, point.lat, point.lon, name);
        return DbAnswer("D");
    }
    if (count >= 4 || Scan(request.line, "$D,%d,%s", colour, name) < 2) return DbAnswer("D", "S");
    AddPointsOfFile(name, colour == 1 ? RGB(255, 0, 0) : RGB(0, 255, 0));
    return {};
}

std::string HandleRemovePoint(const DbRequest& request) {
    std::string name;
    double latitude = 0, longitude = 0;
    int symbol = -1;
    if (Scan(request.line, "$E,%lf,%lf,%8[^,],%d", latitude, longitude, name, symbol) < 3) return DbAnswer("E", "S");
    const GeoPoint point = PointOfDms(latitude, longitude);
    if (!name.starts_with('*')) RemoveNamedPointAt(point.lat, point.lon, name);
    if (name == "*" && symbol >= 0) RemoveNamedPointByKindAt(point.lat, point.lon, symbol);
    return DbAnswer("E");
}

// The text of a note names the file of its picture.
std::string HandleMapNote(const DbRequest& request) {
    std::string text;
    char action = 0;
    double latitude = 0, longitude = 0;
    ScanWithRest(request.line, "$I,%c,%lf,%lf,%n", text, action, latitude, longitude);
    if (ClientFilePath(text).empty() || (!Adds(action) && !Removes(action))) return DbAnswer("I", "S");
    const GeoPoint point = PointOfDms(latitude, longitude);
    if (Adds(action)) AddMapNoteAt(point.lat, point.lon, text);
    if (Removes(action)) RemoveMapNoteAt(point.lat, point.lon, text);
    return DbAnswer("I");
}
