// The driver has pressed the emergency button.
#include <utility>

#include "alerts/events/unit_events.h"
#include "base/scan.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "shell/windows/traffic_log.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/register.h"

namespace {

constexpr char kHebrewTitle[] = "\xE4\xE5\xE3\xF2\xFA \xE7\xE9\xF8\xE5\xED";

struct Emergency {
    uint32_t time;  // 0: the unit does not know it
    GeoPoint position;
    bool positionValid;
    int8_t reason;  // above 0: no alarm
    uint8_t speedKmh;
    uint8_t heading;
    uint32_t value;
};

// 10 time; 14 status[3]; 17 reason; 18 latitude; 22 longitude; and in the longer forms 26 km/h; 27 heading; 28 value.
Emergency DecodeEmergency(const UnitMessageView& message, int track) {
    constexpr uint8_t kPositionInvalid = 0x80;
    return {.time = message.u32(10),
            .position = UnmaskedPosition(message, 18, track),
            .positionValid = message.u32(10) != 0 && !(message.u8(16) & kPositionInvalid),
            .reason = message.i8(17),
            .speedKmh = message.u8(26),
            .heading = message.u8(27),
            .value = message.u32(28)};
}

void TellMessagesPlugin(const Emergency& emergency, int track) {
    const PluginRecord* plugin = FindPlugin("MessagesDll");
    if (!plugin || !plugin->deliverMessage) return;
    TrackActivity& activity = gTrackActivity[track];
    ++activity.driverMessageCount;
    plugin->deliverMessage(Format("EmergencyMessages,%s,%ld,%ld,%ld,%ld,%s,%ld,%s", gTracks[track].name, emergency.time,
                                  emergency.position.lat, emergency.position.lon, activity.driverNumber,
                                  activity.driverName, activity.driverMessageCount,
                                  gHebrew ? kHebrewTitle : "Emergency Message")
                               .c_str());
}

void HandleEmergencyReport(int port, const UnitMessageView& message, int track) {
    if (IsFromOtherUnit(port, message, track)) return;
    const Emergency emergency = DecodeEmergency(message, track);
    const auto [latitude, longitude] = emergency.position;
    TellMessagesPlugin(emergency, track);
    if (!IsTrack(track)) return;
    if (std::exchange(gTrackActivity[track].emergencyText, false)) InvalidateTrackList();
    if (emergency.reason > 0) return;

    if (message.size() > 27) gTrackActivity[track].emergencyCount = emergency.heading;
    if (emergency.time != 0) {
        NoteUnitHeard(track);
        AppendLogLine(TrackLogWindow(track), Format(" Reason:%ld", emergency.reason));
    }
    if (emergency.positionValid) UpdateTrackPosition(track, latitude, longitude, emergency.time, emergency.speedKmh);
    RelayEmergencyToClients(track, latitude, longitude, emergency.time, emergency.heading * 2, emergency.value);
    if (IsTrack(track))
        ReportMdtEmergencyToDb(track, latitude, longitude, emergency.time, emergency.heading * 2, emergency.value);
}

}  // namespace

// For a time or a place that the unit does not know, the operator gets the best there is: now, and the last fix.
void RaiseEmergency(bool masked, const UnitMessageView& message, int track, const std::string& sender) {
    const Emergency emergency = DecodeEmergency(message, track);
    if (emergency.reason > 0 || gUserLevel == kServerLevel) return;
    const GeoPoint last = PlaceOrLastKnown(track, 0, 0);
    const GeoPoint place = masked                                          ? GeoPoint{}
                           : emergency.positionValid || last == GeoPoint{} ? emergency.position
                                                                           : last;
    if (gOrgMessagingMode) return ShowUnitEmergencyWindow(sender, place, TimeOrNow(emergency.time));
    RecordEventMessage(gEventMessageLogOff ? -1 : track, sender, LoadPassedOnString(kEmergencyEvent), emergency.time,
                       place, EventKind::Emergency, kEmergencySound);
}

void RegisterEmergencyReport() {
    SetUnitMessageHandler(kEmergencyType, 26, HandleEmergencyReport);
}
