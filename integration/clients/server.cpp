// Listening, admitting, cutting bytes into lines, and closing. No client can make the program wait.
#include "integration/clients/server.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/server_files.h"
#include "integration/clients/log.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "platform/socket_queue.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr size_t kMostBytesPerRead = 2000;
// All clients together get so much time between two ticks. What is left of their requests waits for the next.
constexpr DWORD kServeMsPerTick = 30;
// Whoever asks for a large picture rests afterwards, so that many of them leave most of the time to everybody else.
constexpr DWORD kLongRequestMs = 100, kRestFactor = 4;
constexpr size_t kLongestLine = 9999;
constexpr int kFarewellMilliseconds = 6000;

// A connection waits for a slot. The listener says no more until it is asked again.
bool gConnectionWaits = false;
uint64_t gLastConnection = 0;

DWORD gLastTick = 0, gServedMs = 0;  // since then
size_t gLastServedSlot = 0;          // at a tick

// Whoever tries out passwords gets one answer a second, however many connections he has.
constexpr int kFreeGuesses = 5;
constexpr DWORD kMsBetweenGuesses = 1000, kMsUntilForgotten = 600'000;

struct Guesses {
    int count = 0;
    DWORD last = 0;
};
std::map<uint32_t, Guesses> gWrongPasswords;  // by the address that they came from

bool MustWait(const DbClientSlot& client) {
    if (GetTickCount() - client.restSince < client.restMs) return true;
    if (client.loggedIn || client.ownAccount) return false;
    const auto guesses = gWrongPasswords.find(client.address);
    return guesses != gWrongPasswords.end() && guesses->second.count >= kFreeGuesses &&
           GetTickCount() - guesses->second.last < kMsBetweenGuesses;
}

// Returns the port to ask for.
uint16_t ReadServerConfig() {
    int port = 0, numbered = 0;
    for (const std::string& line : LinesOf("dbserver.cfg")) {
        Scan(line, "Port=%d", port);
        Scan(line, "NumberedMessages=%d", numbered);
    }
    gDbNumberedMessages = numbered != 0;
    return port > 0 && port <= UINT16_MAX ? uint16_t(port) : gDbListenAddress.port;
}

// The permitted addresses of this log-in have been read, or given up for now.
bool gAddressesRead = false;

void WatchListener() {
    if (gDbListenSocket != INVALID_SOCKET && gAddressesRead)
        WSAAsyncSelect(gDbListenSocket, gMainWindow, kMsgDbClientAccept, FD_ACCEPT);
}

void WatchClient(const DbClientSlot& client) {
    WSAAsyncSelect(client.socket, gMainWindow, kMsgDbClientData, FD_READ | FD_WRITE | FD_CLOSE);
}

void OfferSlotToWaiting() {
    if (std::exchange(gConnectionWaits, false)) WatchListener();
}

void FreeSlot(DbClientSlot& client) {
    if (client.socket == INVALID_SOCKET) return;
    FreeSocketQueue(client.socket);
    closesocket(client.socket);
    client = {};
    OfferSlotToWaiting();
}

DbClientSlot* SlotOf(SOCKET socket) {
    const auto found = std::ranges::find(gDbClients, socket, &DbClientSlot::socket);
    return found == gDbClients.end() ? nullptr : &*found;
}

// When all are taken, a newcomer gets that of a client that is leaving, or of the one that has put off its log-in
// longest.
DbClientSlot* SlotForNewcomer() {
    if (DbClientSlot* free = SlotOf(INVALID_SOCKET)) return free;
    const auto least = std::ranges::min_element(gDbClients, {}, [](const DbClientSlot& client) {
        return std::tuple(client.loggedIn, !client.leaving, client.connection);
    });
    return least->loggedIn ? nullptr : &*least;
}

bool MatchesAddress(std::string_view pattern, std::string_view address) {
    if (pattern == "*.*.*.*" || pattern == address) return true;
    return pattern.ends_with(".*") && pattern.substr(0, pattern.size() - 2) == address.substr(0, address.rfind('.'));
}

std::optional<ValidIpRecord> FindValidIp(uint32_t address) {
    const std::string text = FormatIpAddress(address);
    for (const ValidIpRecord& record : gValidIps)
        if (MatchesAddress(record.address, text)) return record;
    return {};
}

void SendWhatWaits(DbClientSlot& client) {
    FlushSocketQueue(client.socket);
    if (client.leaving && !HasQueuedSocketData(client.socket)) FreeSlot(client);
}

