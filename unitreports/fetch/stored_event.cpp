// The texts of the events in a unit's log.
#include "unitreports/fetch/stored_event.h"

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "unitcommands/inputs/input_windows.h"
#include "unitreports/events/event_codes.h"

namespace {

constexpr int kEntryToText = 1212, kEntryText = 1213, kExitFromText = 1214, kExitText = 1215, kStillText = 1216,
              kMovingText = 1217, kSpeedingText = 1218;

struct EventName {
    uint8_t code;
    const char* oldForm;
    const char* newForm;  // "%hd" is the number of the stop, "%s" the data
};

constexpr EventName kNames[] = {
    {1, "Entry Warning ", "Entry Warning To: "},
    {3, "Exit Warning ", "Exit Warning From: "},
    {kRouteLeft, "Leave Event ", "Leave Event From: %s "},
    {kRouteRegained, "Return Event ", "Return Event To: %s "},
    {kEarlyArrival, "Early Arrival ", "Early Arrival To (%hd): %s "},
    {8, "OnTime Arrival ", "OnTime Arrival To (%hd): %s "},
    {9, "Arrival Time ", "Arrival Time To (%hd): %s "},
    {10, "Late Arrival ", "Late Arrival To (%hd): %s "},
    {11, "Early Departure ", "Early Departure From (%hd): %s "},
    {12, "OnTime Departure ", "OnTime Departure From (%hd): %s "},
    {13, "Departure Time ", "Departure Time From (%hd): %s "},
    {kLateDeparture, "Late Departure ", "Late Departure From (%hd): %s "},
    {kHaveAntenna, "", "Have Antenna Event "},
    {kLostAntenna, "", "Lost Antenna Event "},
    {kHavePosition, "", "Have Position Event(%s) "},
    {kLostPosition, "", "Lost Position Event(%s) "},
    {kSpeedingEnd, "End Speeding Event ", "End Speeding Event "},
    {kHeat, "", "Hot Event: "},
    {kHeat + 1, "", "Still Hot Event: "},
    {kHeatEnd, "", "End Hot Event: Reached "},
    {kCold, "", "Cold Event: "},
    {kCold + 1, "", "Still Cold Event: "},
    {kColdEnd, "", "End Cold Event: Reached "},
    {kRouteEnd, "End Of Route ", "End Of Route: %s "},
    {kRouteStart, "Start Of Route: ", "Start Of Route: %s "},
    {kHumidity, "", "Humid Event: "},
    {kHumidity + 1, "", "Still Humid Event: "},
    {kHumidityEnd, "", "End Humid Event: Reached "},
    {kDryness, "", "Dry Event: "},
    {kDryness + 1, "", "Still Dry Event: "},
    {kDrynessEnd, "", "End Dry Event: Reached "},
};

std::string InputsText(uint8_t states, StringLoader load) {
    constexpr int kInputsOfLargerUnits = 17;  // whose texts these are
    std::string text;
    for (int input = 0; input < 8; ++input)
        text += (input == 0 ? "" : ", ") + InputText(input, kInputsOfLargerUnits, states >> input & 1, load).text;
    return text;
}

std::string NameFromTable(const StoredEvent& event) {
    const auto name = std::ranges::find(kNames, event.code, &EventName::code);
    if (name == std::end(kNames)) return "";
    if (event.oldForm) return name->oldForm;
    const std::string_view format = name->newForm;
    return format.find("%hd") != format.npos ? Format(format, event.stopNumber, event.data)
                                             : Format(format, event.data);
}

// The old form names no region, so the one at its position stands in.
std::string OldFormText(const StoredEvent& event, StringLoader load) {
    const auto withRegion = [&](const std::string& text, const char* word) {
        const std::string region = AlertRegionNameAt(event.latitude, event.longitude);
        return region.empty() ? text : WithRegion(text, word + region, load);
    };
    switch (event.code) {
        case kRegionEntry: return withRegion(load(kEntryText), "To: ");
        case kRegionExit: return load(kExitText);
        case kSpeeding: return withRegion(load(kSpeedingText), "In: ");
        case kStillFamily: return withRegion(load(event.eventClass == kStill ? kStillText : kMovingText), "In: ");
        case kSpeedingEnd: return withRegion(NameFromTable(event), "In: ");
        default: return NameFromTable(event);
    }
}

std::string StillFamilyText(uint8_t eventClass, StringLoader load) {
    switch (eventClass) {
        case kStill: return load(kStillText);
        case kMoving: return load(kMovingText);
        case kStillRepeat: return "Still Repeat Event ";
        case kStolen: return "Stolen Event ";
        case kNoDriverLogIn: return "No LogIn Event ";
        default: return "";
    }
}

std::string NewFormText(const StoredEvent& event, StringLoader load) {
    if (IsSystemEvent(event)) return Format("System Event:%d(%d,%s) ", event.code, event.eventClass, event.data);
    switch (event.code) {
        case kRegionEntry: return WithRegion(load(kEntryToText), GetAlertDisplayName(event.data), load);
        case kRegionExit: return WithRegion(load(kExitFromText), GetAlertDisplayName(event.data), load);
        case kSpeeding: return load(kSpeedingText);
        case kStillFamily: return StillFamilyText(event.eventClass, load);
        default: return NameFromTable(event);
    }
}

}  // namespace

bool IsSystemEvent(const StoredEvent& event) {
    constexpr uint8_t kCodes[] = {22, kTimeLapse, kUnitOnLine, kUnitOffLine};
    return !event.oldForm && event.eventClass != kInputsClass && std::ranges::count(kCodes, event.code) > 0;
}

std::string StoredEventText(const StoredEvent& event, StringLoader load) {
    if (event.eventClass == kInputsClass) return InputsText(event.code, load);
    if (event.oldForm) return OldFormText(event, load);
    const bool withReading =
        event.eventClass == kTemperatureClass && (event.code < kHumidity || event.code > kDrynessEnd);
    return NewFormText(event, load) + (withReading ? event.data : "");
}
