// The requests about when the buses leave and arrive, and where they are.
#include <algorithm>

#include "integration/clients/broadcast.h"
#include "integration/clients/server.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "requests/clients/handlers.h"
#include "routes/local_clock.h"
#include "routes/route_progress.h"
#include "routes/schedules/schedule_file.h"

namespace {

// The minutes to each stop of the diagram; empty without stops or without a schedule.
std::string RulerLine(const LineRequest& asked) {
    if (asked.direction.stops.empty() || asked.direction.nextDeparture == kNoSchedule) return {};
    std::string minutes;
    for (const LineStopRecord& stop : asked.direction.stops)
        if (stop.diagramStop) minutes += Format(",%d", stop.nextArrival);
    return DbLine("$RouteEstRuler,0,%s,%c%s", asked.name, asked.letter, minutes);
}

std::string DashedDate(int64_t local) {
    const std::tm day = ClockParts(local);
    const int month = day.tm_mon + 1;
    return Format("%02d-%02d-%d", gDateOrderAmerican ? month : day.tm_mday, gDateOrderAmerican ? day.tm_mday : month,
                  day.tm_year + 1900);
}

// As the schedule has it, where a night may end at 24:00.
std::string ScheduledTime(int minuteOfDay) {
    return Format("%02d:%02d", minuteOfDay / 60, minuteOfDay % 60);
}

// Late, early, standing before its departure, or driving.
char StateLetter(const TrackActivity& bus) {
    if (bus.minutesOffSchedule != 0) return bus.minutesOffSchedule > 0 ? 'L' : 'E';
    return bus.keptDirection == kForward || bus.keptDirection == kReturn ? 'S' : 'D';
}

// The variants of a line, whose names begin alike, in the order of the table.
std::vector<int> FamilyOf(const std::string& name) {
    constexpr size_t kFamilyLength = 4;
    std::vector<int> family;
    for (int line = 0; line < std::ssize(gBusLines); ++line)
        if (gBusLines[line].name.compare(0, kFamilyLength, name, 0, kFamilyLength) == 0) family.push_back(line);
    return family;
}

const LineStopRecord* FindStop(int line, int direction, const std::string& number) {
    const std::vector<LineStopRecord>& stops = gBusLines[line].Direction(direction).stops;
    const auto found = std::ranges::find(stops, number, &LineStopRecord::number);
    return found == stops.end() ? nullptr : &*found;
}

// 0 when no line of the family stops there.
int DirectionOfStop(const std::vector<int>& family, const std::string& number) {
    for (const int line : family)
        for (const int direction : {kForward, kReturn})
            if (gBusLines[line].Direction(direction).stops.size() >= 2 && FindStop(line, direction, number))
                return direction;
    return 0;
}

struct Arrival {
    const BusLineRecord* line = nullptr;
    const LineStopRecord* stop = nullptr;
};

Arrival SoonestArrival(std::vector<int> family, int direction, const std::string& number) {
    std::ranges::stable_sort(family, [](int a, int b) { return CompareLinesByName(a, b) < 0; });
    Arrival soonest;
    for (const int line : family) {
        const LineStopRecord* stop = FindStop(line, direction, number);
        if (stop && stop->nextArrival >= 0 &&
            stop->nextArrival < (soonest.stop ? soonest.stop->nextArrival : kNoFollowingBus))
            soonest = {&gBusLines[line], stop};
    }
    return soonest;
}

// The variant and the direction; the bus and where it is; the line; its departure unless a bus is on the way; the
// minutes until the bus after it.
std::string ArrivalDetails(const Arrival& arrival, int direction) {
    const auto& [line, stop] = arrival;
    int variant = 0;
    Scan(std::string(1, NameCharacter(line->name, kVariantPlace)), "%1d", variant);
    const int following = stop->followingArrival;
    const bool follows =
        following != kNoBusExpected && following != kNoDepartureScheduled && following != kNoFollowingBus;

    std::string bus = ",,";
    int64_t departure = line->Direction(direction).nextDeparture;
    if (IsTrack(stop->nextBus)) {
        const PositionFix fix = gTrackActivity[stop->nextBus].CurrentFix();
        bus = Format("%s,%ld,%ld", gTracks[stop->nextBus].name, fix.latitude, fix.longitude);
        departure = -1;
    }
    return Format(",%d,%d,%s,%s,%ld,%d", variant, direction, bus, line->name, departure, follows ? following : -1);
}

}  // namespace

