// Which messages are alarms, and in what words.
#include "model/options.h"
#include "model/track_tables.h"
#include "unitcomm/messages/message_table.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcommands/inputs/direct_sms.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/terminal/handlers.h"

namespace {

// A missing driver, and the classes of idling that have no name of their own.
bool IsDriverAlarm(const UnitEvent& event) {
    return event.code == kIdleFamily ? event.eventClass > kIdleGoesOn
                                     : event.code == kStillFamily && event.eventClass == kNoDriverLogIn;
}

void RaiseEventAlarm(bool masked, const UnitMessageView& message, int track, const std::string& sender) {
    UnitEvent event = DecodeUnitEvent(message, track);
    const GeoPoint place = masked ? GeoPoint{} : PlaceOrLastKnown(track, event.latitude, event.longitude);
    const auto warn = [&](const std::string& what) { AddEventWarning(sender, what, event.time, place); };
    const bool ofInputs = event.eventClass == kInputsClass, ofDriver = !ofInputs && IsDriverAlarm(event);
    if (ofDriver && event.code == kIdleFamily) event.eventClass = kIdle;

    if (event.type == kWarningEventType) {
        warn(UnitEventText(event, LoadResString));
        if (IsTrack(track)) ForwardWarningBySms(sender + " " + UnitEventText(event, LoadResString));
    } else if (event.unitFault) {
        return;
    } else if (ofInputs) {
        RaiseInputAlarms(event, track, sender, place);
    } else if (IsLockBroken(event)) {
        IsTrack(track) ? RaiseLockAlarm(event, track) : warn(LoadResString(kLockedMovedText));
    } else if (ofDriver) {
        if (gShowSpecialEvents) warn(EventCodeText(event, LoadResString));
    } else if (IsTemperatureAlarm(event)) {
        IsTrack(track) ? ListTemperatureEvent(event, track) : warn(UnitEventText(event, LoadResString));
    }
}

}  // namespace

void RaiseAlarms(int port, const UnitMessageView& message, int track, const std::string& sender) {
    if (IsTrack(track) && IsFromOtherUnit(port, message, track)) return;
    const UnitMessageRow* row = FindUnitMessageRow(port, message, track);
    if (!row || !row->handler) return;
    const bool masked = !IsTrack(track) && port >= 0 && port != kGatewaySource;
    switch (message.type()) {
        case kEmergencyType: return RaiseEmergency(masked, message, track, sender);
        case kLongPinRelayType: return RaiseTerminalAlarms(masked, message, track, sender);
        case kUnitEventType:
        case kWarningEventType: return RaiseEventAlarm(masked, message, track, sender);
    }
}
