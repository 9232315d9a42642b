// A second dispatcher at the stand-in server, with a program of its own that does what it is told. It is the test
// "SecondStation" in another process, and knows the steps of tests/gateway/two_stations_test.cpp.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "gateway/login.h"
#include "samples/standin/server.h"

// Handles messages until the condition holds. Time passes faster than outside, for both stations alike.
bool WaitFor(const std::function<bool()>& condition);

class OtherStation {
public:
    explicit OtherStation(const GatewayIdentity& login);
    OtherStation(const OtherStation&) = delete;
    ~OtherStation();

    void Tell(const std::string& step);
    // To the last step that has none yet: while one waits for an answer, a dialog may open and ask for more.
    std::string Answer();
    std::string Ask(const std::string& step);

private:
    void Listen();

    int process_ = 0;
    int steps_ = -1, answers_ = -1;
    size_t told_ = 0;
    std::vector<size_t> unanswered_;      // by their numbers
    std::vector<std::string> lines_{""};  // the answers to all steps; the last is not complete
};

// In that other process; nothing in any other.
std::optional<GatewayIdentity> LoginOfThisStation();

// The vehicles as this station knows them: their units, names and places, their outputs once they have been reported,
// and, while their window is open, the engine locks. It follows no more than the name of an inactive one.
std::string KnownVehicles();
// What the server knows otherwise; empty when they agree.
std::string WrongVehicles(const std::string& known, StandInServer& server);

// The vehicle is meant by its unit, since each station may know it by another name for a moment.
void RenameVehicle(int which, const std::string& name);
// Switches the first three outputs, and locks or releases the engine, whose window is open from now on.
void OrderVehicle(int which, int outputs);

// Once a vehicle has sent an emergency of that time: whether it "is shown" here, is "unwanted" by the organisation or
// could not come because the operator is "logged out". Else it "is missing".
std::string FateOfAlarm(const std::string& vehicle, uint32_t time);
