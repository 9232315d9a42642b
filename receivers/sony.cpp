// Sony receivers: lines of text with their values in fixed columns.
#include "base/calendar.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "receivers/fixes.h"
#include "receivers/readers.h"
#include "receivers/sentences.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTextSonyExpected = 509;
constexpr size_t kShortestRecord = 61, kLatitudeColumn = 19, kLongitudeColumn = 27, kTimeColumn = 47;

// The hemisphere, then degrees, minutes and thousandths of a minute.
std::optional<int32_t> ReadAngle(std::string_view text, std::string_view format, char negativeLetter) {
    char letter = 0;
    int degrees = 0, minutes = 0, thousandths = 0;
    if (Scan(text, format, letter, degrees, minutes, thousandths) != 4) return {};
    const int32_t angle = ((degrees * 60 + minutes) * 1000 + thousandths) * 6;
    return std::toupper(letter) == negativeLetter ? -angle : angle;
}

std::optional<uint32_t> ReadTime(std::string_view text) {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    if (Scan(text, "%2d%2d%2d%*1d%2d%2d%2d", year, month, day, hour, minute, second) != 6) return {};
    return UniversalTime(year, month, day, hour, minute, second);
}

bool ParseSonyRecord(int port, std::string_view record) {
    if (!record.starts_with("SON") || record.size() < kShortestRecord) return false;
    RenewBadDataStamp(port);
    const auto latitude = ReadAngle(record.substr(kLatitudeColumn), "%c%2d%2d%3d", 'S');
    const auto longitude = ReadAngle(record.substr(kLongitudeColumn), "%c%3d%2d%3d", 'W');
    const auto time = ReadTime(record.substr(kTimeColumn));
    if (latitude && longitude && time && !gReceiverStatus[port].lostView)
        HandOverFix(port, {*time, *latitude, WrapLongitude(*longitude)}, FixReach::ServedTracks);
    return true;
}

void TakeByte(int port, std::string& record, char byte) {
    TakeLineByte(port, {kTextSonyExpected, ParseSonyRecord}, 'S', record, char(byte & 0x7F));
}

}  // namespace

void ReadSonyRecords(int port) {
    ReadPortBytes(port, TakeByte);
}
