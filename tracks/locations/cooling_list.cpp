// The cooling list draws its rows from the live state of the vehicles, with the temperature of the load in colour.
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/organisation.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "shell/ui/table_rows.h"
#include "tracks/locations/locations.h"

namespace {

constexpr int kDateField = 215;
constexpr int kFirstLoadState = 100;  // empty; the states above it have a load
constexpr COLORREF kCold = RGB(29, 78, 216), kWarm = RGB(217, 119, 6), kTooWarm = RGB(220, 38, 38);

struct CoolingState {
    int code;
    int text;             // of the string table, for the English interface
    const char* wording;  // for the Hebrew one, and where there is no such text
};
constexpr CoolingState kCoolingStates[] = {
    {0, 1225, "State not updated"}, {1, 1226, "Not at work"},
    {2, 1227, "Being serviced"},    {3, 1228, "Empty"},
    {4, 1229, "Loaded, chilled"},   {5, 1230, "Chilled only"},
    {6, 1231, "Frozen only"},       {7, 1232, "Two compartments"},
    {8, 1255, "Dry load"},          {100, 0, "Empty"},
    {101, 0, "Being loaded"},       {102, 0, "Loaded + thermo"},
    {103, 0, "Delivering"},         {104, 0, "Delivering"},
};

// The station at the server level has the limits in a file and tells them to all others.
void ShareCoolingLimits() {
    gCoolingLimits = {};
    const std::pair<std::string_view, int*> keys[] = {{"minTmpDriver=", &gCoolingLimits.minimum},
                                                      {"maxTmpDriver=", &gCoolingLimits.maximum},
                                                      {"highTmpDriver=", &gCoolingLimits.high}};
    bool found = false;
    for (const std::string& line : LinesOf("..\\ktz_Ferrin\\Orvel_Sidur.ini")) {
        for (const auto& [key, limit] : keys) {
            const size_t at = line.find(key);
            if (at == std::string::npos) continue;
            Scan(line.substr(at + key.size()), "%d", *limit);
            found = true;
        }
    }
    if (!found) return;
    SendGatewayTextMessage(kEveryStation, kCoolingLimitsKind,
                           Format("%d,%d,%d", gCoolingLimits.minimum, gCoolingLimits.maximum, gCoolingLimits.high));
}

std::string Degrees(double value) {
    return value == kNoTemperature ? "" : Format("%.1lf%s", value, kCelsius);
}

bool HasAlarm(const TrackActivity& activity) {
    return activity.coolingStatus > kFirstLoadState && activity.coolingAlarmLetter == 'H';
}

TableCell LoadTemperature(const TrackActivity& activity) {
    const double value = activity.temperatures[0].value;
    if (activity.coolingStatus <= kFirstLoadState || value == kNoTemperature) return {Degrees(value)};
    if (HasAlarm(activity) || value >= gCoolingLimits.high) return {"H " + Degrees(value), kTooWarm};
    if (value >= gCoolingLimits.maximum) return {"H " + Degrees(value), kWarm};
    if (value <= gCoolingLimits.minimum) return {"C " + Degrees(value), kCold};
    return {Degrees(value)};
}

TableCell AlarmMinutes(const TrackActivity& activity) {
    if (!HasAlarm(activity)) return {};
    const int64_t seconds = std::max<int64_t>(int64_t{CurrentUnixTime()} - uint32_t(activity.stateSince), 0);
    return {Format(" %d %s", seconds / 60, Translate("min.")), kTooWarm};
}

// Without the seconds, but with the half of the day that a twelve-hour clock needs.
std::string HourAndMinute(uint32_t time) {
    std::string text = FormatTimeOfDay(time);
    return text.erase(text.rfind(':'), 3);
}

}  // namespace

std::string CoolingStateText(int code) {
    const auto* state = std::ranges::find(kCoolingStates, code, &CoolingState::code);
    if (state == std::end(kCoolingStates)) return {};
    return gHebrew || state->text == 0 ? Translate(state->wording) : LoadResString(state->text);
}

void PrepareCoolingList(HWND dialog) {
    const std::tm today = ShownTime(CurrentUnixTime());
    SetDlgItemText(dialog, kDateField, Format("%02d-%02d-%02d", today.tm_mday, today.tm_mon + 1, today.tm_year % 100));
    for (const int sensor : {0, 1})
        if (!gTemperatureNames[sensor].empty())
            SetDlgItemText(dialog, kFirstSensorHead + sensor, gTemperatureNames[sensor]);
    for (const TrackRecord& record : gTracks)
        if (record.kind == kGatewayTrack) SendGatewayCommand("Dravik,CoolStatusDravikRequest," + record.name);
    if (gUserLevel == kServerLevel) ShareCoolingLimits();
}

void DrawCoolingRow(const DRAWITEMSTRUCT& item) {
    const int track = int(item.itemData);
    if (!IsTrack(track)) return;
    const TrackActivity& activity = gTrackActivity[track];
    const PositionFix fix = activity.CurrentFix();
    std::vector<TableCell> cells = {
        {activity.lineName},
        {activity.driverName},
        {gTracks[track].name},
        LoadTemperature(activity),
        AlarmMinutes(activity),
        {Degrees(activity.temperatures[1].value)},
        {activity.coolingStatus >= kFirstLoadState ? CoolingStateText(activity.coolingStatus) : ""},
        {Format("%.0lf %s", activity.speed, gHebrew ? kHebrewKilometresPerHour : "KM/H")},
    };
    if (activity.HasFix()) {
        cells.push_back({HourAndMinute(fix.time)});
        cells.push_back({AlertRegionNameAt(fix.latitude, fix.longitude)});
        cells.push_back({DescribeLocationShort(fix.latitude, fix.longitude)});
    }
    const ScopedObject font(item.hDC, CreateFont(-13, FW_BOLD));
    DrawTableRow(item, cells);
}
