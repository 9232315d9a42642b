// The send queue of all sockets.
#include "platform/socket_queue.h"

#include <algorithm>
#include <deque>
#include <map>
#include <vector>

#include "platform/clock.h"

namespace {

constexpr int kCloseMilliseconds = 6000;

// Units sit behind slow radio links: after this many bytes datagrams wait for a pause.
constexpr size_t kBurstBytes = 500;
constexpr uint32_t kBurstPauseMilliseconds = 1000;

constexpr int kDrainStepMilliseconds = 10;

struct Datagram {
    SocketAddress destination;
    std::string bytes;
    bool operator==(const Datagram&) const = default;
};

// A socket has one of the two, and is in the table only while something waits.
struct Waiting {
    std::string stream;
    std::deque<Datagram> datagrams;
};

std::map<SOCKET, Waiting> gSocketSendQueue;
size_t gBurstBytes = 0;
uint32_t gLastDatagramTick = 0;

bool MayWorkLater() {
    return LastSocketError() == SocketError::WouldBlock || LastSocketError() == SocketError::Temporary;
}

void SendDatagrams(SOCKET socket, std::deque<Datagram>& datagrams) {
    if (GetTickCount() - gLastDatagramTick > kBurstPauseMilliseconds) gBurstBytes = 0;
    for (; !datagrams.empty() && gBurstBytes <= kBurstBytes; datagrams.pop_front()) {
        const Datagram& next = datagrams.front();
        if (SendOnSocket(socket, next.bytes, next.destination) != SOCKET_ERROR) {
            gBurstBytes += next.bytes.size();
            gLastDatagramTick = GetTickCount();
        } else if (MayWorkLater()) {
            return;
        }
    }
}

// False when the stream is broken.
bool SendStream(SOCKET socket, std::string& stream) {
    if (stream.empty()) return true;
    const int sent = SendOnSocket(socket, stream);
    if (sent == SOCKET_ERROR) return MayWorkLater();
    gTcpBytesOut += uint32_t(sent);
    stream.erase(0, size_t(sent));
    return true;
}

}  // namespace

std::vector<SOCKET> FlushSocketQueue(SOCKET filter) {
    std::vector<SOCKET> broken;
    for (auto entry = gSocketSendQueue.begin(); entry != gSocketSendQueue.end();) {
        auto& [socket, waiting] = *entry;
        if (filter == kAllSockets || filter == socket) {
            SendDatagrams(socket, waiting.datagrams);
            if (!SendStream(socket, waiting.stream)) {
                broken.push_back(socket);
                waiting.stream.clear();
            }
        }
        entry = waiting.stream.empty() && waiting.datagrams.empty() ? gSocketSendQueue.erase(entry) : std::next(entry);
    }
    return broken;
}

void QueueSocketData(SOCKET socket, std::string_view bytes) {
    if (socket != INVALID_SOCKET && !bytes.empty()) gSocketSendQueue[socket].stream += bytes;
}

void QueueSocketDatagram(SOCKET socket, SocketAddress destination, std::string_view bytes) {
    if (socket == INVALID_SOCKET || bytes.empty()) return;
    auto& datagrams = gSocketSendQueue[socket].datagrams;
    Datagram datagram{destination, std::string(bytes)};
    if (std::ranges::find(datagrams, datagram) == datagrams.end()) datagrams.push_back(std::move(datagram));
}

void DrainSocketQueue(SOCKET socket, int milliseconds) {
    const uint32_t start = GetTickCount();
    for (FlushSocketQueue(socket); HasQueuedSocketData(socket) && GetTickCount() - start < uint32_t(milliseconds);
         FlushSocketQueue(socket))
        Sleep(kDrainStepMilliseconds);
}

bool HasQueuedSocketData(SOCKET socket) {
    return gSocketSendQueue.contains(socket);
}

size_t GetSocketPendingBytes(SOCKET socket) {
    const auto found = gSocketSendQueue.find(socket);
    if (found == gSocketSendQueue.end()) return 0;
    const Waiting& waiting = found->second;
    return waiting.datagrams.empty() ? waiting.stream.size() : waiting.datagrams.front().bytes.size();
}

void FreeSocketQueue(SOCKET socket) {
    gSocketSendQueue.erase(socket);
}

int CloseSocketGracefully(SOCKET& socket) {
    if (socket == INVALID_SOCKET) return 0;
    DrainSocketQueue(socket, kCloseMilliseconds);
    FreeSocketQueue(socket);
    const int result = closesocket(socket);
    socket = INVALID_SOCKET;
    return result;
}
