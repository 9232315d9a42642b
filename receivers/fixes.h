// What all GPS receivers share: whether one sees satellites, and the road from its fixes to the tracks of its port.
#pragma once

#include <optional>

#include "model/track_types.h"

// The receiver says that it has no fix, or has one. The operator is told of each change.
void ReportNoGpsFix(int port);
void ReportGpsFix(int port);

// Moves the track that is bound to the port, or all that it serves. A fix equal to the last one is passed over: several
// sentences of a second tell the same. The speed is in km/h.
enum class FixReach { BoundTrack, ServedTracks };
void HandOverFix(int port, const PositionFix& fix, FixReach reach, std::optional<double> speed = {});

// The moment with that time of day which lies nearest to now.
uint32_t TimeNearNow(int32_t secondOfDay);

// A receiver's weeks begin again after 1024: the latest such moment that does not lie in the future.
int64_t LatestEra(int64_t time);

// The traffic log that shows the port's track at present, or null.
HWND ReceiverLog(int port);
