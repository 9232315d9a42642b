// Keeps gTrailers as the server says.
#include "tracks/locations/trailers.h"

#include <cmath>

#include "base/geo/angles.h"
#include "base/scan.h"
#include "shell/view/main_map.h"
#include "tracks/locations/trailer_window.h"

void ShowTrailer(const TrailerRecord&) {
    RedrawMap();
    FillTrailerLists();
}

void HandleTrailerNotification(std::string_view fields) {
    constexpr size_t kLongestName = 11, kLongestPlace = 29;
    constexpr double kMostLatitude = 900'000, kMostLongitude = 3'600'000;  // DDMMSS.ss
    TrailerRecord trailer;
    double latitude = 0, longitude = 0;
    int hooked = 0;
    if (Scan(fields, "%ld,%[^,],%lf,%lf,%d,%[^\r\n]", trailer.id, trailer.name, latitude, longitude, hooked,
             trailer.place) < 5)
        return;
    if (std::abs(latitude) > kMostLatitude || std::abs(longitude) > kMostLongitude) return;
    trailer.name = trailer.name.substr(0, kLongestName);
    trailer.place = trailer.place.substr(0, kLongestPlace);
    trailer.latitude = DmsToLatitude(latitude);
    trailer.longitude = DmsToLongitude(longitude);
    trailer.hooked = hooked != 0;

    const auto known = std::ranges::find(gTrailers, trailer.id, &TrailerRecord::id);
    if (known == gTrailers.end()) {
        gTrailers.push_back(trailer);
    } else {
        trailer.toldAt = known->toldAt;
        *known = trailer;
    }
    ShowTrailer(trailer);
}
