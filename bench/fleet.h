// A large organisation in the sample town, for the benchmarks that go through the gateway.
#pragma once

#include <string>

#include "bench/figure.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"

// Widths of the map in metres at which all of 10,000 vehicles are in view, or some 200.
constexpr int kAllInView = 4800, kSomeInView = 400;

std::string FleetName(int number);

// The vehicles stand in rows from west to east.
constexpr int kFleetRow = 100;
GeoPoint PlaceInRow(int row, int number);

// The program with the town's map, not logged in yet. Its server has vehicles in rows of a hundred, and a thousand
// alert regions between the rows: every fix is checked against them, but none raises an alarm.
class ProgramWithFleet : public ProgramWithServer {
public:
    ProgramWithFleet(int size, int mapWidth = kAllInView);

    // Puts every vehicle so far to the north and to the east of its place.
    void Displace(int metres);

    // Eight areas that cover much of the fleet: many a fix takes a vehicle into a column or out of it.
    void AddAreas();

    // Has the server send fixes of one vehicle after the other, to and fro along its row, until it has sent so many.
    void DriveUpTo(int fixes);

private:
    int fixesSent_ = 0;
};

// The name of its figure, which stands below that of the work.
constexpr char kLongestTickGap[] = "    longest time between two ticks meanwhile";

// The longest time between two ticks since it was made.
class TickGaps {
public:
    TickGaps();
    ~TickGaps();
    double LongestMilliseconds() const { return longest_; }

private:
    const std::function<void()> before_ = gBeforeTick;
    Stopwatch sinceTick_;
    double longest_ = 0;
};

// Takes what has arrived for the client and keeps only the number of its lines.
int CountAndDropLines(DbClient& client);
