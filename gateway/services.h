// What the rest of the program sends to the gateway server. Nothing is sent while nobody is logged in.
#pragma once

#include <cstdint>
#include <string_view>

#include "gateway/protocol.h"
#include "model/unit_message.h"

// A packet that the caller has built himself. False when the link is down.
bool SendToServer(PacketType type, const ByteWriter& body);
// The name of a vehicle or user, with which most of them begin.
ByteWriter NameField(std::string_view name);

// A text command such as "Client,LogInRequest,%s"; a longer one is cut.
constexpr size_t kLongestGatewayCommand = 10000;
void SendGatewayCommand(std::string_view text);

// A text for the organisation's other operators. The recipient is a track name, "999" or "9999".
void SendGatewayTextMessage(std::string_view recipient, uint8_t kind, std::string_view text);

// Kinds of texts: a line of the operators' talk; and the two that the receiver shows in a box.
constexpr uint8_t kTalkTextKind = 0, kSuperNotificationKind = 63, kUserNotificationKind = 64;
// By these the stations change the server's files in turns.
constexpr uint8_t kFileTurnKind = 'T';
// The sender follows this vehicle exclusively. To "999": none any more.
constexpr uint8_t kExclusiveTracksKind = 25;

// The same for one user.
void SendGatewayTextMessage53(std::string_view name, uint8_t kind, std::string_view text, std::string_view user);

// A line of the track's route log; a final "\r\n" is dropped.
void SendSelectionLogToGateway(int track, std::string_view line);

// A message for the track's unit. False when the link is down.
bool SendGatewayBlock34(int track, UnitMessageView message);

// Tells the server how the operator has set up a track of its own: its symbol and colour, and that he has activated it.
// What he has deactivated is his own view, and others go on watching it.
void SendTrackSetup(int track);

// Asks for the track's current position.
void SendGatewayPacket19(int track);

// Asks about the unit with this address text.
void SendTrackUnitPacket23(std::string_view address);

// Asks where the point is; the answer repeats all four values.
void SendGatewayPacket40(uint32_t window, uint16_t item, int32_t latitude, int32_t longitude);

// Asks for the first user's own file on behalf of the second.
void SendGatewayPacket52(std::string_view firstName, std::string_view secondName);

// Passes on a unit message: its unit id from byte 1, its number in byte 10, its text from byte 11.
void SendTrackNoticePacket(UnitMessageView message);

// Asks about the cooling of every unit that is in service.
void RequestCoolingStates();
