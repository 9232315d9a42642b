// The table of all keywords, and the way of a line through it.
#include "requests/clients/keywords.h"

#include <algorithm>

#include "requests/clients/handlers.h"
#include "unitcommands/lists/requests.h"

namespace {

enum class Served {
    AfterLogin,
    Always,
    UnansweredBeforeLogin,  // until then the client gets only what the handler sends by itself
};

struct Keyword {
    std::string_view text;
    DbHandler* handler = nullptr;
    Served served = Served::AfterLogin;
};

std::string SayNothing(const DbRequest&) {
    return {};
}

constexpr Keyword kKeywords[] = {
    {"$Analog", HandleDbAnalogRequest},
    {"$Alert", HandleAlertTest},
    {"$Active-Window", HandleActivateWindow},
    {"$App", HandleDbAppText},
    {"$AddStopSign", HandleAddStopSign},
    {"$A", HandleDbSetOutputs},
    {"$B", SayNothing},
    {"$CAS", HandleHistoryReport},
    {"$C", HandleAddClientTrack},
    {"$DB-Route-Server-Name", HandleRouteServerNameRequest},
    {"$DB-Log-Status", HandleDbLogStatus, Served::UnansweredBeforeLogin},
    {"$DBNotification", HandleDbNotification},
    {"$DrawAlerts", HandleDrawAlerts},
    {"$DallasKey", HandleDallasKey},
    {"$DriverExInfo", HandleDriverInfo},
    {"$D", HandleAddPoint},
    {"$E", HandleRemovePoint},
    {"$Fuel-Tax-Request", HandleFuelTaxRequest},
    {"$F", HandleCardAnswer},
    {"$GetClientName", HandleGetClientName},
    {"$GetEntryInfo", HandleGetEntryInfo},
    {"$Get-L-Alert-List", HandleGetAlertList},
    {"$GETREGION", HandleGetRegionSettings},
    {"$Get-Route-Info", HandleGetRouteInfo},
    {"$Get-AirTime", HandleGetAirTime},
    {"$Get-Distance", HandleGetDistance},
    {"$Get-Switch-Text", HandleGetSwitchText},
    {"$GeoTicket", [](const DbRequest& request) { return HandleGeoTicketMessage(request.fields); }},
    {"$G", HandleDbPositionRequest},
    {"$H", HandleHistoryQuery},
    {"$InitDiagram", HandleInitDiagram},
    {"$IC", SayNothing},
    {"$I", HandleMapNote},
    {"$JFOV", HandleDbMapPictureFov},
    {"$J", HandleDbMapPicture},
    {"$K", HandleDbUnitSettings},
    {"$List", HandleListEntry},
    {"$L", HandleDbLogin, Served::Always},
    {"$M", HandleDbUnitList},
    {"$N1", HandleDbUnitQuery},
    {"$N", HandleDbTrackSubscribe},
    {"$O", HandleDbLogoff},
    {"$Q,Serial", HandleUnitNumberQuery},
    {"$Q,ClientTreeUpdate", HandleClientTreeUpdate},
    {"$Q,ClientTree", HandleClientTreeQuery},
    {"$Q,2", HandleAccountTreeQuery},
    {"$Q", HandleTrackListQuery},
    {"$Response-List", HandleResponseList},
    {"$ReqRouteStatus", HandleReqRouteStatus},
    {"$ReqRouteSched", HandleReqRouteSched},
    {"$ReqRouteEstRuler", HandleReqRouteEstRuler},
    {"$ReqRouteEstStop", HandleReqRouteEstStop},
    {"$ReqRoutes", HandleReqRoutes},
    {"$ReqRoutePrimeDef", HandleReqRoutePrimeDef},
    {"$Request-ADDRESStoLATLON", HandleAddressToLatLon},
    {"$Router-Server-Response", HandleRouteServerResponse},
    {"$Route-Server-Login", HandleRouteServerLogin},
    {"$Remote-LRES", HandleRemotePosition},
    {"$RPTSTOP", HandleStopReport},
    {"$RANM", HandleRegionNameAtPoint},
    {"$ReplayHistory", HandleReplayHistory},
    {"$ReqLineStops", HandleReqLineStops},
    {"$ReqAllLineStops", HandleReqAllLineStops},
    {"$ReqRouteInfo", HandleReqRouteInfo},
    {"$ReqBusStopInfo", HandleReqBusStopInfo},
    {"$R", HandleRelayData},
    {"$Sound", HandleDbUnitSound},
    {"$SubmitNotification", HandleSubmitNotification},
    {"$SubmitUserNotification", HandleSubmitUserNotification},
    {"$SetPinRelayMode", HandleSetPinRelayMode},
    {"$SetUpdateMode", HandleSetUpdateMode},
    {"$ShopNumber-Response", HandleShopNumberResponse},
    {"$S", HandleRemoveClientTrack},
    {"$TXY", HandleStreetSignAtPixel},
    {"$Ticket", HandleTicket},
    {"$TemperatureLog", HandleTemperatureLogRequest},
    {"$TestPos", HandleTestPosition},
    {"$TriggerEndOfRoute", HandleTriggerEndOfRoute},
    {"$T", HandleStreetSign},
    {"$UR", HandleRegionAtPoint},
    {"$UU", HandleDescribeNumberedPoint},
    {"$U", HandleDescribePoint},
    {"$VehicleRename", HandleVehicleRename},
    {"$V", HandleDbFollowTrack},
    {"$W", HandleDbUnitAction},
    {"$X", HandleMoveMap},
    {"$Y", HandleDbTrackState},
    {"$ZPUPrint", HandleUnitPrint},
    {"$ZPU-Alert-Activate", HandleActivateUnitAlert},
    {"$ZPU-Alert-Send", HandleSendUnitAlert},
    {"$ZPU-CHLIST-MSG", HandleChannelListMessage},
    {"$ZPU-LIST", [](const DbRequest& request) { return HandleUnitListMessage(request.fields); }},
    {"$ZPU-LOG", HandleUnitLogRequest},
    {"$Z", HandleDbZoomToArea},
};

// The longest that the line begins with.
Keyword KeywordOf(std::string_view line) {
    Keyword found;
    for (const Keyword& row : kKeywords)
        if (row.text.size() > found.text.size() && line.starts_with(row.text)) found = row;
    return found;
}

std::string Answer(DbClientSlot& client, std::string_view line) {
    if (!line.starts_with('$')) return "$Invalid  aaaaaa message structure\r\n";
    const Keyword keyword = KeywordOf(line);
    const bool loggedIn = client.loggedIn;
    if (!loggedIn && keyword.served == Served::AfterLogin) return Format("$A,%s,L,\r\n", line.substr(1, 1));
    if (!keyword.handler) return "$this code is not defined\r\n";

    const std::string answer =
        keyword.handler({client, line, line.substr(std::min(keyword.text.size() + 1, line.size()))});
    return loggedIn || keyword.served == Served::Always ? answer : "";
}

}  // namespace

void DispatchDbMessage(DbClientSlot& client, std::string_view line) {
    const uint64_t connection = client.connection;
    const std::string answer = Answer(client, line);
    if (client.connection == connection) SendToDbClient(client, answer);
}

std::vector<std::string_view> DbKeywords() {
    std::vector<std::string_view> keywords;
    for (const Keyword& row : kKeywords) keywords.push_back(row.text);
    return keywords;
}
