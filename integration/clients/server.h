// The server to which the database clients connect: other programs that ask and are told in lines of text.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "model/field_escape.h"
#include "model/organisation.h"
#include "platform/socket.h"

// Where it tries to listen, and the port that it got. A line "Port=n" in "dbserver.cfg" names another port.
inline SocketAddress gDbListenAddress{kAnyAddress, 21953};
inline uint16_t gDbListenPort = gDbListenAddress.port;
inline SOCKET gDbListenSocket = INVALID_SOCKET;

// A line "NumberedMessages=1" there: every driver message is reported with its code.
inline bool gDbNumberedMessages = false;

// So many routes have clients asked the gateway for that are still to come.
inline int gRoutesForClients = 0;

constexpr char kShortPositionLines = 'P';
constexpr uint32_t kSpecialClientLevel = 999;  // gets no broadcasts

// A client that lets more than this pile up unread is disconnected.
constexpr size_t kMostDbBacklog = 4'000'000;

struct DbClientSlot {
    bool IsConnected() const { return socket != INVALID_SOCKET && !leaving; }

    SOCKET socket = INVALID_SOCKET;  // the slot is free without one
    bool leaving = false;            // closed but for its last lines, which are still on their way
    uint64_t connection = 0;         // never the same twice, unlike sockets and slots
    uint32_t address = 0;
    bool ownAccount = false;                  // on this computer and under the program's account: needs no password
    std::optional<ValidIpRecord> admittedBy;  // a copy, as the list may be read anew

    bool loggedIn = false;
    uint32_t level = 0;
    char formatLetter = 0;
    bool busStopInfo = false;
    NameList tracks;  // those whose positions it gets

    DWORD restSince = 0, restMs = 0;  // after a long request
    std::string unread;               // has arrived, and waits for the time to be served
    std::string line;                 // begun and not yet ended
    bool lineTooLong = false;
    bool lineIsSecret = false;  // its "$" stood inside a log-in, so it may be the rest of a password
    bool hadLine = false;
    bool busy = false;         // a request of its own is being served, and messages may go on meanwhile
    bool missedEvent = false;  // of its socket, in that time or while something is unread
};
inline std::array<DbClientSlot, 100> gDbClients;

// Serves a line that a client has sent.
inline void (*gAnswerDbLine)(DbClientSlot& client, std::string_view line) = [](DbClientSlot&, std::string_view) {};

// Nothing happens while it is open already. Connections wait until the permitted addresses are known.
void OpenDbListenSocket();
// The reader of the server's "Validips". While that fails to come, only the program's own account gets in.
void TakeValidIps();

// The main window's answers to kMsgDbClientAccept and kMsgDbClientData.
void AcceptDbClient(SOCKET listener, int event);
void ReadDbClientData(SOCKET socket, int event);
// Goes on with requests that had to wait.
void DbClientsTick();

// After some of them, further requests from that address wait, and the operator is told.
void NoteWrongDbPassword(const DbClientSlot& client);

// Both queue whole lines; only the first also writes them to the traffic log. Either may disconnect the client.
void SendToDbClient(DbClientSlot& client, std::string_view lines);
void QueueForDbClient(DbClientSlot& client, std::string_view lines);
void QueueForAllDbClients(std::string_view lines);  // that are logged in

// Never waits: what the client has not taken yet follows as it reads, unless a newcomer needs the slot.
void CloseDbClient(DbClientSlot& client);

// At a log-out from the gateway: closes the listener and logs every client off.
void CloseDbClients();
// The same at shutdown, where all clients together get six seconds to take their last lines.
void CloseDbClientsAtExit();

constexpr std::string_view kDbLogOffLine = "$O,logoff\r\n";

struct DbRequest {
    DbClientSlot& client;
    std::string_view line;    // without its line end
    std::string_view fields;  // what follows the keyword and its comma
};

// Returns the answer: whole lines, or nothing. Most are "$A,<word>,<code>", where no code means done, S that the fields
// do not fit, T no such track, A that it is not active, N not found, L not logged in, P refused, X logged in already.
using DbHandler = std::string(const DbRequest& request);

// For database clients: also written to "DbLog.txt" and the monitor window when those are on.
void SendLoggedToSocket(SOCKET socket, std::string_view bytes);
