// A unit's inputs (doors, panic button, ignition ...): their changes, their states when asked, and their settings.
#include <array>

#include "alerts/events/unit_events.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/reports.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/sound.h"
#include "routes/schedules/route_alerts.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "shell/windows/unit_windows.h"
#include "tracks/position.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/inputs/direct_sms.h"
#include "unitcommands/inputs/input_windows.h"
#include "unitcommands/outputs/engine_lock.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/register.h"

namespace {

constexpr int kIgnitionOnMessage = 1341, kIgnitionOffMessage = 1342;

constexpr std::array kInputCounts{8, 17, 24};  // by TrackActivity::unitModel, from 1
constexpr size_t kStatusLength = 42;           // of the smallest units

// Where events have the ignition among more than 8 inputs. A track keeps it behind all the others.
constexpr int kIgnitionBit = 16;

// Among route operators, this input raises an alert, which a short press takes back.
constexpr int kRouteAlertInput = 5;
constexpr uint32_t kShortPressSeconds = 60;

bool Bit(uint32_t bits, int number) {
    return bits >> number & 1;
}

// From the bit of an event to the input's number in a track.
int InputOfBit(int bit, int count) {
    return bit < kIgnitionBit ? bit : bit == kIgnitionBit ? count - 1 : bit - 1;
}

SwitchText TextOfBit(const InputChanges& inputs, int bit, StringLoader load = LoadPassedOnString) {
    return InputText(InputOfBit(bit, inputs.count), inputs.count, Bit(inputs.active, bit), load);
}

// What the organisation has flagged. Larger units raise it only when the input comes on.
bool RaisesAlarm(const InputChanges& inputs, int bit) {
    return (inputs.count == 8 || Bit(inputs.active, bit)) && TextOfBit(inputs, bit).flagged;
}

void SetInputStates(int track, uint32_t states, int count) {
    TrackActivity& activity = gTrackActivity[track];
    activity.inputStates = states;
    activity.inputsKnown = true;
    activity.ignition = Bit(states, count - 1);
    RefreshInputStatusWindow(track);
    RefreshTrackStatusWindow(track);
    RedrawTracks();
}

// Inputs 1 to 8 and outputs 1 to 3, as the clients get them.
std::array<uint8_t, 11> InputDigits(const TrackActivity& activity, uint32_t inputStates) {
    constexpr uint8_t kUnknown = 9;
    std::array<uint8_t, 11> digits{};
    for (int input = 0; input < 8; ++input) digits[input] = Bit(inputStates, input);
    for (int output = 1; output <= 3; ++output)
        digits[7 + output] = activity.IsSureOfOutputs() ? Bit(activity.outputs, output - 1) : kUnknown;
    return digits;
}

uint32_t StatesOf(const InputChanges& inputs) {
    uint32_t states = 0;
    for (int bit = 0; bit < inputs.count; ++bit)
        states |= uint32_t{Bit(inputs.active, bit)} << InputOfBit(bit, inputs.count);
    return states;
}

// It must not silence an alarm.
void SoundIgnition() {
    if (gSoundOn) sndPlaySound("car.wav", SND_ASYNC | SND_NOSTOP);
}

void FollowRouteAlertInput(int track, bool active, uint32_t time) {
    TrackActivity& activity = gTrackActivity[track];
    if (active && activity.routeActive == 1) {
        activity.input5Since = TimeOrNow(time);
        const std::string route = ConvertToDisplayOrder(activity.routeName);
        RaiseRouteAlert(track, route, kMicrophoneAlert,
                        Format("%s, %s %s", route, gTracks[track].name, RouteAlertTime(time)));
    } else if (!active && !Bit(activity.inputStates, kRouteAlertInput) &&
               TimeOrNow(time) - activity.input5Since < kShortPressSeconds) {
        WithdrawRouteAlert(track, kMicrophoneAlert);
    }
}

void NoteChange(const UnitEvent& event, int track, int bit) {
    const bool active = Bit(event.inputs.active, bit), ofEight = event.inputs.count == 8;
    if (bit == kIgnitionBit) {
        if (active) SoundIgnition();
        return RecordUnitEvent(event, track, active ? EventKind::IgnitionOn : EventKind::IgnitionOff,
                               LoadResString(active ? kIgnitionOnMessage : kIgnitionOffMessage));
    }
    if (!ofEight && bit == kRouteAlertInput && IsRouteOperator()) FollowRouteAlertInput(track, active, event.time);
    if (RaisesAlarm(event.inputs, bit)) return;
    RecordUnitEvent(event, track, EventKind::Input, TextOfBit(event.inputs, bit).text);
    if (ofEight && bit == 7) SoundIgnition();
}

struct InputStatus {
    int model;  // of the unit, from 1
    uint32_t states;
    bool engineLocked;
    uint32_t time;
    int32_t latitude;
    int32_t longitude;
    double odometer;
    double speed;  // metres per second
};

// 10 the inputs, in one byte or three, then a status; the last 28 bytes: time, latitude, longitude, f64 odometer, f64
// speed.
InputStatus DecodeInputStatus(const UnitMessageView& message) {
    constexpr int kEngineLockedBit = 2;
    const int model = message.size() <= kStatusLength ? 1 : message.size() == 44 ? 2 : 3;
    const size_t tail = message.size() - 28;
    return {.model = model,
            .states = message.u32(10) & ((1u << kInputCounts[model - 1]) - 1),
            .engineLocked = Bit(message.u8(model == 1 ? 11 : 13), kEngineLockedBit),
            .time = message.u32(tail),
            .latitude = message.i32(tail + 4),
            .longitude = message.i32(tail + 8),
            .odometer = ReportedReal(message, tail + 12),
            .speed = ReportedReal(message, tail + 20)};
}

// The status strip asks by itself whenever a vehicle is chosen for the first time; that deserves no window.
bool TakeRequestForWindow(int track) {
    const bool ofOperator =
        TakeAnswer(track, kInputStatusType) || !gTrackStatusWindow || gTrackActivity[track].inputsKnown;
    return DequeueAckedUnitMessage(AckPattern(kInputStatusType, kStatusLength), track) && ofOperator;
}

void HandleInputStatusReport(int, const UnitMessageView& message, int track) {
    const InputStatus status = DecodeInputStatus(message);
    const bool byButton = AwaitedFrom(track).questions[kInputStatusType], forWindow = TakeRequestForWindow(track);
    TrackActivity& activity = gTrackActivity[track];
    activity.engineLocked = status.engineLocked;
    activity.unitModel = status.model;
    activity.odometer = status.odometer;
    TakeAsLatest(track, ReportTopic::Inputs, status.time);  // from now on, earlier events come late
    SetInputStates(track, status.states, kInputCounts[status.model - 1]);
    const bool isForOther = (ShowUnitInEngineLockLists(track) || FindUnitWindow(track, "GETMILAGE")) && !byButton;
    if (forWindow && !isForOther) ShowInputStatusWindow(track, kInputCounts[status.model - 1]);

    UpdateTrackPosition(track, status.latitude, status.longitude, status.time, status.speed * kKmhPerMetrePerSecond);
    if (IsTrack(track))
        ReportTrackInputsToDb(track, InputDigits(gTrackActivity[track], status.states), status.time, status.latitude,
                              status.longitude, status.speed, status.odometer, 0);
}

}  // namespace

