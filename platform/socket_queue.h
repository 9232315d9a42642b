// Everything that leaves on a socket waits here until the socket takes it.
#pragma once

#include <string_view>
#include <vector>

#include "platform/socket.h"

constexpr SOCKET kAllSockets = -2;

// Bytes sent on stream sockets.
inline uint32_t gTcpBytesOut = 0;

// These only queue; nothing happens for INVALID_SOCKET or without bytes.
void QueueSocketData(SOCKET socket, std::string_view bytes);
// A datagram that is waiting already is not queued again. Datagrams leave at some 500 bytes a second.
void QueueSocketDatagram(SOCKET socket, SocketAddress destination, std::string_view bytes);

// Sends what the socket, or each of kAllSockets, takes now. Returns the streams that turned out broken; their data is
// lost.
std::vector<SOCKET> FlushSocketQueue(SOCKET socket);
// Flushes until nothing of the socket is left or the time is up, holding up the program. Tells nobody of a break.
void DrainSocketQueue(SOCKET socket, int milliseconds = 30000);

bool HasQueuedSocketData(SOCKET socket);
// All waiting bytes of a stream; the first datagram of a datagram socket.
size_t GetSocketPendingBytes(SOCKET socket);
void FreeSocketQueue(SOCKET socket);

// Gives what is queued for the socket up to six seconds to leave, closes it and sets the variable to INVALID_SOCKET.
// 0, or SOCKET_ERROR when the close failed.
int CloseSocketGracefully(SOCKET& socket);
