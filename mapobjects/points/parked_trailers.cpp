// Draws the trailers that stand on the map, takes one up and puts it down.
#include "mapobjects/points/parked_trailers.h"

#include <algorithm>
#include <utility>

#include "base/geo/angles.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/points/named_points.h"
#include "model/login_state.h"
#include "model/organisation.h"
#include "platform/menu.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/context_menu.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kMoveTrailerText = 1300;

std::string gOfferedTrailer;  // in the menu

// While the link is down the map is empty, and the server would not hear where one is put down.
RecordTable<ClientObjectRecord> ParkedTrailers() {
    constexpr COLORREF kColour = RGB(255, 0, 0);
    constexpr int kSymbol = 129;
    RecordTable<ClientObjectRecord> parked;
    if (!gGatewayLoggedIn) return parked;
    for (const TrailerRecord& trailer : gTrailers)
        if (!trailer.hooked && trailer.name != gPendingTrailer)
            InsertRecordSorted(parked,
                               MakeClientObject({trailer.latitude, trailer.longitude}, kColour, kSymbol, trailer.name));
    return parked;
}

// Its name; empty when there is none.
std::string TrailerAtMark() {
    const auto trailer = FirstRecordIn(ParkedTrailers(), BoxAroundPixel(MarkedPixel(), kPointReach));
    return trailer ? FieldText(trailer->name) : "";
}

}  // namespace

void DrawParkedTrailers(HDC dc, const RECT& update) {
    DrawPointObjects(dc, update, ParkedTrailers());
}

bool ShowTrailerPopupMenu() {
    gOfferedTrailer = TrailerAtMark();
    if (gOfferedTrailer.empty()) return false;
    const HMENU menu = CreatePopupMenu();
    AddItem(menu, kCmdMoveTrailer, kMoveTrailerText);
    ShowMenu(menu, MarkedPixel());
    return true;
}

void TakeUpOfferedTrailer() {
    gPendingTrailer = gGatewayLoggedIn ? gOfferedTrailer : "";
    RedrawMap();
}

void PlacePendingTrailer() {
    const std::string name = std::exchange(gPendingTrailer, {});
    if (name.empty()) return;
    const auto trailer = std::ranges::find_if(
        gTrailers, [&](const TrailerRecord& record) { return record.name == name && !record.hooked; });
    if (trailer != gTrailers.end()) {
        trailer->latitude = gMapCentreLat;
        trailer->longitude = gMapCentreLon;
    } else if (std::ranges::count(gTrailers, name, &TrailerRecord::name) > 0) {
        return;  // a vehicle has hooked it meanwhile
    }
    RedrawMap();
    SendGatewayCommand(Format("Client,TrailerUpdate,%s,%.2lf,%.2lf", name, LatitudeToDms(gMapCentreLat),
                              LongitudeToDms(gMapCentreLon)));
}
