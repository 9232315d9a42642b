// The operator's questions about a span (where was it, when was it here), and deleting a wrong record.
#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "model/formats.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/windows/chosen_track.h"
#include "tracks/history/history_files.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"

namespace {

constexpr int kTextTrackTimes = 684, kTextNothingInArea = 870, kTextFirstPathOnly = 871, kTextLimitsCaption = 872;

constexpr int kNearPixels = 5;
constexpr size_t kLongestTimesText = 80;

// Visits the records of the span that hold a position. False when the file cannot be opened.
template <class Visit>
bool ForEachPosition(int track, Visit visit) {
    const HistoryFile file(gTracks[track].name);
    if (!file) return false;
    ResolveReplaySpan(track, file);
    file.ForEach(gTrackActivity[track].historyStart, gTrackActivity[track].historyEnd,
                 [&](int32_t offset, const PositionFix& fix) { return fix.IsNull() || visit(offset, fix); });
    return true;
}

// The file is cut only when all later records have moved up, so a failure loses none of them.
bool RemoveRecord(const std::string& fileName, int32_t offset) {
    ReleaseHistoryFile(fileName);
    File file(fileName, FileMode::Update);
    const i64 end = file.Size() / kFixSize * kFixSize;
    if (offset < 0 || offset >= end) return false;
    std::vector<PositionFix> block(4096);
    for (i64 from = offset + kFixSize; from < end;) {
        const size_t bytes = std::min<i64>(end - from, block.size() * kFixSize);
        if (file.ReadAt(from, block.data(), bytes) != bytes || !file.WriteAt(from - kFixSize, block.data(), bytes))
            return false;
        from += bytes;
    }
    return file.Truncate(end - kFixSize);
}

}  // namespace

void FindHistoryInRect(int track, int32_t south, int32_t west, int32_t north, int32_t east) {
    const auto inside = [&](const PositionFix& fix) {
        const bool eastOfWest = fix.longitude >= west, westOfEast = fix.longitude <= east;
        return fix.latitude >= south && fix.latitude <= north &&
               (west <= east ? eastOfWest && westOfEast : eastOfWest || westOfEast);
    };
    int32_t first = -1, last = -1;
    const bool opened = ForEachPosition(track, [&](int32_t offset, const PositionFix& fix) {
        if (!inside(fix)) return first < 0;
        if (first < 0) first = offset;
        last = offset;
        return true;
    });
    if (!opened) return;
    if (first < 0) {
        MessageBox(gMainWindow, LoadResString(kTextNothingInArea), "");
        return;
    }
    TrackActivity& activity = gTrackActivity[track];
    activity.historyStart = first;
    activity.historyEnd = last;
    activity.historyCursor = -1;
    if (static bool explained = false; !std::exchange(explained, true))
        MessageBox(gMainWindow, LoadResString(kTextFirstPathOnly), LoadResString(kTextLimitsCaption));
}

void LimitReplayToArea(HWND dialog, int track, const ToolCorners& corners) {
    if (!IsTrack(track) || gTracks[track].kind != kHistoryTrack) return;
    const auto [south, north] = std::minmax(corners.from.lat, corners.to.lat);
    int32_t west = std::min(corners.from.lon, corners.to.lon), east = std::max(corners.from.lon, corners.to.lon);
    if (east - west > kHalfTurn) std::swap(west, east);
    FindHistoryInRect(track, south, west, north, east);
    if (!IsTrack(track)) return;  // the gateway may have gone while a message was up
    ShowHistoryDistance(dialog, track);
    ShowReplayRecord(track);
}

void FindHistoryPointNear(int track) {
    const int32_t near = TruncateInt(PixelsToMetres(gMainView, gViewWidth, gViewHeight, kNearPixels) * kUnitsPerMetre);
    std::string times;
    size_t firstLength = 0;
    ForEachPosition(track, [&](int32_t, const PositionFix& fix) {
        if (std::abs(int64_t{fix.latitude} - gMapCentreLat) > near ||
            std::abs(int64_t{fix.longitude} - gMapCentreLon) > near)
            return true;
        times += FormatDate(fix.time) + " " + FormatTimeOfDay(fix.time, true) + ";";
        if (firstLength == 0) firstLength = times.size();
        return times.size() + firstLength < kLongestTimesText;
    });
    if (!times.empty()) MessageBox(gMainWindow, times, LoadResString(kTextTrackTimes));
}

void JumpToNearestHistoryPoint(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].IsActive()) return;
    const PositionFix mark{0, gMapCentreLat, gMapCentreLon};
    int32_t nearest = -1;
    double shortest = 20'000'000;
    ForEachPosition(track, [&](int32_t offset, const PositionFix& fix) {
        if (const double metres = MetresBetween(mark, fix); metres < shortest) {
            shortest = metres;
            nearest = offset;
        }
        return true;
    });
    if (nearest < 0) return;
    gTrackActivity[track].historyCursor = nearest;
    ShowReplayRecord(track);
}

void DeleteHistoryPoint(int track) {
    TrackActivity& activity = gTrackActivity[track];
    // Late records may have been sorted in before the one that is shown.
    if (HistoryFile(gTracks[track].name).Read(activity.historyCursor) != activity.recentFixes[0])
        return ShowReplayRecord(track);
    if (!RemoveRecord(TrackFileName(gTracks[track].name, ".bin"), activity.historyCursor)) return;
    activity.historyEnd -= kFixSize;
    if (ChosenComboTrack(gTrackReplayDialog) == track) ShowHistoryDistance(gTrackReplayDialog, track);
    ShowReplayRecord(track);
}
