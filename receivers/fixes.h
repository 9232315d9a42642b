// What all GPS receivers share: whether one sees satellites, and the road from its fixes to the tracks of its port.
#pragma once

#include <array>
#include <optional>

#include "model/track_types.h"
#include "unitcomm/ports/table.h"

// ResetPortTimers starts it anew.
struct ReceiverStatus {
    bool lostView = false;
    uint32_t noticeTime = 0;           // when the operator last heard that it has no fix
    uint32_t lastSentenceTime = 0;     // when a sentence last told the time, by our clock
    uint32_t lastFixTime = 0;          // the time that it told
    std::optional<int64_t> weekStart;  // of a TSIP receiver, in universal time; none before its first time report
    float timeOfWeek = 0;              // the latest that it told
    uint32_t lastLogTick = 0;
    PositionFix lastFix;
    bool lastFixReachedAll = false;
};
inline std::array<ReceiverStatus, kPortCount> gReceiverStatus;

// The receiver says that it has no fix, or has one. The operator is told of each change.
void ReportNoGpsFix(int port);
void ReportGpsFix(int port);

// Moves the track that is bound to the port, or all that it serves. A fix equal to the last one is passed over: several
// sentences of a second tell the same. The speed is in km/h.
enum class FixReach { BoundTrack, ServedTracks };
void HandOverFix(int port, const PositionFix& fix, FixReach reach, std::optional<double> speed = {});

// The moment with that time of day which lies nearest to now.
uint32_t TimeNearNow(int32_t secondOfDay);

// The traffic log that shows the port's track at present, or null.
HWND ReceiverLog(int port);
