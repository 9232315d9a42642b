// The server's notifications: texts that begin with a keyword. Those without a row are ignored.
#include "base/scan.h"
#include "gateway/files/turns.h"
#include "gateway/packets.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/server.h"
#include "integration/plugins/host.h"
#include "integration/plugins/temperatures.h"
#include "model/login_state.h"
#include "routes/lines/bus_lines.h"
#include "routes/schedules/line_schedule.h"
#include "search/planning/planned_route.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/locations/trailers.h"

namespace {

void SetMode(bool& mode, std::string_view fields) {
    int value = 0;
    if (Scan(fields, "%d", value) != 1) return;
    mode = value != 0;
    RefreshTrackControlButtons();
}

// What a client has asked for does not replace the operator's own route.
void TakeRoute(std::string_view fields) {
    if (gRoutesForClients > 0 && !MayBeAwaitedRoute(fields))
        --gRoutesForClients;
    else
        HandleRouteInfoResponse(fields);
    BroadcastDbMessage(DbLine("$Route-Info-Response,%s", fields));
}

struct Notification {
    std::string_view keyword;
    void (*handler)(std::string_view fields);  // gets what follows the keyword, without a line end
};

constexpr Notification kNotifications[] = {
    {"Orvel_Login", [](std::string_view) { gOrvelLogin = true; }},
    {"Route-Info-Response,", TakeRoute},
    {"Trailer,", HandleTrailerNotification},
    {"EngineRelease,", [](std::string_view fields) { SetMode(gEngineReleaseMode, fields); }},
    {"ExpLineSched,", [](std::string_view fields) { HandleExpLineSchedText(std::string(fields)); }},
    {"RouteUpdated", [](std::string_view) { HandleRouteUpdated(); }},
    {"WMB,", [](std::string_view fields) { SetMode(gWmbMode, fields); }},
    {"TruckLine,", [](std::string_view fields) { ShowTruckLine(std::string(fields)); }},
    {"TempHumiRegions,", [](std::string_view fields) { ShowTempHumiRegions(std::string(fields)); }},
    {"Client,LogInInfo,", [](std::string_view) { RepeatTurn(); }},
    {"$", [](std::string_view fields) { BroadcastDbMessage(DbLine("$%s", fields)); }},
};

void DispatchServerNotification(std::string_view packet) {
    std::string text = PacketBody(packet).CString();
    text.erase(text.find_last_not_of("\r\n") + 1);
    for (const auto& [keyword, handler] : kNotifications)
        if (text.starts_with(keyword)) return handler(std::string_view(text).substr(keyword.size()));
}

}  // namespace

void RegisterServerNotifications() {
    SetGatewayPacketHandler(PacketType::TextCommand, DispatchServerNotification);
}
