// The driver has pressed the emergency button; and the alarms of units that have no track to take them.
#include "unitreports/events/emergency.h"

#include <utility>

#include "alerts/events/unit_events.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/sound.h"
#include "shell/windows/traffic_log.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/message_table.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/register.h"
#include "unitreports/terminal/relay_text.h"

namespace {

constexpr int kEmergencyText = 1359;
constexpr char kHebrewTitle[] = "\xE4\xE5\xE3\xF2\xFA \xE7\xE9\xF8\xE5\xED";

struct Emergency {
    uint32_t time;  // 0: the unit does not know it
    GeoPoint position;
    bool positionValid;
    int8_t reason;  // above 0: no alarm
    std::optional<double> speedKmh;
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
            .speedKmh = message.size() > 26 ? std::optional<double>(message.u8(26)) : std::nullopt,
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

// Played once, it would leave silence behind where another alarm is still waiting.
void SoundEmergency() {
    if (gSoundOn) sndPlaySound("emergency.wav", GetSoundLog().looping.empty() ? SND_ASYNC : SND_ASYNC | SND_LOOP);
}

// For a time or a place that the unit does not know, the operator gets the best there is: now, and the last fix.
void AlarmOperator(const Emergency& emergency, int track) {
    const uint32_t time = TimeOrNow(emergency.time);
    const PositionFix last = gTrackActivity[track].CurrentFix();
    const GeoPoint place =
        emergency.positionValid || last.IsNull() ? emergency.position : GeoPoint{last.latitude, last.longitude};
    const bool recorded = EmergencyOptions() & kEventRecorded, alerts = EmergencyOptions() & kEventAlerts;

    if (gOrgMessagingMode)
        ShowUnitEmergencyWindow(track, place.lat, place.lon, time);
    else if (recorded && !gEventMessageLogOff)
        RecordEventMessage(LoadPassedOnString(kEmergencyText), time, place.lat, place.lon, track, alerts,
                           kEmergencyEventKind);

    if (gOrgMessagingMode || (recorded && alerts)) SoundEmergency();
    for (int beep = 0; beep < 2 && gSoundOn && recorded && alerts; ++beep) MessageBeep();
}

void HandleEmergencyReport(int port, const UnitMessageView& message, int track) {
    if (IsFromOtherUnit(port, message, track)) return;
    const Emergency emergency = DecodeEmergency(message, track);
    const auto [latitude, longitude] = emergency.position;
    const std::string name = gTracks[track].name;
    TellMessagesPlugin(emergency, track);
    if (!IsTrack(track)) return RaiseUnservedAlarm(port, message, name);
    if (std::exchange(gTrackActivity[track].emergencyText, false)) InvalidateTrackList();
    if (emergency.reason > 0) return;

    if (message.size() > 27) gTrackActivity[track].emergencyCount = emergency.heading;
    if (emergency.time != 0) {
        NoteUnitHeard(track);
        AppendLogLine(TrackLogWindow(track), Format(" Reason:%ld", emergency.reason));
    }
    if (gUserLevel != kServerLevel) AlarmOperator(emergency, track);
    if (emergency.positionValid) UpdateTrackPosition(track, latitude, longitude, emergency.time, emergency.speedKmh);
    RelayEmergencyToClients(track, latitude, longitude, emergency.time, emergency.heading * 2, emergency.value);
    if (IsTrack(track))
        ReportMdtEmergencyToDb(track, latitude, longitude, emergency.time, emergency.heading * 2, emergency.value);
}

}  // namespace

void RaiseUnservedAlarm(int port, const UnitMessageView& message, const std::string& sender) {
    const UnitMessageRow* row = FindUnitMessageRow(port, message, -1);
    if (!row || !row->handler) return;
    const auto raise = [&](const std::string& what, uint32_t time, GeoPoint place) {
        if (port != kGatewaySource) place = {};  // it may be masked, and only a track knows the mask
        AddEventWarning(sender, what, time, place);
        SoundAlarm("alert.wav");
    };
    if (message.type() == kEmergencyType) {
        const Emergency emergency = DecodeEmergency(message, -1);
        if (emergency.reason > 0 || gUserLevel == kServerLevel) return;
        raise(row->logWord, emergency.time, emergency.positionValid ? emergency.position : GeoPoint{});
        SoundEmergency();
    } else if (message.type() == kLongPinRelayType) {
        const std::optional<RelayText> text = ReadRelayText(message, -1);
        if (!text || FindTextNoCase(text->text, kTerminalEmergency) == std::string::npos) return;
        raise(LoadResString(kEmergencyText), text->time, {text->latitude, text->longitude});
        SoundEmergency();
    } else if (message.type() == kWarningEventType || message.type() == kUnitEventType) {
        const UnitEvent event = DecodeUnitEvent(message, -1);
        const GeoPoint place{event.latitude, event.longitude};
        if (event.type == kWarningEventType)
            raise(ShownUnitEventText(event), event.time, place);
        else if (IsLockBroken(event))
            raise(LoadResString(kLockedMovedText), event.time, place);
        else if (const std::string inputs = AlarmingInputsText(event.inputs); !event.unitFault && !inputs.empty())
            raise(inputs, event.time, place);
    }
}

void RegisterEmergencyReport() {
    SetUnitMessageHandler(kEmergencyType, 26, HandleEmergencyReport);
}
