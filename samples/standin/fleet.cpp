// One second in the life of each vehicle.
#include "samples/standin/fleet.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "model/unit_message_types.h"
#include "samples/standin/lorry.h"

namespace {

constexpr uint8_t kOnLine = 2;
constexpr uint32_t kLiveReportSeconds = 2;  // while it drives and somebody watches
constexpr uint32_t kReportSeconds = 4;
constexpr uint32_t kReplySeconds = 4;
constexpr uint32_t kLorrySeconds = 8;
constexpr size_t kHaltsPerDelivery = 12;  // at which the doors are opened
constexpr double kSpeedingFrom = 70;      // km/h, in town
constexpr double kHurriedPace = 1.5;

// Events: a class and a code.
constexpr uint8_t kSpeeding = 15, kEndOfSpeeding = 21;
constexpr uint8_t kInputsClass = 5, kDoorsInput = 1;  // the code holds the states of the inputs

constexpr const char* kReplies[] = {"OK", "Understood", "Will do", "Will call you back"};

std::vector<size_t> CrossingsOfArea(const RoadNet& roads, const std::vector<StandInArea>& areas,
                                    uint32_t subTerritory) {
    const auto area = std::ranges::find(areas, subTerritory, &StandInArea::subTerritory);
    std::vector<size_t> all, inside;
    for (const GeoPoint& point : roads.Crossings()) {
        if (area != areas.end()) {
            const UnitFix centre = FixAtDegrees(0, area->latitude, area->longitude, 0, 0);
            if (GeoDistance(centre.latitude, centre.longitude, point.lat, point.lon) <= area->radius)
                inside.push_back(all.size());
        }
        all.push_back(all.size());
    }
    return inside.size() < 2 ? all : inside;
}

std::string DriverText(std::string_view text, const UnitFix& fix) {
    ByteWriter report;
    report.U8(kFreeTextType).Zeros(11).Text(text, 40).U32(fix.time).U32(fix.latitude).U32(fix.longitude);
    return std::string(AsText(report.U32(0).F64(0).F64(fix.speed / 3.6).bytes));
}

const StandInDestination* DestinationIn(std::string_view message, const std::vector<StandInDestination>& destinations) {
    const std::string text = ToUpperCase(std::string(message));
    for (const StandInDestination& destination : destinations)
        if (text.find(ToUpperCase(destination.word)) != text.npos) return &destination;
    return nullptr;
}

void PlaceAt(UnitFix& fix, GeoPoint point) {
    fix.latitude = point.lat;
    fix.longitude = point.lon;
}

}  // namespace

Fleet::Fleet(StandInServer& server, const Town& town, uint32_t start)
    : server_(server), roads_(town), buses_(server, roads_), now_(start) {
    if (roads_.Crossings().empty()) return;
    for (StandInTrack& track : server.Organisation().tracks) {
        Vehicle vehicle{&track, CrossingsOfArea(roads_, server.Organisation().areas, track.subTerritory)};
        vehicle.destination = vehicle.errands[Pick(vehicle.errands.size())];
        vehicle.fix.time = start;
        PlaceAt(vehicle.fix, roads_.Crossings()[vehicle.destination]);
        vehicle.fix = buses_.Drive(track, start).value_or(vehicle.fix);
        server.MoveTrack(track, vehicle.fix);
        vehicles_.push_back(vehicle);
    }
    server.onUnitMessage = [this](StandInTrack& track, std::string_view message) {
        const uint8_t type = ByteReader(message).U8();
        if (type != kFreeTextType && type != kDisplayTextType) return;
        Vehicle& vehicle = *std::ranges::find(vehicles_, &track, &Vehicle::track);
        vehicle.replyTime = now_ + kReplySeconds;
        vehicle.sentTo = DestinationIn(message, server_.Organisation().destinations);
    };
}

Fleet::~Fleet() {
    server_.onUnitMessage = nullptr;
}

void Fleet::DriveUntil(uint32_t time) {
    while (now_ < time) {
        ++now_;
        for (size_t i = 0; i < vehicles_.size(); ++i)
            if (vehicles_[i].track->linkState == kOnLine) Step(vehicles_[i], i);
    }
}

size_t Fleet::Pick(size_t count) {
    return random_() % count;
}

void Fleet::Step(Vehicle& vehicle, size_t number) {
    vehicle.fix.time = now_;
    const bool wasDriving = !vehicle.way.empty();
    if (const std::optional<UnitFix> onLine = buses_.Drive(*vehicle.track, now_)) {
        vehicle.fix = *onLine;
        vehicle.sentTo = nullptr;
    } else {
        if (vehicle.way.empty() && now_ >= vehicle.haltEnd)
            SetOut(vehicle, vehicle.errands[Pick(vehicle.errands.size())]);
        if (!vehicle.way.empty()) Drive(vehicle);
    }

    // The vehicles take turns, so that the map moves all the time.
    const uint32_t interval =
        vehicle.fix.speed == 0 || server_.ClientCount() == 0 ? kReportSeconds : kLiveReportSeconds;
    if ((now_ + number) % interval == 0 && vehicle.track->unit.fix.time != now_)
        server_.MoveTrack(*vehicle.track, vehicle.fix);
    if (now_ == vehicle.replyTime) Reply(vehicle);
    if (vehicle.track->unit.isLorry) ReportAsLorry(vehicle, wasDriving);
}

