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

    ProgramWithServer program;
};
