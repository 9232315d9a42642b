// Reading history files: PositionFix records in ascending time, addressed by their byte offset.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "model/track_types.h"
#include "platform/file.h"

constexpr int32_t kFixSize = sizeof(PositionFix);

// A track's history file, open for reading. A trailing part of a record does not count.
class HistoryFile {
public:
    explicit HistoryFile(std::string_view trackName);

    // False when the file could not be opened.
    explicit operator bool() const { return bool(file_); }
    // -kFixSize for an empty file.
    int32_t LastOffset() const;
    std::optional<PositionFix> Read(int32_t offset) const;
    // Visits the records from `first` to `last`, both included, until `visit` returns false.
    void ForEach(int32_t first, int32_t last,
                 const std::function<bool(int32_t offset, const PositionFix&)>& visit) const;

private:
    File file_;
};

// The offset of the last record not later than `time`; 0 when there is none.
int32_t FindHistoryRecordByTime(const HistoryFile& file, uint32_t time);
// The same for a track's name; -1 when its file cannot be opened.
int32_t FindHistoryOffsetByTime(std::string_view trackName, uint32_t time);

// Fills in the ends of the track's replay span that are not set and brings the cursor into it.
void ResolveReplaySpan(int track, const HistoryFile& file);

// Length and extent of the way from `first` to `last`; null records are left out.
struct HistoryPath {
    double metres = 0;
    int32_t minLat = 0;
    int32_t maxLat = 0;
    int32_t minLon = 0;
    int32_t maxLon = 0;
};
HistoryPath MeasureHistory(const HistoryFile& file, int32_t first, int32_t last);

// The way to the record at `offset` from the position before it, which is sought back to `first`.
struct HistoryLeg {
    double metres = 0;
    double speed = 0;  // km/h; 0 for a leg too short in time to tell
};
HistoryLeg FindLegTo(const HistoryFile& file, int32_t first, int32_t offset);

double MetresBetween(const PositionFix& a, const PositionFix& b);
double SpeedBetween(const PositionFix& earlier, const PositionFix& later);  // km/h

// The label that "<name>.rpl" gives this time; empty when there is none.
std::string FindReplayLabel(std::string_view trackName, uint32_t time);

// The last note not later than `time`, else the first one.
struct HistoryNote {
    uint32_t time = 0;
    std::string text;
};
std::optional<HistoryNote> FindHistoryNote(std::string_view trackName, uint32_t time);
