// Texts for other vehicles, checks of the place, and regions and points that a driver asks for.
#include "unitreports/terminal/driver_requests.h"

#include <utility>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/objects/client_objects.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr double kRequestedRadius = 250;  // metres
constexpr size_t kTextOffset = 11;

// Both texts end in a time on the display and four numbers for the terminal's buzzer.
void PutSignals(UnitMessage& text, std::array<uint16_t, 4> signals) {
    size_t at = text.size() - sizeof signals;
    for (const uint16_t signal : signals) PutField<uint16_t>(text, std::exchange(at, at + sizeof signal), signal);
}

void AnswerWrongPlace(int track, const std::string& reason) {
    constexpr size_t kLength = 134, kLineRoom = 38, kSeconds = 125;
    UnitMessage reply = BlankUnitMessage(kDisplayTextType, kLength);
    reply[10] = NextUnitMessageNumber();
    PutBytes(reply, kTextOffset, "       Error in Message!!!!!!");
    PutBytes(reply, kTextOffset + kLineRoom, reason.substr(0, kLineRoom - 1));
    reply[kSeconds] = 10;
    PutSignals(reply, {4000, 250, 0, 200});
    SendToUnit(track, reply);
}

// A driver who has no position now is where he was last; {0, 0} for one who has never had any.
GeoPoint PlaceOf(const DriverMessage& message) {
    const bool hasPosition = message.time != 0;
    return PlaceOrLastKnown(message.track, hasPosition ? message.latitude : 0, hasPosition ? message.longitude : 0);
}

// Empty also when there is no place to put it at.
std::string RequestedName(const DriverMessage& message) {
    const size_t mark = message.text.find('#');
    return mark == message.text.npos || PlaceOf(message) == GeoPoint{} ? "" : message.text.substr(mark + 1);
}

}  // namespace

void RelayToVehicle(const DriverMessage& message, int32_t vehicleNumber) {
    constexpr size_t kLength = 52, kLongestText = 30, kSeconds = 42, kKind = 43;
    int receiver = FindTrackByName(Format("%02ld", vehicleNumber), kGatewayTrack);
    if (receiver < 0) receiver = FindTrackByName(Format("%ld", vehicleNumber), kGatewayTrack);
    if (receiver < 0) return;
    const std::string sender = " <-" + gTracks[message.track].name;
    UnitMessage text = BlankUnitMessage(kFreeTextType, kLength);
    text[10] = NextUnitMessageNumber();
    PutBytes(text, kTextOffset, message.text.substr(0, kLongestText - sender.size()) + sender);
    text[kSeconds] = 20;
    text[kKind] = kTextForVehicle;
    PutSignals(text, {4000, 50, 1000, 50});
    SendToUnit(receiver, text);
}

void CheckDriversPlace(const DriverMessage& message, int32_t placeNumber) {
    const char* place = message.code == kCustomerCheck ? "Customer" : "Terminal";
    const auto refuse = [&](const std::string& forDriver, const std::string& forOperator) {
        AnswerWrongPlace(message.track, forDriver);
        if (!gHidePopups)
            OpenKtzMessageBox(Format("Message from ID:%s... %s", gTracks[message.track].name, forOperator));
    };
    const GeoPoint driver = PlaceOf(message);
    const AlertRegion* region = AlertRegionAt(driver.lat, driver.lon);
    if (!region) return refuse(Format("No %s in your location...", place), Format("No %s in that location", place));
    const std::string here = region->Name(), told = std::to_string(placeNumber);
    const AlertRegion* named = FindAlertRegionByName(told);
    if (!named) return refuse(Format("No %s by that name...", place), Format("No %s by that name", place));
    if (IsInAlertRegion(*named, driver.lat, driver.lon)) return;  // others may lie around it
    if (int32_t number = 0; Scan(here, "%ld", number) != 1 || number != placeNumber)
        refuse(Format("You are in %s NOT in %s!!!", here, told),
               Format("%s name is %s    NOT %s!!!!!", place, here, told));
}

void AddRequestedRegion(const DriverMessage& message) {
    const std::string name = RequestedName(message).substr(0, kMaxRegionName);
    if (name.empty()) return;
    if (FindAlertRegionByName(name) || name == kLockRegionName)
        return PostIncomingMessage("Alert Name already  in use !!!", kTransientMessage);
    if (const std::string objection = ObjectionToRegionName(name); !objection.empty())
        return PostIncomingMessage(name + ": " + objection, kTransientMessage);
    AddAlertRegion(MakeAlertRegion(name, 'C', CirclePoints(PlaceOf(message), kRequestedRadius)));
}

void AddRequestedPoint(const DriverMessage& message) {
    if (const std::string label = RequestedName(message); !label.empty())
        AddMessagePointToClientDb(PlaceOf(message), label);
}

void NoteAirTime(const DriverMessage& message) {
    const std::string line = Format("%s->%s   ID->%s. !!!!!!!!", gTracks[message.track].name,
                                    FormatDate(TimeOrNow(message.time)), message.text);
    if (!gHidePopups) PostIncomingMessage(line, MB_ICONEXCLAMATION);
    AppendTextLine("AirTime.txt", line);
}
