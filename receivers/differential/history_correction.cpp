// Walks through recorded ranges, orbits and corrections side by side, in the order of their times.
#include "receivers/differential/history_correction.h"

#include <vector>

#include "base/byte_writer.h"
#include "base/files.h"
#include "mapengine/store/file_sorter.h"
#include "model/formats.h"
#include "model/report_time.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "receivers/differential/base_station.h"
#include "receivers/differential/solution.h"
#include "receivers/tsip.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "tracks/history/history_files.h"

namespace {

constexpr int kProgressText = 262;
constexpr uint32_t kProgressMilliseconds = 100;
constexpr int64_t kCorrectionLifeSeconds = 20;

// What the base station knew at a moment; it only moves forward.
class StationRecording {
public:
    StationRecording(std::string_view ephemerides, std::string_view corrections)
        : laterEphemerides_(ephemerides), laterCorrections_(corrections.substr(kCorrectionHeaderSize)) {}

    void MoveTo(uint32_t gpsTime) {
        for (; laterEphemerides_.size() >= kEphemerisSize; laterEphemerides_.remove_prefix(kEphemerisSize)) {
            const Ephemeris next = ReadEphemeris(laterEphemerides_);
            if (double(next.week) * kSecondsPerWeek + next.collectedAt >= gpsTime) break;
            if (IsSatellite(next.satellite)) ephemerides[next.satellite] = next;
        }
        for (; laterCorrections_.size() >= kCorrectionSize; laterCorrections_.remove_prefix(kCorrectionSize)) {
            ByteReader in(laterCorrections_);
            const RangeCorrection next{in.U32(), in.U8(), in.F32()};
            if (next.gpsTime > gpsTime) break;
            if (IsSatellite(next.satellite)) corrections[next.satellite] = next;
        }
    }

    BySatellite<Ephemeris> ephemerides{};
    BySatellite<RangeCorrection> corrections{};

private:
    std::string_view laterEphemerides_, laterCorrections_;
};

// Takes the mask and the fractions of one record.
std::optional<GeoPoint> SolveRecord(ByteReader& in, uint32_t gpsTime, const StationRecording& recording,
                                    const Ecef& station) {
    std::vector<CorrectedRange> ranges;
    const uint32_t mask = in.U32();
    for (int satellite = 1; satellite <= kSatelliteCount; ++satellite) {
        if (!(mask >> (satellite - 1) & 1)) continue;
        const float fraction = in.F32();
        const RangeCorrection& correction = recording.corrections[satellite];
        if (correction.satellite == 0 || std::abs(int64_t{gpsTime} - correction.gpsTime) > kCorrectionLifeSeconds)
            continue;
        if (const auto state = UsableSatellite(recording.ephemerides[satellite], gpsTime))
            ranges.push_back({state->position, WholePseudoRange(*state, station, fraction) + correction.metres});
    }
    return in.Ok() ? SolvePosition(ranges, station) : std::nullopt;
}

void ShowProgress(HWND progress, const std::string& text) {
    SetDlgItemText(progress, kProgressText, text);
    UpdateWindow(progress);
}

HWND OpenProgressWindow() {
    constexpr int kWidth = 400, kHeight = 32, kMargin = 8;
    const HWND progress = CreateDialogParam("ALARMUSER", gMainWindow, nullptr);
    SetWindowPos(progress, HWND_TOPMOST, 0, 0, kWidth, kHeight, SWP_NOMOVE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    MoveWindow(GetDlgItem(progress, kProgressText), kMargin, kMargin, kWidth - 2 * kMargin, kHeight - 2 * kMargin);
    ShowProgress(progress, "Differential Correction Please wait...... !!!");
    return progress;
}

int CompareTimes(const uint8_t* a, const uint8_t* b) {
    const int32_t first = UnitMessageView(a, 4).i32(0), second = UnitMessageView(b, 4).i32(0);
    return (first > second) - (first < second);
}

bool CorrectHistory(HWND progress, std::string_view ranges, std::string_view ephemerides, const std::string& history) {
    SortFile(gBaseStation.CorrectionFile(), kCorrectionHeaderSize, kCorrectionSize, {}, CompareTimes);
    const std::string corrections = ReadWholeFile(gBaseStation.CorrectionFile()).value_or("");
    ByteReader header(corrections);
    const Ecef station{header.F64(), header.F64(), header.F64()};
    if (!header.Ok()) return false;

    StationRecording recording(ephemerides, corrections);
    ByteWriter fixes;
    uint32_t lastShown = GetTickCount();
    for (ByteReader in(ranges); !in.AtEnd();) {
        const uint32_t time = in.U32();
        // A record with a senseless time must not carry the recording past all that follow.
        const uint32_t gpsTime = time < kGpsEpoch || !IsReportTime(time) ? 0 : time - kGpsEpoch;
        recording.MoveTo(gpsTime);
        const auto point = SolveRecord(in, gpsTime, recording, station);
        if (!point) continue;
        fixes.U32(time).U32(point->lat).U32(point->lon);
        if (GetTickCount() - lastShown < kProgressMilliseconds) continue;
        ShowProgress(progress, FormatCoordinates(point->lat, point->lon));
        lastShown = GetTickCount();
    }
    ReleaseHistoryFile(history);
    return !fixes.bytes.empty() && ReplaceFile(history, AsText(fixes.bytes));
}

// "<track>.psr" holds records of u32 time, u32 mask of the satellites and an f32 fraction of the range to each. The old
// history stays, and the answer is false, when there is no base station, a file cannot be used or no position is found.
bool PostCorrectHistory(const std::string& pseudoRangeFile) {
    if (gBaseStation.name.empty()) return false;
    const auto ephemerides = ReadWholeFile(gBaseStation.EphemerisFile());
    const auto ranges = ReadWholeFile(pseudoRangeFile);
    const std::string history = TrackFileName(WithoutExtension(FileNamePart(pseudoRangeFile)), ".bin");
    if (!ephemerides || !ranges || history.empty()) return false;
    const HWND progress = OpenProgressWindow();
    const bool done = CorrectHistory(progress, *ranges, *ephemerides, history);
    DestroyWindow(progress);
    return done;
}

}  // namespace

void ChoosePseudoRangeFile() {
    const std::string path = ChooseFileToOpen(gMainWindow, kPseudoRangeFiles);
    if (!path.empty() && !PostCorrectHistory(path))
        MessageBox(gMainWindow, Translate("The history could not be corrected."), "", MB_ICONEXCLAMATION);
}
