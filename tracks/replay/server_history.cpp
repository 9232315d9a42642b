// Fetches a span of a vehicle's past, merges it with what was recorded here, and opens history tracks.
#include "tracks/replay/server_history.h"

#include <algorithm>
#include <optional>
#include <set>
#include <vector>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/files/history_fetch.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/history/search.h"
#include "tracks/list/list.h"
#include "tracks/replay/replay.h"

namespace {

std::vector<PositionFix> ParseFixes(std::string_view bytes) {
    std::vector<PositionFix> fixes;
    for (ByteReader reader(bytes); reader.Remaining() >= sizeof(PositionFix);)
        fixes.push_back({reader.U32(), reader.I32(), reader.I32()});
    return fixes;
}

// A second for which the server has a fix is as it says. Of the others it may know nothing, such as those that a unit
// has stored where there was no radio.
bool Merge(const HistorySpan& span, std::string_view fetched) {
    const auto spans = [&](const PositionFix& fix) { return fix.time >= span.from && fix.time <= span.to; };
    std::vector<PositionFix> fixes = ParseFixes(fetched);
    std::erase_if(fixes, [&](const PositionFix& fix) { return !spans(fix); });
    if (fixes.empty()) return true;

    ReleaseHistoryFile(span.fileName);
    const std::optional<std::string> local = ReadWholeFile(span.fileName);
    if (!local && FileExists(span.fileName)) return false;
    std::set<uint32_t> known;
    for (const PositionFix& fix : fixes) known.insert(fix.time);
    for (const PositionFix& fix : ParseFixes(local.value_or("")))
        if (!known.contains(fix.time)) fixes.push_back(fix);
    std::ranges::stable_sort(fixes, {}, &PositionFix::time);
    return ChangeBelowReplays(span.fileName, [&] {
        return ReplaceFile(span.fileName,
                           {reinterpret_cast<const char*>(fixes.data()), fixes.size() * sizeof(PositionFix)});
    });
}

// A history entry looks like its vehicle and falls under the same filters.
void TakeOverLooks(int entry, int live) {
    gTracks[entry].color = gTracks[live].color;
    gTracks[entry].symbol = gTracks[live].symbol;
    gTracks[entry].territoryId = gTracks[live].territoryId;
    gTracks[entry].truckTypeId = gTracks[live].truckTypeId;
    gTrackActivity[entry].linkState = gTrackActivity[live].linkState;
}

void AddHistoryEntries() {
    for (int live = 0, count = gTrackCount; live < count; ++live) {
        if (gTracks[live].kind == kHistoryTrack) continue;
        const std::string name = gTracks[live].name;
        int entry = FindTrackByName(name, kHistoryTrack);
        if (entry < 0) entry = CreateTrack(name, kHistoryTrack);
        if (entry < 0) return;
        TrackActivity& activity = gTrackActivity[entry];
        if (!activity.IsActive()) {
            activity.sourcePort = kGatewaySource;
            activity.speed = 1.0;
            activity.historyStart = activity.historyEnd = activity.historyCursor = -1;  // of an earlier replay
        }
        TakeOverLooks(entry, live);
        activity.lineState = kOffLine;
    }
}

// A name with letters that no file may have is not that of its file.
std::string NameOfHistory(const std::string& fileName) {
    for (const TrackRecord& record : gTracks)
        if (TrackFileName(record.name, ".bin") == fileName) return record.name;
    return WithoutExtension(fileName);
}

void OpenHistoryTrack(const std::string& name) {
    EnterHistoryView();
    const int entry = AddTrack(name, kHistoryTrack, kGatewaySource);
    if (entry < 0) return;
    if (const int live = FindTrackByName(name, kGatewayTrack); live >= 0) TakeOverLooks(entry, live);
    if (gTrackActivity[entry].IsActive()) gTrackActivity[entry].lineState = kOnLine;
    SetupTrackPlayback(gTrackReplayDialog, entry);
    RefillTrackList();
    if (SelectedTrack() < 0) SelectTrackInList(entry);
    if (const auto first = HistoryFile(name).Read(std::max(0, gTrackActivity[entry].historyStart));
        first && !first->IsNull())
        GoAlongTo({first->latitude, first->longitude});
}

}  // namespace

void RequestTrackHistory(const std::string& name, uint32_t from, uint32_t to, std::function<void(bool came)> told) {
    const std::string fileName = TrackFileName(name, ".bin");
    if (gTrackCount == 0 || name.empty()) return;  // while the link is down it waits
    const auto take = [told, inView = gHistoryMode](const HistorySpan& span, const std::optional<std::string>& fixes) {
        if (fixes && !Merge(span, *fixes)) NoteNotWritten(span.fileName);
        if (told) return told(fixes.has_value());
        if (inView && !gHistoryMode) return;  // he has gone back to the live vehicles, perhaps for an alarm
        if (fixes && FileExists(span.fileName) && !PrepareReplay(NameOfHistory(span.fileName), span.from, span.to))
            ShowFetchedHistory(span.fileName);
    };
    FetchHistory(name, {fileName, from, std::min(to, CurrentUnixTime())}, take);
}

void ShowFetchedHistory(const std::string& fileName) {
    if (fileName.find('.') != std::string::npos) return OpenHistoryTrack(NameOfHistory(FileNamePart(fileName)));
    AddHistoryEntries();
    InvalidateTrackList();
}
