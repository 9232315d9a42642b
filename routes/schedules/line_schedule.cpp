// Finds the next departures, checks their stop times, and stores the schedules of the server.
#include "routes/schedules/line_schedule.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/departures.h"
#include "routes/local_clock.h"
#include "routes/route_tools.h"
#include "routes/schedules/schedule_file.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr size_t kLineNameLength = 8;

void ReportBadRule(int track, const std::string& text) {
    if (!IsRouteOperator()) return;
    AppendTextLine(kBadRulesFile, text);
    SendSelectionLogToGateway(track, text);
}

void CheckScheduleRules(LineDirection& way, const std::string& route, const ScheduledRun& run, int track) {
    const std::vector<StopRule> rules = ParseStopRules(run.rest);
    if (rules.size() < 2) return;
    const std::string name = ConvertToDisplayOrder(route);
    if (rules.size() != way.stops.size()) return ReportBadRule(track, Format("Problem in %s number of stations", name));
    for (int i = 0; i < std::ssize(rules); ++i) {
        if (rules[i].stop != i + 1)
            ReportBadRule(track, Format("Problem in %s rule number %d", name, i + 1));
        else if (!rules[i].SaysNothing())
            way.stops[i].times = rules[i].AppliedTo(way.stops[i].times);
    }
}

// The vehicle has neither left for it or a later run, nor ended one of these. One of the future is from a clock that
// was wrong.
bool IsExpected(int track, const ScheduledRun& run) {
    const RunTimes& runs = gTrackActivity[track].runs;
    const auto isBehind = [start = run.Start()](int64_t done) { return start <= done && done <= LocalClockNow(); };
    return run.Start() != runs.left && !isBehind(runs.left) && !isBehind(runs.ended);
}

bool StoreRuns(const std::string& route, const std::string& text) {
    std::vector<std::string> runs = SplitFields(text);
    std::erase_if(
        runs, [](const std::string& run) { return !ParseScheduledRun(run) || run.find_first_of("\r\n") != run.npos; });
    if (!WriteSchedule(route, runs)) return false;
    ReadLineNextDepartures(route);
    return true;
}

bool AddToLineFile(const char* path, const std::string& line) {
    std::vector<std::string> lines = LinesOf(path);
    lines.push_back(line);
    const bool written = WriteTextLines(path, lines);
    if (!written) NoteNotWritten(path);
    return written;
}

// The second field begins with the names of two alert regions. The route between them becomes a line, if it is none
// yet, and the runs in the text its schedule.
void HandleBusLineScheduleRequest(const std::string& text) {
    std::string first, key;
    if (Scan(text, "%179[^,],%179[^-]", first, key) != 2) return;
    const std::string name = ParseRouteRecord(key);
    if (name.size() != kLineNameLength || (name + key).find_first_of(",\r\n") != name.npos) return;

    const auto isThisLine = [&](const std::string& line) { return line.starts_with(ForwardLineName(name) + ','); };
    if (std::ranges::none_of(ReadLineFile(kAllLinesFile), isThisLine)) {
        if (!AddToLineFile(kAllLinesFile, Format("%s,,Velmora,%s,,,", name, key))) return;
        // Without his own choice a dispatcher sees all lines.
        if (FileIsNotEmpty(kShownLinesFile) == 0) AddToLineFile(kShownLinesFile, Format("%s,,Velmora,,,,", name));
        LoadBusLines();
    }
    if (FindBusLineByName(name) < 0) return;
    if (gUserLevel == kServerLevel) {
        SendGatewayTextMessage(kEveryStation, kRoutesChangedKind, name);
        QueueFileUploadAs(kAllLinesFile, "");
        if (FileExists(kShownLinesFile)) QueueFileUploadAs(kShownLinesFile, "");
    }
    if (StoreRuns(name, text) && gUserLevel == kServerLevel) QueueFileUploadAs(name + kScheduleExtension, "");
}

}  // namespace

int64_t AwaitedSeconds() {
    return std::max<int64_t>(kBoardSeconds, std::max(gLateDepartureAlertSeconds, gNextTripDelaySeconds) + 60);
}

void ReadLineNextDepartures(BusLineRecord& line, int direction) {
    LineDirection& way = line.Direction(direction);
    const std::string route = line.NameOf(direction);
    way.scheduleVersion = ScheduleVersion(route);
    const std::vector<ScheduledRun> runs = RunsOfRoute(route).value_or(std::vector<ScheduledRun>());
    way.nextDeparture = way.followingDeparture = runs.empty() ? kNoSchedule : kNoFurtherRun;
    way.nextVehicle.clear();
    way.departures.clear();
    const int64_t now = CurrentUnixTime();
    for (const ScheduledRun& run : runs) {
        const int64_t start = FromLocalClock(run.Start());
        const bool isLeftOut = ToLocalClock(start) != run.Start();  // with its hour, by summer time
        const int track = run.IsTripEntry() || isLeftOut ? -1 : FindTrackByName(run.vehicle, kGatewayTrack);
        if (track < 0 || now - start > AwaitedSeconds() || !IsExpected(track, run)) continue;
        way.departures.push_back({start, run.vehicle});
        if (now - start > kBoardSeconds || (start < now && start < gLinesWatchedSince)) continue;
        if (way.nextDeparture > 0) {
            if (way.followingDeparture <= 0) way.followingDeparture = start;
            continue;
        }
        way.nextDeparture = start;
        way.nextVehicle = run.vehicle;
        CheckScheduleRules(way, route, run, track);
    }
}

void ReadLineNextDepartures(std::string_view route) {
    if (const int line = FindBusLineByName(route); line >= 0)
        ReadLineNextDepartures(gBusLines[line], DirectionOfLine(route) == kReturn ? kReturn : kForward);
}

bool HasScheduleChanged(const BusLineRecord& line, int direction) {
    return line.Direction(direction).scheduleVersion != ScheduleVersion(line.NameOf(direction));
}

void HandleExpLineSchedText(const std::string& text) {
    const std::string route = text.substr(0, text.find(','));
    if (route.size() > kLineNumberLength && FindBusLineByName(route) >= 0)
        StoreRuns(route, text);
    else
        HandleBusLineScheduleRequest(text);
}
