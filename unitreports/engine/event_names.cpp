// The names of the engine events.
#include "unitreports/engine/event_names.h"

#include "model/language.h"

namespace {

// The string table has the Hebrew of some, under this number plus their code.
constexpr int kHebrewNames = 5300;

constexpr uint8_t kLastEarlyCode = 14, kLastCodeWithBrakes = 25, kStillIdling = 88;
constexpr std::string_view kLaterPrefix = "Engine ";  // of codes 1 to 4

// clang-format off
constexpr std::string_view kNames[kStillIdling] = {
    "Engine Speeding ", "Engine End Speeding ", "Engine Idle ", "Engine End Idle ",  // 1
    "Hard Brake ", "End Hard Brake ", "High RPM ", "End High RPM ",  // 5
    "Still ", "Moving ", "Tank1 Low ", "Tank1 Filled ",  // 9
    "Tank2 Low ", "Tank2 Filled ", "ABS ", "Oil Low ",  // 13
    "Low Oil Pressure ", "High Oil Pressure ", "Water Low ", "Engine Hot ",  // 17
    "Engine ASR ", "Fuel Low ", "Brakes Worn ", "Voltage Low ",  // 21
    "Fuel Drop ", "Peak Speed ", "Lead Foot ", "Load ",  // 25
    "High Peak RPM ", "Cold RPM ", "Peak Cold RPM ", "End Cold RPM ",  // 29
    "Long Brake ", "End Long Brake ", "Multi Brake ", "Torque ",  // 33
    "Stop Lamp ", "Manifold Temp ", "Peak Hot ", "End Hot ",  // 37
    "Oil Temp ", "PTO RPM ", "PTO Speed ", "Trailer ABS ",  // 41
    "Check Lamp ", "Protect Lamp ", "ABS Lamp ", "Boost Press ",  // 45
    "Alternator ", "ZOZ Error ", "Fuel Temp ", "Fuel Press ",  // 49
    "Water In Fuel ", "Air Press ", "Park Press ", "Brake1 Press ",  // 53
    "Brake2 Press ", "Aux Press ", "Speeding2 ", "End Speeding2 ",  // 57
    "Speeding3 ", "End Speeding3 ", "End Lead Foot ", "Peak Lead Foot ",  // 61
    "End Load ", "Peak Load ", "End Low Oil Press ", "Peak Low Oil Press ",  // 65
    "End Manifold Temp ", "Peak Manifold Temp ", "End Oil Temp ", "Peak Oil Temp ",  // 69
    "End PTO RPM ", "PeakPTORPM ", "Peak Hard Brake ", "End Boost Press ",  // 73
    "Should Retard ", "Low Water Press ", "End Low Water Press ", "Low Peak Water Press ",  // 77
    "High Water Press ", "End High Water Press ", "High Peak Water Press ", "Susp Press ",  // 81
    "Clutch Life ", "Hazard Lights ", "Susp Refusal ", "Engine Still Idling Event ",  // 85
};
// clang-format on

}  // namespace

std::string EngineEventText(uint8_t code, EngineReportForm form) {
    using enum EngineReportForm;
    if (code == 0 || code > kStillIdling || (form == Early && code > kLastEarlyCode) ||
        (form == WithBrakes && code > kLastCodeWithBrakes && code != kStillIdling))
        return "";
    const std::string_view name = kNames[code - 1];
    if (form == Early) return std::string(name.substr(code <= kEngineIdleEnd ? kLaterPrefix.size() : 0));
    const bool mayBeHebrew = gHebrew && (form == Full || code == kEngineIdle || code == kEngineIdleEnd);
    const std::string hebrew = mayBeHebrew ? LoadPassedOnString(kHebrewNames + code) : "";
    return hebrew.empty() ? std::string(name) : hebrew;
}
