// The times of reports that name none, or an impossible one.
#include "model/formats.h"

#include "platform/clock.h"

uint32_t TimeOrNow(uint32_t reported) {
    return reported != 0 && reported <= INT32_MAX ? reported : CurrentUnixTime();
}

std::string EventTimeText(uint32_t time) {
    return FormatDate(time) + "   " + FormatTimeOfDay(time);
}
