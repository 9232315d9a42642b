// A second station at the same stand-in server: it sends packets, and keeps those that it gets.
#pragma once

#include <string>
#include <vector>

#include "platform/socket.h"
#include "tests/support/gateway.h"

// The near end of a TCP connection to a port of this machine. Throws when there is no listener.
SOCKET ConnectToLocalPort(uint16_t port);

class OtherOperator {
public:
    // Logs in, and waits for the answer.
    explicit OtherOperator(ProgramWithServer& program, const std::string& user = "omer",
                           const std::string& password = "secret");
    OtherOperator(const OtherOperator&) = delete;
    ~OtherOperator();

    bool IsLoggedIn();

    // Returns when the program has handled what follows from it.
    void Send(PacketType type, const ByteWriter& body);
    void SendText(const std::string& recipient, uint8_t kind, const std::string& text);
    void SendCommand(const std::string& text);

    // The packets of this type that have come, once the server has passed on all that the program has sent.
    std::vector<std::string> Received(PacketType type);

private:
    void AwaitRoundTrip();
    void Receive();

    SOCKET socket_;
    PacketStream input_{Sender::Server};
    std::vector<std::string> received_;
};
