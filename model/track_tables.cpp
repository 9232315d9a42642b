// Finding, adding and resetting tracks.
#include "model/track_tables.h"

#include <algorithm>
#include <new>
#include <unordered_map>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/file.h"

namespace {

template <class Predicate>
int FirstTrack(Predicate matches) {
    for (int track = 0; track < gTrackCount; ++track)
        if (matches(gTracks[track], gTrackActivity[track])) return track;
    return -1;
}

// The same as gTrackNameIndex, for every packet: a search by order would miss the processor's cache at each step.
struct NameHash : std::hash<std::string_view> {
    using is_transparent = void;
};
std::unordered_multimap<std::string, int, NameHash, std::equal_to<>> gTracksByName;

std::vector<RenameListener> gRenameListeners;

int gSoughtTrack = -1;  // by the operator, see LocateOnNextFix
uint32_t gSoughtSince = 0;

template <class Predicate>
int FirstTrackNamed(std::string_view name, Predicate counts) {
    for (auto [at, end] = gTracksByName.equal_range(name); at != end; ++at)
        if (counts(gTracks[at->second])) return at->second;
    return FirstTrack([&](const TrackRecord& record, const TrackActivity&) {
        return counts(record) && EqualsNoCase(record.name, name);
    });
}

// Among equal names this is the place before the others.
std::vector<int>::iterator FindTrackNameInsertPos(std::string_view name) {
    return std::lower_bound(gTrackNameIndex.begin(), gTrackNameIndex.end(), name,
                            [](int track, std::string_view sought) { return gTracks[track].name < sought; });
}

// Ends whatever was under way between the operator and the unit.
void SetIdle(TrackActivity& activity) {
    activity.historyCursor = activity.historyStart = activity.historyEnd = -1;
    activity.historyFileName.clear();
    activity.speed = 0;
    activity.heading = -1;
    activity.scheduleConfig = -1;
    activity.offScheduleFlag = 0;
    activity.arrowLetter = 0;
    activity.textAckPending = false;
    activity.pendingAck = -1;
    activity.awaited = {};
    activity.eventListPending = false;
    activity.eventListState = 0;
    activity.eventWarningShown = false;
    activity.window = nullptr;
    activity.messageQueue.clear();
    activity.resendTime = 0;
    activity.resendMessage.clear();
}

bool HasSource(int track, int port) {
    return port >= 0 && (gTracks[track].kind != kHistoryTrack || HistoryFileExists(track));
}

void Start(int track, int port) {
    TrackActivity& activity = gTrackActivity[track];
    activity.sourcePort = static_cast<int8_t>(port);
    activity.lineState = kOnLine;
    activity.historyRecording = gTracks[track].kind != kHistoryTrack;
}

void Reactivate(int track, int port) {
    TrackActivity& activity = gTrackActivity[track];
    activity.reporting = true;
    if (activity.IsActive() || !HasSource(track, port)) return;
    SetIdle(activity);
    activity.addedFlag = false;
    activity.fixSource = kReceiverSilent;
    activity.replayMethod = 0;
    activity.ipLinkState = 0;
    Start(track, port);
    gTrackListener.changed(track);
}

}  // namespace

int FindTrackByName(std::string_view name, char kind) {
    for (auto [at, end] = gTracksByName.equal_range(name); at != end; ++at)
        if (gTracks[at->second].kind == kind) return at->second;
    return -1;
}

int FindVehicle(std::string_view name) {
    return FirstTrackNamed(name, [](const TrackRecord& record) { return record.kind != kHistoryTrack; });
}

int FindTrackByUnitNumber(const std::string& text) {
    uint32_t number = 0;
    if (Scan(text, "%ld", number) != 1) return -1;
    return FirstTrack([&](const TrackRecord& record, const TrackActivity&) {
        return record.kind != kHistoryTrack && record.unitNumber == number;
    });
}

int FindTrackByDriverNumber(const std::string& text) {
    int32_t number = 0;
    if (Scan(text, "%ld", number) != 1) return -1;
    return FirstTrack([&](const TrackRecord& record, const TrackActivity& activity) {
        return record.kind != kHistoryTrack && activity.driverNumber == number;
    });
}

int FindTrackByDriverName(std::string_view name) {
    return FirstTrack([&](const TrackRecord& record, const TrackActivity& activity) {
        return record.kind != kHistoryTrack && EqualsNoCase(activity.driverName, name);
    });
}

int FindGatewayTrackByUnitId(std::string_view unitId) {
    return FirstTrack([&](const TrackRecord& record, const TrackActivity&) {
        return record.kind == kGatewayTrack && EqualsNoCase(record.unitId, unitId);
    });
}

