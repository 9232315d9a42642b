// Puts a trailer down.
#include "mapobjects/points/pending_trailer.h"

#include <algorithm>
#include <utility>

#include "base/geo/angles.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "mapobjects/points/named_points.h"
#include "model/organisation.h"
#include "shell/view/main_map.h"

void PlacePendingTrailer() {
    const std::string name = std::exchange(gPendingTrailer, {});
    if (name.empty()) return;
    if (FindObjectByName(name) != 0)
        AddNamedPointToLayer(kTrailerColour, kTrailerSymbol, gMapCentreLat, gMapCentreLon, name);
    const auto trailer = std::ranges::find_if(
        gTrailers, [&](const TrailerRecord& record) { return record.name == name && !record.hooked; });
    if (trailer != gTrailers.end()) {
        trailer->latitude = gMapCentreLat;
        trailer->longitude = gMapCentreLon;
    }
    SendGatewayCommand(Format("Client,TrailerUpdate,%s,%.2lf,%.2lf", name, LatitudeToDms(gMapCentreLat),
                              LongitudeToDms(gMapCentreLon)));
}
