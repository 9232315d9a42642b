// The requests that reach a vehicle's unit: their answers, and the bytes that leave.
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "integration/clients/server.h"
#include "model/options.h"
#include "platform/file.h"
#include "tests/support/devices.h"
#include "tests/support/keywords.h"
#include "tests/support/tracks.h"
#include "tracks/controls/controls.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/requests.h"

namespace {

using UnitKeywords = KeywordTest;

// Each request has its name in place of the '%'; its answers to too few fields, no such track and an unserved one.
TEST_F(UnitKeywords, RefuseWhatTheyCannotSend) {
    const std::array<std::string, 4> cases[] = {
        {"$N1,%", "$A,N1,S", "$A,N1,T", "$A,N1,A"},
        {"$N,%", "$A,N,S", "$A,N,T", "$A,N,A"},
        {"$Analog,%", "$A,Analog,S", "$A,Analog,T", "$A,Analog,A"},
        {"$Get-AirTime,%", "$A,Get-AirTime,S", "$A,Get-AirTime,T", "$A,Get-AirTime,Idle,A"},
        {"$K,%,0,000100,5,Y,Y,Y,000100,5,Y,Y,Y,Y,1,2,3,4,5,6", "$A,K,S", "$A,K,T", "$A,K,A"},
        {"$Sound,%,1,2,3,4,5,6", "$A,Sound,S", "$A,Sound,T", "$A,Sound,A"},
        {"$M,%,L,1,2,3,4,5", "$A,M,S", "$A,M,T", "$A,M,A"},
        {"$ZPU-LOG,%,2", "$A,ZPU-LOG,S", "$A,ZPU-LOG,No,T", "$A,ZPU-LOG,Idle,A"},
        {"$TestPos,%,1,2", "$A,TestPos,S", "$A,TestPos,No,T", "$A,TestPos,Idle,A"},
        {"$ZPU-CHLIST-MSG,%,1,2", "$A,ZPU-CHLIST-MSG,S", "$A,ZPU-CHLIST-MSG,No,S", "$A,ZPU-CHLIST-MSG,Idle,A"},
        {"$R,%,x", "$R,1", "$R,T", "$R,A"},
        {"$TemperatureLog,%,1", "$A,TemperatureLog,S", "$A,TemperatureLog,T", "$A,TemperatureLog,Idle,A"},
        {"$Ticket,%,1,1", "$A,Ticket,S", "$A,Ticket,T", "$A,Ticket,Idle,A"},
        {"$Response-List,%,1,2,3", "$A,Response-List,S", "$A,Response-List,No,T", "$A,Response-List,Idle,A"},
        {"$ZPUPrint,%,1,0", "$A,ZPUPrint,S", "$A,ZPUPrint,T", "$A,ZPUPrint,A"},
        {"$List,%,1,2,3", "$A,LIST,S", "$A,List,T", "$A,List,A"},
        {"$GetEntryInfo,1,%", "$A,GetEntryInfo,S", "$GetEntryInfo,T", "$GetEntryInfo,A"},
        {"$V,%,0", "$A,V,S", "$A,V,T", "$A,V,A"},
        {"$ZPU-Alert-Activate,%,Yard,1,1,1,1,1,1", "$A,ZPU-Alert-Activate,S", "$A,ZPU-Alert-Activate,T",
         "$A,ZPU-Alert-Activate,A"},
        {"$App,%,x", "$A,App,S", "$A,App,T", "$A,App,A"},
        {"$TriggerEndOfRoute,%", "$A,TriggerEndOfRoute,S", "$A,TriggerEndOfRoute,T", "$A,TriggerEndOfRoute,A"},
        {"$F,%,C,1,1,77,500,ok,1,2", "$A,F,S", "$A,F,T", "$A,F,A"},
        {"$Fuel-Tax-Request,%,1", "$A,Fuel-Tax-Request,S", "$A,Fuel-Tax-Request,T", "$A,Fuel-Tax-Request,A"},
        {"$W,%,2,1,3,100,a,b", "$A,W,S", "$A,W,T", "$A,W,A"},
    };
    for (const auto& [request, tooShort, unknown, unserved] : cases) {
        const size_t at = request.find('%');
        const auto with = [&](const char* name) { return std::string(request).replace(at, 1, name); };
        Expect({{request.substr(0, at - 1), {tooShort}}, {with("No"), {unknown}}, {with("Idle"), {unserved}}});
    }
}

TEST_F(UnitKeywords, AskAndSetUp) {
    Expect({
        {"$N1,Car1", {"$A,N1,"}, {"Car1 199/10"}},
        {"$N,car2", {"$A,N,"}, {"Car2 112/10"}},
        {"$Analog,Car1", {"$A,Analog,"}, {"Car1 199/12 01"}},
        {"$Get-AirTime,Car1", {"$A,Get-AirTime,"}, {"Car1 164/10"}},
        {"$A,Car1,9,1,0,1", {"$A,A,"}, {"Car1 190/12 05"}},
        {"$A,Idle,9,1,0,1", {}},
        {"$A,No,9,1,0,1", {"$A,A,T"}},
        {"$A,Car1,9,1,0", {"$A,A,S"}},
        {"$Sound,Car1,1,2,3,-1,5,6", {"$A,Sound,"}, {"Car1 165/20 05 06 01 00 02 00 03 00 FF FF"}},
        {"$K,Car1,1,235959,5,Y,N,N,000100,12,N,Y,N,Y,17,18,19,20,21,22", {"$A,K,S"}},
        {"$K,Car1,0,235959,5,Y,N,N,000100,12,N,Y,N,Y,17,18,19,20,21,22",
         {"$A,K,"},
         {"Car1 103/32 -- 54 16 3C 00 0C 00 7F 51 05 00 14 00 15 00 11 12 13 7F",
          "Car1 103/28 54 16 3C 00 0C 00 7F 51 05 00 14 00 15 00 11 12 13 7F",
          "Car1 103/42 -- 54 16 3C 00 0C 00 7F 51 05 00 14 00 15 00 11 12 13 7F"}},
        {"$W,Car1,2,1,2,0,a,b", {"$A,W,"}, {"Car1 199/10"}},
        {"$W,Car1,2,1,3,0111,a,b", {"$A,W,"}, {"Car1 190/12 06"}},
        {"$W,Car1,2,1,4,0,a,b", {"$A,W,"}, {"Car1 112/10"}},
        {"$W,Car1,2,1,5,0,a,b", {"$A,W,"}, {"Car1 186/10"}},
        {"$W,Car1,2,1,8,0,a,b", {"$A,W,"}},
        {"$W,Idle,2,1,8,0,a,b", {"$A,W,"}, {"packet 19/19 'Idle'"}},
        {"$W,Car1,3,1,2,0,a,b", {"$A,W,"}},
        {"$W,No,2,1,6,0,a,b", {"$A,W,"}},
        {"$W,No,1,1,2,0,a,b", {"$A,W,T"}},
        {"$W,Car1,1,1,2,0,a,b", {}},  // no satellite station
        {"$W,Car1,2,1,2,0,a", {"$A,W,S"}},
        {"$ZPU-LOG,Car1,2", {"$A,ZPU-LOG,Car1,"}, {"Car1 215/10"}},
        {"$ZPU-LOG,Car1,1", {"$A,ZPU-LOG,Car1,A"}},
        {"$TestPos,Car1,1,-1", {}, {"Car1 155/18 64 00 00 00 9C 89 B9 07"}},
        {"$ZPU-CHLIST-MSG,Car1,6,9", {"$A,ZPU-CHLIST-MSG,"}, {"Car1 230/12 06 09"}},
        {"$ZPU-CHLIST-MSG,Car1,7,9", {"$A,ZPU-CHLIST-MSG,Car1,A"}},
        {"$Fuel-Tax-Request,Car1,1", {"$A,Fuel-Tax-Request"}, {"Car1 226/12 01"}},
        {"$Fuel-Tax-Request,Car1,2,240305", {"$A,Fuel-Tax-Request"}, {"Car1 226/14 00 00 4B 4D"}},
        {"$Fuel-Tax-Request,No,1", {"$A,Fuel-Tax-Request,T"}},
        {"$TemperatureLog,Car1,7, x", {"$A,TemperatureLog,"}, {"Car1 233/12 07"}},
        {"$V,Idle,1", {"$A,V,"}, {"packet 19/19 'Idle'"}},
        {"$V,Car1,1", {}},
        {"$V,Car1,0", {}},
        {"$V,Truck1,1", {}},
    });
    EXPECT_EQ(gDbClients[0].tracks, (Lines{"Car2", "Idle", "Truck1"}));
    gTrackActivity[Live("Car1")].linkState = kLinkOnLine - 1;
    Expect({{"$A,Car1,9,1,0,1", {}}, {"$W,Car1,2,1,3,100,a,b", {"$A,W,A"}}});
    Expect({{"$W,Car1,2,1,9,0,a,b", {"$A,W,"}}});
    EXPECT_FALSE(gTrackActivity[Live("Car1")].IsActive());

    RenameTrack(Live("Car2"), "Sixteen letters.");
    Expect({{"$N1,Sixteen letters..", {"$A,N1,T"}}, {"$C,Sixteen letters..", {"$A,C,N"}}});
}

TEST_F(UnitKeywords, SendTexts) {
    gUnitMessageNumber = 1;
    Expect({
        {R"($M,Car1,L,1,2,3,4,5,one\c \d5\\\ntwo\)",
         {"$A,M,"},
         {R"(Car1 132/96 01 45 01 00 02 00 03 00 04 00 'one, $5\' -- 'two')"}},
        {R"($M,Car1,S,1,2,3,4,5,one\ntwo)", {"$A,M,"}, {"Car1 132/52 02 'one' -- 05 00 01 00 02 00 03 00 04"}},
        {"$M,Car1,X,1,2,3,4,5,one", {"$A,M,"}},
        {"$M,Car1,S,1,2,3,4,5," + std::string(31, 'x'), {"$A,M,S"}},
        {"$M,Car1,L,1,2,3,4,5,one\\n" + std::string(38, 'x'), {"$A,M,S"}},
        {R"($App,Car1,a\cb)", {"$A,App,"}, {"Car1 166/14 03 'a,b'"}},
        {"$App,Car1", {"$A,App,S"}},
        {"$App,Car1," + std::string(2000, 'x'), {"$A,App,S"}},
        {"$App,No,x", {"$A,App,T"}},
        {"$TriggerEndOfRoute,Car1", {"$A,TriggerEndOfRoute,"}, {"Car1 166/28 11 'TriggerEndOfRoute'"}},
        {"$TriggerEndOfRoute", {"$A,TriggerEndOfRoute,S"}},
        {"$TriggerEndOfRoute,", {"$A,TriggerEndOfRoute,T"}},
        {R"($R,Car1,abc\0def)", {"$R,"}, {"Car1 204/18 12 'abc' 00 'def'"}},
        {"$R,Car1," + std::string(1440, 'x'), {"$R,1"}},
        {"$F,Car1,C,1,0,4580,25,thanks, 1, 2", {"$A,F,"}, {"Car1 211/66 19 00 00 00 '4580' -- 'thanks' -- 01 02"}},
        {"$F,Car1,C,1,0,45801234567890123456,25," + std::string(30, 'x') + ",1,2",
         {"$A,F,"},
         {"Car1 211/66 19 00 00 00 '45801234567890123456" + std::string(30, 'x') + "' 01 02"}},
        {"$F,Car1,C,1,2,4580,25,no,1,2,ST",
         {"$A,F,"},
         {"Car1 193/134 03 ' Rejected !!!!!! (Stolen)' -- 'Card: 4580' -- 'Amount: $25' -- 14 A0 0F 32 00 E8 03 32"}},
        {"$F,Car1,D,1,0,4580,25,x,1,2", {"$A,F,S"}},
        {"$F,No,C,1,0,4580,25,x,1,2", {"$A,F,T"}},
        {R"($List,Car1,1,2,3,Yes\c go)", {"$A,List,"}, {"Car1 130/44 01 'Yes, go' -- 02 03"}},
        {"$List,Car1,1,2,3," + std::string(31, 'x'), {"$A,LIST,S"}},
        {"$Response-List,Car1,1,2,3,Done", {"$A,Response-List,"}, {"Car1 212/44 01 'Done' -- 02 03"}},
        {"$Response-List,Car1,1,2,3," + std::string(31, 'x'), {"$A,Response-List,S"}},
        {"$ZPUPrint,Car1,7,510,page", {"$A,ZPUPrint,"}, {"Car1 163/20 07 00 00 00 02 04 'page'"}},
        {"$ZPUPrint,Car1,7,500,page", {"$A,ZPUPrint,S"}},
    });
    EXPECT_GE(gTrackActivity[Live("Car1")].pendingAck, 0);

    std::string thirty;
    for (int line = 0; line < 30; ++line) thirty += "x\\n";
    client.Ask("$M,Car1,L,1,2,3,4,5," + thirty);
    EXPECT_TRUE(TakeSent().at(0).starts_with(Format("Car1 132/%d ", 20 + 29 * 38)));
}

TEST_F(UnitKeywords, SendTicketsAndLogThem) {
    std::string tooLong;
    for (int line = 0; line < 33; ++line) tooLong += "x\\n";
    Expect({{"$Ticket,Car1,7,0,1,2,3,4,5," + tooLong, {"$A,Ticket,Car1,More then 32 lines"}},
            {"$Ticket,Car1,7,0,1,2,3,4,5,Go,never", {"$A,Ticket,Car1,Invalid Time Key"}},
            {"$Ticket,Car1,7,0,1,2,3,4", {"$A,Ticket,S"}},
            {"$Ticket,Car1,8,0,1,2,3,4,5,Go,010240030405",
             {"$A,Ticket,"},
             {"Car1 213/66 08 00 00 00 01 05 01 00 02 00 03 00 04 00 25 FB AB 83 47 6F"}}});
    gDbBackUp = 1;
    Expect({{R"($Ticket,Car1,7,0,1,2,3,4,5,Go\c now,)",
             {"$A,Ticket,"},
             {"Car1 213/66 07 00 00 00 01 05 01 00 02 00 03 00 04 -- 'Go, now'"}},
            {"$Ticket,Car1,7,1", {"$A,Ticket,"}, {"Car1 213/14 07"}}});
    EXPECT_EQ(ReadWholeFile("DbTicket.txt"), "$Ticket,Car1,7,0,1,2,3,4,5,Go, now\r\n$Ticket,Car1,7,1\r\n");
}

TEST_F(UnitKeywords, GiveUnitsAlertRegions) {
    ASSERT_TRUE(AddAlertRegion(MakeAlertRegion("Yard", 'C', CirclePoints({100000, 200000}, 100))));
    TakeSent();
    gTimeZoneOffset = 3600;
    EXPECT_EQ(client.Ask("$ZPU-Alert-Activate,Car1,Yard,1,0,2,0,1,1"), "$A,ZPU-Alert-Activate,");
    EXPECT_TRUE(TakeSent().at(0).find("'Yard'") != std::string::npos);

    const std::string head =
        "$ZPU-Alert-Send,Car1,Gate,1,0,0,0,0,0,0,1,030524140709,50,9,1000001,60,120,1,20,1,0,0,0,0,0,";
    Expect(
        {{head + "1,1,2,250",
          {"$A,ZPU-Alert-Send,"},
          {"Car1 126/46 'Gate' -- 81 FD 18 E7 65 64 00 00 00 C8 00 00 00 FA 00 00 00 32 00 09 C1 3C 00 78 00 14 01"}},
         {head + "2,1,2,3,4",
          {"$A,ZPU-Alert-Send,"},
          {"Car1 139/50 'Gate' -- 81 FD 18 E7 65 64 00 00 00 2C 01 00 00 90 01 00 00 C8 00 00 00 32 00 09 C1 3C 00 78 "
           "00 14 01"}},
         {head + "2,1,2,3", {"$A,ZPU-Alert-Send,S"}},
         {head + "3,1,2,3,4", {"$A,ZPU-Alert-Send,S"}}});
}

TEST_F(UnitKeywords, KeepListsAndTicketsInUnits) {
    Expect({
        {R"($ZPU-LIST,Car1,7,2,1,2,5,al\cpha,7,beta)",
         {"$A,ZPU-LIST,"},
         {"Car1 229/58 01 02 07 02 'al,pha' -- 05 'beta' -- 07"}},
        {"$ZPU-LIST,Car1,7,2,2,1,70000", {"$A,ZPU-LIST,"}, {"Car1 229/18 02 02 07 01 70 11 01"}},
        {"$ZPU-LIST,Idle,7,2,3", {"$A,ZPU-LIST,Idle,7,A"}},
        {"$GeoTicket,Car1,5,A,1,1*2*300*Gate*4*7*1*2*1;",
         {"$A,GeoTicket,"},
         {"Car1 169/36 05 00 00 00 01 00 64 00 00 00 C8 00 00 00 2C 01 'Gate' -- 04 CF"}},
        {"$GeoTicket,Car1,5,R", {"$A,GeoTicket,"}, {"Car1 169/14 05"}},
        {"$GeoTicket,Idle,5,R", {"$A,GeoTicket,Idle,5,A"}},
    });
}

TEST_F(UnitKeywords, CommandASatelliteTerminal) {
    const int boat = AddLinkedUnit("Boat", 'M');
    gTracks[boat].satelliteId = "4711";
    const SOCKET station = ConnectSatelliteStation();
    const std::pair<int, const char*> cases[] = {{2, "012400"}, {3, "030500"}, {4, "012100"},
                                                 {5, "012200"}, {8, "012000"}, {9, "012300"}};
    for (const auto& [action, payload] : cases) {
        EXPECT_EQ(client.Ask(Format("$W,Boat,1,1,%d,101,a,b", action)), "$A,W,");
        std::string received;
        EXPECT_TRUE(TickUntil([&] {
            char bytes[1000];
            received.append(bytes, std::max(ReceiveFromSocket(station, bytes, sizeof bytes), 0));
            return received.find(Format("/4711/acme/pw/4/%s//", payload)) != received.npos;
        })) << action
            << ": " << received;
    }
    closesocket(station);
}

TEST_F(UnitKeywords, ReachTheVehicleWhileTheOperatorWatchesReplays) {
    EnterHistoryView();
    Expect({{"$N,car1", {"$A,N,"}, {"Car1 112/10"}}, {"$V,idle,1", {"$A,V,"}, {"packet 19/19 'Idle'"}}});
}

TEST(GatewayUnits, AClientHangsUpAndCallsAgain) {
    LoggedInProgram program;
    const int car = Live("Car1");
    DbClient client;
    client.LogIn();
    for (const char* call : {"$V,Car1,1", "$W,Car1,2,1,8,0,a,b"}) {
        SCOPED_TRACE(call);
        EXPECT_EQ(client.Ask("$W,Car1,2,1,9,0,a,b"), "$A,W,");
        ASSERT_FALSE(gTrackActivity[car].IsActive());
        EXPECT_EQ(client.Ask("$N,Car1"), "$A,N,A");
        EXPECT_EQ(client.Ask(call), Format("$A,%s,", std::string(call, 1, 1)));
        RunTicks(3);
        EXPECT_TRUE(client.NextLine().starts_with("$P,Car1,"));
        EXPECT_TRUE(gTrackActivity[car].HasFix() && gTrackActivity[car].historyRecording);
    }

    // A client that connects again, as after each lost link, follows all its vehicles anew.
    DeactivateTrack(car);
    for (const char* request : {"$W,Car1,2,1,9,0,a,b", "$V,Car1,1", "$W,Car1,2,1,8,0,a,b"}) {
        client.Ask(request);
        RunTicks();
        EXPECT_FALSE(gTrackActivity[car].IsActive()) << request << " brings back what the operator has deactivated";
    }
}

TEST(LinkedUnits, AClientCallsFollowsAndReleasesAUnitBehindAModem) {
    StandInUnit modem(0, kDeviceModem);
    LoggedInProgram program;
    const int van = AddLinkedUnit("Van", 'P', "03-5551234");
    DbClient client;
    client.LogIn();
    EndDialogues();
    modem.ReadRaw();
    EXPECT_EQ(client.Ask("$V,Van,1"), "$A,V,");
    EXPECT_EQ(modem.ReadRaw(), "ATDT03-5551234\r");
    modem.state.fix = {CurrentUnixTime(), 11544550, 12522000};
    modem.SetCarrier(true);
    Hear(modem, "\r\nCONNECT 9600\r\n" + EncodeUnitFrame(BlankUnitMessage(kHelloType)));
    modem.Run();
    EXPECT_TRUE(client.NextLine().starts_with("$A,V,C,Van"));
    EXPECT_TRUE(client.NextLine().starts_with("$P,Van,0320405.50,00344700.00,"));

    EXPECT_EQ(client.Ask("$V,Van,0"), "$A,V,");
    EXPECT_FALSE(gTrackActivity[van].IsOnLine());
    EXPECT_EQ(client.Ask("$V,Van,0"), "$A,V,A");
}

}  // namespace
