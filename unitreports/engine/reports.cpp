// The events, faults and readings of an engine: acknowledged, applied to the track, listed and passed on.
#include <utility>

#include "alerts/events/unit_events.h"
#include "base/scan.h"
#include "integration/clients/engine_lines.h"
#include "integration/plugins/host.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/operator.h"
#include "model/organisation.h"
#include "model/readings.h"
#include "model/report_time.h"
#include "routes/schedules/route_alerts.h"
#include "shell/windows/traffic_log.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitreports/engine/engine_windows.h"
#include "unitreports/engine/event_names.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/register.h"

namespace {

// The lengths tell the reports apart; any other is a series of readings.
constexpr size_t kPlainEvent = 32, kEventWithFuel = 36, kFault = 38, kEventWithBrakes = 46, kFullEvent = 112;

constexpr size_t kSampleSize = 22;
// Of the sample that events and faults have behind their head, and what follows it.
constexpr size_t kCode = 24, kRpmWord = 26, kFaultWord = 32, kFuel = 32;
constexpr uint16_t kWantsNoAck = 0x4000, kBraking = 0x8000;

// 0 latitude; 4 longitude; 8 time; 12 km/h; 13 heading; 14 code; 15 acceleration; 16 RPM and two flags; 18 metres.
EngineSample ReadSample(const UnitMessageView& report, size_t at, int track) {
    const GeoPoint place = UnmaskedPosition(report, at, -1);
    EngineSample sample;
    sample.track = track;
    sample.latitude = place.lat;
    sample.longitude = place.lon;
    sample.time = report.u32(at + 8);
    sample.speedKmh = report.u8(at + 12);
    sample.heading = report.u8(at + 13) * 2;
    sample.acceleration = report.i8(at + 15);
    sample.rpm = report.u16(at + 16) & ~kBraking;
    sample.braking = report.u16(at + 16) & kBraking;
    sample.odometer = report.u32(at + 18);
    return sample;
}

void Acknowledge(int port, const EngineSample& sample, uint16_t word) {
    UnitMessage answer = BlankUnitMessage(kEngineType, 16);
    PutField<uint32_t>(answer, 10, sample.time);
    PutField<uint16_t>(answer, 14, word);
    SendUnitMessage(port, sample.track, answer);
}

// False when the track has gone meanwhile.
bool MoveTrack(const EngineSample& sample) {
    UpdateTrackPosition(sample.track, sample.latitude, sample.longitude, sample.time, sample.speedKmh);
    return IsTrack(sample.track);
}

using Rows = std::vector<std::pair<EnginePage, std::string>>;

std::string RowHead(const EngineSample& sample) {
    return gTracks[sample.track].name + "\t" + EventTimeText(sample.time);
}

Rows SampleRows(const EngineSample& sample, const std::string& event) {
    const std::string head = RowHead(sample);
    return {{EnginePage::Main,
             Format(ShowsKilometres() ? "%s\t%s\t%.1lf (K.)\t%.0lf (KM)\t%s" : "%s\t%s\t%.1lf (M.)\t%.0lf (MPH)\t%s",
                    head, event, InChosenUnit(sample.odometer * 0.001), InChosenUnit(sample.speedKmh),
                    DescribeLocation(sample.latitude, sample.longitude))},
            {EnginePage::Rpm, Format("%s\t%s\t%d\t%hu", head, event, sample.acceleration, sample.rpm)}};
}

int TankPercent(uint8_t fifteenths) {
    return (fifteenths & 15) * 20 / 3;
}

// 33 pedal brake, ASR in its top bit; 34 retarder, ABS in its top bit; 36 eight linings; 44 coolant and 45 transmission
// in degrees Celsius.
void AddBrakeAndLiquidRows(Rows& rows, const EngineSample& sample, const UnitMessageView& report) {
    const auto low7 = [&](size_t at) { return report.u8(at) & 0x7F; };
    const auto degrees = [&](size_t at) { return gDateOrderAmerican ? report.i8(at) * 9 / 5 + 32 : report.i8(at); };
    const std::string head = RowHead(sample);
    std::string linings = head;
    for (size_t wheel = 0; wheel < 8; ++wheel) linings += Format("\t%d", low7(36 + wheel));
    rows.emplace_back(EnginePage::BrakeLining, linings);
    rows.emplace_back(EnginePage::General, Format("%s\t\t\t%d", head, TankPercent(report.u8(kFuel))));
    rows.emplace_back(EnginePage::Liquid, Format("%s\t%d\t\t\t\t%d\t", head, degrees(44), degrees(45)));
    rows.emplace_back(EnginePage::Brake,
                      Format("%s\t%d\t%d\t%d\t%d", head, report.u8(33) >> 7, report.u8(34) >> 7, low7(33), low7(34)));
}

// Code 0 is no event but the answer to an operator's question.
bool TakeAsOurs(int track, uint8_t code) {
    return code != 0 || std::exchange(AwaitedFrom(track).engineReadings, false);
}

void ShowRows(const Rows& rows, int track) {
    for (const auto& [page, row] : rows) AddEngineStatusRow(page, track, row);
}

// What the operator has asked for is shown whatever the options say.
void TakeEarlyEvent(const EngineSample& sample, const UnitMessageView& report) {
    const uint8_t code = report.u8(kCode), fuel = report.u8(kFuel);
    if ((code != 0 && !gShowEngineEvents) || !MoveTrack(sample) || !TakeAsOurs(sample.track, code)) return;
    Rows rows = SampleRows(sample, EngineEventText(code, EngineReportForm::Early));
    if (report.size() == kEventWithFuel)
        rows.emplace_back(EnginePage::General,
                          Format("%s\t\t\t%d\t%d", RowHead(sample), TankPercent(fuel), TankPercent(fuel >> 4)));
    ShowRows(rows, sample.track);
}

void FollowIdling(const EngineSample& sample, uint8_t code, const std::string& text) {
    const int track = sample.track;
    if ((code != kEngineIdle && code != kEngineIdleEnd) || !TakeAsLatest(track, ReportTopic::Idling, sample.time))
        return;
    if (code == kEngineIdle)
        ShowRouteSchedAlert(track, RouteAlertText(kIdlingAlert, Format("%s, %s %s", gTracks[track].name, text,
                                                                       RouteAlertTime(sample.time))));
    if (code == kEngineIdleEnd && IsRouteOperator()) WithdrawRouteAlert(track, kIdlingAlert);
}

// An event that the organisation records goes no further. True for one that it does not.
bool RecordOrTellPlugins(const EngineSample& sample, const std::string& text) {
    if (!IsTrack(sample.track)) return false;
    const bool recorded = EventOptions(EventKind::Engine) & kEventRecorded;
    if (recorded)
        RecordEventMessage(sample.track, "", text, sample.time, {sample.latitude, sample.longitude}, EventKind::Engine);
    else
        SendToPlugins(Format("Engine Event:%s,%s,%ld", gTracks[sample.track].name, text, sample.time));
    return !recorded && IsTrack(sample.track);
}

void TakeEventWithBrakes(const EngineSample& sample, const UnitMessageView& report) {
    const uint8_t code = report.u8(kCode);
    if (!TakeAsOurs(sample.track, code)) return;
    const std::string text = EngineEventText(code, EngineReportForm::WithBrakes);
    if (code != 0) {
        FollowIdling(sample, code, text);
        const bool unattended = gHidePopups || IsServerOperator();
        if (!RecordOrTellPlugins(sample, text) || !gShowEngineEvents || unattended) return;
    }
    Rows rows = SampleRows(sample, text);
    AddBrakeAndLiquidRows(rows, sample, report);
    ShowRows(rows, sample.track);
    AppendLogLine(TrackLogWindow(sample.track), rows[0].second + "\r\n");
    for (const auto& row : rows) SendToPlugins(row.second);
}

// What its bytes behind the sample mean is not known, so the clients get zeros for them.
void TakeFullEvent(const EngineSample& sample, uint8_t code) {
    if (code == 0) return;
    const std::string text = EngineEventText(code, EngineReportForm::Full);
    FollowIdling(sample, code, text);
    EngineReading reading;
    reading.sample = sample;
    reading.event = code;
    ReportEngineReadingToDb(reading);
    RecordOrTellPlugins(sample, text);
}

void HandleEngineEventReport(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track)) return;
    EngineSample sample = ReadSample(report, kUnitMessageHead, track);
    sample.rpm &= ~kWantsNoAck;
    const bool isEarly = report.size() < kEventWithBrakes, timeless = !isEarly && !IsReportTime(sample.time);
    if (timeless || !(report.u16(kRpmWord) & kWantsNoAck))
        Acknowledge(gTrackActivity[track].sourcePort, sample, report.u8(kCode));
    if (isEarly) return TakeEarlyEvent(sample, report);
    if (timeless || !MoveTrack(sample)) return;
    if (report.size() == kFullEvent) return TakeFullEvent(sample, report.u8(kCode));
    TakeEventWithBrakes(sample, report);
}

