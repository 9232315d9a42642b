// Asks each vector map about a point, chooses among their answers, and remembers the last.
#include "shell/view/street_finder.h"

#include <algorithm>

#include "mapengine/streets/geometry.h"
#include "mapengine/version2/lookup.h"
#include "mapengine/version3/reverse_lookup.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"

namespace {

constexpr double kWideSearchMetres = 24960;
constexpr int kPointedAtPixels = 20;

struct Question {
    GeoPoint point;
    double radius = 0;
    bool namedOnly = false;

    bool operator==(const Question&) const = default;
};

template <class Answer>
struct LastAnswer {
    std::optional<Question> question;
    std::optional<Answer> answer;

    template <class Search>
    const std::optional<Answer>& To(const Question& asked, Search search) {
        if (question != asked) answer = search(asked);
        question = asked;
        return answer;
    }
};

LastAnswer<PointAddressRecord> gNearStreet, gFarStreet;
LastAnswer<AreaAtPoint> gArea;

bool Reaches(const MapListEntry& map, const MapBounds& box) {
    return map.box.north != kNoMapBox && BoxIntersectsView(map.box, box);
}

// Streets that the legend never shows count only where there is no other.
std::optional<StreetAddressRecord> AskMap(const MapListEntry& map, const Question& question) {
    const auto [lat, lon] = question.point;
    if (!map.version3) return FindAddressAtPointV2(map.path, lat, lon, question.radius);
    auto address = FindAddressAtPoint(map.path, lat, lon, question.radius, map.legend, question.namedOnly);
    return address ? address : FindAddressAtPoint(map.path, lat, lon, question.radius, {}, question.namedOnly);
}

std::optional<PointAddressRecord> SearchStreets(const Question& question, double metresPerScaleUnit) {
    const MapBounds box = BoxAround(question.point, question.radius);
    std::optional<PointAddressRecord> nearest, drawn;
    for (int index = 0; index < std::ssize(gVectorMapList); ++index) {
        const MapListEntry& map = gVectorMapList[index];
        auto address = Reaches(map, box) ? AskMap(map, question) : std::nullopt;
        if (!address || address->distance >= (nearest ? nearest->distance : question.radius)) continue;
        nearest = PointAddressRecord{std::move(*address), index};
        if (gMapScale >= map.showFrom * metresPerScaleUnit && gMapScale <= map.showTo * metresPerScaleUnit)
            drawn = nearest;
    }
    return drawn && drawn->distance < nearest->distance + kOnStreetMetres ? drawn : nearest;
}

std::optional<AreaAtPoint> SearchAreas(const Question& question) {
    const auto [lat, lon] = question.point;
    for (int index = 0; index < std::ssize(gVectorMapList); ++index) {
        const MapListEntry& map = gVectorMapList[index];
        if (!Reaches(map, {lat, lat, lon, lon})) continue;
        if (auto area = FindAreaPolygonAtPoint(map.path, lat, lon, map.legend))
            return AreaAtPoint{std::move(*area), index};
    }
    return std::nullopt;
}

}  // namespace

std::optional<PointAddressRecord> FindNearestStreet(int32_t latitude, int32_t longitude, double radius,
                                                    bool namedOnly) {
    return gNearStreet.To({{latitude, longitude}, radius, namedOnly},
                          [](const Question& question) { return SearchStreets(question, kMetresPerMile); });
}

std::optional<PointAddressRecord> FindStreetPointedAt(int32_t latitude, int32_t longitude) {
    const double metres = PixelsToMetres(gMainView, gViewWidth, gViewHeight, kPointedAtPixels);
    return FindNearestStreet(latitude, longitude, std::max(metres, kOnStreetMetres));
}

std::optional<PointAddressRecord> FindNearestStreetFixed(int32_t latitude, int32_t longitude) {
    return gFarStreet.To({{latitude, longitude}, kWideSearchMetres, true},
                         [](const Question& question) { return SearchStreets(question, kMetresPerScaleMile); });
}

std::optional<AreaAtPoint> FindAreaForPoint(int32_t latitude, int32_t longitude) {
    return gArea.To({{latitude, longitude}}, SearchAreas);
}

void ForgetFoundStreets() {
    gNearStreet = {};
    gFarStreet = {};
    gArea = {};
}
