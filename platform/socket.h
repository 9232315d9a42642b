// IPv4 sockets as plain descriptors that never block, with notification by posted message.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/types.h"

using SOCKET = int;
constexpr SOCKET INVALID_SOCKET = -1;
constexpr int SOCKET_ERROR = -1;

// Addresses are in host order: 127.0.0.1 is 0x7F000001.
constexpr uint32_t kAnyAddress = 0;
constexpr uint32_t kLoopbackAddress = 0x7F000001;
constexpr uint32_t kBroadcastAddress = 0xFFFFFFFF;

struct SocketAddress {
    uint32_t address = kAnyAddress;
    uint16_t port = 0;
    bool operator==(const SocketAddress&) const = default;
};

// "a.b.c.d" with four numbers from 0 to 255, and back.
std::optional<uint32_t> ParseIpAddress(std::string_view text);
std::string FormatIpAddress(uint32_t address);

// Finds a host in the background; `address` may be read once `done` is set. A dotted address is done at once.
struct HostLookup {
    std::atomic<bool> done = false;
    std::optional<uint32_t> address;
};
std::shared_ptr<const HostLookup> LookUpHost(const std::string& name);

// Why the last failed call of this header failed.
enum class SocketError {
    None,
    WouldBlock,      // nothing to read, or no room to write
    Temporary,       // no route or no buffers just now; may work later
    BadDestination,  // this datagram can never be sent there
    Broken,          // refused, reset, closed, or anything else
};
SocketError LastSocketError();

// These give INVALID_SOCKET on failure. Port 0 binds to any free port. A datagram socket may broadcast.
SOCKET OpenTcpSocket();
SOCKET OpenTcpListener(SocketAddress local);
SOCKET OpenUdpSocket(SocketAddress local);
SOCKET AcceptConnection(SOCKET listener, SocketAddress* peer = nullptr);

// Whether the other end is an open socket on this computer that belongs to the account under which the program runs.
bool IsPeerOwnAccount(SOCKET connection);

bool BindSocket(SOCKET socket, SocketAddress local);
SocketAddress LocalSocketAddress(SOCKET socket);

// Begins to connect; false when that fails at once. ConnectState or FD_CONNECT tells how it ends.
bool StartConnect(SOCKET socket, SocketAddress peer);
enum class ConnectResult { Pending, Connected, Failed };
ConnectResult ConnectState(SOCKET socket, int waitMilliseconds = 0);

// The count of bytes read, 0 when the peer has closed, SOCKET_ERROR otherwise (WouldBlock when nothing waits).
int ReceiveFromSocket(SOCKET socket, void* buffer, size_t size, SocketAddress* sender = nullptr);
// The count of bytes taken, or SOCKET_ERROR. A destination is for datagrams only.
int SendOnSocket(SOCKET socket, std::string_view bytes, std::optional<SocketAddress> destination = {});
// False when the socket still has no room after that time.
bool WaitUntilSocketWritable(SOCKET socket, int milliseconds);
// Whether the system still holds bytes of a stream that it has taken and not yet put on the wire.
bool HasUnsentBytes(SOCKET socket);
// Also counts those that the peer's machine has not confirmed.
bool HasUnconfirmedBytes(SOCKET socket);

// What was sent is still delivered; waiting notifications of the socket are dropped. 0, or SOCKET_ERROR.
int closesocket(SOCKET socket);

constexpr int FD_READ = 0x01;
constexpr int FD_WRITE = 0x02;
constexpr int FD_ACCEPT = 0x08;
constexpr int FD_CONNECT = 0x10;
constexpr int FD_CLOSE = 0x20;

// Posts `message` with the socket as wParam and one event in lParam; no events cancels. 0, or SOCKET_ERROR.
// An event is posted once: FD_READ comes again after ReceiveFromSocket, FD_ACCEPT after AcceptConnection, FD_WRITE
// after a send that found no room, any of them after a new WSAAsyncSelect. FD_CLOSE follows the last data read.
int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events);
constexpr int WSAGETSELECTEVENT(LPARAM lParam) {
    return int(lParam & 0xFFFF);
}
// Not 0 when FD_CONNECT reports a failure.
constexpr int WSAGETSELECTERROR(LPARAM lParam) {
    return int(lParam >> 16 & 0xFFFF);
}
