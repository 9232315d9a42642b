// A sub-client's records reach the unit that they name.
#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "model/track_tables.h"
#include "tests/support/program.h"
#include "tests/support/unit.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

TEST(SubClientRecords, BecomeCommandsAndTheirTextsAreRelayed) {
    StandInUnit unit;
    RunningProgram program;
    RenameTrack(StartOwnVehicle(unit), "Van");
    unit.commands.clear();
    OpenTcpSocketForPort(0);
    const SOCKET client = OpenTcpSocket();
    StartConnect(client, LocalSocketAddress(gSubClientListener));
    ASSERT_TRUE(RunUntil([] { return !gSubClients.empty(); }));

    ByteWriter records;
    records.U16(23).Text("van", 17).U16(23).Text("Van", 17).U16(224).Text("Van", 17);
    records.U16(116).Text("Van", 9).U8(7).Bytes(std::string(31, 'x'));
    records.U16(119).Text("Van", 9).U8(8).Text("one", 38).Text("", 38).Text("three", 38);
    SendOnSocket(client, AsText(records.bytes));
    std::string relayed;
    EXPECT_TRUE(TickUntil([&] {
        for (char byte; ReceiveFromSocket(client, &byte, 1) == 1;) relayed += byte;
        return relayed.find("one three") != relayed.npos;
    }));
    closesocket(client);

    unit.Serve();
    const auto zeros = [](size_t count) { return std::string(count, '\0'); };
    const std::string display = HexBytes("A0 0F 32 00 E8 03 32 00");
    EXPECT_EQ(unit.commands,
              (std::vector{'p' + zeros(9), 'f' + zeros(9),
                           '\x84' + zeros(9) + '\7' + std::string(30, 'x') + HexBytes("00 14 00") + display,
                           '\xC1' + zeros(9) + "\10one" + zeros(73) + "three" + zeros(33) + '\x14' + display}));
}

}  // namespace
