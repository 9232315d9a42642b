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

// A text for the organisation's other stations, about a vehicle, which is then its recipient, or about all.
void SendGatewayTextMessage(std::string_view recipient, uint8_t kind, std::string_view text);
inline constexpr char kEveryStation[] = "999";
inline constexpr char kServerItself[] = "9999";  // takes notifications

// What the text is about. requests/server/operator_texts.cpp receives them; those without a row there are for others.
enum TextKind : uint8_t {
    kTalkTextKind = 0,          // a line of the operators' talk
    kExclusiveTracksKind = 25,  // the sender follows this vehicle exclusively; to every station: none any more
    kDriverKind = '#',
    kLineNameKind = '*',
    kSelectionKind = '+',  // the route that a driver has chosen; the next has its stops
    kStopsKind = '/',
    kResponseTextKind = '0',
    kAcknowledgedNumberKind = '1',
    kTripStatusKind = '2',
    kNotificationKind = '4',
    kCoolingLimitsKind = '5',
    kRegionEventKind = '7',
    kRoutesChangedKind = '8',
    kRouteAlertKind = '<',  // an alert of the schedule; the next two say by its code what became of it
    kAlertHandledKind = '=',
    kAlertFinishedKind = '>',
    kSuperNotificationKind = '?',  // the receiver shows these two in a box
    kUserNotificationKind = '@',
    kStatusColoursKind = 'A',
    kManualStatusKind = 'B',
    kLateDepartureKind = 'E',     // how late a vehicle has left
    kWaitingKind = 'F',           // the time of a departure that is waited for, at its stop ...
    kElsewhereKind = 'G',         // ... or from another line
    kPlannedDepartureKind = 'H',  // "-1:-": none
    kAssignedRouteKind = 'I',     // and its planned start
    kAnnouncedKind = 'J',         // the route that is offered to the vehicle
    kDepartureAlertKind = 'L',    // for the window of departures
    kFileTurnKind = 'T',          // by these the stations change the server's files in turns
};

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
