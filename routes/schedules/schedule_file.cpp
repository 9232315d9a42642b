// Reads and writes the schedule files.
#include "routes/schedules/schedule_file.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/bus_lines.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/local_clock.h"
#include "routes/route_file.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kMinutesPerDay = 24 * 60;

// By the names, in lower case, that vehicles had when the schedules were made, as far as they have been renamed since
// the start.
std::map<std::string, std::string> gNewNames;

std::string KnownNameOf(const std::string& vehicle) {
    int track = FindVehicle(vehicle);
    if (const auto renamed = gNewNames.find(ToLowerCase(vehicle)); track < 0 && renamed != gNewNames.end())
        track = FindVehicle(renamed->second);
    return track < 0 ? vehicle : gTracks[track].name;
}

int64_t Midnight() {
    return LocalClockNow() - SecondOfDay(LocalClockNow());
}

// The midnight from which a schedule with this date counts: today's, and until the morning yesterday's too. Each
// operator has his own order of day and month, and reads what others have written.
std::optional<int64_t> DayOf(const std::string& line) {
    for (const int64_t day : {Midnight(), ScheduleDay()})
        if (line == DateText(day, true) || line == DateText(day, false)) return day;
    return {};
}

bool StoreLines(std::string_view route, const std::vector<std::string>& lines, const char* extension) {
    const std::string path = RouteFileName(route, extension);
    if (path.empty()) return false;
    const bool written = WriteTextLines(path, lines);
    if (!written) NoteNotWritten(path);
    return written;
}

void AddEntry(std::string_view route, const char* extension, const std::string& entry) {
    std::vector<std::string> lines = LinesOf(RouteFileName(route, extension));
    // A run of the night belongs to the day before: by today's date it would come again in the next night.
    if (lines.empty() || !DayOf(lines[0])) lines = {DateText(ScheduleDay())};
    if (std::ranges::count(lines, entry) > 0) return;
    lines.push_back(entry);
    StoreLines(route, lines, extension);
}

std::optional<std::vector<ScheduledRun>> ReadSchedule(const std::string& path) {
    const std::optional<std::vector<std::string>> lines = ReadTextLines(path);
    if (!lines) return {};
    std::vector<ScheduledRun> runs;
    std::optional<int64_t> day;
    for (const std::string& line : *lines) {
        if (day && line.empty()) continue;
        if (!day || line.find(':') == line.npos) {
            day = DayOf(line);
            if (!day) break;
        } else if (std::optional<ScheduledRun> run = ParseScheduledRun(line, *day)) {
            runs.push_back(std::move(*run));
        }
    }
    return runs;
}

// Into the file in which the direction's runs stand today: return runs among the forward ones would be hidden by a file
// of their own.
void AddRun(int track, std::string_view route, int64_t localTime, const char* extension) {
    if (!IsTrack(track)) return;
    const std::vector<ScheduledRun> runs = RunsOfRoute(route, extension).value_or(std::vector<ScheduledRun>());
    const std::string& vehicle = gTracks[track].name;
    const int minute = SecondOfDay(localTime) / 60;
    if (std::ranges::any_of(runs, [&](const ScheduledRun& run) {
            return run.vehicle == vehicle && run.startMinute % kMinutesPerDay == minute;
        }))
        return;
    const std::optional<std::vector<ScheduledRun>> own = ReadSchedule(RouteFileName(route, extension));
    const bool amongForward = !runs.empty() && (!own || own->empty());
    const LineDirection* way = FindLineDirection(route);
    AddEntry(amongForward ? ForwardLineName(route) : std::string(route), extension,
             Format("%s-%s-%s-%d;", vehicle, HourAndMinute(localTime),
                    HourAndMinute(localTime + (way ? way->plannedSeconds : 0)), amongForward ? kReturn : kForward));
}

}  // namespace

int64_t ScheduledRun::Start() const {
    const int second = startMinute * 60;
    return second < kScheduleDayBegins ? ScheduledAt(second) : day + second;
}

int64_t ScheduledRun::End() const {
    const bool overMidnight = endMinute / 60 < startMinute / 60;
    return Start() + (endMinute - startMinute + (overMidnight ? kMinutesPerDay : 0)) * 60;
}

// The hour that comes twice in autumn has its runs once.
bool ScheduledRun::IsOver() const {
    return End() <= LocalClockNow() || FromLocalClock(End()) <= CurrentUnixTime();
}

void FollowRenamedBus(int track, const std::string& oldName) {
    const std::string& name = gTracks[track].name;
    if (gTracks[track].kind == kHistoryTrack) return;
    for (auto& [before, now] : gNewNames)
        if (now == oldName) now = name;
    gNewNames[ToLowerCase(oldName)] = name;
    for (BusLineRecord& line : gBusLines)  // so that its schedule is read anew
        for (const int direction : DirectionsOf(line.name)) line.Direction(direction).scheduleVersion.clear();
}