std::string ChangedInputsText(const InputChanges& inputs, StringLoader load) {
    std::string text;
    for (int bit = 0; bit < inputs.count; ++bit)
        if (Bit(inputs.changed, bit)) text += (text.empty() ? "" : ", ") + TextOfBit(inputs, bit, load).text;
    return text;
}

void RaiseInputAlarms(const UnitEvent& event, int track, const std::string& sender, GeoPoint place) {
    const bool ofEight = event.inputs.count == 8;
    for (int bit = 0; bit < event.inputs.count; ++bit) {
        if (!Bit(event.inputs.changed, bit) || !RaisesAlarm(event.inputs, bit)) continue;
        RecordUnitEvent(event, track, EventKind::Input, TextOfBit(event.inputs, bit).text);
        const std::string text = TextOfBit(event.inputs, bit, LoadResString).text;
        AddEventWarning(sender, ofEight ? text : Format("ID: %s %s", sender, text), event.time, place,
                        {ofEight ? "alert.wav" : "input.wav", !gPlaySoundOnce});
        if (IsTrack(track)) ForwardWarningBySms(sender + " " + text);
    }
}

void StoreInputStates(const UnitEvent& event, int track) {
    if (!TakeAsLatest(track, ReportTopic::Inputs, event.time)) return;
    const auto model = std::ranges::find(kInputCounts, event.inputs.count) - kInputCounts.begin() + 1;
    uint8_t& known = gTrackActivity[track].unitModel;
    // By its bytes alone, the event of the last input to go off could be that of a unit with eight.
    if (model > 1 || known > 1) known = uint8_t(model);
    SetInputStates(track, StatesOf(event.inputs), event.inputs.count);
}

void HandleInputsEvent(const UnitEvent& event, int track) {
    const std::string name = gTracks[track].name, summary = ChangedInputsText(event.inputs, LoadResString);
    StoreInputStates(event, track);
    for (int bit = 0; bit < event.inputs.count && IsTrack(track); ++bit) {
        if (!Bit(event.inputs.changed, bit)) continue;
        NoteChange(event, track, bit);
        PostIncomingMessage(Format("ID: %s %s", name, TextOfBit(event.inputs, bit, LoadResString).text),
                            kTransientMessage);
    }
    PostIncomingMessage(Format("INPUTS from: %s:  %s", name, summary), kTransientMessage);
    if (!IsTrack(track)) return;
    AppendLogLine(TrackLogWindow(track), summary + "\r\n");
    ReportInputsToClients(event, track);
}

void ReportInputsToClients(const UnitEvent& event, int track) {
    const std::array<uint8_t, 11> digits = InputDigits(gTrackActivity[track], StatesOf(event.inputs));
    if (event.inputs.count == 8 && event.type != kWarningEventType)
        ReportTrackStatusListToDb(track, std::span(digits).first(8), std::span(digits).subspan(8), "", event.time,
                                  event.latitude, event.longitude, event.speed, event.value);
    else
        ReportTrackInputsToDb(track, digits, event.time, event.latitude, event.longitude, event.speed, event.value,
                              event.auxiliary * 2);
}

void RegisterInputReports() {
    for (const size_t length : {42, 44, 46}) SetUnitMessageHandler(kInputStatusType, length, HandleInputStatusReport);
}
