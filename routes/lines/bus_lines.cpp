// Loads the table of bus lines from the line files, and finds lines in it.
#include "routes/lines/bus_lines.h"

#include <algorithm>
#include <memory>
#include <set>
#include <utility>

#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "routes/lines/departures.h"
#include "routes/lines/diagram.h"
#include "routes/route_file.h"
#include "routes/schedules/line_schedule.h"
#include "routes/schedules/schedule_file.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr size_t kLeastFields = 6, kMostFields = 15, kFirstAliasField = 7;
constexpr size_t kMaxName = 19, kMaxText3 = 49, kMaxTitle = 23, kMaxAlias = 24;
constexpr size_t kMostProblemsShown = 10;

bool gLoading = false;

// All is read before anything is sent or shown, for clients, plug-ins and ticks look at the table.
struct Load {
    std::vector<BusLineRecord> lines;
    std::vector<std::string> announcements;
    std::vector<std::string> problems;
};

BusLineRecord LineOfFields(const std::vector<std::string>& fields) {
    BusLineRecord line;
    line.name = fields[0].substr(0, kMaxName);
    line.text3 = fields[2].substr(0, kMaxText3);
    line.title = fields[3].substr(0, kMaxTitle);
    line.displayName = ConvertToDisplayOrder(line.title);
    line.text5 = fields[4].substr(0, kMaxName);
    line.text6 = fields[5].substr(0, kMaxName);
    const std::string ending = line.name.substr(std::min(kSubVariantPlace, line.name.size()), 3);
    line.shortLabel = (ending + '-' + fields[1]).substr(0, kMaxName);
    for (size_t i = 0; i < line.directions.size() && kFirstAliasField + i < fields.size(); ++i)
        line.directions[i].alias = fields[kFirstAliasField + i].substr(0, kMaxAlias);
    return line;
}

// The numbers of the stops that have a sign: those of "stopSigns.txt", and those after which a vehicle is named.
using StopSigns = std::set<std::string>;

StopSigns LoadStopSigns() {
    StopSigns signs;
    for (const std::string& line : LinesOf("stopSigns.txt"))
        if (uint32_t number = 0; Scan(line, "%ld", number) == 1 && number != 0) signs.insert(std::to_string(number));
    for (const TrackRecord& track : gTracks)
        if (track.kind != kHistoryTrack) signs.insert(track.name);
    return signs;
}

bool IsImpossible(RoutePoint point) {
    return point.lat > kPoleLatitude || point.lat < -kPoleLatitude || point == RoutePoint{};
}

std::string NumberText(const RouteStopRecord& stop) {
    return stop.stopNumber == 0 ? "" : std::to_string(uint32_t(stop.stopNumber));
}

std::string LineStopsLine(const std::string& name, const Route& route) {
    std::string text = Format("$LineStops,%s,%d,", name.substr(0, name.find('.')), route.stops.size());
    for (const RouteStopRecord& stop : route.stops)
        if (stop.stopNumber != 0) text += NumberText(stop) + ',';
    return AsDbLine(text);
}

LineStopRecord LineStopOf(const RouteStopRecord& record, const MeasuredRoute& route, const StopSigns& signs) {
    LineStopRecord stop;
    stop.number = NumberText(record);
    stop.name = record.name;
    stop.distance = route.distances[record.pointIndex];
    stop.share = route.Length() > 0 ? stop.distance / route.Length() * 100 : 0;
    stop.latitude = route.points[record.pointIndex].lat;
    stop.longitude = route.points[record.pointIndex].lon;
    stop.defaultTimes = stop.times = {record.arrivalTime, record.departureTime};
    const bool hasSign = !stop.number.empty() && signs.contains(stop.number);
    stop.diagramStop = hasSign || (record.pointFlags & kDiagramStop);
    if (hasSign || (record.pointFlags & kSignStop)) stop.flags |= kAnnouncedStop;
    if (record.arrivalActionsA & kDiagramActionBit) stop.flags |= kSecondDirectionStop;
    return stop;
}

// Fills the stops of both directions and adds their "$LineStops" lines. A missing file leaves its direction empty.
// Returns what is wrong with a file, at which the work has ended; empty when nothing is.
std::string ParseRouteFile(BusLineRecord& line, const StopSigns& signs, std::vector<std::string>& announcements) {
    for (const int direction : DirectionsOf(line.name)) {
        const std::string file = RouteFileName(line.NameOf(direction));
        const std::shared_ptr<const MeasuredRoute> route = FindRoute(line.NameOf(direction));
        if (!route && FileExists(file)) return Format("Problem in file,%s,", file);
        if (!route) continue;
        if (const auto point = std::ranges::find_if(route->points, IsImpossible); point != route->points.end())
            return Format("Problem in file,%s, Coord=%d,", file, point - route->points.begin());
        announcements.push_back(LineStopsLine(line.name, *route));

        LineDirection& way = line.Direction(direction);
        for (const RouteStopRecord& stop : route->stops) {
            if (stop.pointIndex >= route->points.size())
                return Format("Problem in file,%s, CheckCoord=%d,", file, way.stops.size());
            way.stops.push_back(LineStopOf(stop, *route, signs));
            way.plannedSeconds = int32_t(std::min<int64_t>(int64_t{way.plannedSeconds} + stop.arrivalTime, INT32_MAX));
            way.namedDiagramStops += (stop.pointFlags & kDiagramStop) && !stop.name.empty();
        }
    }
    return {};
}