std::string HandleReqRouteSched(const DbRequest& request) {
    const LineRequest asked(request);
    if (asked.refusal) return DbAnswer("RouteSched", asked.refusal);
    if (asked.direction.nextDeparture > 0) {
        const std::string time = HourAndMinute(ToLocalClock(asked.direction.nextDeparture));
        BroadcastDbMessage(DbLine("$RouteNextExit,0,%s,%c,%s", asked.name, asked.letter, time));
    }
    if (const std::string ruler = RulerLine(asked); !ruler.empty()) BroadcastDbMessage(ruler);

    const auto runs = RunsOfRoute(asked.route);
    if (!runs) return "\r\n";
    std::string entries;
    for (const ScheduledRun& run : *runs)
        entries += Format(",%s,%s,,%s,,", ScheduledTime(run.startMinute), ScheduledTime(run.endMinute), run.vehicle);
    // Until the morning they may be yesterday's.
    const std::string date = DashedDate(runs->empty() ? LocalClockNow() : runs->front().day);
    return DbLine("$RouteSched,0,%s,%c,%s,%d%s", asked.name, asked.letter, date, runs->size(), entries);
}

std::string HandleReqRouteEstRuler(const DbRequest& request) {
    const LineRequest asked(request);
    return asked.refusal ? DbAnswer("ReqRouteEstRuler", asked.refusal) : RulerLine(asked);
}

std::string HandleReqRouteStatus(const DbRequest& request) {
    const LineRequest asked(request);
    if (asked.refusal) return DbAnswer("RouteStatus", asked.refusal);
    int count = 0;
    std::string entries;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& bus = gTrackActivity[track];
        const int direction = bus.routeDirection == kDepartureAnnounced ? bus.keptDirection : bus.routeDirection;
        if (gTracks[track].kind == kHistoryTrack || bus.routeProgress == 0 || bus.routeActive < 1) continue;
        if (bus.routeName != asked.name && bus.routeName != asked.route) continue;
        if (direction == (asked.letter == 'F' ? kReturn : kForward)) continue;
        entries +=
            Format(",%s,%lf,%c,%d", gTracks[track].name, bus.routeProgress, StateLetter(bus), bus.minutesOffSchedule);
        ++count;
    }
    return DbLine("$RouteStatus,0,%s,%c,%d%s", asked.name, asked.letter, count, entries);
}

// A name of three characters, the line's number alone, asks for nothing but the minutes.
std::string HandleReqRouteEstStop(const DbRequest& request) {
    constexpr char kWord[] = "ReqRouteEstStop";
    std::string name;
    int unused = 0, stop = 0;
    if (Scan(request.line, "$ReqRouteEstStop,%d,%[^,],%d", unused, name, stop) < 3) return DbAnswer(kWord, "S");
    if (stop < 0) return DbAnswer(kWord, "No stopNum");
    if (gBusLines.empty()) return DbAnswer(kWord, kNoLines);
    const bool brief = name.size() == kLineNumberLength;
    if (brief) name += '0';
    const auto refuse = [&](int code) { return DbAnswer(kWord, Format("%d,%s,%d", code, name, stop)); };

    const std::vector<int> family = FamilyOf(name);
    if (family.empty()) return refuse(-5);
    const int foundIn = DirectionOfStop(family, std::to_string(stop));
    if (!foundIn) return refuse(-1);
    const int direction = DirectionOfLine(name) ? DirectionOfLine(name) : foundIn;
    const Arrival arrival = SoonestArrival(family, direction, std::to_string(stop));
    if (!arrival.stop) return refuse(-10);

    const int minutes = arrival.stop->nextArrival;
    const int told = minutes == kNoBusExpected ? -2 : minutes == kNoDepartureScheduled ? -1 : minutes;
    return DbLine("$RouteEstStop,0,%s,%d,%d,%d%s", name, stop, stop, told,
                  brief || told < 0 ? "" : ArrivalDetails(arrival, direction));
}
