// The day's schedule of a route, "<route>.sch": the date, then a line for each run.
//
//     12/31/24
//     Bus 1-07:00-07:30-1;:1;0;30;2;120;20;[a remark
//
// That is the vehicle, the start, the end, the direction, and after a ':' for each stop its number from 1, the seconds
// to it and the seconds at it. "***<trip>-<run>" names a trip, in the vehicle's place or behind the direction.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/track_types.h"
#include "routes/local_clock.h"

inline constexpr char kScheduleExtension[] = ".sch";
inline constexpr char kUnitScheduleExtension[] = ".schAfc";  // the runs that the vehicles chose themselves
inline constexpr char kTripExtension[] = ".trp";

struct ScheduledRun {
    bool IsTripEntry() const { return vehicle.starts_with("***"); }
    // In local clock seconds. Runs before 04:00 are those of this night, or by day of the coming one.
    int64_t Start() const;
    int64_t End() const;
    bool IsOver() const;

    int64_t day = 0;  // the midnight from which its times count
    std::string vehicle;
    int startMinute = 0;  // of the day
    int endMinute = 0;
    int direction = 0;
    std::string rest;  // without the remark
    std::string text;  // the whole line
};

// The vehicle is called as the program knows it, whatever letter case or former name the line has.
std::optional<ScheduledRun> ParseScheduledRun(const std::string& line, int64_t day = ScheduleDay());
void FollowRenamedBus(int track, const std::string& oldName);

// The day's runs of a line's direction, by time; nothing when it has no schedule. The return runs have a file of their
// own, or stand among the forward ones; an old file of their own does not hide these.
std::optional<std::vector<ScheduledRun>> RunsOfRoute(std::string_view route,
                                                     const char* extension = kScheduleExtension);

// Changes when RunsOfRoute would give other runs: with the file, the day and the time zone.
std::string ScheduleVersion(std::string_view route);

// Those of one vehicle.
std::vector<ScheduledRun> RunsOfVehicle(int track, std::string_view route);

// The vehicle's run that starts at this hour and minute.
std::optional<ScheduledRun> FindRunAt(int track, std::string_view route, int64_t localTime);

struct StopRule {
    // The times with each value that is not negative replaced.
    StopTimes AppliedTo(StopTimes times) const;
    bool SaysNothing() const { return travel < 1 && dwell < 1; }

    int stop = 0;
    int travel = 0;
    int dwell = 0;
};
std::vector<StopRule> ParseStopRules(std::string_view rest);

struct TripNumbers {
    uint32_t trip = 0;
    uint32_t run = 0;
};
std::optional<TripNumbers> ParseTripNumbers(std::string_view text);

// Whether the text names a trip that "<route>.trp" lists.
bool FindTripInTrpFile(std::string_view text, std::string_view route);

// Replaces the file by today's date and these lines. False when that failed; the operator has been told.
bool WriteSchedule(std::string_view route, std::vector<std::string> lines, const char* extension = kScheduleExtension);

// Enter a vehicle's run, unless it is there, in the schedule, in the vehicles' own, and in the list of acknowledged
// selections. A file of another day is begun anew.
void WriteTodaySchedule(int track, std::string_view route, int64_t localTime);
void WriteScheduleAfc(int track, std::string_view route, int64_t localTime);
void WriteScheduleAck(int track, std::string_view route, int64_t localTime);
