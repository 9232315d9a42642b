#include "tests/support/order_watch.h"

#include <gtest/gtest.h>

OrderWatch::OrderWatch(StandInServer& server) : server_(server), obey_(server.onUnitMessage) {
    server_.onUnitMessage = [this](StandInTrack& track, std::string_view message) {
        Check(track, message);
        if (obey_) obey_(track, message);
    };
}

OrderWatch::~OrderWatch() {
    server_.onUnitMessage = obey_;
}

void OrderWatch::NoteOrder(const std::string& words, const std::string& vehicle) {
    orders_[words] = server_.FindTrack(vehicle);
}

void OrderWatch::Check(const StandInTrack& track, std::string_view message) const {
    for (const auto& [words, vehicle] : orders_)
        if (message.find(words) != message.npos) {
            EXPECT_EQ(vehicle, &track) << '"' << words << "\" went to " << track.name;
        }
}
