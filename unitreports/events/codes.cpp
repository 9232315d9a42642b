// What each event code is called, and what it does: regions, speeding, standing, idling and the antenna.
#include <utility>

#include "alerts/events/popups.h"
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/window.h"
#include "routes/schedules/route_alerts.h"
#include "shell/view/main_map.h"
#include "shell/windows/traffic_log.h"
#include "tracks/position.h"
#include "unitreports/events/event_codes.h"

namespace {

// "High speed ... km/h", and "End of speeding ... km/h" without and with "... minutes".
constexpr char kHebrewSpeeding[] = "\xEE\xE4\xE9\xF8\xE5\xFA \xE2\xE1\xE5\xE4\xE4 %.0lf \xF7\xEE''\xF9";
constexpr char kHebrewSpeedingEnd[] = "\xF1\xE9\xE5\xED \xEE\xE4\xE9\xF8\xE5\xFA %.0lf \xF7\xEE''\xF9";
constexpr char kHebrewSpeedingEndAfter[] =
    "\xF1\xE9\xE5\xED \xEE\xE4\xE9\xF8\xE5\xFA  %.0lf \xF7\xEE''\xF9 %ld \xE3\xF7\xE5\xFA";

constexpr int kAnyClass = -1;

// What follows the text, or fills its format.
enum class Detail { None, StopNumber, Data, RegionAround };

struct EventName {
    uint8_t code;
    int eventClass;
    int textId;  // in the string table; 0 takes `text`
    const char* text = "";
    Detail detail = Detail::None;
};

// The first row that fits is taken.
constexpr EventName kNames[] = {
    {1, kAnyClass, 0, "Entry Warning To: "},
    {kRegionEntry, kAnyClass, kEntryEvent},
    {3, kAnyClass, 0, "Exit Warning From: "},
    {kRegionExit, kAnyClass, kExitEvent},
    {kRouteLeft, kAnyClass, 0, "Leave Event From: "},
    {kRouteRegained, kAnyClass, 0, "Return Event To: "},
    {kEarlyArrival, kAnyClass, 0, "Early Arrival At: (%hd) ", Detail::StopNumber},
    {8, kAnyClass, 0, "On Time Arrival At: (%hd) ", Detail::StopNumber},
    {9, kAnyClass, 0, "Arrival Time At: (%hd) ", Detail::StopNumber},
    {10, kAnyClass, 0, "Late Arrival At: (%hd) ", Detail::StopNumber},
    {11, kAnyClass, 0, "Early Departure At: (%hd) ", Detail::StopNumber},
    {12, kAnyClass, 0, "On Time Departure At: (%hd) ", Detail::StopNumber},
    {13, kAnyClass, 0, "Departure Time At: (%hd) ", Detail::StopNumber},
    {kLateDeparture, kAnyClass, 0, "Late Departure At: (%hd) ", Detail::StopNumber},
    {kSpeeding, kAnyClass, 1218, "", Detail::RegionAround},
    {kStillFamily, kStill, 1216, "", Detail::RegionAround},
    {kStillFamily, kMoving, 1217, "", Detail::RegionAround},
    {kStillFamily, kStillRepeat, 0, "Still Repeat Event ", Detail::RegionAround},
    {kStillFamily, kStolen, 0, "Stolen Event ", Detail::RegionAround},
    {kStillFamily, kNoDriverLogIn, 1250, "", Detail::RegionAround},
    {kStillFamily, kAnyClass, 0, "", Detail::RegionAround},
    {kHaveAntenna, kAnyClass, 0, "Have Antenna Event "},
    {kLostAntenna, kAnyClass, 0, "Lost Antenna Event "},
    {kSpeedingEnd, kAnyClass, 0, "End Speeding Event ", Detail::RegionAround},
    {kHeat, kAnyClass, 1285},
    {kHeat + 1, kAnyClass, 1286},  // each excursion has a start, a "goes on" and an end
    {kHeatEnd, kAnyClass, 1287},
    {kCold, kAnyClass, 1294},
    {kCold + 1, kAnyClass, 1295},
    {kColdEnd, kAnyClass, 1296},
    {kUnitOnLine, kLineClass, 0, "On Line Event RSSI: %s ", Detail::Data},
    {kUnitOffLine, kLineClass, 0, "Off Line Event RSSI: %s ", Detail::Data},
    {kRouteEnd, kAnyClass, 0, "End Of Route: "},
    {kIdleFamily, kIdle, 1251},
    {kIdleFamily, kIdleEnd, 1252},
    {kIdleFamily, kIdleGoesOn, 1351},
    {kIdleFamily, kAnyClass, 0, "", Detail::RegionAround},
    {kRouteStart, kAnyClass, 0, "Start Of Route: "},
    {kHumidity, kAnyClass, 1288},
    {kHumidity + 1, kAnyClass, 1289},
    {kHumidityEnd, kAnyClass, 1290},
    {kDryness, kAnyClass, 1291},
    {kDryness + 1, kAnyClass, 1292},
    {kDrynessEnd, kAnyClass, 1293},
};

void TellPluginsAndLog(int track, const std::string& line) {
    if (gPluginTable.empty()) return;
    AppendLogLine(TrackLogWindow(track), "\r\n" + line + "\r\n");  // what the event is called follows
    SendToPlugins(line);
}

void EnterRegion(const UnitEvent& event, int track) {
    const std::string name = gTracks[track].name;
    RecordUnitEvent(event, track, EventKind::Entry,
                    LoadPassedOnString(kEntryEvent) + " " + GetAlertDisplayName(event.data));
    TellPluginsAndLog(track, Format("Entry Event To:%s,%s", event.data, name));
}

void RecordExit(const UnitEvent& event, int track) {
    RecordUnitEvent(event, track, EventKind::Exit,
                    LoadPassedOnString(kExitEvent) + " " + GetAlertDisplayName(event.data));
}

void ExitRegion(const UnitEvent& event, int track) {
    if (!IsLockBroken(event)) RecordExit(event, track);
    TellPluginsAndLog(track, Format("Exit Event From:%s,%s", GetAlertDisplayName(event.data), gTracks[track].name));
}

double KilometresPerHour(const UnitEvent& event) {
    return event.speed * kKmhPerMetrePerSecond;
}

// The whole part; a hair is added for a speed that was whole before it became metres per second.
int64_t MilesPerHour(const UnitEvent& event) {
    return int64_t(KilometresPerHour(event) * kMilesPerKilometre + 1e-6);
}

void StartSpeeding(const UnitEvent& event, int track) {
    if (TakeAsLatest(track, ReportTopic::Speeding, event.time))
        gTrackActivity[track].speedingSince = int32_t(event.time);
    RecordUnitEvent(event, track, EventKind::Speeding,
                    gHebrew ? Format(kHebrewSpeeding, KilometresPerHour(event))
                            : Format("%s %ld MPH", LoadPassedOnString(kSpeedingEvent), MilesPerHour(event)));
}

void EndSpeeding(const UnitEvent& event, int track) {
    const bool isLatest = TakeAsLatest(track, ReportTopic::Speeding, event.time);
    const int32_t since = isLatest ? std::exchange(gTrackActivity[track].speedingSince, -1) : -1;
    const bool isKnown = since != 0 && since != -1;
    const int64_t minutes = (int64_t{event.time} - uint32_t(since)) / 60;
    RecordUnitEvent(
        event, track, EventKind::SpeedingEnd,
        gHebrew   ? Format(isKnown ? kHebrewSpeedingEndAfter : kHebrewSpeedingEnd, KilometresPerHour(event), minutes)
        : isKnown ? Format("End speeding %ld MPH %ld minutes", MilesPerHour(event), minutes)
                  : Format("End Speeding %ld", MilesPerHour(event)));
}

void NoteStanding(const UnitEvent& event, int track) {
    if (event.eventClass > kNoDriverLogIn || event.eventClass == kStillRepeat) return;
    if (TakeAsLatest(track, ReportTopic::Standing, event.time))
        gTrackActivity[track].stopStartTime = event.eventClass == kStill ? event.time : 0;
    RedrawTracks();
    if (event.eventClass == kStill) SendToPlugins("Still Event From:" + gTracks[track].name);
    if (event.eventClass == kMoving) SendToPlugins("Moving Event From:" + gTracks[track].name);
}

void NoteIdling(const UnitEvent& event, int track) {
    switch (event.eventClass) {
        case kIdle: return RecordUnitEvent(event, track, EventKind::Idle, LoadPassedOnString(kIdleEvent));
        case kIdleGoesOn:
            return RecordUnitEvent(event, track, EventKind::IdleGoesOn, LoadPassedOnString(kIdleGoesOnEvent));
        case kIdleEnd:
            if (IsRouteOperator() && TakeAsLatest(track, ReportTopic::Idling, event.time))
                WithdrawRouteAlert(track, kIdlingAlert);
            return RecordUnitEvent(event, track, EventKind::IdleEnd, LoadPassedOnString(kIdleEndEvent));
    }
}

}  // namespace

