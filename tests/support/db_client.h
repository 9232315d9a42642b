// A database client at the far end of a real connection. The program must be logged in, for only then does it listen.
//
//     LoggedInProgram program;
//     DbClient client;
//     client.LogInAndFollow("Car1");
//     EXPECT_EQ(client.NextLine(), "$P,Car1,...");
#pragma once

#include <string>
#include <vector>

#include "platform/socket.h"

class DbClient {
public:
    // Connects from this address, any of 127.0.0.0/8.
    explicit DbClient(const std::string& address = "127.0.0.1");
    DbClient(const DbClient&) = delete;
    ~DbClient();

    // Handles the program's messages while the connection has no room.
    void Send(std::string_view bytes);

    // Lines come without their CR LF. Waiting for one handles messages but does not move the clock, so let the program
    // tick first where the line depends on that. kClosed when the connection ends instead.
    static constexpr char kClosed[] = "(closed)";
    std::string NextLine();
    std::string Ask(const std::string& request);

    // All lines that the program has sent or queued so far and that were not taken yet.
    std::vector<std::string> TakeLines();

    // Both throw when the program refuses.
    void LogIn(const std::string& login = "office", const std::string& password = "word");
    void LogInAndFollow(const std::string& track);

    // Takes what has arrived into `received`, without waiting. False once the connection has ended.
    bool Receive();
    std::string received;

private:
    SOCKET socket_;
};
