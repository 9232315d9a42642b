// The bytes of a route selection.
#include "routes/exchange/route_messages.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "platform/resource.h"
#include "routes/route_file.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/queue.h"

RouteSelection ReadRouteSelection(const UnitMessageView& message, size_t offset) {
    return {message.text(offset, kMaxRouteName), message.u8(offset + 9), message.u32(offset + 10),
            message.i32(offset + 14), message.i32(offset + 18)};
}

UnitMessage RouteSelectionMessage(uint8_t type, const RouteSelection& selection) {
    ByteWriter message{BlankUnitMessage(type)};
    message.Text(selection.route, kMaxRouteName + 1).U8(selection.flags & kSelectionFlags).U32(selection.time);
    return message.U32(selection.latitude).U32(selection.longitude).bytes;
}

RouteSelection SelectionFromFirstStop(const std::string& route, int64_t localTime) {
    const LineDirection* way = FindLineDirection(route);
    if (!way || way->stops.empty()) return {route, 0, uint32_t(localTime), 0, 0};
    return {route, 0, uint32_t(localTime), way->stops[0].latitude, way->stops[0].longitude};
}

bool CanUnitsKnow(const std::string& route) {
    if (route.size() <= kMaxRouteName) return true;
    PostMainWindowText(Format(Translate("Units keep 8 letters of a route's name, so %s cannot be sent."), route),
                       kFailureMessage);
    return false;
}

void QueueRouteSelection(int track, const RouteSelection& selection) {
    if (!CanUnitsKnow(selection.route)) return;
    QueueUnitMessage(RouteSelectionMessage(kSelectRouteType, selection),
                     RouteSelectionMessage(kRouteSelectedType, selection), track);
}

void QueueSelectionDelete(int track, const RouteSelection& selection) {
    QueueUnitMessage(RouteSelectionMessage(kDeleteSelectionType, selection),
                     RouteSelectionMessage(kSelectionDeletedType, selection), track);
}

bool IsOnLineForRoutes(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return gTracks[track].kind == kGatewayTrack && activity.IsActive() && activity.linkState != kLinkOffLine;
}

bool CanTakeRoutes(int track) {
    return IsOnLineForRoutes(track) && gTrackActivity[track].linkState != kLinkNoAddress;
}
