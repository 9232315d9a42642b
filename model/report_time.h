// Which times of reports can be true.
#pragma once

#include <cstdint>

// Units without a clock report a negative number. From 2038 on true times look like that too, so then only those far
// ahead are senseless.
uint32_t LatestReportTime();
inline bool IsReportTime(uint32_t time) {
    return time <= LatestReportTime();
}
