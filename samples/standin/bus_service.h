// The bus line of an organisation: its two routes along the streets, its timetable, and the buses that keep to it.
// They set out at even intervals all day, and each is as late as the organisation says.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "routes/route_file.h"
#include "samples/standin/organisation.h"
#include "samples/standin/roads.h"
#include "samples/standin/server.h"
#include "samples/standin/unit_answers.h"

class BusService {
public:
    BusService(StandInServer& server, const RoadNet& roads);

    // Puts the line file and the routes into the folder, unless they are there.
    bool InstallLine(const std::string& folder) const;
    // For the server's "schedules.txt": a line with the runs of each direction.
    std::vector<std::string> Timetable() const;

    // Where the vehicle is at this second, whose reports about its route it also sends. Nothing for any but the line's
    // buses. To be called for every second.
    std::optional<UnitFix> Drive(StandInTrack& track, uint32_t time);

private:
    // Of one run, by its second.
    struct Direction {
        Route route;
        std::vector<UnitFix> fixes;
    };

    Direction Plan(const RoadNet& roads, const std::string& name, const std::vector<StandInStop>& stops) const;
    int FirstDeparture(size_t bus) const;

    StandInServer& server_;
    const StandInBusLine& line_;
    std::vector<Direction> directions_;
    size_t clients_ = 0;
    uint32_t retellTime_ = 0;
};
