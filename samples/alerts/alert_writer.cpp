// Regions from a text, and sounds from a few notes.
#include "samples/alerts/alert_writer.h"

#include <cmath>
#include <numbers>
#include <stdexcept>

#include "alerts/regions/region_files.h"
#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"

namespace {

constexpr uint32_t kSparsePattern = 9;  // the streets below stay readable

enum Column { kName, kDisplayName, kColour, kSound, kShape, kPoints, kColumnCount };

std::vector<GeoPoint> ParsePoints(const std::string& text) {
    std::vector<GeoPoint> points;
    for (const std::string& pair : SplitFields(text, ' ')) {
        double lat = 0, lon = 0;
        if (Scan(pair, "%f,%f", lat, lon) != 2) throw std::runtime_error("not a point: " + pair);
        points.push_back({NearestInt(lat * kUnitsPerDegree), WrapLongitude(NearestInt(lon * kUnitsPerDegree))});
    }
    return points;
}

AlertRegion ParseRegion(const std::string& line) {
    const std::vector<std::string> columns = SplitFields(line, '\t');
    uint32_t rgb = 0;
    if (columns.size() != kColumnCount || Scan(columns[kColour], "%x", rgb) != 1)
        throw std::runtime_error("not a region: " + line);
    const std::vector<GeoPoint> points = ParsePoints(columns[kPoints]);
    double radius = 0;
    const bool round = Scan(columns[kShape], "circle %f", radius) == 1;
    AlertRegion region =
        MakeAlertRegion(columns[kName], round ? 'C' : 'P', round ? CirclePoints(points[0], radius) : points);
    region.displayName = columns[kDisplayName];
    region.record.colourWord = kSparsePattern << 24 | RGB(rgb >> 16, rgb >> 8, rgb);
    if (columns[kSound] == "silent")
        region.record.flags |= kSilentRegion;
    else
        region.soundFile = columns[kSound];
    return region;
}

struct Note {
    double hertz;  // 0: a rest
    double seconds;
};

struct Sound {
    const char* file;
    double loudness;
    double fading;  // by this power of e in a second
    std::vector<Note> notes;
};

// The graver the cause, the louder and harder the sound.
const Sound kSounds[] = {
    {"emergency.wav",
     0.8,
     0,
     {{960, 0.3}, {720, 0.3}, {960, 0.3}, {720, 0.3}, {960, 0.3}, {720, 0.3}, {960, 0.3}, {720, 0.3}}},
    {"alert.wav", 0.6, 3, {{880, 0.16}, {880, 0.16}, {880, 0.3}, {0, 0.9}}},
    {"input.wav", 0.6, 3, {{784, 0.2}, {988, 0.35}, {0, 1.0}}},
    {"message.wav", 0.35, 8, {{659, 0.12}, {880, 0.4}}},
    {"car.wav", 0.3, 8, {{330, 0.12}, {440, 0.3}}},
    {"ding.wav", 0.25, 9, {{1047, 0.5}}},
};

// 16 bits, mono.
std::string WaveFile(const Sound& sound) {
    constexpr int kRate = 22050;
    constexpr double kRamp = 0.008;  // seconds; a sudden start or end clicks
    ByteWriter samples;
    for (const Note& note : sound.notes) {
        for (int i = 0; i < note.seconds * kRate; ++i) {
            const double at = double(i) / kRate, ramp = std::min({1.0, at / kRamp, (note.seconds - at) / kRamp});
            samples.U16(NearestInt(INT16_MAX * sound.loudness * ramp * std::exp(-sound.fading * at) *
                                   std::sin(2 * std::numbers::pi * note.hertz * at)));
        }
    }
    ByteWriter file;
    file.Bytes("RIFF").U32(36 + samples.Size()).Bytes("WAVEfmt ").U32(16).U16(1).U16(1).U32(kRate).U32(kRate * 2);
    file.U16(2).U16(16).Bytes("data").U32(samples.Size()).Bytes(samples.bytes);
    return std::string(AsText(file.bytes));
}

}  // namespace

void InstallAlertRegions(const std::string& source, const std::string& folder) {
    const auto lines = ReadTextLines(source);
    if (!lines) throw std::runtime_error("cannot read " + source);
    std::vector<AlertRegion> regions;
    for (const std::string& line : *lines)
        if (!line.empty() && line[0] != '#') regions.push_back(ParseRegion(line));
    const std::string base = folder + "/alerts";
    DeleteRegionSet(base);
    if (!WriteRegionSet(base, {}, regions)) throw std::runtime_error("cannot write " + base);
}

void InstallSounds(const std::string& folder) {
    for (const Sound& sound : kSounds)
        if (!ReplaceFile(folder + "/" + sound.file, WaveFile(sound)))
            throw std::runtime_error("cannot write into " + folder);
}
