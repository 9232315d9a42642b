// Puts places into controls and into the status line, with the gateway's help where no map knows them.
#include <map>

#include "gateway/protocol.h"
#include "gateway/services.h"
#include "mapengine/legend.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/places/overlays.h"
#include "mapobjects/register.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/steps.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/street_finder.h"

namespace {

constexpr size_t kLongestPlace = 200;

// What each control has last asked the gateway. An answer to anything else is too late, or not ours.
std::map<std::pair<HWND, uint16_t>, GeoPoint> gOpenQuestions;

void SetOrAppendWindowText(HWND control, uint16_t row, const std::string& text) {
    if (control == gStatusLine)
        SetWindowText(control, GetWindowText(control) + text);
    else if (row == kWholeControl)
        SetWindowText(control, text);
    else
        ReplaceListItemText(control, row, GetItemText(control, row) + text);
}

void ShowPlaceOrAsk(HWND control, uint16_t row, GeoPoint point, const std::string& place) {
    SetOrAppendWindowText(control, row, place);
    std::erase_if(gOpenQuestions, [](const auto& question) { return !IsWindow(question.first.first); });
    gOpenQuestions.erase({control, row});
    if (!place.empty()) return;
    gOpenQuestions[{control, row}] = point;
    SendGatewayPacket40(uint32_t(reinterpret_cast<uintptr_t>(control)), row, point.lat, point.lon);
}

std::string PlaceOfMarkedPoint() {
    const auto [lat, lon] = MarkedPoint();
    const bool hasMap =
        std::ranges::any_of(gVectorMapList, [](const auto& map) { return map.box.north > map.box.south; });
    std::string place = hasMap ? DescribeLocationShort(lat, lon) : "";
    if (place.empty()) return GetStreetNameAt(lat, lon).value_or("");
    const auto area = gStreetTypeOn == kOptionOn ? FindAreaForPoint(lat, lon) : std::nullopt;
    if (area)
        if (const auto type = ReadAreaLegendText(area->type, area->subtype, LegendInForce(area->map)))
            place += " / " + *type;
    return place;
}

void UpdateLocationBox() {
    if (!gStatusLine) return;
    SetWindowText(gStatusLine, FormatCoordinates(gMapCentreLat, gMapCentreLon) + "->");
    ShowPlaceOrAsk(gStatusLine, kWholeControl, MarkedPoint(), PlaceOfMarkedPoint());
}

}  // namespace

void SetLocationText(HWND control, int32_t latitude, int32_t longitude, uint16_t row) {
    if (!control) return;
    if (latitude == 0 && longitude == 0) {
        gOpenQuestions.erase({control, row});
        return SetOrAppendWindowText(control, row, "");
    }
    const std::optional<std::string> overlay = GetStreetNameAt(latitude, longitude);
    ShowPlaceOrAsk(control, row, {latitude, longitude},
                   overlay ? *overlay : DescribeLocationShort(latitude, longitude));
}

void HandlePlaceAnswer(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::pair asker{HandleFrom<HWND>(body.U32()), body.U16()};
    const GeoPoint point{body.I32(), body.I32()};
    const auto question = gOpenQuestions.find(asker);
    if (question == gOpenQuestions.end() || question->second != point) return;
    gOpenQuestions.erase(question);
    SetOrAppendWindowText(asker.first, asker.second, UnitMessageView(AsText(body.Rest())).text(0, kLongestPlace));
}

NamedArea NamedAreaAtMark() {
    const auto area = FindAreaForPoint(gMapCentreLat, gMapCentreLon);
    if (!area || area->pointCount == 0 || area->name.empty()) return {};
    return {area->name, ReadPolygonPoints(gVectorMapList[area->map].path, area->recordNumber)};
}

void RegisterStatusLine() {
    SetStep(PlaceStep::ShowInStatusLine, UpdateLocationBox);
}
