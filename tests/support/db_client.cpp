// A database client for tests and benchmarks.
#include "tests/support/db_client.h"

#include <stdexcept>

#include "integration/clients/server.h"
#include "platform/socket_queue.h"
#include "tests/support/windows.h"

DbClient::DbClient(const std::string& address) : socket_(OpenTcpSocket()) {
    constexpr int kConnectMilliseconds = 20000;
    if (gDbListenSocket == INVALID_SOCKET || !BindSocket(socket_, {ParseIpAddress(address).value(), 0}) ||
        !StartConnect(socket_, {kLoopbackAddress, gDbListenPort}) ||
        ConnectState(socket_, kConnectMilliseconds) != ConnectResult::Connected)
        throw std::runtime_error("the program does not listen for database clients");
}

DbClient::~DbClient() {
    closesocket(socket_);
}

void DbClient::Send(std::string_view bytes) {
    const auto sendMore = [&] {
        const int sent = SendOnSocket(socket_, bytes);
        if (sent == SOCKET_ERROR) return LastSocketError() != SocketError::WouldBlock;
        bytes.remove_prefix(size_t(sent));
        return bytes.empty();
    };
    if (!sendMore()) RunUntil(sendMore);
}

bool DbClient::Receive() {
    char bytes[65536];
    int count;
    while ((count = ReceiveFromSocket(socket_, bytes, sizeof bytes)) > 0) received.append(bytes, size_t(count));
    return count == SOCKET_ERROR && LastSocketError() == SocketError::WouldBlock;
}

std::string DbClient::NextLine() {
    const bool ended = RunUntil([this] {
        FlushSocketQueue(kAllSockets);
        return !Receive() || received.find("\r\n") != std::string::npos;
    });
    const size_t end = received.find("\r\n");
    if (end == std::string::npos) return ended ? kClosed : "(no line)";
    const std::string line = received.substr(0, end);
    received.erase(0, end + 2);
    return line;
}

std::string DbClient::Ask(const std::string& request) {
    Send(request + "\r\n");
    return NextLine();
}

// The complaint about a line without a dollar sign comes behind everything else.
std::vector<std::string> DbClient::TakeLines() {
    std::vector<std::string> lines;
    for (std::string line = Ask("?"); !line.starts_with("$Invalid"); line = NextLine()) {
        lines.push_back(line);
        if (line.starts_with('(')) break;
    }
    return lines;
}

void DbClient::LogIn(const std::string& login, const std::string& password) {
    const std::string answer = Ask("$L," + login + "," + password);
    if (answer != "$A,L,") throw std::runtime_error("the log-in was answered " + answer);
}

void DbClient::LogInAndFollow(const std::string& track) {
    LogIn();
    if (Ask("$C," + track) != "$A,C,") throw std::runtime_error("cannot follow " + track);
}
