// Plays the units and the second dispatcher, and compares what all know.
#include "tests/support/witness.h"

#include <gtest/gtest.h>

#include <utility>

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "model/unit_message.h"
#include "model/unit_message_types.h"
#include "platform/clock.h"
#include "tests/support/windows.h"
#include "unitcomm/messages/outputs.h"

namespace {

constexpr uint32_t kClockSeconds = 10, kPauseSeconds = 1800, kLongestOrderSeconds = 900;

void ExpectNoOldOrders() {
    constexpr uint32_t kLongestWaitMs = 20 * 60'000;
    for (int track = 0; track < gTrackCount; ++track)
        for (const UnitMessageNode& order : gTrackActivity[track].messageQueue)
            EXPECT_LT(GetTickCount() - order.givenAt, kLongestWaitMs)
                << gTracks[track].name << " is still to get type " << int(order.message[0]);
}

}  // namespace

Witness::Witness(ProgramWithServer& program, int seed)
    : program_(program),
      random_(seed),
      obey_(program.server.onUnitMessage),
      other_({"127.0.0.1", program.server.Port(), program.server.Organisation().name, "omer", "secret"}) {
    program.server.onUnitMessage = [this](StandInTrack& vehicle, std::string_view message) {
        if (obey_) obey_(vehicle, message);
        if (vehicle.silent || random_() % 8 == 0) late_.push_back({vehicle, std::string(message)});
    };
    program.server.intercept = [this](std::string_view packet) {
        return TypeOfPacket(packet) == PacketType::UnitMessage &&
               outOfReach_.contains(program_.server.FindTrack(PacketBody(packet).Text(kNameField)));
    };
}

Witness::~Witness() {
    program_.server.onUnitMessage = obey_;
    program_.server.intercept = nullptr;
}

void Witness::RaiseAlarm(StandInTrack& vehicle) {
    const UnitFix& fix = vehicle.unit.fix;
    const uint32_t time = CurrentUnixTime();
    const std::string name = vehicle.name;
    const bool isWatched = !other_.Ask("vehicles").empty();  // and not still logging in
    ByteWriter alarm{BlankUnitMessage(kEmergencyType)};
    alarm.U32(time).Zeros(4).U32(fix.latitude).U32(fix.longitude);
    program_.server.SendUnitMessage(vehicle, AsText(alarm.bytes));
    const std::string here = FateOfAlarm(name, time),
                      there = isWatched ? other_.Ask(Format("alarm %d %s", time, name)) : "";
    EXPECT_TRUE(here != "is missing" && there != "is missing")
        << "An alarm of " << name << " " << here << " here and " << there << " there";
}

// Else each side takes the other for silent.
void Witness::KeepClocksTogether() {
    if (CurrentUnixTime() - lastTold_ < kClockSeconds) return;
    lastTold_ = CurrentUnixTime();
    other_.Ask(Format("clock %d", lastTold_));
}

void Witness::ChangeUnits() {
    KeepClocksTogether();
    auto& vehicles = program_.server.Organisation().tracks;
    StandInTrack& vehicle = vehicles[random_() % vehicles.size()];
    vehicle.silent = random_() % 3 == 0;
    if (random_() % 4 == 0) ExchangeUnit(vehicle);
    if (random_() % 4 == 0) DriveOutOfReach(vehicle);
    ComeBackIntoReach();
    ObeyLateOrders();
}

// For one with more or fewer inputs and outputs. It stays wired to the engine, and reports itself.
void Witness::ExchangeUnit(StandInTrack& vehicle) {
    UnitState& unit = vehicle.unit;
    unit.settings = {};
    unit.settings.model = random_() % std::size(kOutputModels);
    unit.outputs &= kOutputModels[unit.settings.model].Mask();
    ReportState(vehicle);
}

void Witness::ReportState(const StandInTrack& vehicle) {
    for (const uint8_t type : {kOutputsType, kInputStatusType})
        program_.server.SendUnitMessage(vehicle, UnitAnswer(AsText(BlankUnitMessage(type)), vehicle.unit));
}

void Witness::DriveOutOfReach(StandInTrack& vehicle) {
    if (vehicle.linkState != kLinkOnLine) return;
    outOfReach_[&vehicle] = CurrentUnixTime() + 60 + random_() % 600;
    program_.server.SetLinkState(vehicle, 1 + random_() % 4);  // it may not have noticed
}

void Witness::ComeBackIntoReach() {
    std::erase_if(outOfReach_, [this](const auto& absence) {
        const bool isOver = CurrentUnixTime() >= absence.second;
        if (isOver) program_.server.SetLinkState(*absence.first, kLinkOnLine);
        return isOver;
    });
}

// Once more, for all that are repeated.
void Witness::ObeyLateOrders() {
    for (const auto& [vehicle, message] : std::exchange(late_, {}))
        if (const std::string answer = ObeyCommand(message, vehicle.unit); !answer.empty())
            program_.server.SendUnitMessage(vehicle, answer);
}

// By the clock of the programs, for a busy machine leaves them little of any other time.
void Witness::LetTimePass() {
    RunFor(kClockSeconds * 1000, kClockSeconds * 1000);
    KeepClocksTogether();
    ComeBackIntoReach();
}

void Witness::CompareNotes() {
    constexpr const char* kNames[] = {"Night bus", "night bus", "NIGHT BUS", "Taxi 1", "taxi 1"};
    StandInServer& server = program_.server;
    server.Organisation().users = users_;
    for (uint32_t seconds = 0; seconds < kPauseSeconds; seconds += kClockSeconds) LetTimePass();
    if (other_.Ask("vehicles").empty()) other_.Ask("log-in");
    const auto rename = [&](const auto& give) { give(int(random_() % 5), kNames[random_() % std::size(kNames)]); };
    rename([&](int which, const char* name) { other_.Tell(Format("rename %d %s", which, name)); });
    if (gGatewayLoggedIn) rename(RenameVehicle);
    other_.Answer();
    other_.Tell(Format("order %d %d", int(random_() % 2), int(random_() % 8)));
    if (gGatewayLoggedIn) OrderVehicle(random_() % 2, random_() % 8);
    other_.Answer();

    if (gGatewayLoggedIn) ExpectNoOldOrders();

    std::string here, there;
    const uint32_t end = CurrentUnixTime() + kLongestOrderSeconds;
    do {
        for (StandInTrack& vehicle : server.Organisation().tracks) {
            UnitFix fix = vehicle.unit.fix;
            fix.time = CurrentUnixTime();
            fix.latitude += 10;
            server.MoveTrack(vehicle, fix);
            ReportState(vehicle);  // whoever was logged out has not heard what the other has switched
        }
        LetTimePass();
        ObeyLateOrders();
        here = gGatewayLoggedIn ? WrongVehicles(KnownVehicles(), server) : "";
        there = WrongVehicles(other_.Ask("vehicles"), server);
    } while (here + there != "" && CurrentUnixTime() < end);
    EXPECT_EQ(here + there, "") << "here\n" << here << "there\n" << there;
}
