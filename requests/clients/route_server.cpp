// A route server is a client that works out routes for the others.
#include <algorithm>

#include "base/files.h"
#include "gateway/services.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/server.h"
#include "model/organisation.h"
#include "requests/clients/handlers.h"

std::string HandleRouteServerLogin(const DbRequest& request) {
    constexpr char kWord[] = "RouteServerLogin", kFile[] = "RouteServer";
    std::string login, password;
    if (Scan(request.line, "$Route-Server-Login,%[^,], %s", login, password) < 2) return DbAnswer(kWord, "S,");
    const std::optional<ValidIpRecord>& row = request.client.admittedBy;
    if (!row || row->login != login || row->password != password) return DbAnswer(kWord, "P");
    if (std::ranges::count(LinesOf(kFile), login) == 0) AppendTextLine(kFile, login);
    return DbAnswer(kWord);
}

std::string HandleRouteServerNameRequest(const DbRequest&) {
    const std::string line = "$Route-Server-Name-Response,DuvirU\r\n";
    SendGatewayCommand("DB-Route-Server-Name");
    BroadcastDbMessage(line);
    return line;
}

std::string HandleGetRouteInfo(const DbRequest& request) {
    std::string server;
    int32_t whole = 0;
    double angle = 0;
    if (Scan(request.line, "$Get-Route-Info,%[^,],%ld,%d,%lf,%lf,%d,%lf,%lf", server, whole, whole, angle, angle, whole,
             angle, angle) < 8)
        return DbAnswer("Get-Route-Info", "S");
    SendGatewayCommand(request.line.substr(1));
    ++gRoutesForClients;
    return DbAnswer("Get-Route-Info");
}

std::string HandleRouteServerResponse(const DbRequest& request) {
    int32_t number = 0;
    double value = 0;
    const bool fits = Scan(request.line, "$Router-Server-Response,%ld,%lf", number, value) == 2;
    BroadcastDbMessage(DbLine("$Route-Info-Response,%s", fits ? request.fields : "S,"));
    return DbAnswer("Router-Server-Response", fits ? "" : "S");
}
