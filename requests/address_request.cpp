// A street is looked for in the maps, a city alone among the place tags.
#include "requests/address_request.h"

#include <algorithm>

#include "base/geo/angles.h"
#include "base/text.h"
#include "integration/clients/fields.h"
#include "mapobjects/places/tags.h"
#include "search/geocode.h"

namespace {

enum Field : size_t { kMode, kMap, kCity, kStreet, kCrossStreet, kHouseNumber, kId, kFieldCount };

std::string Query(const std::vector<std::string>& fields) {
    const auto part = [&](const char* name, Field field) { return fields[field].empty() ? "" : name + fields[field]; };
    const bool crossing = !fields[kCrossStreet].empty() && !fields[kCrossStreet].starts_with('0');
    return (crossing ? part("/X ", kCrossStreet) : part("/# ", kHouseNumber)) + part(" /S ", kStreet) +
           part(" /C ", kCity) + part(" /T ", kMap);
}

}  // namespace

std::optional<std::string> AnswerAddressRequest(std::string_view request, std::string_view found,
                                                std::string_view refused) {
    std::vector<std::string> fields = SplitFields(request);
    const bool allGiven = fields.size() >= kId && std::none_of(&fields[kMode], &fields[kHouseNumber] + 1,
                                                               [](const std::string& field) { return field.empty(); });
    if (!allGiven && fields.size() != kFieldCount) return std::nullopt;
    fields.resize(kFieldCount);
    int32_t id = 0;
    Scan(fields[kId], "%ld", id);

    if (!fields[kStreet].empty()) return DbLine("$%s,%s,%ld", found, GeocodeAddressString(Query(fields)), id);
    if (fields[kCity].empty()) return DbLine("$A,%s,S,%ld", refused, id);
    for (const PlaceTagRecord& tag : gPlaceTags) {
        if (EqualsNoCase(PlaceTagName(tag), fields[kCity]))
            return DbLine("$%s,0,%.2lf,%.2lf,%ld", found, LatitudeToDms(tag.latitude), LongitudeToDms(tag.longitude),
                          id);
    }
    return DbLine("$A,%s,%s,%ld,City Not Found", refused, fields[kCity], id);
}