// The sample's code is the controller that reports. The word: 9 bits number, 4 bits failure mode, parameter, active.
void HandleEngineFaultReport(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track)) return;
    const uint16_t word = report.u16(kFaultWord) & 0x7FFF;
    EngineFault fault;
    fault.sample = ReadSample(report, kUnitMessageHead, track);
    fault.mid = report.u8(kCode);
    fault.code = word & 0x1FF;
    fault.failureMode = word >> 9 & 15;
    fault.isParameter = word >> 13 & 1;
    fault.active = word >> 14 & 1;
    const EngineSample& sample = fault.sample;
    Acknowledge(gTrackActivity[track].sourcePort, sample, word);
    ReportEngineFaultToDb(fault);
    if (!MoveTrack(sample) || !gShowEngineFaults) return;
    AddEngineFaultRow(track, Format("%s\t%d\t%hu\t%c\t%hu\t%hu\t%hu\t%c\t%c\t%s", RowHead(sample), sample.acceleration,
                                    sample.rpm, sample.braking ? 'Y' : 'N', fault.mid, fault.code, fault.failureMode,
                                    fault.isParameter ? 'P' : 'S', fault.active ? 'Y' : 'N',
                                    DescribeLocation(sample.latitude, sample.longitude)));
}

// 10 count; 12 the samples, the oldest first.
void HandleEngineReadingsReport(int port, const UnitMessageView& report, int track) {
    constexpr size_t kSamples = 12;
    const size_t count = report.u8(10);
    if (count == 0 || report.size() != kSamples + count * kSampleSize) return;
    Acknowledge(port, ReadSample(report, kSamples, track), 0);
    if (!gAutoShowEngineReadings || !MoveTrack(ReadSample(report, report.size() - kSampleSize, track))) return;
    for (size_t at = kSamples; at < report.size(); at += kSampleSize)
        ShowRows(SampleRows(ReadSample(report, at, track), ""), track);
}

}  // namespace

void RegisterEngineReports() {
    for (const size_t length : {kPlainEvent, kEventWithFuel, kEventWithBrakes, kFullEvent})
        SetUnitMessageHandler(kEngineType, length, HandleEngineEventReport);
    SetUnitMessageHandler(kEngineType, kFault, HandleEngineFaultReport);
    SetUnitMessageHandler(kEngineType, 12 + kSampleSize, HandleEngineReadingsReport);
}
