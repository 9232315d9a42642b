// The whole program together with a stand-in gateway server, in one thread.
//
//     LoggedInProgram program;
//     program.server.MoveTrack(program.Vehicle("Car1"), {CurrentUnixTime(), lat, lon});
//     ASSERT_TRUE(TickUntil([] { return ...; }));
#pragma once

#include <string>
#include <vector>

#include "samples/standin/server.h"
#include "tests/support/program.h"

// "Acme" with the users "dana" (administrator, level 3) and "omer" (level 1), both with the password "secret".
// "Car1", "Car2" (territory North, type Car) and "Truck1" (South, Truck) are on line and stand near the map's centre.
StandInOrganisation SmallOrganisation();

// Nobody is logged in yet. The server has the territories, the truck types, the sample's button layouts and the default
// settings. It works whenever the program handles messages; what a test makes it send leaves at the next tick.
class ProgramWithServer : public RunningProgram {
public:
    explicit ProgramWithServer(StandInOrganisation organisation = SmallOrganisation(),
                               const ProgramOptions& options = {});
    ~ProgramWithServer();

    // Starts a log-in without the dialog.
    void BeginLogIn(const std::string& user = "dana");
    // The same, and ticks until all files have arrived. False when they do not.
    bool LogIn(const std::string& user = "dana");

    StandInTrack& Vehicle(const std::string& name);
    // Where the server keeps a file of the organisation, or a user's own.
    std::string ServerFile(const std::string& name, const std::string& user = "");
    // The packets of one type that the server has got, whole. Setting `server.intercept` ends this recording.
    std::vector<std::string> Received(PacketType type) const;

    StandInServer server;

private:
    std::vector<std::string> received_;
};

// Logged in as "dana", with all tracks listed.
class LoggedInProgram : public ProgramWithServer {
public:
    explicit LoggedInProgram(StandInOrganisation organisation = SmallOrganisation(),
                             const ProgramOptions& options = {});
};

// Logged in, and no file is on its way.
bool IsLoginComplete();
