// The text under a track's symbol: its name and the live values that the operator has ticked.
#include <algorithm>

#include "base/scan.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/clock.h"

namespace {

// The options as bit numbers within gTrackLabelItems.
enum LabelItem {
    kDriverName = 0,
    kDriverNumber,
    kLine,
    kSpeed,
    kStopTime,
    kSignal,
    kAltitude,
    kStatus,
    kFirstTemperature,
    kFirstOf17Inputs = 15,
    kTrailers = 32,
    kFirstOf8Inputs = 64,
};

// These take a byte each.
constexpr int kOfficeByte = 5, kPassengersByte = 6, kTasksByte = 7;

constexpr int kTextKilometresPerHour = 718;

bool Shows(int item) {
    return gTrackLabelItems[item / 8] >> item % 8 & 1;
}

std::string OfficeOf(const TrackRecord& track) {
    const Territory* territory = FindTerritoryOf(track.territoryId);
    return territory ? std::ranges::find(territory->subTerritories, track.territoryId, &NamedId::id)->name : "";
}

std::string Title(const TrackRecord& track, const TrackActivity& activity) {
    const std::string& name = track.name;
    const bool numbered = gLineDiagramOption && activity.listNumber != 0;
    const bool showsPassengers = gTrackLabelItems[kPassengersByte];
    if (showsPassengers && activity.passengerCount > 0)
        return numbered ? Format("%s (%d)- P(%d)", name, activity.listNumber, activity.passengerCount)
                        : Format("%s - P(%d)", name, activity.passengerCount);
    const bool showsOffice = gTrackLabelItems[kOfficeByte] && !(showsPassengers && numbered);
    if (const std::string office = showsOffice ? OfficeOf(track) : ""; !office.empty()) return office + " - " + name;
    return numbered ? Format("%s (%d)", name, activity.listNumber) : name;
}

std::string SpeedText(double speed) {
    if (gDistanceUnit != 'K') return Format("%.0lf (MPH) ", speed * kMilesPerKilometre);
    if (gHebrew) return Format("%s %.0lf", kHebrewKilometresPerHour, speed);
    return Format("%.0lf %s", speed, LoadResString(kTextKilometresPerHour));
}

void AppendInputs(std::string& text, const TrackActivity& activity) {
    const auto append = [&](int count, int firstItem, const auto& texts) {
        for (int input = 0; input < count; ++input)
            if (Shows(firstItem + input)) text += ", " + texts[2 * input + !(activity.inputStates >> input & 1)].text;
    };
    if (activity.unitModel == 1) append(8, kFirstOf8Inputs, gSwitchTexts1000);
    if (activity.unitModel == 2) append(17, kFirstOf17Inputs, gSwitchTexts);
}

void AppendValues(std::string& text, const TrackActivity& activity) {
    if (Shows(kDriverName) && !activity.driverName.empty()) text += ", " + activity.driverName;
    if (Shows(kDriverNumber)) text += Format(", %d", activity.driverNumber);
    if (Shows(kLine) && !activity.lineName.empty()) text += " - " + activity.lineName;
    for (const std::string* trailer : {&activity.trailer1, &activity.trailer2})
        if (Shows(kTrailers) && !trailer->empty()) text += "-(" + *trailer + ")";
    if (Shows(kStatus)) text += ", ";
    for (int sensor = 0; sensor < kTemperatureSensors; ++sensor) {
        if (!Shows(kFirstTemperature + sensor)) continue;
        const double value = activity.temperatures[sensor].value;
        text += value == kNoTemperature ? ", " : Format(", %.1lf\xB0", value);
    }
    if (Shows(kSpeed)) text += ", " + SpeedText(activity.speed);
    if (Shows(kStopTime) && activity.stopStartTime > 0) {
        const int64_t minutes = (int64_t{CurrentUnixTime()} - activity.stopStartTime) / 60;
        text += Format(" (%d) ", std::max<int64_t>(minutes, 0));
    }
    if (Shows(kSignal)) text += Format(" (%d), ", activity.rssi);
    if (Shows(kAltitude)) text += Format(" %ld ", activity.altitude);
    if (activity.inputsKnown) AppendInputs(text, activity);
}

}  // namespace

bool LabelsShowValues() {
    const auto& items = gTrackLabelItems;
    return items[0] || items[1] || items[2] || items[3] || items[8] || Shows(kTrailers);
}

std::string BuildTrackLabelText(int track) {
    if (!IsTrack(track)) return {};
    const TrackActivity& activity = gTrackActivity[track];
    std::string text = Title(gTracks[track], activity);
    if (LabelsShowValues()) text += ": ";
    if (gTrackLabelItems[kTasksByte] && activity.openTasks > 0) text += Format(" [%d]", activity.openTasks);
    if (LabelsShowValues()) AppendValues(text, activity);
    return text;
}
