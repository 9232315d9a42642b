// The table of all keywords, and the way of a line through it.
#include "integration/clients/keywords.h"

#include <algorithm>
#include <cassert>

#include "base/scan.h"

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

// The first row that a line begins with takes it, so each keyword stands before the shorter ones that it begins with.
// A row without a handler keeps its lines from those: "$Sound" must not be taken for "$S".
Keyword gKeywords[] = {
    {"$Analog"},
    {"$Alert"},
    {"$Active-Window"},
    {"$App"},
    {"$AddStopSign"},
    {"$A"},
    {"$B", SayNothing},
    {"$CAS"},
    {"$C", HandleAddClientTrack},
    {"$DB-Route-Server-Name"},
    {"$DB-Log-Status", HandleDbLogStatus, Served::UnansweredBeforeLogin},
    {"$DBNotification"},
    {"$DrawAlerts"},
    {"$DallasKey"},
    {"$DriverExInfo"},
    {"$D"},
    {"$E"},
    {"$Fuel-Tax-Request"},
    {"$F"},
    {"$GetClientName", HandleGetClientName},
    {"$GetEntryInfo"},
    {"$Get-L-Alert-List"},
    {"$GETREGION"},
    {"$Get-Route-Info"},
    {"$Get-AirTime"},
    {"$Get-Distance"},
    {"$Get-Switch-Text"},
    {"$GeoTicket"},
    {"$G", HandleDbPositionRequest},
    {"$H"},
    {"$InitDiagram"},
    {"$IC", SayNothing},
    {"$I"},
    {"$JFOV"},
    {"$J"},
    {"$K"},
    {"$List"},
    {"$L", HandleDbLogin, Served::Always},
    {"$M"},
    {"$N1"},
    {"$N"},
    {"$O", HandleDbLogoff},
    {"$Q,Serial"},
    {"$Q,ClientTreeUpdate"},
    {"$Q,ClientTree"},
    {"$Q,2"},
    {"$Q", HandleTrackListQuery},
    {"$Response-List"},
    {"$ReqRouteStatus"},
    {"$ReqRouteSched"},
    {"$ReqRouteEstRuler"},
    {"$ReqRouteEstStop"},
    {"$ReqRoutes"},
    {"$ReqRoutePrimeDef"},
    {"$Request-ADDRESStoLATLON"},
    {"$Router-Server-Response"},
    {"$Route-Server-Login"},
    {"$Remote-LRES"},
    {"$RPTSTOP"},
    {"$RANM"},
    {"$ReplayHistory"},
    {"$ReqLineStops"},
    {"$ReqAllLineStops"},
    {"$ReqRouteInfo"},
    {"$ReqBusStopInfo"},
    {"$R"},
    {"$Sound"},
    {"$SubmitNotification"},
    {"$SubmitUserNotification"},
    {"$SetPinRelayMode"},
    {"$SetUpdateMode", HandleSetUpdateMode},
    {"$ShopNumber-Response"},
    {"$S", HandleRemoveClientTrack},
    {"$TXY"},
    {"$Ticket"},
    {"$TemperatureLog"},
    {"$TestPos"},
    {"$TriggerEndOfRoute"},
    {"$T"},
    {"$UR"},
    {"$UU"},
    {"$U"},
    {"$VehicleRename"},
    {"$V"},
    {"$W"},
    {"$X"},
    {"$Y", HandleDbTrackState},
    {"$ZPUPrint"},
    {"$ZPU-Alert-Activate"},
    {"$ZPU-Alert-Send"},
    {"$ZPU-CHLIST-MSG"},
    {"$ZPU-LIST"},
    {"$ZPU-LOG"},
    {"$Z"},
};

Keyword KeywordOf(std::string_view line) {
    const auto found = std::ranges::find_if(gKeywords, [&](const Keyword& row) { return line.starts_with(row.text); });
    return found == std::end(gKeywords) ? Keyword{} : *found;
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

void SetDbKeywordHandler(std::string_view keyword, DbHandler* handler) {
    const auto row = std::ranges::find(gKeywords, keyword, &Keyword::text);
    assert(row != std::end(gKeywords));
    row->handler = handler;
}

std::vector<std::string_view> DbKeywords() {
    std::vector<std::string_view> keywords;
    for (const Keyword& row : gKeywords) keywords.push_back(row.text);
    return keywords;
}
