// Stop lists, analogue readings and the distances by state.
#include <cmath>

#include "base/scan.h"
#include "integration/clients/reports.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "tracks/position.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/register.h"

namespace {

// 10 u32 ticket.
void HandleStopListAckReport(int, const UnitMessageView& report, int track) {
    DequeueAnsweredCommand(kStopListType, report.bytes(0, 14), track);
    PostIncomingMessage(Format(Translate("%s has acknowledged stop list %lu"), gTracks[track].name, report.u32(10)),
                        kTransientMessage);
}

// 10 u32 ticket; 14 stop; 15 event; 16 time; 20 latitude; 24 longitude; 28 label[8].
void HandleStopListEventReport(int, const UnitMessageView& report, int track) {
    constexpr size_t kEchoed = 24;
    SendToUnit(track, report.bytes(0, kEchoed));
    PostIncomingMessage(Format(Translate("%s, stop list %lu: event %d at stop %d %s"), gTracks[track].name,
                               report.u32(10), report.u8(15), report.u8(14), report.text(28, 8)),
                        kTransientMessage);
    UpdateTrackPosition(track, report.i32(20), report.i32(24), report.u32(16));
}

// 10 count; 11 km/h; 12 time; 16 latitude; 20 longitude; 24 f32 value; 28 six f32 readings.
void HandleAnalogsReport(int, const UnitMessageView& report, int track) {
    constexpr size_t kMostReadings = 6;
    const auto real = [&](size_t at) { return std::isfinite(report.f32(at)) ? report.f32(at) : 0; };
    std::vector<float> readings;
    for (size_t i = 0; i < std::min<size_t>(report.u8(10), kMostReadings); ++i) readings.push_back(real(28 + 4 * i));
    const uint8_t speedKmh = report.u8(11);
    UpdateTrackPosition(track, report.i32(16), report.i32(20), report.u32(12), speedKmh);
    if (IsTrack(track))
        ReportAnalogToDb(track, readings, report.u32(12), report.i32(16), report.i32(20),
                         speedKmh / kKmhPerMetrePerSecond, real(24));
}

// 10 flags; 11 count; in the dated form a u16 day; then two letters and a u32 distance for each state.
void HandleStateOdometerReport(int, const UnitMessageView& report, int track) {
    constexpr uint8_t kDated = 2;
    constexpr size_t kStateSize = 6;
    const bool dated = report.u8(10) & kDated;
    if (report.size() < (dated ? 14 : 12) + kStateSize * report.u8(11)) return;
    dated ? ReportDatedFuelTaxToDb(track, report) : ReportFuelTaxToDb(track, report);
}

}  // namespace

void RegisterDispatchReports() {
    SetUnitMessageHandler(kStopListType, 16, HandleStopListAckReport);
    SetUnitMessageHandler(kStopListType, 42, HandleStopListEventReport);
    SetUnitMessageHandler(kInputStatusType, 52, HandleAnalogsReport);
    SetUnitMessageHandler(kMileageType, 12, HandleStateOdometerReport);
}
