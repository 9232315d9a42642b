// Records the fixes of live tracks in their history files and keeps those files in order.
#include "tracks/history/history_files.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "mapengine/store/file_sorter.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "platform/window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/search.h"

namespace {

// A file is closed after so many fixes, so that one removed or replaced from outside is noticed.
constexpr int kFixesPerOpening = 100;

struct RecordedHistory {
    bool staysOpen;
    File file{};
    int fixesWritten = 0;  // since it was last found whole
    PositionFix last{};
};

// By lower-case file name: tracks whose names differ only in case share their file.
std::unordered_map<std::string, RecordedHistory> gRecordedHistories;
// By the same names: the earliest late fix of each. To look through years of a whole fleet would take minutes.
std::unordered_map<std::string, uint32_t> gLateFixes;

// Sockets, ports and maps must always find a descriptor. The tracks beyond this open their file for each fix, which
// takes longer than all else that is done for it.
size_t MostOpenHistories() {
    static const int all = MaxOpenFiles();
    return all - std::min(all / 4, 2000);
}

std::string RecordingFileName(int track) {
    const std::string& chosen = gTrackActivity[track].historyFileName;
    return chosen.empty() ? TrackFileName(gTracks[track].name, ".bin") : TrackFileName(chosen, "");
}

// A crash or a full disk may leave part of a record behind, which would shift every record after it.
bool CutToWholeRecords(File& file, i64 recordSize) {
    const i64 size = file.Size();
    return size % recordSize == 0 || file.Truncate(size - size % recordSize);
}

PositionFix LastIn(const File& file) {
    PositionFix last;
    return file.ReadAt(file.Size() - kFixSize, &last, sizeof last) == sizeof last ? last : PositionFix{};
}

bool WriteFix(File& file, const PositionFix& fix) {
    if (file.Write(&fix, sizeof fix)) return true;
    CutToWholeRecords(file, kFixSize);
    return false;
}

// Every record begins with its time.
uint32_t TimeOf(const void* record) {
    uint32_t time;
    std::memcpy(&time, record, sizeof time);
    return time;
}

int CompareTimes(const uint8_t* a, const uint8_t* b) {
    return (TimeOf(a) > TimeOf(b)) - (TimeOf(a) < TimeOf(b));
}

// The earliest record that stands behind a later one. None when the file is in order.
std::optional<uint32_t> EarliestLateTime(const File& file, size_t recordSize) {
    std::vector<uint8_t> block(4096 * recordSize);
    uint32_t latest = 0;
    std::optional<uint32_t> earliest;
    for (i64 offset = 0;; offset += i64(block.size())) {
        const size_t size = file.ReadAt(offset, block.data(), block.size());
        for (size_t at = 0; at + recordSize <= size; at += recordSize) {
            const uint32_t time = TimeOf(&block[at]);
            if (time < latest) earliest = std::min(earliest.value_or(time), time);
            latest = std::max(latest, time);
        }
        if (size < block.size()) return earliest;
    }
}

// Behind the first late record there are none that are older than the earliest.
i64 StartOfDisorder(const File& file, size_t recordSize, uint32_t earliestLate) {
    i64 first = 0;
    for (i64 count = file.Size() / i64(recordSize); count > 0;) {
        const i64 half = count / 2;
        uint32_t time = 0;
        file.ReadAt((first + half) * i64(recordSize), &time, sizeof time);
        if (time < earliestLate) first += half + 1;
        count = time < earliestLate ? count - half - 1 : half;
    }
    return first * i64(recordSize);
}

// Until the sorted records are in their place they also stand at the end, so that a crash loses none.
bool SortEnd(File& file, i64 start, size_t recordSize) {
    const i64 size = file.Size();
    std::string end(size - start, '\0'), sorted;
    if (file.ReadAt(start, end.data(), end.size()) != end.size()) return false;
    std::vector<std::string_view> records;
    for (size_t at = 0; at < end.size(); at += recordSize)
        records.push_back(std::string_view(end).substr(at, recordSize));
    std::ranges::stable_sort(records, {}, [](std::string_view record) { return TimeOf(record.data()); });
    for (const std::string_view record : records) sorted += record;
    if (!file.WriteAt(size, sorted.data(), sorted.size()) || !file.Sync()) {
        file.Truncate(size);
        return false;
    }
    return file.WriteAt(start, sorted.data(), sorted.size()) && file.Sync() && file.Truncate(size);
}

// Nearly every file is in order already, or has a few late records at its end.
bool SortByTime(const std::string& fileName, uint32_t recordSize, const SortProgress& progress,
                std::optional<uint32_t> earliestLate = {}) {
    constexpr i64 kMostInMemory = 1 << 24;
    File file(fileName, FileMode::Update);
    if (!file || !CutToWholeRecords(file, recordSize)) return false;
    if (!earliestLate) earliestLate = EarliestLateTime(file, recordSize);
    if (!earliestLate) return true;
    const i64 start = StartOfDisorder(file, recordSize, *earliestLate);
    return ChangeBelowReplays(fileName, [&] {
        if (file.Size() - start <= kMostInMemory) return SortEnd(file, start, recordSize);
        file.Close();
        return SortFile(fileName, uint32_t(start), recordSize, {}, CompareTimes, progress);
    });
}

// A full disk fails every fix of every vehicle. Only a failure after a quiet minute is news.
void ReportLostFix(const std::string& fileName) {
    constexpr DWORD kQuiet = 60'000;
    static std::optional<DWORD> lastLoss;
    if (!lastLoss || GetTickCount() - *lastLoss >= kQuiet) NoteNotWritten(fileName);
    lastLoss = GetTickCount();
}

// What the program keeps about a vehicle, each in a file that has its name.
constexpr const char* kFilesOfVehicle[] = {".bin", ".spd", ".dat", ".inf",     ".rpl",
                                           ".psr", ".sel", ".doc", "Temp.log", "m.txt"};

bool HasFiles(const std::string& vehicle) {
    return std::ranges::any_of(kFilesOfVehicle,
                               [&](const char* extension) { return FileExists(TrackFileName(vehicle, extension)); });
}

void MoveFiles(const std::string& from, const std::string& to) {
    // "alerts.dat" is the program's own.
    const bool movesNotes = FileExists(TrackFileName(from, ".inf")) && !FileExists(TrackFileName(to, ".dat"));
    for (const std::string_view extension : kFilesOfVehicle) {
        const std::string file = TrackFileName(from, extension), newFile = TrackFileName(to, extension);
        const bool ofNotes = extension == ".dat" || extension == ".inf";
        if (!FileExists(file) || (ofNotes && !movesNotes)) continue;
        ReleaseHistoryFile(file);
        if (!MoveFile(file, newFile)) NoteNotWritten(newFile);
    }
    const int history = FindTrackByName(from, kHistoryTrack);
    if (history >= 0 && FindTrackByName(to, kHistoryTrack) < 0) RenameTrack(history, to);
}

// What a former vehicle of this name has left can still be replayed, as that of "Name (2)".
void PutAside(const std::string& name) {
    std::string aside = name;
    for (int number = 2; HasFiles(aside); ++number) {
        const std::string end = Format(" (%d)", number);
        aside = name.substr(0, kMaxTrackName - end.size()) + end;
    }
    if (aside != name) MoveFiles(name, aside);
}

}  // namespace

