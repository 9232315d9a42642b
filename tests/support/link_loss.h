// A logged-in operator whose link breaks, and returns by itself.
#pragma once

#include <gtest/gtest.h>

#include <utility>

#include "model/login_state.h"
#include "tests/support/gateway.h"

class LinkLoss : public testing::Test {
protected:
    explicit LinkLoss(StandInOrganisation organisation = SmallOrganisation()) : program(std::move(organisation)) {
        EXPECT_TRUE(program.LogIn());
    }

    void Lose() {
        program.server.DropClients();
        ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    }

    void ComeBack() {
        RunFor(30000, 500);
        ASSERT_TRUE(TickUntil(IsLoginComplete));
        RunTicks();
    }

    // The server announces another vehicle in its place.
    void Replace(const char* sold, const char* next) {
        StandInTrack& vehicle = program.Vehicle(sold);
        vehicle.name = next;
        vehicle.unitNumber = 0;
    }

    ProgramWithServer program;
};
