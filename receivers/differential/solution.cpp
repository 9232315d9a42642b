// Least squares over corrected ranges.
#include "receivers/differential/solution.h"

#include <vector>

#include "receivers/differential/base_station.h"
#include "receivers/tsip.h"

namespace {

constexpr double kLightMillisecond = kSpeedOfLight / 1000;
constexpr double kEphemerisLifeSeconds = 10'800;
constexpr double kSettledMetres = 1;
constexpr int kMostRounds = 20;

// x, y, z and the receiver's clock.
constexpr size_t kUnknowns = 4;
using Vector = std::array<double, kUnknowns>;
using Matrix = std::array<Vector, kUnknowns>;

// Of what is left from row `first` on, in the columns whose bits are set; by expansion along that row.
double Determinant(const Matrix& matrix, size_t first = 0, unsigned columns = (1 << kUnknowns) - 1) {
    if (first == kUnknowns) return 1;
    double sum = 0, sign = 1;
    for (size_t column = 0; column < kUnknowns; ++column) {
        if (!(columns >> column & 1)) continue;
        sum += sign * matrix[first][column] * Determinant(matrix, first + 1, columns & ~(1u << column));
        sign = -sign;
    }
    return sum;
}

// By Cramer's rule; the matrix is symmetric, so rows serve as columns.
std::optional<Vector> Solve(const Matrix& matrix, const Vector& rightSide) {
    const double determinant = Determinant(matrix);
    if (!(std::fabs(determinant) > 1e-12)) return {};
    Vector result;
    for (size_t i = 0; i < kUnknowns; ++i) {
        Matrix replaced = matrix;
        replaced[i] = rightSide;
        result[i] = Determinant(replaced) / determinant;
    }
    return result;
}

// How far the guess lies from the point that fits the ranges best.
std::optional<Vector> Misplacement(std::span<const CorrectedRange> ranges, const Ecef& guess) {
    Matrix normal{};
    Vector rightSide{};
    for (const auto& [satellite, metres] : ranges) {
        const double distance = Distance(satellite, guess);
        const Vector row{(satellite.x - guess.x) / distance, (satellite.y - guess.y) / distance,
                         (satellite.z - guess.z) / distance, 1};
        for (size_t i = 0; i < kUnknowns; ++i) {
            rightSide[i] += row[i] * (metres - distance);
            for (size_t j = 0; j < kUnknowns; ++j) normal[i][j] += row[i] * row[j];
        }
    }
    return Solve(normal, rightSide);
}

// `rangeAt` makes the whole range of the value at that offset.
template <class RangeAt>
std::optional<GeoPoint> SolveReport(UnitMessageView report, const BaseReceiverTables& tables, RangeAt rangeAt) {
    const uint32_t gpsTime = (report.u32(10) & INT32_MAX) - kGpsEpoch;
    std::vector<CorrectedRange> ranges;
    size_t at = 22;
    for (int satellite = 1; satellite <= kSatelliteCount && at + 4 <= report.size(); ++satellite) {
        if (!(report.u32(18) >> (satellite - 1) & 1)) continue;
        const float correction = tables.corrections[satellite];
        if (const auto state = UsableSatellite(tables.ephemerides[satellite], gpsTime); state && correction != 0)
            ranges.push_back({state->position, rangeAt(*state, at) + correction});
        at += 4;
    }
    return SolvePosition(ranges, gBaseStation.position);
}

}  // namespace

double WholePseudoRange(const SatelliteState& satellite, const Ecef& near, double fraction) {
    const double known = satellite.clockCorrection * kSpeedOfLight + fraction;
    return std::floor((Distance(satellite.position, near) - known) / kLightMillisecond + 0.5) * kLightMillisecond +
           known;
}

float AsCorrection(double metres) {
    return std::fabs(metres) < kSpeedOfLight ? float(metres) : 0;
}

std::optional<SatelliteState> UsableSatellite(const Ephemeris& ephemeris, uint32_t gpsTime) {
    const double timeOfWeek = gpsTime % kSecondsPerWeek;
    if (ephemeris.week != gpsTime / kSecondsPerWeek) return {};
    if (!(std::fabs(timeOfWeek - ephemeris.referenceTime) <= kEphemerisLifeSeconds)) return {};
    return SatellitePosition(ephemeris, timeOfWeek - kSignalTravelSeconds);
}

std::optional<GeoPoint> SolvePosition(std::span<const CorrectedRange> ranges, Ecef guess) {
    if (ranges.size() < kUnknowns) return {};
    for (int round = 0; round < kMostRounds; ++round) {
        const auto step = Misplacement(ranges, guess);
        if (!step) return {};
        const auto [x, y, z, clock] = *step;
        guess = {guess.x - x, guess.y - y, guess.z - z};
        if (std::fabs(x) + std::fabs(y) + std::fabs(z) < kSettledMetres) return EcefToGeodetic(guess);
    }
    return {};
}

std::optional<GeoPoint> ComputeDgpsCorrections(UnitMessageView report) {
    return SolveReport(report, gBaseStation.binary,
                       [&](const SatelliteState&, size_t at) { return report.u32(at) * 0.01; });
}

std::optional<GeoPoint> ComputeTsipDgpsCorrections(UnitMessageView report) {
    return SolveReport(report, gBaseStation.tsip, [&](const SatelliteState& satellite, size_t at) {
        return WholePseudoRange(satellite, gBaseStation.position, report.f32(at));
    });
}
