// Drives an organisation's vehicles through a town: from errand to errand inside their areas, with a halt at each.
// Their units report positions, doors and speeding; their drivers answer texts and go where they are sent.
#pragma once

#include <random>
#include <vector>

#include "samples/standin/bus_service.h"
#include "samples/standin/roads.h"
#include "samples/standin/server.h"

class Fleet {
public:
    // The vehicles set out at `start` (seconds since 1970). Those that are not on line stand where they are.
    Fleet(StandInServer& server, const Town& town, uint32_t start);
    ~Fleet();

    // Lets the seconds pass up to this one.
    void DriveUntil(uint32_t time);

    const BusService& Buses() const { return buses_; }

private:
    struct Vehicle {
        StandInTrack* track = nullptr;
        std::vector<size_t> errands = {};  // the crossings of its area
        size_t destination = 0;
        std::vector<Leg> way = {};  // what is left of it; empty during a halt
        double metresIntoLeg = 0;
        double pace = 1;  // of the speed limit
        bool speeding = false;
        bool doorsOpen = false;
        uint32_t haltEnd = 0;
        uint32_t replyTime = 0;                      // 0: no text waits for the driver's reply
        const StandInDestination* sentTo = nullptr;  // by that text
        UnitFix fix = {};
    };

    size_t Pick(size_t count);
    void SetOut(Vehicle& vehicle, size_t destination);
    void Divert(Vehicle& vehicle, size_t destination);
    void Reply(Vehicle& vehicle);
    void SetDoors(Vehicle& vehicle, bool open);
    void Drive(Vehicle& vehicle);
    void ReportAsLorry(Vehicle& vehicle, bool wasDriving);
    void Step(Vehicle& vehicle, size_t number);
    void Report(Vehicle& vehicle, uint8_t eventClass, uint8_t code, std::string_view data = "");

    StandInServer& server_;
    RoadNet roads_;
    BusService buses_;
    std::vector<Vehicle> vehicles_;
    uint32_t now_;
    std::minstd_rand random_;
};
