// Sockets on POSIX descriptors; their events become posted messages.
#include "platform/socket.h"

#include <arpa/inet.h>
#include <linux/sockios.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <map>
#include <set>
#include <thread>

#include "platform/internal/toolkit.h"
#include "platform/window.h"

namespace {

using platform::DescriptorWatch;

void OnReadable(SOCKET socket);
void OnWritable(SOCKET socket);

struct Selection {
    Selection(SOCKET socket, HWND window, UINT message, int events)
        : window(window),
          message(message),
          events(events),
          readable(socket, DescriptorWatch::Read, [socket] { OnReadable(socket); }),
          writable(socket, DescriptorWatch::Write, [socket] { OnWritable(socket); }) {}

    HWND window;
    UINT message;
    int events;
    DescriptorWatch readable;
    DescriptorWatch writable;
    bool closeTold = false;
};

// Never freed: what is left when the program ends must not be destroyed after the toolkit.
auto& gSelections = *new std::map<SOCKET, Selection>;
std::set<SOCKET> gConnecting;
SocketError gLastError = SocketError::None;

Selection* SelectionOf(SOCKET socket) {
    const auto found = gSelections.find(socket);
    return found == gSelections.end() ? nullptr : &found->second;
}

// Notes the reason that errno holds.
int Fail() {
    switch (errno) {
        case EAGAIN:
        case EINTR: gLastError = SocketError::WouldBlock; break;
        case EINPROGRESS:
        case EDESTADDRREQ:
        case EAFNOSUPPORT:
        case ENETUNREACH:
        case ENOBUFS:
        case ENOMEM:
        case ETIMEDOUT: gLastError = SocketError::Temporary; break;
        case EADDRNOTAVAIL: gLastError = SocketError::BadDestination; break;
        default: gLastError = SocketError::Broken;
    }
    return SOCKET_ERROR;
}

struct NativeAddress {
    explicit NativeAddress(SocketAddress address = {}) {
        fields.sin_family = AF_INET;
        fields.sin_port = htons(address.port);
        fields.sin_addr.s_addr = htonl(address.address);
    }
    sockaddr* get() { return reinterpret_cast<sockaddr*>(&fields); }
    SocketAddress plain() const { return {ntohl(fields.sin_addr.s_addr), ntohs(fields.sin_port)}; }

    sockaddr_in fields{};
    socklen_t size = sizeof fields;
};

void SwitchOn(SOCKET socket, int level, int option) {
    const int on = 1;
    setsockopt(socket, level, option, &on, sizeof on);
}

int OptionOf(SOCKET socket, int option) {
    int value = 0;
    socklen_t size = sizeof value;
    getsockopt(socket, SOL_SOCKET, option, &value, &size);
    return value;
}

SOCKET OpenSocket(int type) {
    const SOCKET opened = socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    return opened < 0 ? Fail() : opened;
}

SOCKET KeepIf(bool worked, SOCKET socket) {
    if (worked || socket == INVALID_SOCKET) return socket;
    Fail();
    close(socket);
    return INVALID_SOCKET;
}

void Post(SOCKET socket, int event, int error = 0) {
    const Selection& selection = *SelectionOf(socket);
    if (selection.events & event) PostMessage(selection.window, selection.message, socket, MAKELPARAM(event, error));
}

void ArmReading(SOCKET socket) {
    Selection* selection = SelectionOf(socket);
    if (selection && !selection->closeTold) selection->readable.Arm(!gConnecting.contains(socket));
}

void ArmWriting(SOCKET socket) {
    if (Selection* selection = SelectionOf(socket)) selection->writable.Arm();
}

void OnReadable(SOCKET socket) {
    if (OptionOf(socket, SO_ACCEPTCONN)) return Post(socket, FD_ACCEPT);
    char byte = 0;
    const ssize_t count = recv(socket, &byte, 1, MSG_PEEK);
    if (count < 0 && errno == EAGAIN) return ArmReading(socket);
    if (count > 0 || OptionOf(socket, SO_TYPE) == SOCK_DGRAM) return Post(socket, FD_READ);
    SelectionOf(socket)->closeTold = true;
    Post(socket, FD_CLOSE);
}

void OnWritable(SOCKET socket) {
    if (gConnecting.erase(socket)) {
        if (ConnectState(socket) != ConnectResult::Connected) return Post(socket, FD_CONNECT, ECONNREFUSED);
        Post(socket, FD_CONNECT);
        ArmReading(socket);
    }
    Post(socket, FD_WRITE);
}

// The system hands a closed number out again at once: its waiting messages would reach the next owner.
void CancelSelection(SOCKET socket) {
    const Selection* selection = SelectionOf(socket);
    if (!selection) return;
    platform::DropPostedMessages([&](const MSG& posted) {
        return posted.hwnd == selection->window && posted.message == selection->message &&
               posted.wParam == WPARAM(socket);
    });
    gSelections.erase(socket);
}

}  // namespace

std::optional<uint32_t> ParseIpAddress(std::string_view text) {
    uint32_t address = 0;
    const char* at = text.data();
    const char* const end = at + text.size();
    for (int part = 0; part < 4; ++part) {
        if (part > 0 && (at == end || *at++ != '.')) return {};
        uint8_t octet = 0;
        const auto [next, error] = std::from_chars(at, end, octet);
        if (error != std::errc()) return {};
        address = address << 8 | octet;
        at = next;
    }
    return at == end ? std::optional(address) : std::nullopt;
}

