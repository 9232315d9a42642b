// A vehicle's unit, or any other device, at the far end of a pseudo-terminal.
//
//     StandInUnit unit;  // before the program, which reads "ports" and "comports" at its start
//     RunningProgram program;
//     const int track = StartOwnVehicle(unit);
//     unit.Send(UnitEventReport(...));
//     RunTicks();
#pragma once

#include <string>
#include <vector>

#include "samples/standin/unit_answers.h"
#include "unitcomm/messages/frame_codec.h"
#include "unitcomm/ports/port_table.h"

// Enters itself and its kind of device in the files "comports" and "ports".
class SerialDevice {
public:
    SerialDevice(int port, DeviceCode code);
    SerialDevice(const SerialDevice&) = delete;
    ~SerialDevice();

    void SendRaw(std::string_view bytes);
    // What the program has written since the last call.
    std::string ReadRaw();
    uint32_t BaudRate() const;
    void SetCarrier(bool raised);
    void Unplug();

private:
    int master_;
    std::string link_;
    int line_;  // held open, or the terminal would hang up whenever the program closes it
};

class StandInUnit : public SerialDevice {
public:
    explicit StandInUnit(int port = 0, DeviceCode code = kDeviceUnitLine) : SerialDevice(port, code) {}

    void Send(UnitMessageView message) { SendRaw(EncodeUnitFrame(message)); }
    void MoveTo(const UnitFix& fix);

    // Takes the commands that have come and answers them as a unit does.
    void Serve();
    // Lets so much of the program's time pass, serving after every tick.
    void Run(int milliseconds = 200);

    // How many of the commands had this type.
    int Count(uint8_t type) const;

    UnitState state;
    bool silent = false;
    bool reportsEverySecond = false;
    std::vector<std::string> commands;

private:
    FrameDecoder decoder_;
};

// Starts the own vehicle from its window, as the operator does, and lets the unit say hello. Returns the track.
int StartOwnVehicle(StandInUnit& unit);

// The bytes of a text like "FF 64 FE".
std::string HexBytes(const std::string& text);

// The text of the passing note at the top of the map, which is then closed; empty when there is none.
std::string TakeNote();
