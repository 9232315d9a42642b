// The tests' bus company.
#include "tests/support/bus_lines.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/protocol.h"
#include "gateway/server_files.h"
#include "model/line_names.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/lines/bus_lines.h"
#include "samples/standin/unit_answers.h"
#include "shell/view/main_map.h"
#include "tests/support/windows.h"
#include "unitreports/events/event_codes.h"

namespace {

constexpr double kMetresPerLatitudeUnit = 6'400'000 * kRadiansPerUnit;

StandInOrganisation CompanyAtDawn(int level, uint32_t switches) {
    StopClock();
    SetUnixTime(At(6, 50));
    StandInOrganisation company = BusCompany(level);
    company.switches = switches;
    return company;
}

}  // namespace

uint32_t At(int hour, int minute, int second) {
    std::tm clock = ClockParts(ClockAt(hour, minute, second));
    clock.tm_isdst = -1;
    return uint32_t(std::mktime(&clock));
}

uint32_t ClockAt(int hour, int minute, int second) {
    return 1735603200 + (hour * 60 + minute) * 60 + second;
}

GeoPoint North(double metres, double east) {
    return {
        kDefaultCentreLat + NearestInt(metres / kMetresPerLatitudeUnit),
        kDefaultCentreLon + NearestInt(east / kMetresPerLatitudeUnit / std::cos(kDefaultCentreLat * kRadiansPerUnit))};
}

Route StraightRoute(const std::string& name) {
    constexpr const char* kStops[] = {"Depot", "Mill Lane", "Market", "School", "Harbour/Pier 2"};
    const bool back = DirectionOfLine(name) == kReturn;
    Route route{{name, kDeviationEvent, back ? 900u : 1000u, 50}, {}, {}};
    for (int i = 0; i <= 20; ++i) route.points.push_back(North(200 * (back ? 20 - i : i)));
    for (int i = 0; i < 5; ++i)
        route.stops.push_back({{.radiusZone = 100,
                                .arrivalTime = uint16_t(i == 0 ? 0 : 120),
                                .departureTime = uint16_t(i == 0 ? 0 : 30),
                                .pointFlags = uint8_t(i == 2 ? kDiagramStop | kSignStop : kDiagramStop),
                                .name = kStops[back ? 4 - i : i],
                                .stopNumber = (back ? 201 : 101) + i},
                               uint16_t(5 * i)});
    return route;
}

void WriteBusLine(const std::string& name, const std::string& title) {
    for (const std::string& route : {name, ReturnLineName(name)}) WriteRouteFile(route + ".rte", StraightRoute(route));
    AppendTextLine(kAllLinesFile, Format("%s,Town,three,%s,five,six,,Out,Home", name, title));
}

StandInOrganisation BusCompany(int level) {
    StandInOrganisation company = SmallOrganisation();
    company.users[0].level = level;
    for (const char* name : {"Bus-1", "Bus-2"}) {
        company.tracks.push_back({.name = name, .symbol = 4, .truckType = 2, .subTerritory = 11});
        company.tracks.back().unit.fix = {CurrentUnixTime() - 60, North(0).lat, North(0).lon};
    }
    return company;
}

BusProgram::BusProgram(int level, const ProgramOptions& options, uint32_t switches)
    : ProgramWithServer(CompanyAtDawn(level, switches), options) {
    WriteBusLine();
    server.onUnitMessage = [this](StandInTrack&, std::string_view message) { commands.emplace_back(message); };
    if (!LogIn() || !TickUntil(IsLoginComplete)) throw std::runtime_error("the log-in did not complete");
    SetUnixTime(At(6, 50));
}

// The answer to a request for a file comes behind all that either side has sent before.
void BusProgram::Settle() {
    RunTicks();
    RequestServerFile("nothing.txt");
    TickUntil(IsLoginComplete);
}

void BusProgram::Wait(int seconds) {
    for (int second = 0; second < seconds; ++second) {
        const uint32_t next = CurrentUnixTime() + 1;
        RunFor(1000, 1000);
        Settle();
        SetUnixTime(next);
    }
}

void BusProgram::WaitUntil(uint32_t time) {
    SetUnixTime(time - 1);
    Wait(1);
}

void BusProgram::Report(const std::string& bus, UnitMessageView message) {
    server.SendUnitMessage(Vehicle(bus), message.bytes());
    Settle();
}

void BusProgram::Move(const std::string& bus, GeoPoint place) {
    Wait(1);
    server.MoveTrack(Vehicle(bus), {CurrentUnixTime(), place.lat, place.lon, 30, 0});
    Settle();
}

void BusProgram::Event(const std::string& bus, uint8_t code, const std::string& route) {
    server.SendEvent(Vehicle(bus), UnitEventReport(0, code, route, Vehicle(bus).unit.fix));
    Settle();
}

void BusProgram::StartAndDrive(const std::string& bus, const std::string& route, GeoPoint place) {
    Event(bus, kRouteStart, route);
    Move(bus, place);
}

bool BusProgram::ServerHeard(const std::string& words) {
    Settle();
    for (const PacketType type : {PacketType::TextMessage, PacketType::TextCommand})
        for (const std::string& packet : Received(type))
            if (packet.find(words) != packet.npos) return true;
    return false;
}

std::vector<std::string> BusProgram::Commands(uint8_t type) const {
    std::vector<std::string> ofType = commands;
    std::erase_if(ofType, [&](const std::string& command) { return uint8_t(command[0]) != type; });
    return ofType;
}

bool BusProgram::UnitHeard(const std::string& words) const {
    return std::ranges::any_of(commands,
                               [&](const std::string& command) { return command.find(words) != command.npos; });
}

UnitMessage SelectionAnswer(const RouteSelection& selection, uint32_t heldSerial) {
    ByteWriter answer{RouteSelectionMessage(kRouteSelectedType, selection)};
    answer.bytes[19] = selection.flags;
    return answer.U32(heldSerial).bytes;
}

std::string FileText(const std::string& path) {
    return ReadWholeFile(path).value_or("");
}
