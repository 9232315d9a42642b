// The texts that drivers send from their terminals: for the operator to read, or of a kind that asks for more.
#include <utility>

#include "alerts/regions/map.h"
#include "alerts/regions/regions.h"
#include "alerts/regions/sets.h"
#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "mapobjects/objects/client_objects.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitcommands/texts/text_lists.h"
#include "unitreports/register.h"

namespace {

// DriverMessage::code; any other is a plain message.
enum DriverMessageKind : uint8_t {
    kTextForVehicle = 1,
    kCustomerCheck = 2,
    kTerminalCheck = 3,
    kRegionRequest = 7,
    kArrival = 8,
    kPointRequest = 9,
    kAirTimeNotice = 200,
};

constexpr size_t kFreeTextLength = 84;
constexpr size_t kNumber = 64;  // of the vehicle, customer or terminal that the text names
constexpr char kWithoutHeading = 'M';
constexpr char kInputNotice[] = "6 Input events";  // no driver types this: some units send it by themselves

// 11 kind; 12 text[40]; 52 time, 0 without a position; 56 latitude; 60 longitude; 68 f64 value; 76 f64 speed.
DriverMessage DecodeDriverMessage(const UnitMessageView& report, int track) {
    return {.track = track,
            .code = report.u8(11),
            .text = report.text(12, 40),
            .time = report.u32(52),
            .latitude = report.i32(56),
            .longitude = report.i32(60),
            .value = ReportedReal(report, 68),
            .speed = ReportedReal(report, 76)};
}

bool GiveToMessagesPlugin(const DriverMessage& message) {
    const PluginRecord* plugin = FindPlugin("MessagesDll");
    if (!plugin || !plugin->deliverMessage) return false;
    TrackActivity& activity = gTrackActivity[message.track];
    ++activity.driverMessageCount;
    plugin->deliverMessage(Format("DriverMessages,%s,%ld,%ld,%ld,%ld,%s,%ld,%s,%d,%s", gTracks[message.track].name,
                                  message.time, message.latitude, message.longitude, activity.driverNumber,
                                  activity.driverName, activity.driverMessageCount, ConvertToDisplayOrder(message.text),
                                  message.code, activity.routeName)
                               .c_str());
    SoundDriverText(0);
    return true;
}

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

// Passes the text on to the gateway's track that has this number as its name.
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

// Makes the region that the driver stands in the current one; null when there is none.
const AlertRegion* SelectAlertRegionAt(GeoPoint driver) {
    const AlertRegion* region = AlertRegionAt(driver.lat, driver.lon);
    if (region) gCurrentAlertRegion = region->Name();
    return region;
}

void SelectCustomer(const DriverMessage& message, const std::string& number) {
    if (!SelectAlertRegionAt(PlaceOf(message)) && FindAlertRegionByName(number)) gCurrentAlertRegion = number;
}

// The driver says at which customer or terminal he stands. When the regions say otherwise, he and the operator are
// told.
void CheckDriversPlace(const DriverMessage& message, int32_t placeNumber) {
    const char* place = message.code == kCustomerCheck ? "Customer" : "Terminal";
    const auto refuse = [&](const std::string& forDriver, const std::string& forOperator) {
        AnswerWrongPlace(message.track, forDriver);
        if (!gHidePopups)
            OpenKtzMessageBox(Format("Message from ID:%s... %s", gTracks[message.track].name, forOperator));
    };
    const GeoPoint driver = PlaceOf(message);
    const AlertRegion* region = SelectAlertRegionAt(driver);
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
    WhenChosenSetIsHere([name, place = PlaceOf(message)] {
        if (FindAlertRegionByName(name) || name == kLockRegionName)
            return PostIncomingMessage("Alert Name already  in use !!!", kTransientMessage);
        if (const std::string objection = ObjectionToRegionName(name); !objection.empty())
            return PostIncomingMessage(name + ": " + objection, kTransientMessage);
        AddAlertRegion(MakeAlertRegion(name, 'C', CirclePoints(place, kRequestedRadius)));
    });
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

void HandleFreeTextMessage(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track)) return;
    const DriverMessage message = DecodeDriverMessage(report, track);
    if (FindTextNoCase(message.text, kInputNotice) != std::string::npos)
        return AppendLogLine(TrackLogWindow(track), Format("\r\n%u: (%u) %s %s", ++gLoggedMessageCount, kFreeTextType,
                                                           gTracks[track].name, message.text));
    const int32_t number = report.i32(kNumber);
    if (message.code == kTextForVehicle) return RelayToVehicle(message, number);
    if (GiveToMessagesPlugin(message)) return;
    // A station that nobody sits at leaves the messages to the others.
    if (!gOrgMessagingMode && IsServerOperator()) return;

    // An organisation with a message service of its own knows no further kinds.
    const uint8_t kind = gOrgMessagingMode ? 0 : message.code;
    if (kind == kAirTimeNotice) return NoteAirTime(message);
    if (kind == kCustomerCheck || kind == kTerminalCheck) CheckDriversPlace(message, number);
    if (kind == kArrival) SelectCustomer(message, std::to_string(number));
    TakeDriverText(message.track, message.time, ConvertToDisplayOrder(message.text));
    if (!gOrgMessagingMode) RelayFreeTextToClients(report, track);
    if (message.time != 0) {
        NoteUnitHeard(track);
        UpdateTrackPosition(track, message.latitude, message.longitude, message.time,
                            message.speed * kKmhPerMetrePerSecond);
    }
    if (IsTrack(track)) ReportStatusBMToDb(message, kWithoutHeading);
    if (kind == kRegionRequest) AddRequestedRegion(message);
    if (kind == kPointRequest) AddRequestedPoint(message);
}

}  // namespace

void RegisterDriverMessages() {
    SetUnitMessageHandler(kFreeTextType, kFreeTextLength, HandleFreeTextMessage);
}
