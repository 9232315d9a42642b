// What the handlers share.
#include "requests/clients/handlers.h"

#include "base/files.h"
#include "base/geo/angles.h"
#include "integration/clients/server.h"
#include "model/track_tables.h"

std::string DbAnswer(std::string_view word, std::string_view code) {
    return DbLine("$A,%s,%s", word, code);
}

const char* WhyNotServed(int track) {
    if (track < 0) return "T";
    return gTrackActivity[track].IsActive() ? nullptr : "A";
}

std::string ClientFilePath(std::string_view name) {
    return PlainFileName(name) ? std::string(name) : "";
}

bool HasFields(const DbRequest& request) {
    return request.line.substr(0, request.line.size() - request.fields.size()).ends_with(',');
}

int BitsOfDigits(std::string_view digits) {
    int bits = 0;
    for (size_t at = 0; at < digits.size(); ++at) bits |= (digits[at] == '1') << at;
    return bits;
}

std::optional<GeoPoint> PointOfTypedAngles(std::string_view latitude, std::string_view longitude) {
    const GeoPoint point{ParseLatitudeText(latitude), ParseLongitudeText(longitude)};
    for (const int32_t angle : {point.lat, point.lon})
        if (angle == 0 || angle == kNoCoordinate) return std::nullopt;
    return std::abs(point.lat) <= kPoleLatitude ? std::optional(point) : std::nullopt;
}
