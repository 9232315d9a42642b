// The requests by which a client logs in and off and chooses what it is told.
#include <algorithm>

#include "gateway/login.h"
#include "integration/clients/server.h"
#include "model/field_escape.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "requests/clients/handlers.h"

namespace {

constexpr std::string_view kSpecialLogin = "Daziruz";

bool MayLogIn(const DbClientSlot& client, const std::string& login, const std::string& password) {
    if (client.ownAccount) return true;
    return client.admittedBy && client.admittedBy->login == login && client.admittedBy->password == password;
}

}  // namespace

std::string HandleDbLogin(const DbRequest& request) {
    DbClientSlot& client = request.client;
    if (!gGatewayLoggedIn) return "$A,L,N,\r\n";
    std::string login, password;
    if (Scan(request.fields, "%[^,], %s", login, password) < 2) return "$A,L,S,\r\n";
    if (client.loggedIn) return "$A,L,X,\r\n";
    if (!MayLogIn(client, login, password)) {
        NoteWrongDbPassword(client);
        return "$A,L,P,\r\n";
    }

    client.loggedIn = true;
    client.formatLetter = kShortPositionLines;
    client.level = login == kSpecialLogin ? kSpecialClientLevel : 0;
    return "$A,L,\r\n";
}

std::string HandleDbLogoff(const DbRequest& request) {
    SendToDbClient(request.client, kDbLogOffLine);
    CloseDbClient(request.client);
    return {};
}

// A client of the local address has no login name; the number 0 asks for those too.
std::string HandleDbLogStatus(const DbRequest& request) {
    std::string login;
    int number = 0;
    if (Scan(request.fields, "%[^,],%d", login, number) < 2) return "$A,DBLogStatus,S,\r\n";
    const bool found = std::ranges::any_of(gDbClients, [&](const DbClientSlot& other) {
        if (&other == &request.client || !other.loggedIn) return false;
        return other.admittedBy ? other.admittedBy->login == login : number == 0;
    });
    QueueForDbClient(request.client, DbLine("$DB-Log-Status,%s,%d,%d", login, number, found));
    return "$A,DBLogStatus,\r\n";
}

std::string HandleGetClientName(const DbRequest&) {
    if (!gGatewayTracksReady) return "$ClientName,,,,\r\n";
    return DbLine("$ClientName,%s,%s,%s,", gGatewayIdentity.organisation, gGatewayIdentity.user,
                  gGatewayIdentity.password);
}

std::string HandleAddClientTrack(const DbRequest& request) {
    std::string name;
    if (Scan(request.line, "$C,%17[^,]", name) < 1) return "$A,C,S\r\n";
    if (FindTrackByExactName(name, TrackKinds::Live) < 0) return "$A,C,N\r\n";
    AddNameToList(request.client.tracks, name);
    return "$A,C,\r\n";
}

std::string HandleRemoveClientTrack(const DbRequest& request) {
    const int track = FindVehicle(request.fields);
    RemoveNameFromList(request.client.tracks, track < 0 ? request.fields : gTracks[track].name);
    return "$A,S,\r\n";
}

std::string HandleSetUpdateMode(const DbRequest& request) {
    if (Scan(request.line, "$SetUpdateMode,%c", request.client.formatLetter) < 1) return "$A,SetUpdateMode,S\r\n";
    return "$A,SetUpdateMode,\r\n";
}

// Nothing in the program depends on this mode.
std::string HandleSetPinRelayMode(const DbRequest& request) {
    return DbAnswer("SetPinRelayMode", HasFields(request) && !request.fields.empty() ? "" : "S");
}
