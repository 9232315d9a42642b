// The bytes on the wire, written out by hand: the stand-in server shares the program's packet code and would share its
// mistakes.
#include <gtest/gtest.h>

#include "gateway/server_files.h"
#include "gateway/services.h"
#include "gateway/session.h"
#include "mapobjects/places/overlays.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "shell/main_window/commands.h"
#include "tests/support/program.h"
#include "tracks/replay/server_history.h"

namespace {

using namespace std::string_literals;

// So many bytes, zero but for the pieces at their offsets.
std::string Bytes(size_t size, std::initializer_list<std::pair<size_t, std::string>> pieces) {
    std::string bytes(size, '\0');
    for (const auto& [offset, piece] : pieces) bytes.replace(offset, piece.size(), piece);
    return bytes;
}

std::string Fixed(char type, size_t size, std::initializer_list<std::pair<size_t, std::string>> pieces = {}) {
    return Bytes(size, pieces).replace(0, 1, 1, type);
}

std::string Sized(char type, size_t size, std::initializer_list<std::pair<size_t, std::string>> pieces) {
    return Fixed(type, size, pieces).replace(2, 1, 1, char(size));
}

class GatewayWire : public testing::Test {
protected:
    void SetUp() override {
        const SOCKET listener = OpenTcpListener({kLoopbackAddress, 0});
        BeginLogin({"127.0.0.1", LocalSocketAddress(listener).port, "Acme", "dana", "secret"}, [](auto, auto) {});
        ASSERT_TRUE(TickUntil([&] { return server_ >= 0 || (server_ = AcceptConnection(listener)) >= 0; }));
        closesocket(listener);
    }
    void TearDown() override { closesocket(server_); }

    void Send(const std::string& bytes) {
        SendOnSocket(server_, bytes);
        RunTicks(2);
    }

    bool Arrives(const std::string& packet) {
        return TickUntil([&] {
            char buffer[4096];
            received_.append(buffer, std::max(ReceiveFromSocket(server_, buffer, sizeof buffer), 0));
            return received_.find(packet) != std::string::npos;
        });
    }

    RunningProgram program_;
    SOCKET server_ = INVALID_SOCKET;
    std::string received_;
};

TEST_F(GatewayWire, EveryFieldStandsAtItsOffset) {
    ASSERT_TRUE(Arrives(Sized(1, 57, {{6, "Acme"}, {26, "dana"}, {43, "secret"}})));
    SendGatewayCommand("too early");
    Send(Sized(2, 17, {{7, "\2\1"}, {11, "\1"}, {12, "\0\x08"s}}));
    EXPECT_TRUE(gUserLevel == 258 && gUserIsAdmin && gHideAreaInLocation && !gOrgRelayMode);

    const std::string setup = Fixed(3, 34, {{2, "Car"}, {19, "\1\2\3"}, {23, "\4\5"}, {28, "\6"}, {32, "\2\3"}});
    Send(setup + Fixed(5, 68, {{2, "Car"}, {19, "Vid"}, {29, "\7"}, {33, "host"}}) + Fixed(6, 2) +
         Fixed(4, 37, {{2, "Car"}, {19, "\1\1"}, {23, "\2\1"}, {27, "\3\1"}, {31, "\x32\x2D\xFF\xFF\xFF\xFF"}}));
    ASSERT_EQ(gTrackCount, 1);
    const TrackRecord car = gTracks[0];
    EXPECT_EQ(std::tuple(car.color, car.symbol, car.truckTypeId, car.territoryId), std::tuple(0x030201u, 4, 5u, 6u));
    EXPECT_EQ(std::tuple(car.linkType, car.unitId, car.unitNumber, car.address), std::tuple('V', "id", 7u, "host"));
    const TrackActivity& activity = gTrackActivity[0];
    EXPECT_EQ(std::tuple(activity.linkState, activity.gatewayFlags, activity.heading), std::tuple(2, 2, 45));
    EXPECT_EQ(activity.CurrentFix(), (PositionFix{259, 257, 258}));

    ASSERT_TRUE(Arrives(Sized(49, 18, {{6, "alerts.stp"}, {17, "\1"}})));
    EXPECT_EQ(received_.find("too early"), std::string::npos);
    Send(Sized(44, 55, {{6, "\7"}, {15, "alerts.stp"}}));
    ASSERT_TRUE(Arrives(Sized(49, 16, {{6, "settings"}, {15, "\1"}})));
    Send(Sized(44, 57, {{11, "\3"}, {15, "messages"}, {55, "ab"}}) +
         Sized(44, 56, {{6, "\2\2"}, {11, "\3"}, {15, "MESSAGES."}, {55, "c"}}));
    EXPECT_EQ(ReadWholeFile("messages"), "abc");

    QueueFileUpload("messages");
    ASSERT_TRUE(Arrives(Sized(44, 58, {{6, "\3"}, {11, "\3"}, {15, "messages"}, {55, "abc"}})));
    Send(Sized(45, 48, {{6, "\1"}, {8, "messages"}}));
    EXPECT_FALSE(FileExists("unsent.txt"));

    received_.clear();
    SendGatewayPacket19(0);
    SendTrackUnitPacket23("unit");
    SendGatewayPacket31(1, 2, 3, 4, 5);
    SendGatewayBlock34(0, "pq"s);
    SendGatewayPacket40(1, 2, 3, 4);
    SendGatewayTextMessage("999", 'B', "hi");
    SendGatewayCommand("hi");
    RequestTrackHistory("Car", 1, 2);
    SendGatewayPacket52("one", "two");
    SendGatewayTextMessage53("9999", '?', "hi", "omer");
    SendTrackNoticePacket(Bytes(42, {{1, "id"}, {10, "\7hi"}}));
    EXPECT_TRUE(Arrives(
        Fixed(19, 19, {{2, "Car"}}) + Fixed(23, 20, {{2, "unit"}}) +
        Fixed(31, 22, {{2, "\1"}, {6, "\2"}, {10, "\3"}, {14, "\4"}, {18, "\5"}}) +
        Sized(34, 25, {{6, "Car"}, {23, "pq"}}) + Sized(40, 20, {{6, "\1"}, {10, "\2"}, {12, "\3"}, {16, "\4"}}) +
        Sized(41, 27, {{6, "999"}, {23, "Bhi"}}) + Sized(42, 9, {{6, "hi"}}) +
        Sized(43, 31, {{6, "Car"}, {23, "\1"}, {27, "\2"}}) + Sized(52, 40, {{6, "one"}, {23, "two"}}) +
        Sized(53, 40, {{6, "omer"}, {19, "9999"}, {36, "?hi"}}) + Fixed(116, 43, {{2, "id"}, {11, "\7hi"}})));

    gTrackSetupChanged = true;
    GiveCommand(kCmdDisconnect);
    EXPECT_TRUE(Arrives(setup + Fixed(9, 2)));
}

}  // namespace