bool IsLockBroken(const UnitEvent& event) {
    return event.eventClass != kInputsClass && event.code == kRegionExit && event.data == kLockRegionName;
}

void RaiseLockAlarm(const UnitEvent& event, int track) {
    RecordExit(event, track);
    const HWND popup = ShowAlertPopup(track, "ALARMWATCH", {"emergency.wav", true}, {event.latitude, event.longitude});
    SetWindowText(popup, LoadResString(kLockedMovedText));
}

std::string WithRegion(const std::string& text, const std::string& region, StringLoader load) {
    const bool apart = load == LoadResString && !text.empty() && !text.ends_with(' ');
    return text + (apart ? " " : "") + region;
}

std::string EventCodeText(const UnitEvent& event, StringLoader load) {
    const auto name = std::ranges::find_if(kNames, [&](const EventName& row) {
        return row.code == event.code && (row.eventClass == kAnyClass || row.eventClass == event.eventClass);
    });
    if (name == std::end(kNames)) return {};
    const std::string text = name->textId != 0 ? load(name->textId) : name->text;
    if (name->detail == Detail::Data) return Format(text, event.data);
    // The events at a stop have the high byte of its number in the place of the speed.
    if (name->detail == Detail::StopNumber)
        return Format(text, int16_t(uint8_t(int32_t(event.speed)) << 8 | event.auxiliary));
    const std::string region =
        name->detail == Detail::RegionAround ? AlertRegionNameAt(event.latitude, event.longitude) : "";
    return region.empty() ? text : WithRegion(text, "In: " + region, load);
}

void ActOnEventCode(const UnitEvent& event, int track) {
    switch (event.code) {
        case kRegionEntry: return EnterRegion(event, track);
        case kRegionExit: return ExitRegion(event, track);
        case kSpeeding: return StartSpeeding(event, track);
        case kSpeedingEnd: return EndSpeeding(event, track);
        case kStillFamily: return NoteStanding(event, track);
        case kIdleFamily: return NoteIdling(event, track);
        case kHaveAntenna:
            return RecordUnitEvent(event, track, EventKind::HaveAntenna, LoadPassedOnString(kHaveAntennaEvent));
        case kLostAntenna:
            return RecordUnitEvent(event, track, EventKind::LostAntenna, LoadPassedOnString(kLostAntennaEvent));
    }
}
