// The bus lines of the organisation with their stops and next departures, as everybody may read them.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "model/line_names.h"
#include "model/track_types.h"

// LineStopRecord::flags
inline constexpr uint8_t kAnnouncedStop = 1;         // to its sign and to the clients
inline constexpr uint8_t kNamedInDiagram = 2;        // chosen in the list of stops
inline constexpr uint8_t kSecondDirectionStop = 16;  // of a line that runs one way

// In place of the minutes until a bus arrives.
inline constexpr int kNoBusExpected = 8888, kNoDepartureScheduled = 9999, kNoFollowingBus = 10000;

struct LineStopRecord {
    std::string number;  // by which signs and clients know the stop; may be empty
    std::string name;
    double distance = 0;  // metres from the start of the route
    double share = 0;     // the same in per cent of its length
    int32_t latitude = 0;
    int32_t longitude = 0;
    uint8_t flags = 0;
    bool diagramStop = false;
    StopTimes defaultTimes;  // of the route file
    StopTimes times;         // as the schedule has changed them
    int nextArrival = kNoBusExpected;
    int followingArrival = kNoFollowingBus;
    int nextBus = -1;  // tracks
    int followingBus = -1;
};

// In place of the time of a departure.
inline constexpr int64_t kNoSchedule = 0, kNoFurtherRun = -1;  // for today

struct LineDeparture {
    int64_t time = 0;  // universal
    std::string vehicle;
};

struct LineDirection {
    std::vector<LineStopRecord> stops;
    std::string alias;  // what drivers and units call it
    int namedDiagramStops = 0;
    int32_t plannedSeconds = 0;
    std::vector<LineDeparture> departures;  // by time: those to come, and behind their time those that are awaited
    int64_t nextDeparture = kNoSchedule;    // for the boards; universal time
    int64_t followingDeparture = kNoSchedule;
    std::string nextVehicle;
    std::string scheduleVersion;  // that the departures were read from
};

struct BusLineRecord {
    LineDirection& Direction(int direction) { return directions[direction == kReturn]; }
    const LineDirection& Direction(int direction) const { return directions[direction == kReturn]; }
    std::string NameOf(int direction) const { return direction == kReturn ? ReturnLineName(name) : name; }

    std::string name;  // of the forward direction
    std::string text3, text5, text6;
    std::string shortLabel;   // the end of the name, '-', the cluster's name
    std::string title;        // for the screen
    std::string displayName;  // the same in display order, for signs and clients
    bool ivrException = false;
    std::array<LineDirection, 2> directions;
};

// Replaced whole by each load: keep no reference into it across a call that may reach a plug-in or show a window.
inline std::vector<BusLineRecord> gBusLines;
inline bool gBusLineSetupDone = false;

// The operator is one of those who keep the route logs, and there are lines.
bool WatchesBusLines();

// The index of the line with this name in either direction, or of the first line whose number a name of three
// characters is; -1 when there is none.
int FindBusLineByName(std::string_view name);

// The direction that the name stands for; null when it is no bus line.
LineDirection* FindLineDirection(std::string_view name);

// Of two indexes, by name and then by display name; answers like strcmp.
int CompareLinesByName(int a, int b);

// The names of all directions of all lines.
std::vector<std::string> AllRouteNames();