std::string FormatIpAddress(uint32_t address) {
    char text[INET_ADDRSTRLEN];
    const in_addr native{htonl(address)};
    return inet_ntop(AF_INET, &native, text, sizeof text);
}

std::shared_ptr<const HostLookup> LookUpHost(const std::string& name) {
    const auto lookup = std::make_shared<HostLookup>();
    lookup->address = ParseIpAddress(name);
    lookup->done = lookup->address || name.empty();
    if (lookup->done) return lookup;
    std::thread([lookup, name] {
        const addrinfo wanted{.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
        addrinfo* found = nullptr;
        if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) == 0) {
            lookup->address = ntohl(reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr.s_addr);
            freeaddrinfo(found);
        }
        lookup->done = true;
    }).detach();
    return lookup;
}

SocketError LastSocketError() {
    return gLastError;
}

// The send queue gathers small writes already, so Nagle's wait would only add delay.
SOCKET OpenTcpSocket() {
    const SOCKET socket = OpenSocket(SOCK_STREAM);
    SwitchOn(socket, IPPROTO_TCP, TCP_NODELAY);
    return socket;
}

SOCKET OpenTcpListener(SocketAddress local) {
    const SOCKET socket = OpenTcpSocket();
    SwitchOn(socket, SOL_SOCKET, SO_REUSEADDR);  // else a restart finds its own port taken for a minute
    return KeepIf(BindSocket(socket, local) && listen(socket, SOMAXCONN) == 0, socket);
}

SOCKET OpenUdpSocket(SocketAddress local) {
    const SOCKET socket = OpenSocket(SOCK_DGRAM);
    SwitchOn(socket, SOL_SOCKET, SO_BROADCAST);
    return KeepIf(BindSocket(socket, local), socket);
}

SOCKET AcceptConnection(SOCKET listener, SocketAddress* peer) {
    ArmReading(listener);
    NativeAddress address;
    const SOCKET socket = accept4(listener, address.get(), &address.size, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (socket < 0) return Fail();
    if (peer) *peer = address.plain();
    return socket;
}

bool BindSocket(SOCKET socket, SocketAddress local) {
    NativeAddress address(local);
    if (bind(socket, address.get(), address.size) == 0) return true;
    Fail();
    return false;
}

SocketAddress LocalSocketAddress(SOCKET socket) {
    NativeAddress address;
    getsockname(socket, address.get(), &address.size);
    return address.plain();
}

bool StartConnect(SOCKET socket, SocketAddress peer) {
    NativeAddress address(peer);
    if (connect(socket, address.get(), address.size) != 0 && errno != EINPROGRESS) {
        Fail();
        return false;
    }
    gConnecting.insert(socket);
    ArmReading(socket);
    ArmWriting(socket);
    return true;
}

ConnectResult ConnectState(SOCKET socket, int waitMilliseconds) {
    if (socket != INVALID_SOCKET && !WaitUntilSocketWritable(socket, waitMilliseconds)) return ConnectResult::Pending;
    NativeAddress peer;
    return getpeername(socket, peer.get(), &peer.size) == 0 ? ConnectResult::Connected : ConnectResult::Failed;
}

int ReceiveFromSocket(SOCKET socket, void* buffer, size_t size, SocketAddress* sender) {
    ArmReading(socket);
    NativeAddress address;
    const ssize_t count = recvfrom(socket, buffer, size, 0, address.get(), &address.size);
    if (count < 0) return Fail();
    if (sender) *sender = address.plain();
    return int(count);
}

int SendOnSocket(SOCKET socket, std::string_view bytes, std::optional<SocketAddress> destination) {
    NativeAddress address(destination.value_or(SocketAddress{}));
    const ssize_t count = sendto(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL,
                                 destination ? address.get() : nullptr, destination ? address.size : 0);
    const int result = count < 0 ? Fail() : int(count);
    if (count < 0 ? gLastError == SocketError::WouldBlock : size_t(count) < bytes.size()) ArmWriting(socket);
    return result;
}

bool WaitUntilSocketWritable(SOCKET socket, int milliseconds) {
    pollfd watch{socket, POLLOUT, 0};
    return poll(&watch, 1, milliseconds) > 0;
}

bool HasUnsentBytes(SOCKET socket) {
    int count = 0;
    return ioctl(socket, SIOCOUTQNSD, &count) == 0 && count > 0;
}

bool HasUnconfirmedBytes(SOCKET socket) {
    int count = 0;
    return ioctl(socket, SIOCOUTQ, &count) == 0 && count > 0;
}

int closesocket(SOCKET socket) {
    CancelSelection(socket);
    gConnecting.erase(socket);
    // Closing over unread bytes resets the connection, and the peer would lose our last words.
    if (OptionOf(socket, SO_TYPE) == SOCK_STREAM) recv(socket, nullptr, INT32_MAX, MSG_TRUNC | MSG_DONTWAIT);
    return close(socket) == 0 ? 0 : Fail();
}

int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events) {
    if (OptionOf(socket, SO_TYPE) == 0) return Fail();
    CancelSelection(socket);
    if (events == 0) return 0;
    gSelections.try_emplace(socket, socket, window, message, events);
    ArmReading(socket);
    ArmWriting(socket);
    return 0;
}
