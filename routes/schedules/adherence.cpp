// The set-up file holds the number of vehicles; for each a line "<vehicle> <number of stops> <line>"; and for each stop
// a line "<region> <HHMM>".
#include "routes/schedules/adherence.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/formats.h"
#include "model/lifetime.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "routes/editor/route_editor.h"
#include "routes/local_clock.h"
#include "routes/register.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/queue.h"

namespace {

constexpr double kAtStopMetres = 100;
constexpr int kToleranceSeconds = 1800;
constexpr char kErrorCaption[] = "FILE ERROR";

struct ScheduleStopEntry {
    std::string name;
    int plannedTime = 0;  // seconds after midnight
    GeoPoint place = {};
};

struct ScheduleSetupRecord {
    // How late it is for the next stop at this time of the local clock. Yesterday's stop is today's again.
    int LateBy(size_t stop, int64_t localTime) const {
        constexpr int kHalfDay = kSecondsPerDay / 2;
        const int64_t late = localTime - day - stops[stop].plannedTime;
        return int(late > kHalfDay ? (late + kHalfDay) % kSecondsPerDay - kHalfDay : late);
    }

    std::string unit;
    std::string line;
    std::vector<ScheduleStopEntry> stops;
    size_t currentStop = 0;
    bool atStop = false;  // at the one before
    int64_t day = 0;      // the midnight from which its times count
    uint32_t watchedSince = 0;
};

std::vector<ScheduleSetupRecord> gScheduleSetup;

// Returns what is wrong, or null. `number` is left at the line in question.
const char* ParseSetup(const std::vector<std::string>& lines, std::vector<ScheduleSetupRecord>& setup, size_t& number) {
    int count = 0;
    number = 1;
    if (!lines.empty()) Scan(lines[0], "%d", count);
    if (count < 0 || count > gTrackCount) return "not enough tracks ";
    while (std::ssize(setup) < count) {
        if (++number > lines.size()) return "expecting another new route";
        ScheduleSetupRecord& record = setup.emplace_back();
        int stops = 0;
        if (Scan(lines[number - 1], "%s %d %s", record.unit, stops, record.line) < 3)
            return "expecting start of route record";
        for (int previous = 0, time = 0; std::ssize(record.stops) < stops; previous = time) {
            std::string name;
            if (++number > lines.size() || std::ranges::count(lines[number - 1], ' ') > 1 ||
                Scan(lines[number - 1], "%s %d", name, time) < 2)
                return "expecting another position record";
            if (time <= previous || time > 2400 || time % 100 > 59) return "invalid time";
            record.stops.push_back({name, (time / 100 * 60 + time % 100) * 60});
        }
    }
    return ++number <= lines.size() ? "extra records in file" : nullptr;
}

// Drops the stops that are no region or repeat the one before, and skips those whose time has passed.
void PlaceStops(ScheduleSetupRecord& record) {
    std::vector<ScheduleStopEntry> kept;
    for (const ScheduleStopEntry& stop : record.stops) {
        const AlertRegion* region = FindAlertRegionByName(stop.name);
        if (!region || (!kept.empty() && kept.back().name == stop.name)) continue;
        kept.push_back({stop.name, stop.plannedTime, region->Centre()});
        record.currentStop += stop.plannedTime < SecondOfDay(LocalClockNow());
    }
    record.stops = kept;
    record.day = LocalClockNow() - SecondOfDay(LocalClockNow());
    record.watchedSince = CurrentUnixTime();
}

bool HasVehicle(const std::string& name) {
    return std::ranges::any_of(
        gTracks, [&](const TrackRecord& track) { return track.kind != kHistoryTrack && track.name == name; });
}

// Of several records for a vehicle the first counts.
void BindTracks() {
    std::unordered_map<std::string_view, int> records;
    for (int index = 0; index < std::ssize(gScheduleSetup); ++index) records.emplace(gScheduleSetup[index].unit, index);
    for (int track = 0; track < gTrackCount; ++track) {
        const auto found = gTracks[track].kind == kHistoryTrack ? records.end() : records.find(gTracks[track].name);
        if (found == records.end()) continue;
        const ScheduleSetupRecord& record = gScheduleSetup[found->second];
        if (record.currentStop < record.stops.size()) gTrackActivity[track].scheduleConfig = found->second;
    }
}

std::string HoursAndMinutes(int seconds) {
    return Format("%02d%02d", seconds / kSecondsPerHour, seconds % kSecondsPerHour / 60);
}

// 'L' late, 'E' early, 'T' on time, 'O' overdue, 'X' left, 'N' no position, 'J' jumped ahead.
std::string ScheduleEventLine(char letter, const ScheduleSetupRecord& record, size_t stop, int difference = 0) {
    const int planned = record.stops[stop].plannedTime;  // lateness may have moved it beyond midnight
    return DbLine("$X,%s,R,%s,%c,%d,%s,%s,%s", record.unit, record.line, letter, stop, record.stops[stop].name,
                  HoursAndMinutes(planned > kSecondsPerDay ? planned - kSecondsPerDay : planned),
                  letter == 'T' || letter == 'X' ? "0" : HoursAndMinutes(difference));
}

void PassStop(ScheduleSetupRecord& record, size_t stop, int shift) {
    record.currentStop = stop + 1;
    for (size_t later = record.currentStop; later < record.stops.size(); ++later)
        record.stops[later].plannedTime += shift;
}

void CheckVehicle(ScheduleSetupRecord& record, const TrackActivity& activity, std::vector<std::string>& events) {
    const PositionFix fix = activity.CurrentFix();
    const auto metresTo = [&](size_t stop) {
        return GeoDistance(fix.latitude, fix.longitude, record.stops[stop].place.lat, record.stops[stop].place.lon);
    };
    const size_t next = record.currentStop;
    // One that stands at its first stop since last night has not come there hours too early.
    const int64_t time = ToLocalClock(activity.HasFix() ? std::max(fix.time, record.watchedSince) : CurrentUnixTime());
    const int late = record.LateBy(next, time);
    if (!activity.HasFix()) {
        if (late > kToleranceSeconds) events.push_back(ScheduleEventLine('N', record, next, late));
        return;
    }
    if (record.atStop && metresTo(next - 1) > kAtStopMetres) {
        record.atStop = false;
        events.push_back(ScheduleEventLine('X', record, next - 1));
    }
    if (metresTo(next) < kAtStopMetres) {
        const bool onTime = std::abs(late) <= kToleranceSeconds;
        events.push_back(ScheduleEventLine(onTime ? 'T' : late > 0 ? 'L' : 'E', record, next, std::abs(late)));
        record.atStop = true;
        return PassStop(record, next, onTime ? 0 : late);
    }
    if (late <= kToleranceSeconds) return;
    for (size_t stop = next; stop < record.stops.size(); ++stop) {
        if (metresTo(stop) >= kAtStopMetres) continue;
        const int early = -record.LateBy(stop, time);
        events.push_back(ScheduleEventLine('J', record, stop, early));
        return PassStop(record, stop, early >= kToleranceSeconds ? -early : 0);
    }
    events.push_back(ScheduleEventLine('O', record, next, late));
}

// In one note, for each takes the place of the one before.
void ShowEvents(const std::vector<std::string>& events) {
    constexpr size_t kMostLines = 30;
    std::string text;
    for (size_t i = 0; i < std::min(events.size(), kMostLines); ++i) text += (i > 0 ? "\n" : "") + Trimmed(events[i]);
    if (events.size() > kMostLines) text += Format("\n+ %d", events.size() - kMostLines);
    if (!text.empty()) PostIncomingMessage(text, kTransientMessage);
}

void FollowRenamedVehicle(int track, const std::string& oldName) {
    if (gTracks[track].kind == kHistoryTrack) return;
    for (ScheduleSetupRecord& record : gScheduleSetup)
        if (record.unit == oldName) record.unit = gTracks[track].name;
}

void EndScheduleMonitoring() {
    FreeScheduleSetup();
    gAdherenceTickCounter = 0;
    ShowInTitle("");
    EnableCommand(kCmdEndSchedule, false);
    EnableCommand(kCmdCurrentSchedule, true);
}

}  // namespace

