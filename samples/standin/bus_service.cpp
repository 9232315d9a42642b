// Lays the routes from stop to stop, and plays each run second by second.
#include "samples/standin/bus_service.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/calendar.h"
#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/lines/bus_lines.h"
#include "routes/local_clock.h"

namespace {

constexpr int kRunSeconds = 11 * 60, kTurnSeconds = 12 * 60;  // a run, and a run with the rest after it
constexpr int kRoundSeconds = 2 * kTurnSeconds;
constexpr int kDwellSeconds = 20;
constexpr int kLatenessReportSeconds = 10;
constexpr uint8_t kEndOfRoute = 32, kStartOfRoute = 34;

void AddFixes(std::vector<UnitFix>& fixes, const std::vector<Leg>& legs, double metresPerSecond) {
    double metres = 0;
    for (const Leg& leg : legs) {
        for (; metres < leg.metres; metres += metresPerSecond) {
            const GeoPoint point = PointOnLeg(leg, metres);
            fixes.push_back({0, point.lat, point.lon, uint8_t(metresPerSecond * 3.6), HeadingOfLeg(leg)});
        }
        metres -= leg.metres;
    }
}

}  // namespace

BusService::BusService(StandInServer& server, const RoadNet& roads)
    : server_(server), line_(server.Organisation().busLine) {
    if (line_.stops.size() < 2 || roads.Crossings().empty()) return;
    directions_.push_back(Plan(roads, line_.name, line_.stops));
    directions_.push_back(Plan(roads, ReturnLineName(line_.name), {line_.stops.rbegin(), line_.stops.rend()}));
}

BusService::Direction BusService::Plan(const RoadNet& roads, const std::string& name,
                                       const std::vector<StandInStop>& stops) const {
    std::vector<size_t> crossings;
    std::vector<std::vector<Leg>> ways;  // to each stop
    double metres = 0;
    for (const StandInStop& stop : stops) {
        const UnitFix place = FixAtDegrees(0, stop.latitude, stop.longitude, 0, 0);
        crossings.push_back(roads.NearestCrossing({place.latitude, place.longitude}));
        ways.push_back(roads.Way(crossings[ways.empty() ? 0 : ways.size() - 1], crossings.back()));
        for (const Leg& leg : ways.back()) metres += leg.metres;
    }

    Direction direction{{{name, kDeviationEvent, CurrentUnixTime() + DirectionOfLine(name), 100},
                         {roads.Crossings()[crossings[0]]},
                         {}},
                        {}};
    auto& [route, fixes] = direction;
    const double metresPerSecond = metres / (kRunSeconds - kDwellSeconds * double(stops.size() - 1));
    for (size_t i = 0; i < stops.size(); ++i) {
        const size_t before = fixes.size();
        AddFixes(fixes, ways[i], metresPerSecond);
        for (const Leg& leg : ways[i]) route.points.push_back(leg.to);
        const uint16_t dwell = i == 0 ? 0 : kDwellSeconds;
        route.stops.push_back({{.radiusZone = 50,
                                .arrivalTime = uint16_t(fixes.size() - before),
                                .departureTime = dwell,
                                .pointFlags = uint8_t(stops[i].hasSign ? kDiagramStop | kSignStop : kDiagramStop),
                                .name = stops[i].name,
                                .stopNumber = stops[i].number},
                               uint16_t(route.points.size() - 1)});
        fixes.insert(fixes.end(), dwell, {0, route.points.back().lat, route.points.back().lon});
    }
    return direction;
}

// In seconds after midnight.
int BusService::FirstDeparture(size_t bus) const {
    return int(kRoundSeconds / 60 * bus / line_.buses.size()) * 60;
}

bool BusService::InstallLine(const std::string& folder) const {
    if (directions_.empty() || FileExists(folder + "/" + kAllLinesFile)) return true;
    for (const Direction& direction : directions_)
        if (!WriteRouteFile(folder + "/" + RouteFileName(direction.route.header.name), direction.route)) return false;
    return WriteTextLines(folder + "/" + kAllLinesFile,
                          {Format("%s,%s,,%s,,", line_.name, server_.Organisation().name, line_.title)});
}

std::vector<std::string> BusService::Timetable() const {
    std::vector<std::string> lines;
    for (int way = 0; way < std::ssize(directions_); ++way) {
        std::map<int, std::string> runs;
        for (size_t bus = 0; bus < line_.buses.size(); ++bus)
            for (int start = (FirstDeparture(bus) + way * kTurnSeconds) % kRoundSeconds; start < kSecondsPerDay;
                 start += kRoundSeconds)
                runs[start] = Format(",%s-%s-%s-%d", line_.buses[bus].name, HourAndMinute(start),
                                     HourAndMinute(start + kRunSeconds), way + 1);
        lines.push_back(directions_[way].route.header.name);
        for (const auto& run : runs) lines.back() += run.second;
    }
    return lines;
}

std::optional<UnitFix> BusService::Drive(StandInTrack& track, uint32_t time) {
    const auto bus = std::ranges::find(line_.buses, track.name, &StandInBus::name);
    if (bus == line_.buses.end() || directions_.empty()) return {};
    const int late = bus->minutesLate * 60;
    const int inRound =
        SecondOfDay(int64_t{time} + LocalZoneOffset() - FirstDeparture(bus - line_.buses.begin()) - late) %
        kRoundSeconds;
    const auto& [route, fixes] = directions_[inRound / kTurnSeconds];
    const size_t second = inRound % kTurnSeconds;
    UnitFix fix = fixes[std::min(second, fixes.size() - 1)];
    fix.time = time;

    // An operator who logs in has not heard the runs begin.
    if (std::exchange(clients_, server_.ClientCount()) < server_.ClientCount()) retellTime_ = time + 2;
    const bool begins = second == 0 || time == retellTime_;
    const bool tellsLateness = time == retellTime_ + 1 || second % kLatenessReportSeconds == 1;
    if (track.unit.fix.time != time && (begins || tellsLateness || second == fixes.size()))
        server_.MoveTrack(track, fix);  // for the reports below tell its place too
    if (second == fixes.size()) server_.SendEvent(track, UnitEventReport(0, kEndOfRoute, route.header.name, fix));
    if (second >= fixes.size()) return fix;
    if (begins) server_.SendEvent(track, UnitEventReport(0, kStartOfRoute, route.header.name, fix));
    if (tellsLateness) server_.SendUnitMessage(track, UnitLatenessReport(fix, late));
    return fix;
}
