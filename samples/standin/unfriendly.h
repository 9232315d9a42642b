// Traits of a server that keeps to the protocol but is less kind than the stand-in is by itself: traffic between the
// announcements, answers that come twice or in another order, packets cut anywhere. The environment variable KTZ_SERVER
// names those that are wanted, with commas between them; unfriendly.cpp lists them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

using Packets = std::vector<std::string>;

bool ServerHas(std::string_view trait);

// To be asked at each log-in. True once, when the user comes back after a lost link.
bool RefusesLogin(const std::string& user);
void NoteLogout(const std::string& user);

// What lies between the packets that the server has for a client and the bytes on the line.
class UnfriendlyLine {
public:
    // Takes whole packets, and returns what is to leave now.
    std::string Pass(const std::string& user, std::string bytes, uint32_t now);

    // So many of the waiting bytes leave at once.
    size_t Piece(size_t waiting);

private:
    struct Late {
        uint32_t due;
        Packets packets;
    };

    void ChangeLogin(const std::string& user, Packets& packets, uint32_t now);
    void ChangeFiles(Packets& packets, uint32_t now);
    void ChangeTraffic(Packets& packets);

    std::vector<Late> late_;
    uint32_t filesSent_ = 0;
    uint32_t random_ = 1;
};