// The vehicle's name may hold a '-' itself.
std::optional<ScheduledRun> ParseScheduledRun(const std::string& line, int64_t day) {
    const size_t colon = line.find(':'), dash = line.rfind('-', colon);
    if (colon == line.npos || dash == line.npos || dash == 0) return {};
    int numbers[4] = {}, length = 0;
    ScheduledRun run;
    if (Scan(std::string_view(line).substr(dash + 1), "%d:%d-%d:%d-%d%n", numbers[0], numbers[1], numbers[2],
             numbers[3], run.direction, length) != 5 ||
        std::ranges::any_of(numbers, [](int number) { return number < 0 || number > 99; }))
        return {};
    run.vehicle = KnownNameOf(line.substr(0, dash));
    run.startMinute = numbers[0] * 60 + numbers[1];
    run.endMinute = numbers[2] * 60 + numbers[3];
    run.rest = line.substr(dash + 1 + length);
    run.rest.resize(std::min(run.rest.size(), run.rest.find('[')));
    run.text = line;
    run.day = day;
    return run;
}

std::optional<std::vector<ScheduledRun>> RunsOfRoute(std::string_view route, const char* extension) {
    const bool ofReturn = DirectionOfLine(route) == kReturn;
    std::optional<std::vector<ScheduledRun>> runs = ReadSchedule(RouteFileName(route, extension));
    if (!ofReturn && runs) std::erase_if(*runs, [](const ScheduledRun& run) { return run.direction == kReturn; });
    if (ofReturn && (!runs || runs->empty())) {
        auto ofLine = ReadSchedule(RouteFileName(ForwardLineName(route), extension));
        if (ofLine) std::erase_if(*ofLine, [](const ScheduledRun& run) { return run.direction != kReturn; });
        if (ofLine && !ofLine->empty()) runs = std::move(ofLine);
    }
    if (runs) std::ranges::stable_sort(*runs, {}, [](const ScheduledRun& run) { return run.Start(); });
    return runs;
}

std::string ScheduleVersion(std::string_view route) {
    std::string version = Format("%ld %ld %d", ScheduleDay(), Midnight(), gTimeZoneOffset);
    for (const std::string& name : {std::string(route), ForwardLineName(route)}) {
        const FileInfo file = GetFileInfo(RouteFileName(name, kScheduleExtension)).value_or(FileInfo());
        version += Format(" %d %d %u", file.size, file.modified, file.identity);
    }
    return version;
}

std::vector<ScheduledRun> RunsOfVehicle(int track, std::string_view route) {
    std::vector<ScheduledRun> runs = RunsOfRoute(route).value_or(std::vector<ScheduledRun>());
    std::erase_if(runs,
                  [&](const ScheduledRun& run) { return run.IsTripEntry() || run.vehicle != gTracks[track].name; });
    return runs;
}

std::optional<ScheduledRun> FindRunAt(int track, std::string_view route, int64_t localTime) {
    for (const ScheduledRun& run : RunsOfVehicle(track, route))
        if (run.startMinute % kMinutesPerDay == SecondOfDay(localTime) / 60) return run;
    return {};
}

StopTimes StopRule::AppliedTo(StopTimes times) const {
    if (travel >= 0) times.travel = uint16_t(std::min(travel, UINT16_MAX));
    if (dwell >= 0) times.dwell = uint16_t(std::min(dwell, UINT16_MAX));
    return times;
}

std::vector<StopRule> ParseStopRules(std::string_view rest) {
    std::vector<StopRule> rules;
    const size_t colon = rest.find(':');
    if (colon == rest.npos) return rules;
    const std::vector<std::string> fields = SplitFields(rest.substr(colon + 1), ';');
    for (size_t i = 0; i + 2 < fields.size(); i += 3) {
        StopRule rule{0, -1, -1};
        Scan(fields[i], "%d", rule.stop);
        Scan(fields[i + 1], "%d", rule.travel);
        Scan(fields[i + 2], "%d", rule.dwell);
        rules.push_back(rule);
    }
    return rules;
}

std::optional<TripNumbers> ParseTripNumbers(std::string_view text) {
    const size_t mark = text.find("***");
    TripNumbers numbers;
    if (mark == text.npos || Scan(text.substr(mark), "***%lu-%lu", numbers.trip, numbers.run) != 2) return {};
    return numbers;
}

bool FindTripInTrpFile(std::string_view text, std::string_view route) {
    const std::optional<TripNumbers> numbers = ParseTripNumbers(text);
    if (!numbers) return false;
    return std::ranges::any_of(LinesOf(RouteFileName(route, kTripExtension)), [&](const std::string& line) {
        return line.substr(0, line.find(',')) == std::to_string(numbers->trip);
    });
}

bool WriteSchedule(std::string_view route, std::vector<std::string> lines, const char* extension) {
    lines.insert(lines.begin(), DateText(Midnight()));
    return StoreLines(route, lines, extension);
}

void WriteTodaySchedule(int track, std::string_view route, int64_t localTime) {
    AddRun(track, route, localTime, kScheduleExtension);
}

void WriteScheduleAfc(int track, std::string_view route, int64_t localTime) {
    AddRun(track, route, localTime, kUnitScheduleExtension);
}

void WriteScheduleAck(int track, std::string_view route, int64_t localTime) {
    if (IsTrack(track))
        AddEntry(route, ".schAck",
                 Format("%s-%s-%s", gTracks[track].name, ClockText(LocalClockNow()), TimeOfDayText(localTime)));
}