// Leaving lines out would be worse: the client could not tell that it had missed an alarm.
void DropIfNotReading(DbClientSlot& client) {
    if (GetSocketPendingBytes(client.socket) <= kMostDbBacklog) return;
    SendWhatWaits(client);
    if (GetSocketPendingBytes(client.socket) <= kMostDbBacklog) return;
    PostIncomingMessage(Format(Translate("The database client at %s does not read its data and was disconnected."),
                               FormatIpAddress(client.address)),
                        kTransientMessage);
    FreeSlot(client);
}

// A web page can make the operator's browser, which runs under his account, send lines to this port.
bool IsWebRequest(std::string_view line) {
    return line.ends_with(" HTTP/1.0") || line.ends_with(" HTTP/1.1");
}

// A page can also make the browser begin with one of these bytes. 0x16 opens an "https" connection; 0 begins a request
// to a relay for video calls, which may send the browser on to this port. The page has chosen some of what follows.
constexpr std::string_view kOtherWebGreetings("\x16\0", 2);

void EndLine(DbClientSlot& client) {
    const std::string bytes = std::exchange(client.line, {});
    const bool secret = std::exchange(client.lineIsSecret, false);
    if (bytes.empty()) return;
    if (!std::exchange(client.hadLine, true) && IsWebRequest(bytes)) return CloseDbClient(client);
    // The line is dropped whole, because its first part might be a valid request of another meaning.
    if (std::exchange(client.lineTooLong, false)) return;
    const std::string_view line = bytes.c_str();
    LogDbLineArrived(client.address, secret ? "$***" : line);
    gAnswerDbLine(client, line);
}

void TakeByte(DbClientSlot& client, char byte) {
    if (byte == '\r' || byte == '\n') {
        EndLine(client);
    } else if (byte == '$') {
        client.lineIsSecret |= IsDbLoginRequest(client.line);
        client.line.assign(1, byte);
        client.lineTooLong = false;
    } else {
        client.line += byte;
        if (client.line.size() <= kLongestLine) return;
        client.lineTooLong = true;
        client.line.erase(0, kLongestLine / 2);  // its end is still looked at
    }
}

// Takes what has arrived until the time of this tick is used up, and then goes on with the next.
void ServeClient(DbClientSlot& client) {
    const uint64_t connection = client.connection;
    std::string bytes = std::exchange(client.unread, {});
    if (bytes.empty()) {
        bytes.resize(kMostBytesPerRead);
        bytes.resize(std::max(ReceiveFromSocket(client.socket, bytes.data(), bytes.size()), 0));
    }
    if (!client.hadLine && client.line.empty() && bytes.find_first_of(kOtherWebGreetings) == 0)
        return CloseDbClient(client);
    client.busy = true;
    const DWORD start = GetTickCount() - gServedMs;
    size_t taken = 0;
    // Any line may be the client's last.
    while (taken < bytes.size() && client.connection == connection && gServedMs < kServeMsPerTick &&
           !MustWait(client)) {
        TakeByte(client, bytes[taken++]);
        const DWORD now = GetTickCount();
        gServedMs = std::min(now - start, now - gLastTick);  // a request that shows a dialog lets the ticks through
    }
    if (client.connection != connection) return;
    client.busy = false;
    if (taken > 0 && gServedMs >= kLongRequestMs)
        client.restSince = GetTickCount(), client.restMs = kRestFactor * gServedMs;
    client.unread = bytes.substr(taken);
    if (client.unread.empty() && std::exchange(client.missedEvent, false)) WatchClient(client);
}

}  // namespace

void OpenDbListenSocket() {
    if (gDbListenSocket != INVALID_SOCKET) return;
    const uint16_t wanted = ReadServerConfig();
    gDbListenSocket = OpenTcpListener({gDbListenAddress.address, wanted});
    const bool taken = gDbListenSocket == INVALID_SOCKET;
    if (taken) gDbListenSocket = OpenTcpListener({gDbListenAddress.address, 0});
    if (gDbListenSocket == INVALID_SOCKET) return;

    WatchListener();
    gDbListenPort = LocalSocketAddress(gDbListenSocket).port;
    if (taken)
        PostIncomingMessage(Format("Using TCP port %hu -- %hu is in use", gDbListenPort, wanted), kTransientMessage);
}

void TakeValidIps() {
    ReadValidIps();
    if (!HasServerFileArrived("Validips")) gValidIps.clear();  // an old copy may name somebody who is barred now
    gAddressesRead = true;
    WatchListener();
}

