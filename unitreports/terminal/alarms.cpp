// The alarms of tyre monitors and terminals become event messages, as far as the organisation wants them.
#include "alerts/events/unit_events.h"
#include "base/scan.h"
#include "model/language.h"
#include "model/options.h"
#include "model/readings.h"
#include "unitreports/terminal/handlers.h"

namespace {

constexpr int kPressureText = 5201, kPunctureText = 5202, kNoContactText = 5203;

// The tyre monitor's alarms, from bit 2 on.
constexpr int kFirstAlarmBit = 2;
constexpr const char* kMonitorAlarms[] = {"Low Battery", "Over Temp", "Low Pressure1", "Low Pressure2",
                                          "Over Pressure"};

// A tyre sensor's position, and the text of its short name.
constexpr std::pair<int, int> kTyreNames[] = {{4, 5204}, {5, 5205}, {31, 5206}, {32, 5207}, {33, 5208}, {34, 5206}};
constexpr const char* kPressureLevels[] = {" L1", " L2", " L3", " H"};
constexpr double kPsiPerKilopascal = 0.14545454545454545;

void Raise(const RelayText& relay, const std::string& text, EventKind kind, const AlarmSound& sound = {}) {
    RecordEventMessage(relay.track, relay.vehicle, text, relay.time, {relay.latitude, relay.longitude}, kind, sound);
}

// Of the fields that stars part, the second is the pressure, and the fourth to sixth temperature, alarms and wheel.
bool RecordMonitoredTyre(const RelayText& relay, std::string_view record, bool onTrailer) {
    int32_t psi = 0, fahrenheit = 0, wheel = 0;
    uint32_t alarms = 0;
    if (Scan(record, "%*ld*%d*%*d*%d*%02x*%d", psi, fahrenheit, alarms, wheel) != 4) return false;
    const std::string reading = Format("%d Psi %.1lf%s Axle %d Tire %d", psi,
                                       double((5 * int64_t{fahrenheit} - 160) / 9), kCelsius, wheel / 10, wheel % 10);
    for (int alarm = 0; alarm < std::ssize(kMonitorAlarms); ++alarm) {
        if (!(alarms >> (kFirstAlarmBit + alarm) & 1)) continue;
        Raise(relay, reading, EventKind::Tyre);
        const char* where = onTrailer ? "-Tralier" : "-Tractor";
        Raise(relay, Format("Pressur Event %s%s", kMonitorAlarms[alarm], where), EventKind::Tyre, {"emergency.wav"});
    }
    return true;
}

}  // namespace

void RaiseUnauthorisedIgnition(const RelayText& relay, std::string_view) {
    Raise(relay, LoadPassedOnString(kUnauthorisedIgnitionEvent), EventKind::UnauthorisedIgnition);
}

// "<1 for a trailer>,<record>;<record>..."
void RaiseTyreMonitorAlarms(const RelayText& relay, std::string_view rest) {
    int32_t onTrailer = 0;
    if (Scan(rest, "%d", onTrailer) == 1) rest.remove_prefix(std::min<size_t>(2, rest.size()));
    for (const std::string& record : SplitFields(rest, ';'))
        if (!RecordMonitoredTyre(relay, record, onTrailer != 0)) return;
}

void RaiseTyreSensorAlarm(const RelayText& relay, std::string_view rest) {
    int32_t position = 0, unused = 0, level = 0, hot = 0, punctured = 0, silent = 0;
    double kilopascals = 0;
    if (Scan(rest, "%d,%*ld,%lf,%d,%d,%d,%d,%d", position, kilopascals, unused, level, hot, punctured, silent) != 7 ||
        std::max({level, hot, punctured, silent}) <= 0)
        return;
    const auto name = std::ranges::find(kTyreNames, position, &std::pair<int, int>::first);
    std::string text =
        Format("%s %s %.1lf ", LoadPassedOnString(kPressureText),
               name == std::end(kTyreNames) ? "" : LoadPassedOnString(name->second), kilopascals * kPsiPerKilopascal);
    if (level >= 1 && level <= std::ssize(kPressureLevels)) text += kPressureLevels[level - 1];
    if (hot == 1) text += " T-H";
    if (punctured == 1) text += " " + LoadPassedOnString(kPunctureText);
    if (silent == 1) text += " " + LoadPassedOnString(kNoContactText);
    Raise(relay, text, EventKind::Tyre, {"emergency.wav", true});
}

void RaiseTerminalEmergency(const RelayText& relay, std::string_view) {
    Raise(relay, LoadPassedOnString(kEmergencyEvent), EventKind::Emergency, {"emergency.wav", !gPlaySoundOnce, 2});
}
