// A second dispatcher at the same server, with a program of his own. Whatever the first one does, both of them and the
// server know the vehicles by the same names and places, and neither misses an alarm.
#pragma once

#include <map>
#include <random>
#include <vector>

#include "tests/support/gateway.h"
#include "tests/support/other_station.h"

class Witness {
public:
    Witness(ProgramWithServer& program, int seed);
    ~Witness();

    // At any moment, also while a dialog is open.
    void RaiseAlarm(StandInTrack& vehicle);
    // Some fall silent, some answer late or twice, some are out of reach for minutes, and a workshop exchanges some.
    void ChangeUnits();

    // Between two things that the first one does: half an hour goes by, both rename a vehicle and switch outputs, and
    // all is compared. By then no older order waits.
    void CompareNotes();

private:
    struct LateOrder {
        StandInTrack& vehicle;
        std::string message;
    };

    void KeepClocksTogether();
    void LetTimePass();
    void ExchangeUnit(StandInTrack& vehicle);
    void ReportState(const StandInTrack& vehicle);
    void DriveOutOfReach(StandInTrack& vehicle);
    void ComeBackIntoReach();
    void ObeyLateOrders();

    ProgramWithServer& program_;
    const std::vector<StandInUser> users_ = program_.server.Organisation().users;  // the first may change them
    std::mt19937 random_;
    const std::function<void(StandInTrack&, std::string_view)> obey_;
    std::vector<LateOrder> late_;
    std::map<StandInTrack*, uint32_t> outOfReach_;  // until when
    OtherStation other_;
    uint32_t lastTold_ = 0;
};