void AcceptDbClient(SOCKET listener, int event) {
    if (event != FD_ACCEPT) return;
    DbClientSlot* client = SlotForNewcomer();
    if (!client) {
        gConnectionWaits = true;
        return PostIncomingMessage("Over 100 DB LogIn's AAA", kTransientMessage);
    }

    SocketAddress peer;
    const SOCKET socket = AcceptConnection(listener, &peer);
    if (socket == INVALID_SOCKET) return;
    const std::optional<ValidIpRecord> record = FindValidIp(peer.address);
    const bool ownAccount = peer.address == kLoopbackAddress && IsPeerOwnAccount(socket);
    if (!record && !ownAccount) {
        SendOnSocket(socket, "$No Valid IP in ValidIps file\r\n$A,L,P\r\n");
        closesocket(socket);
        return PostIncomingMessage(Format(Translate("No Valid IP in ValidIps file: %s (see Network > Permissions)"),
                                          FormatIpAddress(peer.address)),
                                   kTransientMessage);
    }
    FreeSlot(*client);
    *client = {.socket = socket,
               .connection = ++gLastConnection,
               .address = peer.address,
               .ownAccount = ownAccount,
               .admittedBy = record};
    WatchClient(*client);
}

void ReadDbClientData(SOCKET socket, int event) {
    DbClientSlot* client = SlotOf(socket);
    if (!client) return PostIncomingMessage("Over 100 DB LogIn's BBB", kTransientMessage);
    if (client->busy || !client->unread.empty()) return void(client->missedEvent = true);
    if (event == FD_CLOSE) return CloseDbClient(*client);
    if (event == FD_READ && !client->leaving) ServeClient(*client);
    SendWhatWaits(*client);
}

void DbClientsTick() {
    gLastTick = GetTickCount();
    gServedMs = 0;
    for (size_t i = 0; i < gDbClients.size() && gServedMs < kServeMsPerTick; ++i) {
        gLastServedSlot = (gLastServedSlot + 1) % gDbClients.size();
        DbClientSlot& client = gDbClients[gLastServedSlot];
        if (client.busy || client.unread.empty()) continue;
        ServeClient(client);
        SendWhatWaits(client);
    }
}

void NoteWrongDbPassword(const DbClientSlot& client) {
    const DWORD now = GetTickCount();
    std::erase_if(gWrongPasswords, [&](const auto& entry) { return now - entry.second.last > kMsUntilForgotten; });
    Guesses& guesses = gWrongPasswords[client.address];
    guesses.last = now;
    if (++guesses.count != kFreeGuesses) return;
    PostIncomingMessage(Format(Translate("Somebody at %s tries out passwords of the database clients."),
                               FormatIpAddress(client.address)),
                        kTransientMessage);
}

void SendToDbClient(DbClientSlot& client, std::string_view lines) {
    if (!client.IsConnected()) return;
    SendLoggedToSocket(client.socket, lines);
    DropIfNotReading(client);
}

void QueueForDbClient(DbClientSlot& client, std::string_view lines) {
    if (!client.IsConnected()) return;
    QueueSocketData(client.socket, lines);
    DropIfNotReading(client);
}

void QueueForAllDbClients(std::string_view lines) {
    for (DbClientSlot& client : gDbClients)
        if (client.loggedIn) QueueForDbClient(client, lines);
}

void CloseDbClient(DbClientSlot& client) {
    if (!client.IsConnected()) return;
    client = {.socket = client.socket, .leaving = true};
    WSAAsyncSelect(client.socket, gMainWindow, kMsgDbClientData, FD_WRITE);
    SendWhatWaits(client);
    OfferSlotToWaiting();
}

void CloseDbClients() {
    CloseSocketGracefully(gDbListenSocket);
    gConnectionWaits = gAddressesRead = false;
    gRoutesForClients = 0;
    for (DbClientSlot& client : gDbClients) {
        if (client.loggedIn) QueueForDbClient(client, kDbLogOffLine);
        CloseDbClient(client);
    }
}

void CloseDbClientsAtExit() {
    CloseDbClients();
    const uint32_t start = GetTickCount();
    for (DbClientSlot& client : gDbClients) {
        DrainSocketQueue(client.socket, std::max(kFarewellMilliseconds - int(GetTickCount() - start), 0));
        FreeSlot(client);
    }
}

void SendLoggedToSocket(SOCKET socket, std::string_view bytes) {
    LogDbLinesSent(bytes);
    QueueSocketData(socket, bytes);
}
