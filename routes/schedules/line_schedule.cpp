// Finds the next departures, checks their stop times, and stores the schedules of the server.
#include "routes/schedules/line_schedule.h"

#include <algorithm>
#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "routes/lines/bus_lines.h"
#include "routes/local_clock.h"
#include "routes/route_file.h"
#include "routes/route_tools.h"
#include "routes/schedules/schedule_file.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr size_t kLineNameLength = 8;
constexpr uint8_t kRoutesChangedKind = 56;

// The return runs have a file of their own, or stand among the forward ones.
std::string ScheduleNameOf(const BusLineRecord& line, int direction) {
    const std::string name = line.NameOf(direction);
    return direction == kForward || FileExists(RouteFileName(name, kScheduleExtension)) ? name : line.name;
}

std::string ScheduleVersion(const std::string& name) {
    const FileInfo file = GetFileInfo(RouteFileName(name, kScheduleExtension)).value_or(FileInfo());
    return Format("%s %d %d %u", DateText(LocalClockNow()), file.size, file.modified, file.identity);
}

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

// In the evening, a run of the first hour is that of the coming night.
int64_t ComingStart(const ScheduledRun& run) {
    constexpr int kEvening = 20 * kSecondsPerHour;
    const bool tonight = run.startMinute < 60 && SecondOfDay(LocalClockNow()) >= kEvening;
    return FromLocalClock(run.Start()) + (tonight ? kSecondsPerDay : 0);
}

std::set<std::string> gRunsWithoutVehicle;  // that the operator has been told of, or will be next
std::vector<std::string> gRunsToTell;

void NoteRunsWithoutVehicle(const std::string& route, const std::vector<ScheduledRun>& runs) {
    for (const ScheduledRun& run : runs) {
        if (run.IsTripEntry() || FindTrackByName(run.vehicle, kGatewayTrack) >= 0) continue;
        const std::string text =
            Format("%s  %s  %s", FormatLineName(route, true), run.vehicle, DateAndTimeText(run.Start()));
        if (run.Start() >= LocalClockNow() && gRunsWithoutVehicle.insert(text).second) gRunsToTell.push_back(text);
    }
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
    std::vector<std::string> lines = ReadTextLines(path).value_or(std::vector<std::string>());
    lines.push_back(line);
    const bool written = WriteTextLines(path, lines);
    if (!written) ReportUnwrittenFile(path);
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
        AddToLineFile(kShownLinesFile, Format("%s,,Velmora,,,,", name));
        LoadBusLines();
    }
    if (FindBusLineByName(name) < 0) return;
    if (gUserLevel == kServerLevel) {
        SendGatewayTextMessage("999", kRoutesChangedKind, name);
        QueueFileUploadAs(kAllLinesFile, "");
        QueueFileUploadAs(kShownLinesFile, "");
    }
    if (StoreRuns(name, text) && gUserLevel == kServerLevel) QueueFileUploadAs(name + kScheduleExtension, "");
}

}  // namespace

void ReadLineNextDepartures(BusLineRecord& line, int direction) {
    LineDirection& way = line.Direction(direction);
    const std::string name = ScheduleNameOf(line, direction);
    way.scheduleVersion = ScheduleVersion(name);
    std::vector<ScheduledRun> runs = ReadSchedule(name).value_or(std::vector<ScheduledRun>());
    if (name == line.name)
        std::erase_if(runs,
                      [&](const ScheduledRun& run) { return (run.direction == kReturn) != (direction == kReturn); });

    // The runs after midnight may stand before those of this evening.
    std::ranges::stable_sort(runs, {}, ComingStart);

    NoteRunsWithoutVehicle(line.NameOf(direction), runs);
    way.nextDeparture = way.followingDeparture = runs.empty() ? kNoSchedule : kNoFurtherRun;
    way.nextVehicle.clear();
    for (const ScheduledRun& run : runs) {
        const int track = run.IsTripEntry() ? -1 : FindTrackByName(run.vehicle, kGatewayTrack);
        if (track < 0 || ComingStart(run) < CurrentUnixTime()) continue;
        if (way.nextDeparture > 0) {
            way.followingDeparture = ComingStart(run);
            break;
        }
        way.nextDeparture = ComingStart(run);
        way.nextVehicle = run.vehicle;
        CheckScheduleRules(way, line.NameOf(direction), run, track);
    }
}

void ReadLineNextDepartures(std::string_view route) {
    if (const int line = FindBusLineByName(route); line >= 0)
        ReadLineNextDepartures(gBusLines[line], DirectionOfLine(route) == kReturn ? kReturn : kForward);
}

void TellRunsWithoutVehicle() {
    constexpr size_t kMostRows = 20;
    if (gRunsToTell.empty()) return;
    std::string text =
        Translate("No vehicle has the name that stands with these runs. Nobody is told when they are late:");
    for (size_t i = 0; i < std::min(gRunsToTell.size(), kMostRows); ++i) text += "\n" + gRunsToTell[i];
    if (gRunsToTell.size() > kMostRows) text += Format("\n... (%d)", gRunsToTell.size());
    gRunsToTell.clear();
    PostMainWindowText(text, MB_ICONEXCLAMATION);
}

bool HasScheduleChanged(const BusLineRecord& line, int direction) {
    return line.Direction(direction).scheduleVersion != ScheduleVersion(ScheduleNameOf(line, direction));
}

void HandleExpLineSchedText(const std::string& text) {
    const std::string route = text.substr(0, text.find(','));
    if (route.size() > kLineNumberLength && FindBusLineByName(route) >= 0)
        StoreRuns(route, text);
    else
        HandleBusLineScheduleRequest(text);
}
