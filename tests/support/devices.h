// What receivers, modems and radios put on their lines, written apart from the code that reads it.
#pragma once

#include <string>

#include "model/track_types.h"
#include "platform/socket.h"
#include "tests/support/unit.h"

// A track of kind 'D' that is not active yet. Also opens the gates that the log-in opens.
int AddLinkedUnit(const std::string& name, char link, const std::string& address = "");
// Starts the own vehicle from its window on the one port that has a receiver.
int StartOwnReceiver();
// Lets all that is being said to the devices, such as their start-up commands, come to its end.
void EndDialogues();
// Sends the bytes and lets the program read them.
void Hear(SerialDevice& device, std::string_view bytes);

// Connects the program to a satellite station from its window, with the account "acme" and "pw". Returns the station's
// end.
SOCKET ConnectSatelliteStation();

// '$', the text, its checksum and the line end.
std::string NmeaSentence(const std::string& text);
// For a position north and east.
std::string NmeaRmc(const PositionFix& fix);
std::string MagellanPacket(uint32_t time, int32_t latitude, int32_t longitude);  // in 1/10,000,000 degree

template <class... Values>
std::string BigEndianBytes(Values... values) {
    std::string bytes;
    (bytes.append(std::reverse_iterator(reinterpret_cast<const char*>(&values + 1)),
                  std::reverse_iterator(reinterpret_cast<const char*>(&values))),
     ...);
    return bytes;
}
std::string TsipPacket(uint8_t id, std::string_view data = {});
std::string TsipTime(int week, float timeOfWeek, float leapSeconds = 18);
std::string TsipPosition(double latitudeDegrees, double longitudeDegrees, float timeOfWeek);

// A message of the binary base receiver. `whole` has its length; the header and the last word are filled in.
std::string BaseReceiverMessage(uint16_t id, UnitMessage whole);

// The digits of an SMS-DELIVER behind the field of a centre. `length` is the user-data length.
std::string SmsDeliver(const std::string& sender, UnitMessageView data, int coding, size_t length);
inline std::string SmsDeliver(const std::string& sender, UnitMessageView data) {
    return SmsDeliver(sender, data, 4, data.size());
}

// A link transfer of a MAP27 radio with a message of the network in it.
std::string Map27Transfer(uint8_t number, std::string_view networkMessage);
// Such a message with data from the radio 5;300.
std::string Map27UnitData(UnitMessageView data);
