// Checks and corrects what a report says of its sender, its place and its numbers.
#include "unitcomm/messages/report_fields.h"

#include <cmath>

#include "model/track_tables.h"

GeoPoint UnmaskedPosition(const UnitMessageView& message, size_t offset, int track) {
    const auto mask = IsTrack(track) ? gTrackActivity[track].unitMask : decltype(TrackActivity::unitMask){};
    return {std::clamp(int32_t(message.u32(offset) ^ mask[0]), -kPoleLatitude, kPoleLatitude),
            std::clamp(int32_t(message.u32(offset + 4) ^ mask[1]), 0, kFullTurn)};
}

double ReportedReal(const UnitMessageView& message, size_t offset) {
    const double value = message.f64(offset);
    return std::isnan(value) ? 0 : std::clamp<double>(value, INT32_MIN, INT32_MAX);
}

bool IsFromOtherUnit(int port, const UnitMessageView& report, int track) {
    return port >= 0 && report.text(1, kUnitMessageHead - 1) != GetUnitCommandPrefix(track);
}
