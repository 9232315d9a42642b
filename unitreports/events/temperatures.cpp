// A load has become too hot, cold, damp or dry, or is well again: the reading, the list of such events, and its log.
#include "alerts/events/alarm_lists.h"
#include "base/files.h"
#include "base/scan.h"
#include "integration/plugins/host.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/readings.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/view/main_map.h"
#include "tracks/locations/locations.h"
#include "tracks/position.h"
#include "tracks/status/status.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/temperatures/readings.h"

namespace {

constexpr char kListTemplate[] = "TEMPEVENTLINELIST";
constexpr int kTabStops[] = {60, 105, 190, 280, 365};

constexpr uint8_t kStartsAndEnds[] = {kHeat, kHeatEnd, kCold, kColdEnd, kHumidity, kHumidityEnd, kDryness, kDrynessEnd};

// The data of these events is "sensor:value". The sensors count from 1; 0 for any other text.
int SensorOf(const std::string& data) {
    return data.size() >= 2 && data[1] == ':' && data[0] >= '1' && data[0] < '1' + kTemperatureSensors ? data[0] - '0'
                                                                                                       : 0;
}

std::string ReadingText(const std::string& data, int track) {
    const size_t colon = data.find(':');
    const std::string value = data.substr(colon == data.npos ? 0 : colon + 1) + "\xB0 ";
    const int sensor = SensorOf(data);
    if (sensor == 0) return value;
    const std::string& name = SensorName(track, sensor - 1);
    return name.empty() ? Format("Temp%d: %s", sensor, value) : name + ":  " + value;
}

INT_PTR TempEventListDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG)
        SendDlgItemMessage(dialog, kEventList, LB_SETTABSTOPS, std::size(kTabStops), kTabStops);
    return HandleAlarmList(dialog, kEventList, GoToPlaceOfRow, message, wParam, lParam);
}

void HandleTemperatureReport(const UnitEvent& event, int track) {
    const int sensor = SensorOf(event.data);
    double value = 0;
    if (sensor == 0 || Scan(event.data, "%*d:%lf", value) != 1) return;
    TrackActivity& activity = gTrackActivity[track];
    const bool ofHumidity = event.code >= kHumidity, ofHeat = event.code == kHeat || event.code == kHeatEnd;
    if (TakeAsLatest(track, ReportTopic::Temperatures, event.time)) {
        TemperatureReading& reading = activity.temperatures[sensor - 1];
        if (!ofHumidity) reading.value = value;
        if (ofHumidity) reading.aux1 = uint8_t(std::clamp(value, 0.0, 100.0));
        reading.aux2 = int8_t(sensor);
    }
    if (ofHeat && TakeAsLatest(track, ReportTopic::CoolingAlarm, event.time)) {
        activity.coolingAlarmLetter = event.code == kHeat ? 'H' : 0;
        activity.stateSince = event.code == kHeat ? int32_t(event.time) : 0;
    }
    RedrawTracks();
    RedrawLocationsRow(track);
    if (activity.HasFix()) RefreshSensorStatusPanel(track);
    RefreshRefrigeratedAreas();

    const std::string name = gTracks[track].name;
    for (const PluginRecord& plugin : gPluginTable)
        CallIfPresent(
            ofHumidity ? PLUGIN_EXPORT(plugin, SetTempHumiException) : PLUGIN_EXPORT(plugin, SetTempException),
            name.c_str(), sensor, event.code, value, 0);
}

}  // namespace

bool IsTemperatureAlarm(const UnitEvent& event) {
    return event.code == kHeat || event.code == kCold;
}

void ListTemperatureEvent(const UnitEvent& event, int track) {
    const std::string name = gTracks[track].name, time = EventTimeText(TimeOrNow(event.time)),
                      reading = ReadingText(event.data, track);
    const GeoPoint place = PlaceOrLastKnown(track, event.latitude, event.longitude);
    if (!gHidePopups || IsTemperatureAlarm(event) || FindDialog(kListTemplate)) {
        const HWND window = AlarmWindow(kListTemplate, TempEventListDialogProc, MapPlace::Middle);
        const HWND list = GetDlgItem(window, kEventList);
        const std::string row = Format("%s\t%s\t%s\t%s\t%s\t%s", name, gTrackActivity[track].tripText, time, reading,
                                       EventCodeText(event, LoadResString), AlarmPlaceText(place.lat, place.lon));
        SendMessage(list, LB_INSERTSTRING, 0, row);
        SendMessage(list, LB_SETITEMDATA, 0, PlaceAsRowData(place.lat, place.lon));
        SendMessage(list, LB_SETCURSEL, 0);
        ShowAlarmWindow(window, row, IsTemperatureAlarm(event) ? AlarmSound{"emergency.wav", true} : AlarmSound{});
    }
    if (!gLogTemperatureEvents || !HasTemperatureReading(event)) return;
    const std::tm today = ShownTime(CurrentUnixTime());
    AppendTextLine(
        Format("%02d-%02d-%02d-EventTemp.log", today.tm_mon + 1, today.tm_mday, today.tm_year + 1900),
        Format("%s;%s;%s;%s;%s", name, time, reading, EventCodeText(event), DescribeLocation(place.lat, place.lon)));
}

bool HasTemperatureReading(const UnitEvent& event) {
    return event.eventClass == kTemperatureClass && gTempSensorCount != 0;
}

std::string WithTemperatureReading(const UnitEvent& event, const std::string& text) {
    if (event.code >= kHumidity && event.code <= kDrynessEnd) return text;
    return Format(event.code == kHeatEnd || event.code == kColdEnd ? "%s:Reached %s%s" : "%s: %s%s", text, event.data,
                  kCelsius);
}

void ActOnTemperatureEvent(const UnitEvent& event, int track) {
    if (HasTemperatureReading(event) && !IsTemperatureAlarm(event)) ListTemperatureEvent(event, track);
    if (std::ranges::count(kStartsAndEnds, event.code) > 0) HandleTemperatureReport(event, track);
}
