// The texts for the signs at the stops, and the "$BusStopInfo" lines.
#include "routes/lines/stop_signs.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <tuple>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "model/unit_message_types.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "routes/lines/departures.h"
#include "routes/local_clock.h"
#include "shell/ui/list_window.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/route_log.h"

namespace {

constexpr int kLongestSignMinutes = 15;

// The signs of the airport's shuttle name their own destination, and promise a bus when none is known.
struct ShuttleSign {
    std::string_view stop;
    int minutes;
    const char* destination;
};
constexpr ShuttleSign kShuttleSigns[] = {{"300", 15, "\xE8\xE5\xE5\xE7 \xE0\xF8\xE5\xEA"},  // long-term parking
                                         {"999", 4, "\xE8\xF8\xEE\xE9\xF0\xEC 3"}};         // terminal 3

// Controls of SIGNINFO.
constexpr int kShownLine = 1713, kShownStop = 1714, kFirstBus = 2373, kSecondBus = 2374, kLog = 221;

Interval gSendInterval(10), gSignInfoInterval(10);
uint16_t gLogCounter = 0;

using Destination = std::array<std::string, 2>;

Destination DestinationOf(const std::vector<std::string>& parts) {
    Destination destination;
    for (size_t i = 0; i < std::min(parts.size(), destination.size()); ++i) {
        destination[i] = ConvertToDisplayOrder(parts[i]);
        std::ranges::replace(destination[i], ',', ' ');
    }
    return destination;
}

Destination LastStopOf(const LineDirection& way) {
    const std::string& name = way.stops.back().name;
    const size_t slash = name.find('/');
    return DestinationOf({name.substr(0, slash), slash == name.npos ? "" : name.substr(slash + 1)});
}

// Returns the line for the clients; empty when nothing was sent.
std::string SendToSign(const std::string& lineName, const std::string& stop) {
    const int sign = FindTrackByName(stop, kGatewayTrack);
    if (sign < 0 || gTrackActivity[sign].lineAssigned) return {};  // a bus may have a number for its name
    if (!gTrackActivity[sign].IsInService()) return {};
    const SoonestLine soonest = FindSoonestLineAtStop(lineName, stop);
    if (soonest.line < 0) return {};
    const BusLineRecord& line = gBusLines[soonest.line];

    Destination destination = LastStopOf(line.Direction(soonest.direction));
    std::optional<int> minutes;
    if (soonest.minutes < kNoBusExpected) minutes = std::min(soonest.minutes, kLongestSignMinutes);
    if (const auto shuttle = std::ranges::find(kShuttleSigns, stop, &ShuttleSign::stop);
        shuttle != std::end(kShuttleSigns)) {
        destination[0] = ConvertToDisplayOrder(shuttle->destination);
        minutes = minutes.value_or(shuttle->minutes);
    }
    const std::string arrival = Format("%s,%s,%s,", destination[0], destination[1],
                                       minutes ? StripTimeColons(ClockText(LocalClockNow() + 60 * *minutes)) : "");

    const std::string text = Format("BusStop,RouteInfo,%s,%s", line.displayName, arrival);
    ByteWriter message;
    message.U8(kPacketRelayType).Text(stop, kUnitMessageHead - 1).U8(text.size()).Bytes(text);
    SendToUnit(sign, message.bytes);

    const std::string route = line.NameOf(soonest.direction);
    const std::string entry = Format("%s,BusStop,RouteInfo,%s,%s,%s", route, line.displayName, stop, arrival);
    if (const HWND log = TrackLogWindow(sign)) {
        AppendLogLine(log, Format("\r\n%u:", ++gLogCounter));
        AppendLogLine(log, entry + "\r\n");
    }
    AppendTextLine("vorplax.txt", SlashedTimeStamp() + ' ' + entry);
    return DbLine("$BusStopInfo,%s,%s,%s,%s", stop, line.displayName, arrival, route);
}

// One bus that is expected at a stop.
struct StopEntry {
    int directionKey;
    const LineStopRecord* stop;
    int minutes;
    int bus;
    const BusLineRecord* line;
    int direction;
};

void AddEntries(std::vector<StopEntry>& entries, const BusLineRecord& line) {
    for (const int direction : DirectionsOf(line.name)) {
        for (const LineStopRecord& stop : line.Direction(direction).stops) {
            if (stop.number.empty() || !(stop.flags & kAnnouncedStop)) continue;
            const int key = direction + (!HasReturnDirection(line.name) && (stop.flags & kSecondDirectionStop));
            entries.push_back({key, &stop, stop.nextArrival, stop.nextBus, &line, direction});
            if (stop.nextArrival < kNoBusExpected && stop.followingArrival < kNoBusExpected)
                entries.push_back({key, &stop, stop.followingArrival, stop.followingBus, &line, direction});
        }
    }
}

std::string ArrivalTime(int minutes) {
    if (minutes == kNoDepartureScheduled) return "240000";
    if (minutes == kNoBusExpected) return "240001";
    return StripTimeColons(HourAndMinute(LocalClockNow() + 60 * minutes)) + "00";
}

const std::string& VehicleOf(const StopEntry& entry) {
    return IsTrack(entry.bus) ? gTracks[entry.bus].name : entry.line->Direction(entry.direction).nextVehicle;
}

// Four fields: the route, the departure, the minutes late and the vehicle.
std::string BusFields(const StopEntry& entry) {
    std::string departure = std::to_string(entry.line->Direction(entry.direction).nextDeparture), lateness;
    if (IsTrack(entry.bus)) {
        const TrackActivity& bus = gTrackActivity[entry.bus];
        departure = bus.routeDepartureTime > 0 ? std::to_string(FromLocalClock(bus.routeDepartureTime)) : "";
        lateness = std::to_string(bus.minutesOffSchedule);
    }
    return entry.line->NameOf(entry.direction) + ',' + departure + ',' + lateness + ',' + VehicleOf(entry);
}

// Lines "<route>,<name>^<name>^<name>"; a line to the clients has room for two names.
std::map<std::string, Destination> ReadDestinationNames() {
    std::map<std::string, Destination> names;
    for (const std::string& line : LinesOf("lineDestName.txt"))
        if (const size_t comma = line.find(','); comma != line.npos && comma + 1 < line.size())
            names.emplace(line.substr(0, comma), DestinationOf(SplitFields(line.substr(comma + 1), '^')));
    return names;
}

class StopReport {
public:
    // The entries of lines that passengers take for one.
    void AddGroup(std::vector<StopEntry>& entries) {
        std::ranges::stable_sort(entries, {}, [](const StopEntry& entry) {
            return std::tie(entry.directionKey, entry.stop->number, entry.minutes);
        });
        for (size_t first = 0, end = 0; first < entries.size(); first = end) {
            while (end < entries.size() && entries[end].directionKey == entries[first].directionKey &&
                   entries[end].stop->number == entries[first].stop->number)
                ++end;
            AddStop(entries[first],
                    end - first > 1 && entries[first + 1].minutes < kNoBusExpected ? &entries[first + 1] : nullptr);
        }
    }

