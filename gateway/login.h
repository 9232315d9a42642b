// Logging in to the gateway server and out again.
#pragma once

#include <cstdint>
#include <string>

struct GatewayIdentity {
    std::string host;
    uint16_t port = 0;  // 0: the default
    std::string organisation;
    std::string user;
    std::string password;
};

// Who was accepted last. gNetworkConfig holds what was last typed into the dialog, which may have been refused.
inline GatewayIdentity gGatewayIdentity;

// The other stations leave vehicles to this one until it logs out.
inline bool gHasBlockedLines = false;
// Releases the vehicles of every station; the others then say again which ones they follow alone.
void ReleaseBlockedLines();

// Which commands there are, with a log-in and without.
void ShowLoginInMenu();

inline int gStartupLogin = 0;  // 1 until the log-in dialog of the start has opened

// Saves the operator's work, offers to send the changed files, waits until the server has them, and ends the log-in.
// Also runs before the program quits. Does nothing while nobody is logged in. False when he would rather stay.
bool LogoutFromGateway();

// The gateway's share of the 50 ms tick: reading, keep-alive and reconnection; then time-outs of files, and uploads.
void GatewayTick();
void GatewayFilesTick();
void HandleGatewayEvent(int event);  // what the system says of its socket
// Saves changed options, and after the log-in's files offers those that were left unsent. It may ask the operator.
void LoginTick();
