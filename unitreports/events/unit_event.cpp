// The road that every event takes: from its bytes to the track's position, through what its code does, to the clients.
#include "alerts/events/unit_events.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/report_time.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "routes/route_progress.h"
#include "shell/windows/traffic_log.h"
#include "tracks/position.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/register.h"

namespace {

constexpr size_t kShortEventLength = 48;
constexpr int kMovingCode = 99;  // as a track's last event

// The short form has the states in the place of the code, and nothing in bytes 14 to 19. So may the long one of a unit
// with 17 inputs whose last active one has gone off.
InputChanges DecodeInputs(const UnitMessageView& message, int track) {
    const bool ofLargerUnit = IsTrack(track) && gTrackActivity[track].unitModel > 1 && message.u8(11) == 0;
    if (!ofLargerUnit && message.u8(14) == 0 && message.u32(15) == 0 && message.u8(19) == 0)
        return {8, message.u8(13), message.u8(11)};
    const int count = message.u8(19) != 0 ? 24 : 17;
    const uint32_t mask = (1u << count) - 1;
    return {count, message.u32(13) & mask, message.u32(16) & mask};
}

bool NamesRegion(uint8_t eventClass) {
    return (eventClass >= 1 && eventClass <= 4) || eventClass == 6 || eventClass == 8;
}

bool MoveToEvent(const UnitEvent& event, int track) {
    const auto speed =
        IsAtStop(event.eventClass, event.code) ? std::nullopt : std::optional(event.speed * kKmhPerMetrePerSecond);
    return UpdateTrackPosition(track, event.latitude, event.longitude, event.time, speed);
}

void ApplyEventPosition(int port, const UnitEvent& event, int track) {
    if (port >= 0) NoteUnitHeard(track);
    if (MoveToEvent(event, track) && gRouteChecking)
        CheckTrackOnRoute(track, event.latitude, event.longitude, event.time, gTrackActivity[track].routeName);
}

void RememberEvent(const UnitEvent& event, int track) {
    if (!TakeAsLatest(track, ReportTopic::LastEvent, event.time)) return;
    TrackActivity& activity = gTrackActivity[track];
    activity.lastEventTime = event.time;
    activity.lastEventCode = event.code == kStillFamily && event.eventClass == kMoving ? kMovingCode : event.code;
    activity.lastEventRegion = event.data;
    RefreshTrackStatusWindow(track);
}

void PassEventOn(const UnitEvent& event, int track) {
    const std::string text = UnitEventText(event);
    const int heading = event.auxiliary * 2;
    ReportTrackEventToDb(track, text, event.time, event.latitude, event.longitude, heading, event.speed, event.value);
    if (const PluginRecord* routes = FindPlugin("RtMgr")) {
        if (!routes->deliverMessage || !IsReportTime(event.time) || !IsTrack(track)) return;
        routes->deliverMessage(
            TrackEventLine(track, text, event.time, event.latitude, event.longitude, heading, event.speed, event.value)
                .c_str());
    }
    AppendLogLine(TrackLogWindow(track), UnitEventText(event, LoadResString));
}

void HandleWarningEventReport(int port, const UnitMessageView& message, int track) {
    if (IsFromOtherUnit(port, message, track)) return;
    const UnitEvent event = DecodeUnitEvent(message, track);
    MoveToEvent(event, track);
    if (!IsTrack(track)) return;
    if (event.eventClass == kInputsClass && !event.unitFault) {
        StoreInputStates(event, track);
        ReportInputsToClients(event, track);
    }
    if (!IsTrack(track)) return;
    ReportTrackEventToDb(track, UnitEventText(event), event.time, event.latitude, event.longitude, event.auxiliary * 2,
                         event.speed, event.value);
}

}  // namespace

// 10 class; 11 code; 12 data[8]; 20 fault; 21 auxiliary; 22 time; 26 latitude; 30 longitude; 34 f64 value; 42 f64
// speed. The short form has no fault flag, a u32 value at 38 and the speed in km/h at 46.
UnitEvent DecodeUnitEvent(const UnitMessageView& message, int track) {
    const bool isShort = message.size() == kShortEventLength;
    const GeoPoint position = UnmaskedPosition(message, 26, track);
    return {.type = message.type(),
            .eventClass = message.u8(10),
            .code = message.u8(11),
            .data = message.text(12, 8),
            .inputs = message.u8(10) == kInputsClass ? DecodeInputs(message, track) : InputChanges{},
            .unitFault = !isShort && message.u8(20) != 0,
            .auxiliary = message.u8(21),
            .time = message.u32(22),
            .latitude = position.lat,
            .longitude = position.lon,
            .value = isShort ? message.u32(38) : ReportedReal(message, 34),
            .speed = isShort ? message.u8(46) / kKmhPerMetrePerSecond : ReportedReal(message, 42)};
}

std::string UnitEventText(const UnitEvent& event, StringLoader load) {
    if (event.eventClass == kInputsClass) return ChangedInputsText(event.inputs, load);
    const std::string text = EventCodeText(event, load);
    if (HasTemperatureReading(event)) return WithTemperatureReading(event, text);
    return NamesRegion(event.eventClass) ? WithRegion(text, GetAlertDisplayName(event.data), load) : text;
}

void HandleUnitEventReport(int port, const UnitMessageView& message, int track) {
    if (!IsTrack(track) || !gTrackActivity[track].IsOnLine()) return;
    const UnitEvent event = DecodeUnitEvent(message, track);
    if (event.unitFault) {
        AppendTextLine("Problems.txt", Format("Problem in Unit:%s Contact K.T.Z", gTracks[track].name));
        return;
    }
    if (IsFromOtherUnit(port, message, track)) return;

    ApplyEventPosition(port, event, track);
    if (!IsTrack(track)) return;
    if (event.eventClass == kInputsClass) {
        HandleInputsEvent(event, track);
        return RelayUnitEventToClients(message, track);
    }
    RememberEvent(event, track);
    for (const auto step : {ActOnEventCode, ActOnRouteEvent, ActOnTemperatureEvent, PassEventOn})
        if (IsTrack(track)) step(event, track);
}

void RecordUnitEvent(const UnitEvent& event, int track, EventKind kind, const std::string& text) {
    if (IsTrack(track)) RecordEventMessage(track, "", text, event.time, {event.latitude, event.longitude}, kind);
}

void RegisterUnitEvents() {
    SetUnitMessageHandler(kUnitEventType, kShortEventLength, HandleUnitEventReport);
    SetUnitMessageHandler(kWarningEventType, kShortEventLength, HandleWarningEventReport);
}
