// Who on this computer gets in as a database client, and from when.
#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <unistd.h>

#include "gateway/protocol.h"
#include "gateway/server_files.h"
#include "integration/clients/broadcast.h"
#include "integration/plugins/host.h"
#include "platform/file.h"
#include "requests/clients/keywords.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/unit.h"

namespace {

using Lines = std::vector<std::string>;

std::unique_ptr<DbClient> ConnectAsNobody() {
    constexpr uid_t kNobody = 65534;
    setfsuid(kNobody);
    auto client = std::make_unique<DbClient>();
    setfsuid(0);
    return client;
}

TEST(DbAdmission, AnotherAccountNeedsARowAndItsPassword) {
    if (geteuid() != 0) GTEST_SKIP() << "only the administrator can make another account's socket";
    LoggedInProgram program;
    EXPECT_EQ(ConnectAsNobody()->Ask("$L,any,words"), "$No Valid IP in ValidIps file");

    gValidIps = {{"127.0.0.1", "office", "word"}};
    const auto other = ConnectAsNobody();
    EXPECT_EQ(other->Ask("$L,any,words"), "$A,L,P,");
    EXPECT_EQ(other->Ask("$GetClientName"), "$A,G,L,");
    EXPECT_EQ(other->Ask("$L,office,word"), "$A,L,");
    EXPECT_EQ(DbClient().Ask("$L,any,words"), "$A,L,");
}

TEST(DbAdmission, AConnectionWhoseOwnerIsGoneIsAStranger) {
    LoggedInProgram program;
    DbClient().Send("$L,any,words\r\n$G,Car1\r\n");
    EXPECT_TRUE(RunUntil([] { return TakeNote().starts_with("No Valid IP in ValidIps file"); }));
}

TEST(DbAdmission, AWebRequestIsClosed) {
    LoggedInProgram program;
    const std::string firstLines[] = {"POST / HTTP/1.1",
                                      "GET /$L,a,b HTTP/1.0",
                                      "POST /" + std::string(9990, 'x') + " HTTP/1.1",
                                      "POST /" + std::string(60000, 'x') + " HTTP/1.1",
                                      "\x16\x03\x01$",
                                      {"\0\x03", 2}};
    for (const std::string& first : firstLines)
        EXPECT_EQ(DbClient().Ask(first + "\r\nHost: localhost\r\n\r\n$L,a,b"), DbClient::kClosed) << first.size();

    DbClient client;
    client.LogIn();
    EXPECT_EQ(client.Ask("$S,Car HTTP/1.1"), "$A,S,");
}

TEST(DbAdmission, AClientThatComesBeforeThePermittedAddressesWaitsForThem) {
    ProgramWithServer program;
    ReplaceFile(program.ServerFile("Validips", "dana"), "127.0.0.2 office word\r\n");
    program.server.bytesPerServe = 64;
    program.BeginLogIn();
    ASSERT_TRUE(TickUntil([] { return gDbListenSocket != INVALID_SOCKET; }));
    ASSERT_TRUE(gValidIps.empty());
    DbClient office("127.0.0.2");
    office.Send("$L,office,word\r\n");
    PumpMessages();
    program.server.bytesPerServe = SIZE_MAX;
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(office.NextLine(), "$A,L,");
}

TEST(DbAdmission, WithoutThePermittedAddressesOnlyTheOwnAccountGetsIn) {
    ProgramWithServer program;
    ReplaceFile("Validips", "127.0.0.2 barred word\r\n");
    ReplaceFile(program.ServerFile("Validips", "dana"), "127.0.0.3 office word\r\n");
    program.server.intercept = [](std::string_view packet) {
        return TypeOfPacket(packet) == PacketType::FileRequest && PacketBody(packet).CString() == "Validips";
    };
    program.BeginLogIn();
    ASSERT_TRUE(TickUntil([] { return IsFileBeingFetched("Validips"); }));
    RunFor(32000, 500);
    ASSERT_FALSE(HasServerFileArrived("Validips"));
    DbClient().LogIn();
    EXPECT_EQ(DbClient("127.0.0.2").Ask("$L,barred,word"), "$No Valid IP in ValidIps file");

    program.server.intercept = {};
    RunFor(32000, 500);
    DbClient("127.0.0.3").LogIn();
}

// Some requests show a box or work for long, and messages go on meanwhile.
TEST(DbAdmission, RequestsKeepTheirOrderAndAnswersTheirClientWhileMessagesGoOn) {
    LoggedInProgram program;
    static std::function<void()> meanwhile;
    PluginRecord slow;
    slow.deliverMessage = [](const char*) { meanwhile(); };
    gPluginTable = {slow};
    DbClient client;
    client.LogIn();
    meanwhile = [&] {
        client.Send("$C,Car1\r\n");
        RunTicks(2);
    };
    EXPECT_EQ(client.Ask("$SubmitNotification,x\r\n$S,Car1"), "$A,SubmitNotification,");
    EXPECT_EQ(client.TakeLines(), (Lines{"$A,S,", "$A,C,"}));

    std::optional<DbClient> newcomer;
    meanwhile = [&] {
        CloseDbClient(gDbClients[0]);
        newcomer.emplace().TakeLines();
    };
    EXPECT_EQ(client.Ask("$SubmitNotification,x\r\n$L,a,b"), DbClient::kClosed);
    EXPECT_EQ(newcomer->TakeLines(), Lines{});
    EXPECT_FALSE(AnyDbClientLoggedIn());
    gPluginTable.clear();
}

}  // namespace
