// The requests that turn points into places and addresses into points.
#include "base/text.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/server.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "requests/address_request.h"
#include "requests/clients/handlers.h"
#include "unitcommands/dispatch/notices.h"

namespace {

struct NumberedPoint {
    int32_t number = 0;
    GeoPoint point;
    int flag = 1;
};

// The keyword, then a number, a position and perhaps a flag.
std::optional<NumberedPoint> ReadNumberedPoint(std::string_view line, const std::string& keyword) {
    NumberedPoint read;
    double latitude = 0, longitude = 0;
    if (Scan(line, keyword + "%ld,%lf,%lf,%d", read.number, latitude, longitude, read.flag) < 3) return std::nullopt;
    read.point = PointOfDms(latitude, longitude);
    return read;
}

}  // namespace

std::string HandleDescribePoint(const DbRequest& request) {
    double latitude = 0, longitude = 0;
    if (Scan(request.line, "$U,%lf,%lf", latitude, longitude) < 2) return DbAnswer("U", "S");
    const GeoPoint point = PointOfDms(latitude, longitude);
    return DbLine("$U,%s", DescribeLocation(point.lat, point.lon));
}

std::string HandleDescribeNumberedPoint(const DbRequest& request) {
    const auto asked = ReadNumberedPoint(request.line, "$UU,");
    if (!asked) return DbAnswer("UU", "S");
    return DbLine("$UU,%ld,%s", asked->number, DescribeLocation(asked->point.lat, asked->point.lon));
}

std::string HandleRegionAtPoint(const DbRequest& request) {
    const auto asked = ReadNumberedPoint(request.line, "$UR,");
    if (asked) SendUrMessage(asked->number, asked->point.lat, asked->point.lon);
    return DbAnswer("UR", asked ? "" : "S");
}

std::string HandleRegionNameAtPoint(const DbRequest& request) {
    const auto asked = ReadNumberedPoint(request.line, "$RANM,,");
    if (asked) SendRsnmMessage(asked->number, asked->point.lat, asked->point.lon, asked->flag);
    return DbAnswer("RANM", asked ? "" : "S");
}

std::string HandleAddressToLatLon(const DbRequest& request) {
    constexpr char kWord[] = "REQUEST-ADDRESSTOLATLON";
    int mode = 0;
    if (!HasFields(request) || Scan(request.fields, "%d", mode) < 1) return DbAnswer(kWord, "S");
    if (mode != 1) return {};
    return AnswerAddressRequest(ToUpperCase(request.fields), "LATLON-Response", kWord).value_or(DbAnswer(kWord, "S"));
}

std::string HandleGetDistance(const DbRequest& request) {
    int32_t number = 0, second = 0;
    double ends[4] = {};
    if (Scan(request.line, "$Get-Distance,%ld,%d,%lf,%lf,%lf,%lf", number, second, ends[0], ends[1], ends[2], ends[3]) <
        6)
        return DbAnswer("Get-Distance", "S");
    const GeoPoint from = PointOfDms(ends[0], ends[1]), to = PointOfDms(ends[2], ends[3]);
    const double kilometres = GeoDistance(from.lat, from.lon, to.lat, to.lon) * 0.001;
    const bool metric = gDistanceUnit == 'K';
    BroadcastDbMessage(DbLine("$Distance,%ld,%d,%lf,%s", number, second,
                              metric ? kilometres : kilometres * kMilesPerKilometre, metric ? "KM." : "Miles."));
    return DbAnswer("Get-Distance");
}
