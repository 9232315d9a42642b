// Sub-clients: other programs on this machine that are told what the units report, and may send them texts and
// requests. Their listener is opened only by kMsgOpenLocalSocket, which nothing in the program sends.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "model/unit_message.h"
#include "platform/socket.h"

struct SubClientRecord {
    SOCKET socket = INVALID_SOCKET;
    std::string name;
    std::string input;  // the start of a record whose end has not come yet
};

inline std::vector<SubClientRecord> gSubClients;
inline SOCKET gSubClientListener = INVALID_SOCKET;

// Listens on 127.0.0.1, unless it does already.
void OpenTcpSocketForPort(uint16_t port);

// The main window's socket message. A socket that is neither the listener nor a sub-client's is ignored.
void HandleSubClientEvent(SOCKET socket, int event);

// Says good-bye to all of them and stops listening.
void CloseSubClients();

// Each of these goes to every sub-client. The heading is in units of 2 degrees.
void RelayPositionToClients(int track, int32_t latitude, int32_t longitude, uint32_t time, uint8_t speedKmh,
                            uint8_t heading, uint32_t value);
void RelayNoPositionToClients(int track);
void RelayEmergencyToClients(int track, int32_t latitude, int32_t longitude, uint32_t time, uint32_t value,
                             uint32_t secondValue);
void RelayMessageAckToClients(int track, uint8_t number);
void RelayFreeTextToClients(UnitMessageView report, int track);
void RelayUnitEventToClients(UnitMessageView report, int track);
void RelayTextToClients(std::string_view trackName, std::string_view text);
