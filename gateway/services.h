// What the rest of the program sends to the gateway server. Nothing is sent while nobody is logged in.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "model/unit_message.h"

// A text command such as "Client,LogInRequest,%s"; a longer one is cut.
constexpr size_t kLongestGatewayCommand = 10000;
void SendGatewayCommand(std::string_view text);

// A text for the organisation's other operators. The recipient is a track name, "999" or "9999".
void SendGatewayTextMessage(std::string_view recipient, uint8_t kind, std::string_view text);

// Kinds of texts: a line of the operators' talk; and the two that the receiver shows in a box.
constexpr uint8_t kTalkTextKind = 0, kSuperNotificationKind = 63, kUserNotificationKind = 64;

// The same for one user.
void SendGatewayTextMessage53(std::string_view name, uint8_t kind, std::string_view text, std::string_view user);

// A line of the track's route log; a final "\r\n" is dropped.
void SendSelectionLogToGateway(int track, std::string_view line);

// A message for the track's unit. False when the link is down.
bool SendGatewayBlock34(int track, UnitMessageView message);

// Asks for the track's current position.
void SendGatewayPacket19(int track);

// Renames the gateway's track, here and for everybody. False, and nothing is done, when there is no such track or the
// new name is taken, too long or unfit for a file.
bool SendTrackRename(const std::string& oldName, const std::string& newName);

// Gives it another truck type and sub-territory, here and for everybody.
void SendTrackGroup(int track, uint32_t truckTypeId, uint32_t territoryId);

// Starts the track's source again, or asks the gateway for its position.
void PollTrackByMedium(int track);

// Asks about the unit with this address text.
void SendTrackUnitPacket23(std::string_view address);

// Asks for overlays of a view that no vector map covers; the scale is the view's width in metres.
void SendGatewayPacket31(int32_t south, int32_t west, int32_t north, int32_t east, int32_t scale);

// Asks where the point is; the answer repeats all four values.
void SendGatewayPacket40(uint32_t window, uint16_t item, int32_t latitude, int32_t longitude);

// Asks for the first user's own file on behalf of the second.
void SendGatewayPacket52(std::string_view firstName, std::string_view secondName);

// Passes on a unit message: its unit id from byte 1, its number in byte 10, its text from byte 11.
void SendTrackNoticePacket(UnitMessageView message);

// Polls of units on the IP links. No link to a unit IP server is ever opened, which the operator is told.
void SendZpuIpPoll(int track);
void SendZpuCdpdPoll(int track);

// For a unit that speaks texts over a socket of its own: asks for its position; closes that socket.
void SendUnitQueryLine(int track);
void CloseUnitSocket(int track);