    std::string lines;

private:
    void AddStop(const StopEntry& next, const StopEntry* following) {
        const std::string route = next.line->NameOf(next.direction);
        auto known = destinations_.find(route);
        if (known == destinations_.end())
            known = destinations_.emplace(route, LastStopOf(next.line->Direction(next.direction))).first;
        const std::string times =
            ArrivalTime(next.minutes) + ',' +
            (following && following->minutes > next.minutes ? ArrivalTime(following->minutes) : "");
        const std::string head = next.stop->number + ',' + next.line->displayName + ',' + known->second[0] + ',' +
                                 known->second[1] + ',' + times;
        lines += DbLine("$BusStopInfo,%s,%s,%s,%d,%d", head, BusFields(next), following ? BusFields(*following) : ",,,",
                        next.directionKey, IsTrack(next.bus));

        if (!window_ || next.stop->number != shownStop_ ||
            route.compare(0, kVariantPlace, shownLine_, 0, kVariantPlace) != 0)
            return;
        SetDlgItemText(window_, kFirstBus, VehicleOf(next));
        SetDlgItemText(window_, kSecondBus, following ? VehicleOf(*following) : "");
        AddToLog(Format("%u:%s,%d", ++gLogCounter, head, next.directionKey));
    }

    // The newest stays in sight until the operator chooses a row.
    void AddToLog(const std::string& line) {
        constexpr int kMostLines = 500;
        const HWND log = GetDlgItem(window_, kLog);
        if (SendMessage(log, LB_GETCOUNT) >= kMostLines) SendMessage(log, LB_DELETESTRING, 0);
        const int row = AddListRow(log, line, 0);
        if (SendMessage(log, LB_GETCURSEL) < 0) SendMessage(log, LB_SETTOPINDEX, row);
    }

    std::map<std::string, Destination> destinations_ = ReadDestinationNames();
    HWND window_ = FindDialog("SIGNINFO");
    std::string shownLine_ = GetDlgItemText(window_, kShownLine), shownStop_ = GetDlgItemText(window_, kShownStop);
};

std::string StopLinesForClients() {
    std::vector<int> order;
    for (int line = 0; line < std::ssize(gBusLines); ++line) order.push_back(line);
    std::ranges::sort(order, [](int a, int b) { return CompareLinesByName(a, b) < 0; });

    StopReport report;
    std::vector<StopEntry> entries;
    for (size_t i = 0; i < order.size(); ++i) {
        const BusLineRecord& line = gBusLines[order[i]];
        AddEntries(entries, line);
        const BusLineRecord* next = i + 1 < order.size() ? &gBusLines[order[i + 1]] : nullptr;
        if (next && next->displayName == line.displayName &&
            next->name.compare(0, kDirectionPlace, line.name, 0, kDirectionPlace) == 0)
            continue;
        report.AddGroup(entries);
        entries.clear();
    }
    return std::move(report.lines);
}

}  // namespace

void SendBusStopInfo() {
    if (gBusLines.empty() || !gSendInterval.Elapsed()) return;
    CheckLineDepartures();
    std::vector<std::string> forClients;
    for (const BusLineRecord& line : gBusLines)
        for (const LineStopRecord& stop : line.Direction(kForward).stops)
            if (!stop.number.empty() && (stop.flags & kAnnouncedStop))
                forClients.push_back(SendToSign(line.name, stop.number));
    for (const std::string& line : forClients)
        if (gStopInfoToClients && !line.empty()) BroadcastDbMessage(line);
}

void SendCurrentTimeStamp() {
    if (gBusLines.empty() || !gSendInterval.Elapsed()) return;
    if (gStopInfoToClients)
        BroadcastDbMessage(DbLine("$CurrentTimeStamp,%ld,%s,%d", CurrentUnixTime(), ClockText(LocalClockNow()),
                                  gTimeZoneOffset / kSecondsPerHour));
    CheckLineDeparturesNow();
    const std::string lines = StopLinesForClients();
    if (lines.empty()) return;
    gBulkBroadcast = true;
    BroadcastDbMessage(lines);
    gBulkBroadcast = false;
}

void RefreshSignInfo() {
    if (FindDialog("SIGNINFO") && gSignInfoInterval.Elapsed()) StopLinesForClients();
}
