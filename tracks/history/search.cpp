// Reads history files and their companions: the notes (".inf", ".dat") and the labels (".rpl").
#include "tracks/history/search.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <vector>

#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "model/zone.h"

namespace {

constexpr int64_t kShortestTimedLeg = 3;  // seconds
constexpr size_t kRecordsPerRead = 4096;
constexpr size_t kLongestLabel = 179;
constexpr size_t kLongestNote = 79;

// A record of the note index, in ascending time.
struct NoteIndexRecord {
    uint32_t time;
    uint32_t textOffset;
};

// Of `count` records in ascending time, the last that is not later than `time`; else the first.
template <class TimeOf>
int64_t LastNotLater(int64_t count, uint32_t time, TimeOf timeOf) {
    int64_t low = 0, high = count;
    while (high - low > 1) {
        const int64_t middle = (low + high) / 2;
        (timeOf(middle) > time ? high : low) = middle;
    }
    return low;
}

int32_t StartOfLastDay(const HistoryFile& file, int32_t end) {
    const auto last = file.Read(end);
    if (!last) return 0;
    const uint32_t dayBefore = last->time - std::min<uint32_t>(last->time, kSecondsPerDay);
    const int32_t start = FindHistoryRecordByTime(file, dayBefore);
    const bool older = file.Read(start).value_or(*last).time < dayBefore;
    return older ? start + kFixSize : start;
}

// "MMDDYYhhmmss" on the operator's clock.
std::optional<int64_t> ParseLabelStamp(const std::string& text, bool isEnd) {
    std::tm stamp{};
    if (Scan(text, "%02d%02d%02d%02d%02d%02d", stamp.tm_mon, stamp.tm_mday, stamp.tm_year, stamp.tm_hour, stamp.tm_min,
             stamp.tm_sec) != 6)
        return {};
    stamp.tm_mon -= 1;
    stamp.tm_year += 100;
    return FromLocalClock(timegm(&stamp), isEnd);
}

}  // namespace

HistoryFile::HistoryFile(std::string_view trackName) : file_(TrackFileName(trackName, ".bin"), FileMode::Read) {}

int32_t HistoryFile::LastOffset() const {
    // Offsets stay far enough below the end of their range to step past the last record.
    const auto size = static_cast<int32_t>(std::min<i64>(file_.Size(), INT32_MAX - kFixSize));
    return size / kFixSize * kFixSize - kFixSize;
}

std::optional<PositionFix> HistoryFile::Read(int32_t offset) const {
    PositionFix fix;
    if (offset < 0 || file_.ReadAt(offset, &fix, sizeof fix) != sizeof fix) return {};
    return fix;
}

void HistoryFile::ForEach(int32_t first, int32_t last,
                          const std::function<bool(int32_t offset, const PositionFix&)>& visit) const {
    std::vector<PositionFix> block;
    last = std::min(last, LastOffset());
    for (int32_t offset = std::max(first, 0); offset <= last;) {
        block.resize(std::min<size_t>((last - offset) / kFixSize + 1, kRecordsPerRead));
        block.resize(file_.ReadAt(offset, block.data(), block.size() * kFixSize) / kFixSize);
        if (block.empty()) return;
        for (const PositionFix& fix : block) {
            if (!visit(offset, fix)) return;
            offset += kFixSize;
        }
    }
}

int32_t FindHistoryRecordByTime(const HistoryFile& file, uint32_t time) {
    const auto timeOf = [&](int64_t index) { return file.Read(index * kFixSize).value_or(PositionFix{}).time; };
    return LastNotLater(file.LastOffset() / kFixSize + 1, time, timeOf) * kFixSize;
}

int32_t FindHistoryOffsetByTime(std::string_view trackName, uint32_t time) {
    const HistoryFile file(trackName);
    return file ? FindHistoryRecordByTime(file, time) : -1;
}

