// Database clients on real connections: who gets in, what requests are answered, and what a bad client cannot do.
#include "integration/clients/server.h"

#include <gtest/gtest.h>

#include <list>
#include <random>

#include "base/scan.h"
#include "gateway/login.h"
#include "integration/clients/broadcast.h"
#include "integration/plugins/host.h"
#include "model/login_state.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/socket_queue.h"
#include "shell/main_window/commands.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"

namespace {

using Lines = std::vector<std::string>;
using Dialogue = std::vector<std::pair<std::string, Lines>>;

const std::string kNotDefined = "$this code is not defined";

void ExpectAnswers(DbClient& client, const Dialogue& dialogue) {
    for (const auto& [request, answer] : dialogue) {
        client.Send(request + "\r\n");
        EXPECT_EQ(client.TakeLines(), answer) << request;
    }
}

int UsedSlots() {
    return int(
        std::ranges::count_if(gDbClients, [](const DbClientSlot& slot) { return slot.socket != INVALID_SOCKET; }));
}

// More than the system's buffers hold; what is left waits in the program's queue.
size_t BroadcastUntilLinesWait(const DbClientSlot& slot) {
    size_t count = 0;
    for (; GetSocketPendingBytes(slot.socket) < 500'000; ++count) {
        BroadcastDbMessage("$Filler," + std::string(50'000, 'x') + "\r\n");
        FlushSocketQueue(kAllSockets);
    }
    return count;
}

TEST(DbServer, AdmitsOnlyListedAddressesAndChecksTheirPasswords) {
    LoggedInProgram program;
    gValidIps = {{"127.1.*.*", "wide", "w"},
                 {"127.0.1.*", "depot", "key"},
                 {"127.0.1.7", "later", "l"},
                 {"127.0.0.2", "office", "word"}};
    for (const char* address : {"127.0.0.3", "127.0.0.22", "127.0.11.1", "127.1.2.3"}) {
        DbClient stranger(address);
        EXPECT_EQ(stranger.Ask("$L,office,word"), "$No Valid IP in ValidIps file") << address;
        EXPECT_EQ(stranger.NextLine(), "$A,L,P");
        EXPECT_EQ(stranger.NextLine(), DbClient::kClosed);
        EXPECT_EQ(TakeNote(), Format("No Valid IP in ValidIps file: %s (see Network > Permissions)", address));
    }

    DbClient office("127.0.0.2"), depot("127.0.1.7"), local;
    ExpectAnswers(local, {{"$L,anybody,anything", {"$A,L,"}}});
    gValidIps = {{"*.*.*.*", "guest", "guest"}};  // those who are connected keep the row that admitted them
    ExpectAnswers(depot, {{"$L,later,l", {"$A,L,P,"}}, {"$L,guest,guest", {"$A,L,P,"}}, {"$L,depot,key", {"$A,L,"}}});
    ExpectAnswers(office, {{"$L", {"$A,L,S,"}},
                           {"$L,office", {"$A,L,S,"}},
                           {"$L,office,Word", {"$A,L,P,"}},
                           {"$L,office,wordy", {"$A,L,P,"}},
                           {"$L,Daziruz,word", {"$A,L,P,"}},
                           {"$Q,0", {"$A,Q,L,"}},
                           {"$L,office,   word and more", {"$A,L,"}},
                           {"$L,Daziruz,word", {"$A,L,X,"}}});
    BroadcastDbMessage("$News\r\n");  // which the level of the reserved name would keep from it
    EXPECT_EQ(office.TakeLines(), Lines{"$News"});

    DbClient guest("127.9.9.9"), localByRow;
    ExpectAnswers(localByRow, {{"$L,wrong,wrong", {"$A,L,"}}});
    gGatewayLoggedIn = false;
    ExpectAnswers(guest, {{"$L,guest,guest", {"$A,L,N,"}}});
    gGatewayLoggedIn = true;
    ExpectAnswers(guest, {{"$L,guest,guest", {"$A,L,"}}});
}

TEST(DbServer, WhoeverTriesOutPasswordsGetsOneAnswerASecond) {
    LoggedInProgram program;
    gValidIps = {{"127.0.0.*", "office", "word"}};
    DbClient first("127.0.0.2"), second("127.0.0.2");
    for (int guess = 1; guess <= 5; ++guess) EXPECT_EQ(first.Ask(Format("$L,office,%d", guess)), "$A,L,P,");
    EXPECT_EQ(TakeNote(), "Somebody at 127.0.0.2 tries out passwords of the database clients.");

    first.Send("$L,office,6\r\n$L,office,7\r\n");
    second.Send("$L,office,8\r\n");
    DbClient third("127.0.0.2");
    third.Send("$L,office,9\r\n");
    const auto answers = [&] {
        for (DbClient* client : {&first, &second, &third}) client->Receive();
        return (first.received + second.received + third.received).size() / std::string_view("$A,L,P,\r\n").size();
    };
    for (size_t seconds = 0; seconds < 4; ++seconds) {
        EXPECT_EQ(answers(), seconds);
        DbClient("127.0.0.3").LogIn();
        RunFor(1000);
    }
    EXPECT_EQ(answers(), 4u);
}

TEST(DbServer, ServesNothingButTheLogInAndItsStatusBeforeTheLogIn) {
    LoggedInProgram program;
    gValidIps = {{"127.0.0.2", "office", "word"}};
    DbClient client, office("127.0.0.2"), local;
    ExpectAnswers(client, {{"$C,Car1", {"$A,C,L,"}},
                           {"$List,Car1,1", {"$A,L,L,"}},
                           {"$GetClientName", {"$A,G,L,"}},
                           {"$O", {"$A,O,L,"}},
                           {"$7", {"$A,7,L,"}},
                           {"$", {"$A,,L,"}},
                           {"$DB-Log-Status", {}},
                           {"$DB-Log-Status,office,5", {"$DB-Log-Status,office,5,0"}}});
    office.LogIn();
    client.LogIn();
    const auto status = [](const std::string& question, int found) {
        return std::pair("$DB-Log-Status," + question,
                         Lines{Format("$DB-Log-Status,%s,%d", question, found), "$A,DBLogStatus,"});
    };
    ExpectAnswers(client, {status("office,5", 1), status("other,0", 0), {"$DB-Log-Status,x", {"$A,DBLogStatus,S,"}}});
    local.LogIn();
    ExpectAnswers(client, {status("other,0", 1), status("other,5", 0)});
}

TEST(DbServer, AnswersEachKeywordByItsOwnRow) {
    LoggedInProgram program;
    AddTrack("Old", kHistoryTrack, -1);
    AddTrack("Idle", kGatewayTrack, -1);
    const int called = AddActiveTrack("Called");
    gTrackActivity[called].lineState = 2;
    gTrackActivity[called].linkState = 0;
    const int car = FindTrackByName("Car1", kGatewayTrack);
    gTrackActivity[car].recentFixes[gTrackActivity[car].recentIndex].time = 1709647629;  // or the next would be late
    program.server.MoveTrack(program.Vehicle("Car1"), {1709647629, 11544550, 12522000, 36, 45});
    ASSERT_TRUE(TickUntil([&] { return gTrackActivity[car].heading == 45; }));

    DbClient client;
    client.LogIn();
    ExpectAnswers(client, {{"$Q,0", {"$Q,5,Car1,Car2,Truck1,Idle,Called,"}},
                           {"$Q,1", {"$Q,3,Car1,Car2,Truck1,"}},
                           {"$Q", {"$A,Q,S"}},
                           {"$GetClientName", {"$ClientName,Acme,dana,secret,"}},
                           {"$C", {"$A,C,S"}},
                           {"$C,car1", {"$A,C,N"}},
                           {"$C,Old", {"$A,C,N"}},
                           {"$S", {"$A,S,"}},
                           {"$N,car1", {"$A,N,"}},
                           {"$S,CAR1", {"$A,S,"}},
                           {"$SetUpdateMode", {"$A,SetUpdateMode,S"}},
                           {"$G", {"$A,G,Not In List"}},
                           {"$G,Old", {"$A,G,Not In List"}},
                           {"$G,Idle", {"$A,G,Not Active"}},
                           {"$Y,Car1", {"$A,Y,S"}},
                           {"$Y,Nobody,1", {"$A,Y,T"}},
                           {"$Y,Car1,1", {"$B,Car1,2,0320405.50,00344700.00,030524140709"}},
                           {"$Y,Idle,1", {"$B,Idle,0,,,"}},
                           {"$Y,Called,1", {"$B,Called,1,,,"}},
                           {"$Y,Car1,2", {"$S,Car1,0320405.50,00344700.00,36,030524140709,Y,-1,,,,,,,45"}},
                           {"$Y,Old,2", {"$A,Y,A"}},
                           {"$Y,Called,2", {"$A,Y,N"}},
                           {"$Y,Car1,3", {}},
                           {"$Bxyz", {}},
                           {"$IC,1", {}}});
    EXPECT_TRUE(gDbClients[0].tracks.empty());
    for (const char* request : {"$P", "$q,0", "$1", "$"}) EXPECT_EQ(client.Ask(request), kNotDefined) << request;
}

TEST(DbServer, CutsLinesWhereverThePacketsEnd) {
    LoggedInProgram program;
    DbClient client;
    EXPECT_EQ(client.Ask("hello"), "$Invalid  aaaaaa message structure");
    for (const char byte : std::string("$L,office,word\r")) {
        client.Send({&byte, 1});
        PumpMessages();
    }
    EXPECT_EQ(client.NextLine(), "$A,L,");
    const std::string longest = "$S," + std::string(9996, 'x');
    ExpectAnswers(client, {{"\n\r\n", {}},
                           {"$C,Car1\n$Q\r$S,Car1", {"$A,C,", "$A,Q,S", "$A,S,"}},
                           {"junk$C,Car1$Q", {"$A,Q,S"}},
                           {std::string("$G,Car1\0x", 9), {"$A,G,"}},
                           {longest, {"$A,S,"}},
                           {longest + "x", {}},
                           {"$O" + std::string(300'000, 'x') + "$Q", {"$A,Q,S"}}});

    client.Send("$Q\r\n$O\r\n$Q,0\r\n$L,office,word\r\n");
    EXPECT_EQ(client.TakeLines(), (Lines{"$A,Q,S", "$O,logoff", DbClient::kClosed}));
    DbClient next;  // gets the same slot and socket number
    ExpectAnswers(next, {{"$Q,0", {"$A,Q,L,"}}});
}

TEST(DbServer, RubbishAndBrokenConnectionsLeaveTheOthersServed) {
    LoggedInProgram program;
    gDbTrafficLog = 1;
    DbClient good;
    good.LogInAndFollow("Car2");
    const std::string pieces[] = {"\r\n$L,a,b\r\n",
                                  "$L",
                                  "$C",
                                  "$S",
                                  "$Y",
                                  "$G",
                                  "$Q",
                                  "$F",
                                  "$SetUpdateMode",
                                  "$DB-Log-Status",
                                  ",",
                                  ",",
                                  ",Car1",
                                  ",2",
                                  "-99999999999",
                                  "%s%n",
                                  " ",
                                  "\xFF",
                                  std::string(1, '\0'),
                                  "\r\n",
                                  "\n",
                                  std::string(4000, 'x')};
    std::mt19937 random(1);
    for (int round = 0; round < 40; ++round) {
        DbClient bad;
        std::string bytes;
        for (int i = 0; i < 300; ++i) bytes += pieces[random() % std::size(pieces)];
        bad.Send(round % 4 == 0 ? bytes + "$O\r\n" + bytes : bytes);
        if (round % 2 == 0) PumpMessages();
        BroadcastDbMessage("$News\r\n");
        EXPECT_EQ(good.NextLine(), "$News");
    }
    EXPECT_TRUE(RunUntil([] { return UsedSlots() == 1; }));
    EXPECT_EQ(good.Ask("$G,Car2"), "$A,G,");
    ASSERT_TRUE(TickUntil([&] { return good.Receive() && good.received.starts_with("$P,Car2,"); }));
}

TEST(DbServer, TheHundredAndFirstClientWaitsForASlot) {
    LoggedInProgram program;
    std::list<DbClient> clients(100);
    for (DbClient& client : clients) client.LogIn();
    DbClient late;
    late.Send("$L,office,word\r\n");
    ASSERT_TRUE(RunUntil([] { return TakeNote() == "Over 100 DB LogIn's AAA"; }));
    RunTicks(5);
    EXPECT_EQ(TakeNote(), "");  // said once
    clients.pop_front();
    EXPECT_EQ(late.NextLine(), "$A,L,");
}

TEST(DbServer, ANewcomerGetsTheSlotOfTheOldestThatHasNotLoggedIn) {
    LoggedInProgram program;
    std::list<DbClient> silent(100);
    silent.front().LogIn();
    gValidIps.clear();
    EXPECT_EQ(DbClient("127.0.0.3").NextLine(), "$No Valid IP in ValidIps file");
    EXPECT_EQ(UsedSlots(), 100) << "a stranger takes nobody's";
    DbClient late;
    late.LogIn();
    EXPECT_EQ(silent.front().Ask("$Q"), "$A,Q,S");
    EXPECT_EQ(std::next(silent.begin())->Ask("$L,a,b"), DbClient::kClosed);
    EXPECT_EQ(silent.back().Ask("$L,a,b"), "$A,L,");
}

TEST(DbServer, SlowRequestsInOnePacketLeaveTheirTimeToTheTicksAndToOthers) {
    LoggedInProgram program;
    static int served;
    served = 0;
    PluginRecord slow;
    slow.deliverMessage = [](const char*) {
        ++served;
        AdvanceClock(20);
    };
    DbClient greedy, other;
    greedy.LogIn();
    other.LogIn();
    gPluginTable = {slow};
    std::string packet;
    for (int i = 0; i < 20; ++i) packet += "$SubmitNotification,x\r\n";
    greedy.Send(packet + "$Q\r\n");
    other.Send("$Q\r\n");
    const auto serveGateway = gBeforeTick;
    int before = 0, servedBeforeOther = 0;
    gBeforeTick = [&] {
        EXPECT_LE(served - before, 2);
        before = served;
        if (!other.Receive() || other.received.empty()) servedBeforeOther = served;
    };
    EXPECT_TRUE(TickUntil([] { return served == 20; }));
    EXPECT_LE(servedBeforeOther, 4);
    gBeforeTick = serveGateway;
    RunTicks();
    gPluginTable.clear();
    EXPECT_EQ(greedy.TakeLines().back(), "$A,Q,S");
}

TEST(DbServer, AClientThatDoesNotReadIsDroppedAndHoldsUpNobody) {
    LoggedInProgram program;
    DbClient deaf, good;
    deaf.LogIn();
    good.LogIn();
    const uint32_t start = GetTickCount();  // waiting would move the stopped clock
    const std::string line = "$Filler," + std::string(100'000, 'x');
    for (int count = 0; count < 1000 && gDbClients[0].loggedIn; ++count) {
        BroadcastDbMessage(line + "\r\n");
        ASSERT_LE(GetSocketPendingBytes(gDbClients[0].socket), kMostDbBacklog);
        ASSERT_TRUE(good.NextLine() == line);
    }
    EXPECT_EQ(UsedSlots(), 1);
    EXPECT_EQ(GetTickCount(), start);
    EXPECT_EQ(TakeNote(), "The database client at 127.0.0.1 does not read its data and was disconnected.");
}

TEST(DbServer, ALeavingClientGetsItsLastLinesWithoutBeingWaitedFor) {
    LoggedInProgram program;
    DbClient slow;
    slow.LogIn();
    const size_t count = BroadcastUntilLinesWait(gDbClients[0]);
    const uint32_t start = GetTickCount();
    slow.Send("$O\r\n");
    ASSERT_TRUE(RunUntil([] { return !AnyDbClientLoggedIn(); }));
    EXPECT_EQ(GetTickCount(), start);
    for (size_t i = 0; i < count; ++i) ASSERT_TRUE(slow.NextLine().starts_with("$Filler,"));
    EXPECT_EQ(slow.NextLine(), "$O,logoff");
    EXPECT_EQ(slow.NextLine(), DbClient::kClosed);
    EXPECT_EQ(UsedSlots(), 0);
}

TEST(DbServer, ListensFromEachLogInToItsEnd) {
    ProgramWithServer program;
    EXPECT_EQ(gDbListenSocket, INVALID_SOCKET);
    ASSERT_TRUE(program.LogIn());
    DbClient client, silent;
    client.LogIn();
    silent.TakeLines();
    GiveCommand(kCmdDisconnect);
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_EQ(client.NextLine(), "$O,logoff");
    EXPECT_EQ(client.NextLine(), DbClient::kClosed);
    EXPECT_EQ(silent.NextLine(), DbClient::kClosed);
    EXPECT_EQ(gDbListenSocket, INVALID_SOCKET);

    // The configured port is taken: another is used, and the operator is told.
    const SOCKET squatter = OpenTcpListener({kLoopbackAddress, 0});
    const uint16_t taken = LocalSocketAddress(squatter).port;
    ReplaceFile("dbserver.cfg", Format("Port=%d\r\n", taken));
    OpenDbListenSocket();
    EXPECT_EQ(TakeNote(), Format("Using TCP port %d -- %d is in use", gDbListenPort, taken));
    CloseDbClients();
    closesocket(squatter);

    DeleteFile("dbserver.cfg");
    ASSERT_TRUE(program.LogIn());
    DbClient again;
    again.LogIn();
    program.Stop();
    EXPECT_FALSE(again.Receive());
    EXPECT_EQ(again.received, "$O\r\n$O,logoff\r\n");
}

class DbLog : public testing::TestWithParam<bool> {};

TEST_P(DbLog, ShowsEveryLineOnceAndNoSecret) {
    constexpr int kLogField = 221, kLogFileBox = 1099, kBackUpBox = 1100;
    LoggedInProgram program(SmallOrganisation(), {.hebrew = GetParam()});
    gGatewayIdentity.password = "se,cret";
    GiveCommand(kCmdDbDebug);
    const HWND window = FindDialog("DBLOGINDEBUG");
    ClickItem(window, kLogFileBox);
    ClickItem(window, kBackUpBox);
    EXPECT_TRUE(gDbTrafficLog && gDbBackUp);

    DbClient client;
    std::string expected;
    const std::array<std::string, 3> cases[] = {
        {"$L,office word", "$L,office ***", "$A,L,S,"},
        {"$L,office,pa$$word", "$***", "$A,w,L,"},
        {"$L:office,word", "$L:office,***", "$A,L,"},
        {"$GetClientName", "$GetClientName", "$ClientName,Acme,dana,***"},
        {"$Route-Server-Login,router, word", "$Route-Server-Login,router,***", "$A,RouteServerLogin,P"},
        {"$F,Car1,C,1,0,4580123412341234,25,x", "$F,Car1,C,1,0,***,25,x", "$A,F,S"},
        {"$List,Car1,7", "$List,Car1,7", "$A,LIST,S"},
        {"$O", "$O", "$O,logoff"},
    };
    for (const auto& [request, loggedRequest, loggedAnswer] : cases) {
        client.Ask(request);
        expected += "Data arrived : 127.0.0.1 " + loggedRequest + "\r\nData send ==>:" + loggedAnswer + "\r\n";
    }
    EXPECT_EQ(ReadWholeFile("DbLog.txt"), expected);
    RunTicks(3);
    EXPECT_EQ(GetDlgItemText(window, kLogField), expected);
    Screenshot(window, GetParam() ? "db-log-he" : "db-log");

    ClickItem(window, IDOK);
    DbClient().Ask("$Q");
    EXPECT_EQ(ReadWholeFile("DbLog.txt"), expected + "Data arrived : 127.0.0.1 $Q\r\nData send ==>:$A,Q,L,\r\n");
}
INSTANTIATE_TEST_SUITE_P(BothLanguages, DbLog, testing::Bool());

}  // namespace