void MoveFilesOfRenamed(int track, const std::string& oldName) {
    const std::string name = gTracks[track].name;
    if (gTracks[track].kind != kGatewayTrack || EqualsNoCase(name, oldName)) return;
    // Where two vehicles share their files, each leaves them to the other.
    const auto isUsed = [&](const std::string& file) {
        return std::ranges::any_of(gTracks, [&](const TrackRecord& other) {
            return &other != &gTracks[track] && other.kind != kHistoryTrack && EqualsNoCase(other.name, file);
        });
    };
    if (isUsed(name) || isUsed(oldName)) return;
    SortTrackHistory(TrackFileName(oldName, ".bin"));
    PutAside(name);
    MoveFiles(oldName, name);
}

void AppendTrackHistoryFix(int track, const PositionFix& fix) {
    if (!gTrackActivity[track].historyRecording) return;
    const std::string name = RecordingFileName(track);
    std::string key = ToLowerCase(name);
    auto known = gRecordedHistories.find(key);
    if (known == gRecordedHistories.end()) {
        if (name.empty() || IsFileBeingFetched(name)) return;
        const bool staysOpen = gRecordedHistories.size() < MostOpenHistories();
        known = gRecordedHistories.emplace(std::move(key), RecordedHistory{staysOpen}).first;
    }

    RecordedHistory& history = known->second;
    if (!history.file) history.file = File(name, FileMode::Append);
    const bool whole = history.fixesWritten > 0 || CutToWholeRecords(history.file, kFixSize);
    if (history.fixesWritten == 0) history.last = LastIn(history.file);
    const bool repeated = history.last == fix;  // each log-in brings the last known position once more
    if (!whole || (!repeated && !WriteFix(history.file, fix))) {
        gRecordedHistories.erase(known);
        return ReportLostFix(name);
    }
    if (fix.time < std::exchange(history.last, fix).time) {
        uint32_t& earliest = gLateFixes.try_emplace(known->first, fix.time).first->second;
        earliest = std::min(earliest, fix.time);
    }
    history.fixesWritten = (history.fixesWritten + 1) % kFixesPerOpening;
    if (history.fixesWritten == 0 || !history.staysOpen) history.file.Close();
}

