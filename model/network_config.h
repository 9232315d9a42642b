// The files "Network.cfg" (who we are and where the servers are) and "authoriz" (who may connect to us).
#pragma once

#include <array>
#include <vector>

#include "platform/socket.h"

// Texts are cut to the room of their field when the file is written.
struct NetworkConfigRecord {
    std::string gatewayHost;       // as typed, 29 characters
    uint16_t gatewayPort = 0;      // as typed; 0 means the default
    SocketAddress gatewayAddress;  // what the two came to at the last log-in
    std::string organisation;      // 19
    std::string user;              // 16
    std::string password;          // 12; written only with savePassword
    bool savePassword = false;
    uint32_t unitIpServerAddress = 0;  // 0: not configured
    SocketAddress stationAddress;      // the InMarSat D+ station
    std::string stationAccount;        // 10
    std::string stationPassword;       // 10
    std::string importPath;            // 99
    std::string mobitexAddress;        // 16 and 4 bytes that are only written back
    std::string mobitexNumber;
};
inline NetworkConfigRecord gNetworkConfig;

// A missing file leaves everything empty.
void LoadNetworkConfig();
// The file is readable by its owner only. False when it could not be written.
bool SaveNetworkConfig();

struct AuthorizedAddress {
    uint8_t matchedOctets = 0;  // how many of the octets must be equal; 0 admits any address
    std::array<uint8_t, 4> octets{};
};
constexpr size_t kMostAuthorizedAddresses = 100;
inline std::vector<AuthorizedAddress> gAuthorizedAddresses;

void LoadAuthorizedAddresses();
// An empty list deletes the file.
bool SaveAuthorizedAddresses();
