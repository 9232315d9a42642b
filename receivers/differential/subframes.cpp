// The bit fields and scale factors of IS-GPS-200.
#include "receivers/differential/subframes.h"

namespace {

constexpr double kSemicircle = 3.1415926535898;
constexpr int kWeeksCounted = 1024;
constexpr int kBitsPerWord = 24;

// Words and their bits count from 1, the highest bit first. A field may go on in the next word.
uint32_t Bits(const Subframe& subframe, int word, int bit, int count) {
    uint32_t value = 0;
    for (int at = (word - 1) * kBitsPerWord + bit - 1; count > 0; ++at, --count)
        value = value << 1 | (subframe[at / kBitsPerWord] >> (kBitsPerWord - 1 - at % kBitsPerWord) & 1);
    return value;
}

// A field in two's complement, times two to that power.
double Signed(const Subframe& subframe, int word, int bit, int count, int power) {
    return std::ldexp(int32_t(Bits(subframe, word, bit, count) << (32 - count)) >> (32 - count), power);
}

void ReadClock(const Subframe& first, int presentWeek, Ephemeris& e) {
    const int week = int(Bits(first, 3, 1, 10));
    e.week = uint16_t(week + kWeeksCounted * NearestInt(std::max(0, presentWeek - week) / double(kWeeksCounted)));
    e.collectedAt = float(Bits(first, 2, 1, 17) * 6);
    e.codeOnL2 = uint8_t(Bits(first, 3, 11, 2));
    e.accuracyIndex = uint8_t(Bits(first, 3, 13, 4));
    e.accuracy = float(std::exp2(e.accuracyIndex <= 6 ? 1 + e.accuracyIndex / 2.0 : e.accuracyIndex - 2));
    e.health = uint8_t(Bits(first, 3, 17, 6));
    e.clockIssue = uint16_t(Bits(first, 3, 23, 2) << 8 | Bits(first, 8, 1, 8));
    e.l2DataFlag = uint8_t(Bits(first, 4, 1, 1));
    e.groupDelay = float(Signed(first, 7, 17, 8, -31));
    e.clockTime = float(Bits(first, 8, 9, 16) * 16);
    e.af2 = float(Signed(first, 9, 1, 8, -55));
    e.af1 = float(Signed(first, 9, 9, 16, -43));
    e.af0 = float(Signed(first, 10, 1, 22, -31));
}

void ReadOrbit(const Subframe& second, const Subframe& third, Ephemeris& e) {
    e.issue = uint8_t(Bits(second, 3, 1, 8));
    e.crs = float(Signed(second, 3, 9, 16, -5));
    e.deltaN = float(Signed(second, 4, 1, 16, -43) * kSemicircle);
    e.m0 = Signed(second, 4, 17, 32, -31) * kSemicircle;
    e.cuc = float(Signed(second, 6, 1, 16, -29));
    e.eccentricity = std::ldexp(Bits(second, 6, 17, 32), -33);
    e.cus = float(Signed(second, 8, 1, 16, -29));
    e.sqrtA = std::ldexp(Bits(second, 8, 17, 32), -19);
    e.referenceTime = float(Bits(second, 10, 1, 16) * 16);
    e.fitInterval = uint8_t(Bits(second, 10, 17, 1));

    e.cic = float(Signed(third, 3, 1, 16, -29));
    e.omega0 = Signed(third, 3, 17, 32, -31) * kSemicircle;
    e.cis = float(Signed(third, 5, 1, 16, -29));
    e.i0 = Signed(third, 5, 17, 32, -31) * kSemicircle;
    e.crc = float(Signed(third, 7, 1, 16, -5));
    e.perigee = Signed(third, 7, 17, 32, -31) * kSemicircle;
    e.omegaDot = float(Signed(third, 9, 1, 24, -43) * kSemicircle);
    e.iDot = float(Signed(third, 10, 9, 14, -43) * kSemicircle);
}

}  // namespace

std::optional<Ephemeris> DecodeSubframes(int satellite, const std::array<Subframe, 3>& subframes, int presentWeek) {
    Ephemeris ephemeris{.satellite = uint8_t(satellite)};
    ReadClock(subframes[0], presentWeek, ephemeris);
    ReadOrbit(subframes[1], subframes[2], ephemeris);
    if (uint8_t(ephemeris.clockIssue) != ephemeris.issue || Bits(subframes[2], 10, 1, 8) != ephemeris.issue) return {};
    DeriveOrbitTerms(ephemeris);
    return ephemeris;
}
