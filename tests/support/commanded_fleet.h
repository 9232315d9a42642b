// The logged-in program with three stand-in units, and what they are sent.
#pragma once

#include <gtest/gtest.h>

#include "tests/support/gateway.h"

class CommandedFleet : public testing::Test {
protected:
    using Texts = std::vector<std::string>;

    CommandedFleet();

    // As if the unit had answered the operator; the words are those of AssembleMessage.
    void Report(int track, int type, const std::string& words, const std::string& identifier = "");
    // What the units have been sent since the last call, once everything is through, and to whom.
    Texts TakeSent();

    static void AcceptAirTime();
    // The operator chooses all units in that picker and presses OK; it is cancelled unless they all acknowledge.
    void PickAll(const char* picker, bool warns, bool closesByItself);

    LoggedInProgram program;
    const int car, otherCar;
    Texts receivers;

private:
    Texts sent_, sentTo_;
};
