// The times of reports that name none, or an impossible one.
#include "model/report_time.h"

#include <algorithm>

#include "model/formats.h"
#include "platform/clock.h"

uint32_t LatestReportTime() {
    return std::max<uint32_t>(INT32_MAX, CurrentUnixTime() + kSecondsPerDay);
}

uint32_t TimeOrNow(uint32_t reported) {
    return reported != 0 && IsReportTime(reported) ? reported : CurrentUnixTime();
}