void ReadLines(Load& load, const char* path) {
    const StopSigns signs = LoadStopSigns();
    std::set<std::string> names, exceptions;
    for (const std::string& name : LinesOf("ivrExceptions.txt")) exceptions.insert(ForwardLineName(name));

    for (const std::string& text : ReadLineFile(path)) {
        std::vector<std::string> fields = SplitFields(text, ',', kMostFields);
        if (fields.size() < kLeastFields || fields[0].empty()) continue;
        // The operator's file holds the names in display order.
        if (path == kShownLinesFile) fields[0] = ConvertToDisplayOrder(fields[0]);
        BusLineRecord line = LineOfFields(fields);
        if (!names.insert(line.name).second) continue;
        line.ivrException = exceptions.contains(line.name);
        const std::string problem = ParseRouteFile(line, signs, load.announcements);
        if (!problem.empty()) load.problems.push_back(problem);
        for (const int direction : DirectionsOf(line.name)) ReadLineNextDepartures(line, direction);
        load.announcements.push_back(
            DbLine("$RouteInfo,%s,%s,%s,%s,%s,%s", fields[0], fields[1], fields[2], fields[3], fields[4], fields[5]));
        load.lines.push_back(std::move(line));
    }
}

// What the operator has chosen in the list of stops outlasts a lost link and a changed route.
void KeepChosenNames(std::vector<BusLineRecord>& lines) {
    for (BusLineRecord& line : lines) {
        const int known = FindBusLineByName(line.name);
        if (known < 0) continue;
        for (const int direction : DirectionsOf(line.name))
            for (const LineStopRecord& before : gBusLines[known].Direction(direction).stops)
                for (LineStopRecord& stop : line.Direction(direction).stops)
                    if ((before.flags & kNamedInDiagram) && stop.number == before.number && stop.name == before.name)
                        stop.flags |= kNamedInDiagram;
    }
}

void ShowProblems(const std::vector<std::string>& problems) {
    if (problems.empty()) return;
    std::string text = problems[0];
    for (size_t i = 1; i < std::min(problems.size(), kMostProblemsShown); ++i) text += '\n' + problems[i];
    PostMainWindowText(problems.size() > kMostProblemsShown ? text + "\n..." : text, MB_ICONWARNING);
}

}  // namespace

std::vector<std::string> ReadLineFile(const char* path) {
    std::vector<std::string> lines;
    for (const std::string& text : LinesOf(path))
        if (const size_t comma = text.find(','); comma != text.npos)
            lines.push_back(ForwardLineName(text.substr(0, comma)) + text.substr(comma));
    return lines;
}

void RequestExpectedSchedules() {
    for (const BusLineRecord& line : gBusLines)
        for (const int direction : DirectionsOf(line.name))
            SendGatewayCommand(
                Format("ExpLineSchedReq,%s,%d", line.NameOf(direction), line.Direction(direction).stops.size()));
}

void LoadBusLines() {
    if (std::exchange(gLoading, true)) return;
    Load load;
    ReadLines(load, !IsRouteOperator() && FileIsNotEmpty(kShownLinesFile) == 0 ? kShownLinesFile : kAllLinesFile);
    KeepChosenNames(load.lines);
    gBusLines = std::move(load.lines);
    gBusLineSetupDone = true;
    FillDiagramRows();

    if (!gNoLineScheduleRequests) RequestExpectedSchedules();
    for (const std::string& line : load.announcements) BroadcastDbMessage(line);
    CheckLineDeparturesNow();
    BroadcastDbMessage("$RouteUpdated\r\n");
    ShowProblems(load.problems);
    RedrawMap();
    gLoading = false;
}

void OpenBusLines() {
    LoadBusLines();
    if (!IsRouteOperator() && !gLineDiagramOption) BuildScheduleFileName(-1);
}

void HandleRouteUpdated() {
    if (IsRouteOperator()) CopyFile(kAllLinesFile, kShownLinesFile);
    LoadBusLines();
}

void FreeBusLines() {
    gBusLines.clear();
    gBusLineSetupDone = false;
}

void BuildScheduleFileName(int line) {
    for (int index = 0; index < std::ssize(gBusLines); ++index) {
        if (line >= 0 && line != index) continue;
        for (const int direction : DirectionsOf(gBusLines[index].name)) {
            const std::string name = gBusLines[index].NameOf(direction);
            if (!PlainFileName(name)) continue;
            RequestServerFile(name + (gUnitScheduleMode ? kUnitScheduleExtension : kScheduleExtension));
            if (gAfcMode) RequestServerFile(name + "ovk" + kScheduleExtension);
        }
    }
}

void RequestBusLineFiles() {
    RequestServerFile(kAllLinesFile);
    if (FileIsNotEmpty(kShownLinesFile) != 0) RequestServerFile(kShownLinesFile);
}