void ResolveReplaySpan(int track, const HistoryFile& file) {
    TrackActivity& activity = gTrackActivity[track];
    // The file may have been replaced by a shorter one since the span was chosen.
    const int32_t last = file.LastOffset();
    if (activity.historyEnd < 0 || activity.historyEnd > last) activity.historyEnd = last;
    if (activity.historyStart < 0 || activity.historyStart > activity.historyEnd) {
        if (activity.fixSource != kSpanWholeFile) activity.fixSource = kSpanLastDay;
        activity.historyStart = activity.fixSource == kSpanWholeFile ? 0 : StartOfLastDay(file, activity.historyEnd);
        activity.measuredSpan = {-1, -1};
    }
    activity.historyCursor = std::min(std::max(activity.historyCursor, activity.historyStart), activity.historyEnd);
}

HistoryPath MeasureHistory(const HistoryFile& file, int32_t first, int32_t last) {
    HistoryPath path;
    PositionFix previous;
    int32_t origin = 0, west = 0, east = 0;  // the first longitude, and how far the way leads from it
    file.ForEach(first, last, [&](int32_t, const PositionFix& fix) {
        if (fix.IsNull()) return true;
        if (previous.IsNull()) {
            path = {0, fix.latitude, fix.latitude};
            origin = fix.longitude;
        } else {
            path.metres += MetresBetween(previous, fix);
        }
        path.minLat = std::min(path.minLat, fix.latitude);
        path.maxLat = std::max(path.maxLat, fix.latitude);
        west = std::min(west, LongitudeDifference(origin, fix.longitude));
        east = std::max(east, LongitudeDifference(origin, fix.longitude));
        previous = fix;
        return true;
    });
    path.minLon = WrapLongitude(int64_t{origin} + west);
    path.maxLon = WrapLongitude(int64_t{origin} + east);
    return path;
}

HistoryLeg FindLegTo(const HistoryFile& file, int32_t first, int32_t offset) {
    const auto to = file.Read(offset);
    if (!to || to->IsNull()) return {};
    while (const auto from = (offset -= kFixSize) >= first ? file.Read(offset) : std::nullopt) {
        if (from->IsNull()) continue;
        const bool timed = int64_t{to->time} - from->time > kShortestTimedLeg;
        return {MetresBetween(*from, *to), timed ? SpeedBetween(*from, *to) : 0};
    }
    return {};
}

double MetresBetween(const PositionFix& a, const PositionFix& b) {
    return GeoDistance(a.latitude, a.longitude, b.latitude, b.longitude);
}

double SpeedBetween(const PositionFix& earlier, const PositionFix& later) {
    return MetresBetween(earlier, later) * kKmhPerMetrePerSecond / (later.time - earlier.time);
}

// The file has a line "start-end" before each label; lines that begin with '[' are headings.
std::string FindReplayLabel(std::string_view trackName, uint32_t time) {
    const auto lines = ReadTextLines(TrackFileName(trackName, ".rpl"));
    for (size_t i = 0; lines && i + 1 < lines->size(); ++i) {
        std::string from, to;
        if ((*lines)[i].starts_with('[') || Scan((*lines)[i], "%[^-]-%[^-]", from, to) != 2) continue;
        const auto start = ParseLabelStamp(from, false), end = ParseLabelStamp(to, true);
        if (start && end && *start <= time && time <= *end) return (*lines)[i + 1].substr(0, kLongestLabel);
    }
    return {};
}

std::optional<HistoryNote> FindHistoryNote(std::string_view trackName, uint32_t time) {
    const File index(TrackFileName(trackName, ".inf"), FileMode::Read);
    const File texts(TrackFileName(trackName, ".dat"), FileMode::Read);
    const int64_t count = index.Size() / sizeof(NoteIndexRecord);
    if (count == 0 || !texts) return {};
    const auto recordAt = [&](int64_t number) {
        NoteIndexRecord record{};
        index.ReadAt(number * sizeof record, &record, sizeof record);
        return record;
    };
    const NoteIndexRecord note = recordAt(LastNotLater(count, time, [&](int64_t n) { return recordAt(n).time; }));
    std::array<char, kLongestNote> text;
    const size_t length = texts.ReadAt(note.textOffset, text.data(), text.size());
    if (length == 0) return {};
    return HistoryNote{note.time, FieldText(text.data(), length)};
}
