// A bus company for tests. Its line runs 4 km north from the middle of the map and back, with a stop every kilometre:
// two minutes from one to the next, and half a minute at each.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/geo/projection.h"
#include "model/operator.h"
#include "model/unit_message.h"
#include "routes/exchange/route_messages.h"
#include "routes/route_file.h"
#include "samples/standin/organisation.h"
#include "tests/support/gateway.h"
#include "tests/support/program.h"

inline constexpr char kOutward[] = "01201000", kHomeward[] = "01202000";

// Of 31 December 2024, by this computer's clock.
uint32_t At(int hour, int minute, int second = 0);
// The same in local clock seconds, by which routes are selected.
uint32_t ClockAt(int hour, int minute, int second = 0);

// So many metres north and east of the middle of the map.
GeoPoint North(double metres, double east = 0);

// A point every 200 metres. The stops are numbered from 101, those of a return from 201; the third has a sign.
Route StraightRoute(const std::string& name);

// Writes both routes and adds the line to "buslines.lin".
void WriteBusLine(const std::string& name = kOutward, const std::string& title = "Harbour line");

// The small organisation with "Bus-1" and "Bus-2" too; "dana" has this level.
StandInOrganisation BusCompany(int level);

// Logged in at 06:50, with the line above and whatever the test has written before.
class BusProgram : public ProgramWithServer {
public:
    explicit BusProgram(int level = kServerLevel, const ProgramOptions& options = {}, uint32_t switches = 0);

    // Lets the seconds pass, with a tick in each.
    void Wait(int seconds);
    void WaitUntil(uint32_t time);

    // What a unit reports; each has been handled on return.
    void Report(const std::string& bus, UnitMessageView message);
    void Move(const std::string& bus, GeoPoint place);
    void Event(const std::string& bus, uint8_t code, const std::string& route);
    void StartAndDrive(const std::string& bus, const std::string& route, GeoPoint place);

    // Whether a text or a command with these words has reached the server.
    bool ServerHeard(const std::string& words);

    // The messages that have reached the units.
    std::vector<std::string> Commands(uint8_t type) const;
    bool UnitHeard(const std::string& words) const;
    std::vector<std::string> commands;

private:
    void Settle();
};

// The long answer "selected".
UnitMessage SelectionAnswer(const RouteSelection& selection, uint32_t heldSerial);

// The whole of a text file; empty when there is none.
std::string FileText(const std::string& path);
