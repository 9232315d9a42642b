// TAIP receivers: the record of position and velocity, ">RPV...<".
#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/formats.h"
#include "receivers/fixes.h"
#include "receivers/readers.h"
#include "receivers/sentences.h"
#include "unitcomm/ports/io.h"

namespace {

constexpr int kTextTaipExpected = 1018;
constexpr double kKilometresPerMile = 1.6;

// Angles are in 1/100,000 degree.
bool HandleRecord(int port, std::string_view record) {
    int32_t second = 0, mph = 0, heading = 0, age = 0;
    int64_t latitude = 0, longitude = 0;
    if (Scan(record, ">RPV%5ld%8ld%9ld%3d%3d%*c%1hd", second, latitude, longitude, mph, heading, age) != 6)
        return false;
    const size_t star = record.find('*');
    if (star != record.npos && !ChecksumOk(record.substr(0, star + 1), record.substr(star + 1))) return false;
    if (second < 0 || second >= kSecondsPerDay) return false;
    RenewBadDataStamp(port);
    const PositionFix fix{TimeNearNow(second), int32_t(latitude * 36 / 10), WrapLongitude(longitude * 36 / 10)};
    HandOverFix(port, fix, FixReach::BoundTrack, mph * kKilometresPerMile);
    return true;
}

void TakeByte(int port, std::string& record, char byte) {
    constexpr SentenceDialect kTaip{kTextTaipExpected, HandleRecord};
    byte &= 0x7F;
    if (byte == '>') record.clear();
    ExtendSentence(port, kTaip, record, byte);
    if (byte == '<') EndSentence(port, kTaip, record);
}

}  // namespace

void ParseTaipSentences(int port) {
    ReadPortBytes(port, TakeByte);
}
