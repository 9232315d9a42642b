// The route log of a vehicle.
#include "unitcomm/messages/route_log.h"

#include <algorithm>

#include "base/files.h"
#include "gateway/services.h"
#include "model/formats.h"
#include "model/track_tables.h"

void LogSelection(int track, const std::string& line) {
    if (!IsTrack(track)) return;
    AppendTextLine(TrackFileName(gTracks[track].name, ".sel"), line);
    SendSelectionLogToGateway(track, line);
}

std::string SlashedTimeStamp() {
    std::string stamp = LogTimeStamp();
    std::ranges::replace(stamp, '-', '/');
    return stamp;
}