void Fleet::ReportAsLorry(Vehicle& vehicle, bool wasDriving) {
    const StandInTrack& track = *vehicle.track;
    if (wasDriving == vehicle.way.empty())
        server_.SendUnitMessage(track, LorryEngineReport(vehicle.fix, wasDriving ? kLorryIdles : kLorryDrivesOn));
    if (now_ % kLorrySeconds != 0) return;
    server_.SendUnitMessage(track, LorryTemperatureReport(track.unit.fix));
    server_.SendUnitMessage(track, LorryEngineReadings(track.unit.fix));
}

void Fleet::Reply(Vehicle& vehicle) {
    const StandInDestination* sentTo = vehicle.sentTo;
    const std::string text = sentTo ? "On my way to the " + sentTo->word : kReplies[Pick(std::size(kReplies))];
    server_.SendUnitMessage(*vehicle.track, DriverText(text, vehicle.fix));
    if (!sentTo) return;
    const UnitFix place = FixAtDegrees(0, sentTo->latitude, sentTo->longitude, 0, 0);
    Divert(vehicle, roads_.NearestCrossing({place.latitude, place.longitude}));
}

// A vehicle that is under way turns off at its next crossing.
void Fleet::Divert(Vehicle& vehicle, size_t destination) {
    if (vehicle.way.empty()) return SetOut(vehicle, destination);
    const auto last = std::ranges::find_if(
        vehicle.way, [&](const Leg& leg) { return std::ranges::count(roads_.Crossings(), leg.to) > 0; });
    const std::vector<Leg> rest = roads_.Way(roads_.NearestCrossing(last->to), destination);
    vehicle.way.erase(last + 1, vehicle.way.end());
    vehicle.way.insert(vehicle.way.end(), rest.begin(), rest.end());
    vehicle.destination = destination;
}

void Fleet::SetDoors(Vehicle& vehicle, bool open) {
    constexpr char kChangedInputs[] = {0, kDoorsInput};
    if (std::exchange(vehicle.doorsOpen, open) != open)
        Report(vehicle, kInputsClass, open ? kDoorsInput : 0, {kChangedInputs, sizeof kChangedInputs});
}

void Fleet::SetOut(Vehicle& vehicle, size_t destination) {
    vehicle.way = roads_.Way(vehicle.destination, destination);
    if (vehicle.way.empty()) return;
    vehicle.destination = destination;
    vehicle.metresIntoLeg = 0;
    vehicle.pace = Pick(10) == 0 ? kHurriedPace : 0.8 + Pick(25) / 100.0;
    SetDoors(vehicle, false);
}

void Fleet::Drive(Vehicle& vehicle) {
    constexpr double kMostChange = 9;  // km/h in a second
    const double limit = vehicle.way.front().speedLimit;
    const double speed =
        std::clamp(limit * vehicle.pace, vehicle.fix.speed - kMostChange, vehicle.fix.speed + kMostChange);
    vehicle.metresIntoLeg += speed / 3.6;
    while (!vehicle.way.empty() && vehicle.metresIntoLeg >= vehicle.way.front().metres) {
        vehicle.metresIntoLeg -= vehicle.way.front().metres;
        vehicle.way.erase(vehicle.way.begin());
    }

    if (vehicle.way.empty()) {
        PlaceAt(vehicle.fix, roads_.Crossings()[vehicle.destination]);
        vehicle.fix.speed = 0;
        vehicle.haltEnd = now_ + 10 + Pick(30);
    } else {
        const Leg& leg = vehicle.way.front();
        PlaceAt(vehicle.fix, PointOnLeg(leg, vehicle.metresIntoLeg));
        vehicle.fix.speed = static_cast<uint8_t>(speed);
        vehicle.fix.heading = HeadingOfLeg(leg);
    }

    const bool speeding = vehicle.pace == kHurriedPace && vehicle.fix.speed >= kSpeedingFrom;
    if (speeding != vehicle.speeding) Report(vehicle, 0, speeding ? kSpeeding : kEndOfSpeeding);
    vehicle.speeding = speeding;
    if (vehicle.way.empty()) SetDoors(vehicle, Pick(kHaltsPerDelivery) == 0);
}

void Fleet::Report(Vehicle& vehicle, uint8_t eventClass, uint8_t code, std::string_view data) {
    if (vehicle.track->unit.fix.time != now_) server_.MoveTrack(*vehicle.track, vehicle.fix);
    server_.SendEvent(*vehicle.track, UnitEventReport(eventClass, code, data, vehicle.fix));
}
