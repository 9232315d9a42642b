// The three bodies of a loaded position block that carry temperatures, and a unit's log of them.
#include "unitreports/temperatures/readings.h"

#include "base/files.h"
#include "base/scan.h"
#include "integration/clients/reports.h"
#include "integration/plugins/temperatures.h"
#include "model/formats.h"
#include "model/organisation.h"
#include "model/readings.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/view/file_choosers.h"
#include "shell/windows/unit_windows.h"
#include "tracks/position.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/requests.h"
#include "unitreports/register.h"

namespace {

// In a position block: 10 time; 33 the count, or the kind of a single probe; 34 the entries.
constexpr size_t kTime = 10, kCount = 33, kEntries = 34;

constexpr char kLogWindow[] = "TEMPLOG";
constexpr int kLogList = 155, kEditorButton = 175;

using Readings = std::vector<TemperatureReading>;

std::string LogFileOf(int track) {
    return TrackFileName(gTracks[track].name, "Temp.log");
}

// An entry: a word of signed tenths in its low ten bits and the sensor above them; in the long form then the humidity.
// None when the count does not fit the length.
Readings ReadEntries(const UnitMessageView& block, size_t entrySize) {
    Readings readings;
    if (block.size() != kEntries + block.u8(kCount) * entrySize) return readings;
    for (size_t at = kEntries; at < block.size() && readings.size() < kTemperatureSensors; at += entrySize)
        readings.push_back({.value = (int16_t(block.u16(at) << 6) >> 6) / 10.0,
                            .aux1 = entrySize > 2 ? block.u8(at + 2) : uint8_t{0},
                            .aux2 = int8_t(block.u16(at) >> 10)});
    return readings;
}

// A unit may leave a sensor out. The others must not get its place, and with it the name of another area.
bool AreNumbered(const Readings& readings) {
    return std::ranges::all_of(
        readings, [](const auto& reading) { return reading.aux2 >= 1 && reading.aux2 <= kTemperatureSensors; });
}

void Store(int track, uint32_t time, const Readings& readings, uint8_t display) {
    if (!TakeAsLatest(track, ReportTopic::Temperatures, time)) return;
    TrackActivity& activity = gTrackActivity[track];
    activity.temperatures = {};
    const bool numbered = AreNumbered(readings);
    for (size_t index = 0; index < readings.size(); ++index)
        activity.temperatures[numbered ? readings[index].aux2 - 1 : index] = readings[index];
    activity.sensorDisplay = display;
    RefreshTrackStatusWindow(track);
}

std::vector<PluginTempStatus> StatusTable(const Readings& readings) {
    std::vector<PluginTempStatus> table;
    for (const TemperatureReading& reading : readings)
        table.push_back({uint32_t(reading.aux2), reading.value, reading.aux1});
    return table;
}

// 10 the number of the log; 12 a word with the count of records in bits 0 to 5 and of sensors in bits 7 to 10; 14 the
// records: a time, and i16 tenths for each sensor.
void HandleTemperatureLogReport(int, const UnitMessageView& report, int track) {
    constexpr size_t kRecords = 14;
    const uint16_t counts = report.u16(12), records = counts & 63, sensors = counts >> 7 & 15;
    const size_t recordSize = 4 + 2 * sensors;
    if (report.size() != kRecords + records * recordSize) return;
    ReportTemperatureLogToDb(track, {report.u16(10), records, sensors, uint16_t(counts >> 11)});
    if (!IsTrack(track)) return;
    const HWND window =
        TakeAnswer(track, kTemperatureLogType) ? CreateRegisteredDialog(kLogWindow, gMainWindow, track) : nullptr;
    for (size_t at = kRecords; at < report.size() && IsTrack(track); at += recordSize) {
        const uint32_t time = report.u32(at);
        std::string line = FormatDate(time) + "  " + FormatTimeOfDay(time), row = EventTimeText(time);
        std::vector<double> degrees;
        for (size_t sensor = 0; sensor < sensors; ++sensor) {
            degrees.push_back(report.i16(at + 4 + 2 * sensor) / 10.0);
            line += Format(";%.1lf", degrees.back());
            row += Format("\t%.1lf%s", degrees.back(), kCelsius);
        }
        AppendTextLine(LogFileOf(track), line);
        AddListRow(window, kLogList, row, 0);
        ReportTemperatureToDb(track, time, degrees, "");
    }
}

}  // namespace

const std::string& SensorName(int track, int sensor) {
    const std::string& own = gTrackActivity[track].sensorNames[sensor];
    return own.empty() ? gTemperatureNames[sensor] : own;
}

void HandleProbeTemperature(int track, const UnitMessageView& block) {
    const double degrees = block.i16(kEntries) / 10.0;
    Store(track, block.u32(kTime), {{.value = degrees}}, block.u8(kCount));
    ReportTemperatureValueToDb(track, block.u32(kTime), degrees, "");
}

void HandleSensorTemperatures(int track, const UnitMessageView& block) {
    const Readings readings = ReadEntries(block, 2);
    if (readings.empty()) return;
    Store(track, block.u32(kTime), readings, kShowAllReadings);
    std::vector<double> degrees;
    for (const TemperatureReading& reading : readings) degrees.push_back(reading.value);
    ReportTemperatureToDb(track, block.u32(kTime), degrees, "");
    if (IsTrack(track)) ShowTempStatus(track, StatusTable(readings));
}

void HandleTempHumidityBlock(int track, const UnitMessageView& block) {
    const Readings readings = ReadEntries(block, 4);
    if (readings.empty()) return;
    Store(track, block.u32(kTime), readings, kShowAllReadings);
    SendToUnit(track, BlankUnitMessage(kLoadedPositionType));
    ShowTempHumiStatus(track, StatusTable(readings));
}

void RegisterTemperatureReports() {
    SetUnitMessageHandler(kTemperatureLogType, 14, HandleTemperatureLogReport);
    RegisterUnitDialog({.name = kLogWindow,
                        .open = [](HWND window, int) { AlignColumnsToHeads(window, kLogList); },
                        .buttons = {{kEditorButton, [](HWND, int track) { OpenHelpDocument(LogFileOf(track)); }}}});
}
