// A dispatcher at whose desk alarms arrive by every road, and what he sees, hears and finds on file of each.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/support/bus_lines.h"
#include "tests/support/unit.h"

enum class Road {
    Line,       // the unit of the own vehicle, on a serial line
    Gateway,    // a message of a vehicle's unit through the gateway
    Event,      // the same as the gateway's packet for events
    Colleague,  // a text of another operator about a vehicle; its first byte is its kind
    Notice,     // one to this operator
};

// Within the region "Yard", where no vehicle is at first.
inline GeoPoint InYard() {
    return North(9000);
}

// What an alarm leaves.
enum Trace : uint8_t { kSeen = 1, kHeard = 2, kFiled = 4 };

class AlarmDesk {
public:
    AlarmDesk();  // "dana" has logged in

    // And starts the own vehicle.
    void LogIn(const std::string& user);

    // The desk is to be found again as it is now.
    void TakeStock();
    // Every option is as it was, and no vehicle has moved.
    void PutBack();
    // And no window is open.
    void ClearUp();

    // Gives the message its time and, unless it has one, its place. %s in a text is the vehicle. Returns when all that
    // follows from it has happened.
    void Raise(Road road, const std::string& vehicle, std::string message);
    const std::string& Sender(Road road) const { return road == Road::Line ? ownVehicle : vehicle; }

    // Seen is what a window in front says for longer than a moment.
    int TracesOf(const std::string& vehicle, const std::string& words) const;
    // The windows that have opened since the desk was cleared up, from the top down.
    std::vector<HWND> NewWindows() const;

    StandInUnit unit;
    ProgramWithServer program;
    std::string vehicle = "Car1", ownVehicle;  // as the operator knows them
    HWND cover{};                              // what lies below this window is not seen

private:
    void Deliver(const std::string& packet);

    std::vector<HWND> furniture_;
    std::function<void()> restore_;
    uint32_t clock_ = 0;
};