int CreateTrack(std::string_view name, char kind) {
    const int track = gTrackCount;
    TrackRecord record;
    record.name = name.substr(0, kMaxTrackName);  // copied first: the name may lie in the table that is about to move
    record.kind = kind;
    try {
        gTrackActivity.emplace_back();
        gTracks.push_back(record);
        gTracksByName.emplace(record.name, track);
        gTrackNameIndex.insert(FindTrackNameInsertPos(record.name), track);
    } catch (const std::bad_alloc&) {
        std::erase_if(gTracksByName, [&](const auto& entry) { return entry.second == track; });
        gTracks.resize(track);
        gTrackActivity.resize(track);
        gTrackListener.outOfMemory();
        return -1;
    }
    ++gTrackCount;
    return track;
}

int AddTrack(std::string_view name, char kind, int port) {
    name = name.substr(0, kMaxTrackName);
    int track = FirstTrackNamed(name, [&](const TrackRecord& record) { return record.kind == kind; });
    if (track >= 0) {
        Reactivate(track, port);
        return track;
    }

    track = CreateTrack(name, kind);
    if (track < 0) return -1;
    TrackActivity& activity = gTrackActivity[track];
    activity.speed = 0.1;
    activity.reporting = activity.addedFlag = true;
    if (HasSource(track, port)) Start(track, port);
    gTrackListener.changed(-1);
    return track;
}

void RenameTrack(int track, std::string_view name) {
    std::erase(gTrackNameIndex, track);
    std::erase_if(gTracksByName, [&](const auto& entry) { return entry.second == track; });
    const std::string oldName = std::exchange(gTracks[track].name, std::string(name.substr(0, kMaxTrackName)));
    gTrackNameIndex.insert(FindTrackNameInsertPos(gTracks[track].name), track);
    gTracksByName.emplace(gTracks[track].name, track);
    if (gTracks[track].name == oldName) return;
    for (const RenameListener tell : gRenameListeners) tell(track, oldName);
}

void WhenTrackRenamed(RenameListener listener) {
    if (std::ranges::count(gRenameListeners, listener) == 0) gRenameListeners.push_back(listener);
}

void ResetTrackActivity(int track) {
    TrackActivity& activity = gTrackActivity[track];
    SetIdle(activity);
    activity.sourcePort = kNoSource;
    activity.lineState = kOffLine;
    activity.recentIndex = activity.trailIndex = -1;
    activity.ipLinkState = 1;
    activity.ipPollTick = 0;
}

void DiscardAllTracks() {
    gTrackListener.discarding();
    gTrackCount = 0;
    gTracks.clear();
    gTrackActivity.clear();
    gTrackNameIndex.clear();
    gTracksByName.clear();
    gSelfTrack = gFollowedTrack = gSoughtTrack = -1;
    gTrackListener.changed(-1);
}

void LocateOnNextFix(int track) {
    gSoughtTrack = track;
    gSoughtSince = GetTickCount();
}

bool TakeLocateRequest(int track) {
    constexpr uint32_t kLongestWait = 5 * 60'000;
    if (track != gSoughtTrack) return false;
    gSoughtTrack = -1;
    return GetTickCount() - gSoughtSince <= kLongestWait;
}

std::string TrackFileName(std::string_view trackName, std::string_view extension) {
    // Of code page 1255: the division sign for a slash, and so on.
    constexpr std::string_view kUnfit = "/\\:*?\"<>|", kLookalikes = "\xBA\xAC\xA8\xAA\xBF\x94\x8B\x9B\xA6";
    constexpr char kMiddleDot = '\xB7';
    if (trackName.empty()) return {};
    std::string file = std::string(trackName).append(extension);
    if (PlainFileName(trackName)) return file;
    if (file[0] == '.') file[0] = kMiddleDot;
    for (char& letter : file) {
        const size_t row = kUnfit.find(letter);
        if (row != kUnfit.npos) letter = kLookalikes[row];
        if (uint8_t(letter) < ' ' || letter == 0x7F) letter = kMiddleDot;
    }
    return file;
}

bool HistoryFileExists(int track) {
    return bool(File(TrackFileName(gTracks[track].name, ".bin"), FileMode::Read));
}

GeoPoint PlaceOrLastKnown(int track, int32_t latitude, int32_t longitude) {
    if (latitude != 0 || longitude != 0 || !IsTrack(track)) return {latitude, longitude};
    const PositionFix last = gTrackActivity[track].CurrentFix();
    return {last.latitude, last.longitude};
}