void CountAdherenceSecond() {
    if (gAdherenceTickCounter == 0 || ++gAdherenceTickCounter <= kAdherenceSeconds) return;
    gAdherenceTickCounter = 1;
    CheckScheduleAdherence();
}

bool LoadScheduleSetup(const std::string& path) {
    const std::optional<std::vector<std::string>> lines = ReadTextLines(path);
    std::vector<ScheduleSetupRecord> setup;
    size_t line = 0;
    if (const char* error = lines ? ParseSetup(*lines, setup, line) : "Cannot Open TOLV File") {
        MessageBox(gMainWindow, Format("Format Error on line:%d - %s\r\n ", line, error), kErrorCaption, MB_ICONERROR);
        return false;
    }
    FreeScheduleSetup();
    gScheduleSetup = std::move(setup);
    std::vector<std::string> orphans;
    for (ScheduleSetupRecord& record : gScheduleSetup) {
        PlaceStops(record);
        if (!HasVehicle(record.unit)) orphans.push_back(record.unit);
    }
    BindTracks();
    gAdherenceTickCounter = 1;
    for (const std::string& unit : orphans)
        MessageBox(gMainWindow, Format("%s track is not in setup\r\n", unit), kErrorCaption, MB_ICONWARNING);
    return true;
}

void FreeScheduleSetup() {
    gScheduleSetup.clear();
    for (TrackActivity& activity : gTrackActivity) activity.scheduleConfig = -1;
}

void CheckScheduleAdherence() {
    BindTracks();  // a log-in makes the tracks anew
    std::vector<std::string> events;
    for (int track = 0; track < gTrackCount; ++track) {
        TrackActivity& activity = gTrackActivity[track];
        if (activity.scheduleConfig < 0 || IsLinkDown(track)) continue;
        ScheduleSetupRecord& record = gScheduleSetup[activity.scheduleConfig];
        if (record.currentStop < record.stops.size()) CheckVehicle(record, activity, events);
        if (record.currentStop == record.stops.size()) activity.scheduleConfig = -1;
    }
    ShowEvents(events);
    for (const std::string& event : events) BroadcastDbMessage(event);
}

void RegisterScheduleAdherence() {
    SetCommand(kCmdEndSchedule, EndScheduleMonitoring);
    WhenOperatorChanges(EndScheduleMonitoring);
    WhenTrackRenamed(FollowRenamedVehicle);
}
