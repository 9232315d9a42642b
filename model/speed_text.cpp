// Speeds as text.
#include "base/scan.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"

namespace {

constexpr int kMilesPerHourText = 716;
constexpr int kKilometresPerHourText = 718;
constexpr double kImplausibleSpeed = 160;  // km/h, which is 100 miles

std::string SpeedWithUnit(double kilometresPerHour) {
    const bool implausible = kilometresPerHour >= kImplausibleSpeed;
    if (gDistanceUnit != 'K')
        return implausible ? "*(MPH)"
                           : Format(LoadResString(kMilesPerHourText), kilometresPerHour * kMilesPerKilometre);
    const std::string unit = gHebrew ? kHebrewKilometresPerHour : LoadResString(kKilometresPerHourText);
    return implausible ? Format("*(%s)", unit) : Format("%.0lf %s", kilometresPerHour, unit);
}

}  // namespace

std::string FormatSpeed(int track) {
    return IsTrack(track) ? SpeedWithUnit(gTrackActivity[track].speed) : "";
}

std::string FormatSecondSpeed(int track) {
    return IsTrack(track) ? SpeedWithUnit(gTrackActivity[track].replaySpeed) : "";
}