void ReleaseHistoryFile(std::string_view fileName) {
    gRecordedHistories.erase(ToLowerCase(FileNamePart(fileName)));
}

void ReleaseHistoryFiles() {
    gRecordedHistories.clear();
}

bool ChangeBelowReplays(const std::string& fileName, const std::function<bool()>& change) {
    struct Place {
        int track;
        int32_t* offset;
        PositionFix fix;
    };
    std::vector<Place> places;
    for (int track = 0; track < gTrackCount; ++track) {
        TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind != kHistoryTrack || activity.historyEnd < 0 ||
            !EqualsNoCase(TrackFileName(gTracks[track].name, ".bin"), FileNamePart(fileName)))
            continue;
        const HistoryFile file(gTracks[track].name);
        for (int32_t* offset : {&activity.historyStart, &activity.historyCursor, &activity.historyEnd})
            if (const auto fix = file.Read(*offset)) places.push_back({track, offset, *fix});
    }
    const bool done = change();
    for (const auto& [track, offset, fix] : places) {
        const HistoryFile file(gTracks[track].name);
        if (file.Read(*offset) == fix) continue;
        *offset = FindHistoryRecordByTime(file, fix.time);
        gTrackActivity[track].measuredSpan = {-1, -1};
        gTrackActivity[track].measuredCursor = -1;
        RedrawMap();
    }
    return done;
}

void SortTrackHistory(const std::string& fileName, uint32_t recordSize) {
    ReleaseHistoryFile(fileName);
    if (SortByTime(fileName, recordSize,
                   [](const std::string& progress) { PostIncomingMessage(progress, kTransientMessage); }))
        gLateFixes.erase(ToLowerCase(fileName));
}

bool SortHistoryQuietly(const std::string& fileName) {
    return SortByTime(fileName, kFixSize, {});
}

void CloseTrackHistory(int track) {
    TrackActivity& activity = gTrackActivity[track];
    if (!activity.historyRecording) return;
    activity.historyRecording = activity.IsActive() && gTracks[track].kind != kHistoryTrack;
    const std::string name = RecordingFileName(track);
    ReleaseHistoryFile(name);
    const auto late = gLateFixes.find(ToLowerCase(name));
    if (late == gLateFixes.end()) return;
    SortByTime(TrackFileName(gTracks[track].name, ".spd"), kSpeedRecordSize, {}, late->second);
    if (SortByTime(name, kFixSize, {}, late->second)) gLateFixes.erase(late);
}

uint32_t EarliestLateFix(const std::string& fileName) {
    const auto late = gLateFixes.find(ToLowerCase(fileName));
    return late == gLateFixes.end() ? UINT32_MAX : late->second;
}

bool FillListWithFiles(HWND control, UINT message, const std::string& pattern, bool stripExtension) {
    const std::vector<std::string> names = FindFiles(pattern);
    for (const std::string& name : names)
        SendMessage(control, message, 0, stripExtension ? WithoutExtension(name) : name);
    return !names.empty();
}
