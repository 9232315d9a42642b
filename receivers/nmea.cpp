// NMEA 0183 receivers: the sentences RMC, GGA and GLL of any talker. The others are only shown in the traffic log.
#include "base/calendar.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "platform/clock.h"
#include "receivers/fixes.h"
#include "receivers/readers.h"
#include "receivers/sentences.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kTextNmeaExpected = 507;
constexpr size_t kFieldsRead = 9;
constexpr uint32_t kSecondsThatATimeLasts = 20;
constexpr char kSimulatedFix = '8';

// Counted from the first comma. Those that a short sentence lacks are empty.
using Fields = std::vector<std::string>;

std::optional<int32_t> ReadTimeOfDay(const std::string& field) {
    int hour = 0, minute = 0, second = 0;
    return Scan(field, "%2d%2d%2d", hour, minute, second) == 3 ? SecondOfDay(hour, minute, second) : std::nullopt;
}

std::optional<uint32_t> ReadDate(const std::string& field) {
    int day = 0, month = 0, year = 0;
    if (field.size() != 6 || field.find_first_not_of("0123456789") != field.npos) return {};
    Scan(field, "%2d%2d%2d", day, month, year);
    const auto date = UniversalTime(year, month, day, 0, 0, 0);
    return date ? std::optional(uint32_t(LatestEra(*date))) : std::nullopt;
}

// The angle at that place, with the hemisphere behind it.
int32_t ParseNmeaField(const Fields& fields, size_t at) {
    return ParseNmeaCoordinate(fields[at] + ',' + fields[at + 1]);
}

void NoteTime(int port, uint32_t time) {
    gReceiverStatus[port].lastFixTime = time;
    gReceiverStatus[port].lastSentenceTime = CurrentUnixTime();
}

void TakePosition(int port, uint32_t time, const Fields& fields, size_t at, FixReach reach) {
    const PositionFix fix{time, ParseNmeaField(fields, at), ParseNmeaField(fields, at + 2)};
    if (fix.latitude == kNoCoordinate || fix.longitude == kNoCoordinate || gReceiverStatus[port].lostView) return;
    HandOverFix(port, fix, reach);
}

// 0 time, 1 status, 2 to 5 position, 8 date
void HandleGprmc(int port, const Fields& fields) {
    if (!fields[1].starts_with('A') || fields[2].empty()) return ReportNoGpsFix(port);
    ReportGpsFix(port);
    const auto time = ReadTimeOfDay(fields[0]);
    const auto date = ReadDate(fields[8]);
    if (!time || !date) return;
    NoteTime(port, *date + *time);
    TakePosition(port, *date + *time, fields, 2, FixReach::ServedTracks);
}

// 0 time, 1 to 4 position, 5 quality
void HandleGpgga(int port, const Fields& fields) {
    const auto time = ReadTimeOfDay(fields[0]);
    if (!time && !fields[0].empty()) return;
    if (const std::string& quality = fields[5]; !quality.empty())
        quality[0] < '1' || quality[0] == kSimulatedFix ? ReportNoGpsFix(port) : ReportGpsFix(port);
    if (!time) return;
    NoteTime(port, TimeNearNow(*time));
    TakePosition(port, gReceiverStatus[port].lastFixTime, fields, 1, FixReach::BoundTrack);
}

// 0 to 3 position; from newer receivers also 4 time, 5 status
void HandleGpgll(int port, const Fields& fields) {
    if (!fields[5].empty()) fields[5][0] == 'A' ? ReportGpsFix(port) : ReportNoGpsFix(port);
    if (fields[4].empty()) {
        const ReceiverStatus& status = gReceiverStatus[port];
        const bool timeIsFresh = CurrentUnixTime() - status.lastSentenceTime <= kSecondsThatATimeLasts;
        TakePosition(port, timeIsFresh ? status.lastFixTime : CurrentUnixTime(), fields, 0, FixReach::ServedTracks);
    } else if (const auto time = ReadTimeOfDay(fields[4])) {
        TakePosition(port, TimeNearNow(*time), fields, 0, FixReach::ServedTracks);
    }
}

constexpr std::pair<std::string_view, void (*)(int, const Fields&)> kHandlers[] = {
    {"RMC,", HandleGprmc}, {"GGA,", HandleGpgga}, {"GLL,", HandleGpgll}};

// '$', two letters for the talker, three for the kind. "$P" begins a maker's own sentences.
bool HandleSentence(int port, std::string_view sentence) {
    constexpr size_t kKind = 3, kFirstField = 7;
    if (const size_t star = sentence.find('*'); star != sentence.npos) {
        if (!ChecksumOk(sentence.substr(1, star - 1), sentence.substr(star + 1))) return false;
        sentence = sentence.substr(0, star);
    }
    if (sentence.size() < kKind || sentence[1] == 'P' || !std::isupper(sentence[1])) return false;
    for (const auto& [kind, handle] : kHandlers) {
        if (!sentence.substr(kKind).starts_with(kind)) continue;
        Fields fields = SplitFields(sentence.substr(kFirstField), ',', kFieldsRead);
        fields.resize(kFieldsRead);
        RenewBadDataStamp(port);
        handle(port, fields);
    }
    return true;
}

void TakeByte(int port, std::string& sentence, char byte) {
    byte &= 0x7F;
    if (byte == '$') sentence.clear();
    TakeLineByte(port, {kTextNmeaExpected, HandleSentence}, '$', sentence, byte);
}

}  // namespace

void ParseNmeaSentences(int port) {
    ReadPortBytes(port, TakeByte);
}
