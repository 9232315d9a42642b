// Sub-clients at real sockets, once the test has had their listener opened.
#include "unitcomm/sub_clients/sub_clients.h"

#include <gtest/gtest.h>

#include "base/byte_writer.h"
#include "model/network_config.h"
#include "model/options.h"
#include "tests/support/other_operator.h"

namespace {

class SubClients : public testing::Test {
protected:
    void SetUp() override {
        EXPECT_EQ(gSubClientListener, INVALID_SOCKET) << "nothing opens it by itself";
        OpenTcpSocketForPort(0);
        EXPECT_EQ(LocalSocketAddress(gSubClientListener).address, kLoopbackAddress);
        Connect();
        ASSERT_TRUE(TickUntil([] { return gSubClients.size() == 1; }));
    }
    void TearDown() override { closesocket(socket); }

    void Connect() { socket = ConnectToLocalPort(LocalSocketAddress(gSubClientListener).port); }

    // Fewer when the connection ends first.
    std::string Next(size_t count) {
        std::string bytes;
        TickUntil([&] {
            char byte = 0;
            int result = 1;
            while (bytes.size() < count && (result = ReceiveFromSocket(socket, &byte, 1)) > 0) bytes += byte;
            return bytes.size() == count || result == 0;
        });
        return bytes;
    }

    void ExpectNext(const ByteWriter& record) { EXPECT_EQ(Next(record.Size()), AsText(record.bytes)); }
    void Report(const ByteWriter& message) {
        program.server.SendUnitMessage(program.Vehicle("Car1"), AsText(message.bytes));
    }

    LoggedInProgram program;
    SOCKET socket = INVALID_SOCKET;
};

TEST_F(SubClients, HearWhatUnitsReportAndTheGoodBye) {
    Report(ByteWriter().U8(133).Zeros(9).U8(7).U8(0));
    ExpectNext(ByteWriter().U16(117).Text("Car1", 17).U8(7));
    Report(ByteWriter().U8(134).Zeros(9).U32(1000).Zeros(4).U32(5).U32(6).U8(0).U8(4).U32(9));
    ExpectNext(ByteWriter().U16(101).Text("Car1", 17).U32(5).U32(6).U32(1000).U32(8).U32(9));
    for (const uint8_t withoutPosition : {110, 231}) {
        Report(ByteWriter().U8(withoutPosition).Zeros(32));
        ExpectNext(ByteWriter().U16(4).Text("Car1", 17).U32(-1).U32(-1).Zeros(10));
    }
    gHidePopups = kOptionOn;  // which hides them only here
    const ByteWriter text = ByteWriter().U8(132).Zeros(11).Text("Hello", 72);
    Report(text);
    ExpectNext(ByteWriter().U16(118).U32(6 + 17 + 84).Text("Car1", 17).Bytes(text.bytes));
    const std::string inputs = UnitEventReport(5, 1, std::string("\0\1", 2), {});
    Report(ByteWriter().Bytes(inputs));
    ExpectNext(ByteWriter().U16(226).U32(6 + 17 + 50).Text("Car1", 17).Bytes(inputs));
    program.Stop();
    EXPECT_EQ(Next(3), std::string("\x09\0", 2));
}

TEST_F(SubClients, RubbishEndsTheSessionAndTheListDecidesWhoComesIn) {
    SendOnSocket(socket, "GET / HTTP/1.0\r\n");
    EXPECT_EQ(Next(1), "");
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"127.0.0.1 logged off"});
    closesocket(socket);

    gAuthorizedAddresses = {{3, {127, 0, 1, 0}}};
    Connect();
    EXPECT_EQ(Next(1), "");
    EXPECT_TRUE(gSubClients.empty());
}

}  // namespace
