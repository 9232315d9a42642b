// Makes regions, and tells their measures.
#include "alerts/regions/record.h"

#include <algorithm>
#include <numeric>

#include "base/text.h"
#include "mapengine/streets/geometry.h"
#include "platform/clock.h"

std::string AlertRegion::Name() const {
    return FieldText(record.name);
}

GeoPoint AlertRegion::Centre() const {
    const int32_t width = WrapLongitude(int64_t{record.east} - record.west);
    return {std::midpoint(record.south, record.north), WrapLongitude(int64_t{record.west} + width / 2)};
}

double AlertRegion::Radius() const {
    return (double(record.north) - record.south) / 2 / kUnitsPerMetre;
}

void AlertRegion::SetShape(char shape, std::vector<GeoPoint> corners) {
    record.shape = shape;
    record.creationTime = std::max(CurrentUnixTime(), record.creationTime + 1);
    points = std::move(corners);
    DescribePoints(record, points);
}

AlertRegion MakeAlertRegion(const std::string& name, char shape, std::vector<GeoPoint> points) {
    AlertRegion region;
    SetFieldText(region.record.name, name.substr(0, kMaxRegionName));
    region.SetShape(shape, std::move(points));
    return region;
}

std::vector<GeoPoint> CirclePoints(GeoPoint centre, double metres) {
    const MapBounds box = BoxAround(centre, metres);
    return {{box.south, box.west}, {box.north, box.east}};
}

std::vector<GeoPoint> RectanglePoints(GeoPoint a, GeoPoint b) {
    const MapBounds box = BoxOfSegment(a, b);
    return {{box.south, box.west}, {box.north, box.east}};
}
