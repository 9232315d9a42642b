// The bytes of the route messages.
#include "routes/exchange/blocks.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/byte_writer.h"
#include "base/text.h"
#include "model/track_types.h"
#include "model/unit_message.h"
#include "model/unit_message_types.h"
#include "routes/route_file.h"

namespace {

constexpr size_t kWholePoints = 13, kMostDeltaPoints = 26, kCheckPointsPerBlock = 6, kStopsPerBlock = 10;
constexpr size_t kWholeBlockBytes = 122, kDeltaBlockBytes = 126, kCheckPointsBytes = 114, kBusStopsBytes = 278;
constexpr size_t kStopNameBytes = 22;

ByteWriter Begin(uint8_t type) {
    return {BlankUnitMessage(type)};
}

UnitMessage Filled(ByteWriter& message, size_t length) {
    return message.Zeros(length - message.Size()).bytes;
}

UnitMessage EntityAnswer(uint8_t type, const std::string& name, uint32_t serial) {
    return Begin(type).U8(kRouteEntity).Text(name, kMaxRouteName + 1).U32(serial).bytes;
}

bool IsShortStep(RoutePoint from, RoutePoint to) {
    return std::abs(int64_t{to.lat} - from.lat) <= INT16_MAX && std::abs(int64_t{to.lon} - from.lon) <= INT16_MAX;
}

std::span<const RouteStopRecord> StopsFrom(const Route& route, size_t first, size_t most) {
    first = std::min(first, route.stops.size());
    return std::span(route.stops).subspan(first, std::min(most, route.stops.size() - first));
}

// A stop without a window gets one.
void PutWindow(ByteWriter& message, int earliest, int latest, int time, int usualLatest) {
    if (latest == 0) latest = std::max(usualLatest, 0);
    if (earliest == 0) earliest = std::max(time - 60, 0);
    message.U16(std::min(earliest, latest)).U16(latest);
}

}  // namespace

RouteBlock RouteHeaderBlock(const std::string& name, const Route& route) {
    const RouteFileHeader& header = route.header;
    ByteWriter message = Begin(kRouteHeaderType);
    message.Text(name, kMaxRouteName + 1).U8(header.alertFlags & 0x7F).U32(header.serial).U16(header.alertDistance);
    return {message.U16(route.points.size()).U16(route.stops.size()).bytes,
            EntityAnswer(kRegionDefinedType, name, header.serial)};
}

RouteBlock RouteClosingBlock(const std::string& alias, uint32_t serial) {
    return {Begin(kRouteClosingType).Text(alias, kMaxRouteName + 1).U8(0).U32(serial).bytes,
            EntityAnswer(kRegionEditedType, alias, serial)};
}

RouteBlock RouteTimesBlock(uint32_t serial, const std::vector<StopTimes>& times) {
    ByteWriter message = Begin(kRouteTimesType);
    message.U32(serial).U16(times.size());
    for (const StopTimes& stop : times) message.U16(stop.travel).U16(stop.dwell);
    return {message.bytes, BlockAnswer(kRouteTimesAckType, serial, 0)};
}

// Where more fit so, all points but the first are given as steps from the one before.
RouteBlock CoordinatesBlock(const Route& route, size_t first) {
    const std::span<const RoutePoint> points = std::span(route.points).subspan(first);
    size_t count = 1;
    while (count < std::min(points.size(), kMostDeltaPoints) && IsShortStep(points[count - 1], points[count])) ++count;
    const bool asSteps = count > kWholePoints;
    if (!asSteps) count = std::min(points.size(), kWholePoints);

    ByteWriter message = Begin(kRouteCoordinatesType);
    message.U8(asSteps).U8(count).U32(route.header.serial).U16(first);
    for (size_t i = 0; i < count; ++i) {
        if (asSteps && i > 0)
            message.U16(points[i].lat - points[i - 1].lat).U16(points[i].lon - points[i - 1].lon);
        else
            message.U32(points[i].lat).U32(points[i].lon);
    }
    return {Filled(message, asSteps ? kDeltaBlockBytes : kWholeBlockBytes),
            BlockAnswer(kRouteCoordinatesAckType, route.header.serial, first)};
}

RouteBlock CheckPointsBlock(const Route& route, size_t first) {
    const std::span<const RouteStopRecord> stops = StopsFrom(route, first, kCheckPointsPerBlock);
    ByteWriter message = Begin(kCheckPointsType);
    message.U16(stops.size()).U32(route.header.serial).U16(first);
    for (const RouteStopRecord& stop : stops) {
        message.U16(stop.pointIndex).U16(stop.radiusZone);
        PutWindow(message, stop.arrivalEarliest, stop.arrivalLatest, stop.arrivalTime, stop.arrivalTime - 20);
        PutWindow(message, stop.departureEarliest, stop.departureLatest, stop.departureTime, 20);
        message.U8(stop.arrivalActionsA).U8(stop.arrivalActionsB).U8(stop.departureActionsA).U8(stop.departureActionsB);
    }
    return {Filled(message, kCheckPointsBytes), BlockAnswer(kCheckPointsAckType, route.header.serial, first)};
}

RouteBlock BusStopsBlock(const Route& route, size_t first) {
    const std::span<const RouteStopRecord> stops = StopsFrom(route, first, kStopsPerBlock);
    ByteWriter message = Begin(kBusStopsType);
    message.U16(stops.size()).U32(route.header.serial).U16(first);
    for (const RouteStopRecord& stop : stops)
        message.U32(stop.stopNumber)
            .Text(ConvertToDisplayOrder(stop.name.substr(0, kStopNameBytes - 1)), kStopNameBytes);
    return {Filled(message, kBusStopsBytes), BlockAnswer(kBusStopsType, route.header.serial, first)};
}

size_t EntriesOfBlock(UnitMessageView message) {
    return message.type() == kRouteCoordinatesType ? message.u8(11) : message.u16(10);
}

UnitMessage BlockAnswer(uint8_t type, uint32_t serial, size_t first) {
    ByteWriter answer = Begin(type);
    answer.U32(serial).U16(first);
    if (type == kBusStopsType) answer.U16(1);
    return answer.bytes;
}
