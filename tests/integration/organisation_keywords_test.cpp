// The requests about the organisation, its notifications and its route server; and the table of keywords as a whole.
#include "alerts/events/unit_events.h"
#include "mapobjects/map_places.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "requests/clients/keywords.h"
#include "search/planning/planned_route.h"
#include "tests/support/keywords.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"

namespace {

using OrganisationKeywords = KeywordTest;

TEST_F(OrganisationKeywords, ListVehiclesGroupsAndSettings) {
    gTracks[Live("Car1")].unitNumber = 3232235777;
    gTimeZoneOffset = -5400;
    gDistanceUnit = 'K';
    std::string switches = "$Send-Switch-Text,";
    for (SwitchText& entry : gSwitchTexts) switches += (entry.text = std::string(79, 's')) + ',';
    Expect({
        {"$Q,Serial", {"$Q,Serial,4,Car1,-1062731519,Car2,1002,Truck1,1003,Idle,0,"}},
        {"$Q,2", {"$Q-Tree-Client,2,Car,Truck,2,North,1,Hills,South,1,Harbour"}},
        {"$Q,ClientTree",
         {"$Q,ClientTree,4,Car1,North,Hills,Car,Car2,North,Hills,Car,Truck1,South,Harbour,Truck,Idle,,,,",
          "$A,Q,ClientTree"}},
        {"$Q,ClientTreeUpdate,Car1,South,Harbour,Truck",
         {"$A,Q,ClientTreeUpdate"},
         {"packet 50/31 1F 00 00 00 'Car1' -- 02 00 00 00 15"}},
        {"$Q,ClientTreeUpdate,Car1,South,Hills,Truck", {"$A,Q,ClientTreeUpdate"}},
        {"$Q,ClientTreeUpdate,Car1,South,Harbour", {"$A,Q,ClientTreeUpdate,S"}},
        {"$Get-Switch-Text", {switches}},
        {"$GETREGION", {"$SETREGION,-1.50,A,24,K"}},
        {"$GetEntryInfo,5,Car1", {"$EntryInfo,5,Car1,", "$A,GetEntryInfo,"}},
        {"$SetPinRelayMode,x", {"$A,SetPinRelayMode,"}},
        {"$SetPinRelayMode", {"$A,SetPinRelayMode,S"}},
    });
    RenameTrack(Live("Idle"), "Bus 7");
    Expect({{"$GetEntryInfo,5,Bus 7", {"$GetEntryInfo,A"}}});
}

TEST_F(OrganisationKeywords, NameVehiclesAndDrivers) {
    const int car = Live("Car1");
    gTracks[car].unitNumber = 77;
    Expect({
        {"$DriverExInfo,Car1,12,Ruth Levi", {"$A,$DriverExInfo"}, {"Car1 35:12,Ruth Levi,"}},
        {"$DriverExInfo,Car1,13,", {}},
        {"$DriverExInfo,No,12,Ruth", {"$A,$DriverExInfo,T"}},
        {"$DriverExInfo,Car1,12", {"$A,$DriverExInfo,S"}},
        {"$DallasKey,13,5", {"$A,$DallasKey"}},
        {"$DallasKey,12", {"$A,$DallasKey,S"}},
    });
    EXPECT_EQ(gTrackActivity[car].driverName, "Ruth Levi");
    Expect({
        {"$DallasKey,12,4711", {"$A,$DallasKey"}},
        {"$DallasKey,0,777", {"$A,$DallasKey"}},
        {"$VehicleRename,0,Nobody", {"$A,$VehicleRename"}},
        {"$VehicleRename,77,../x", {"$A,$VehicleRename,S"}},
        {"$VehicleRename,77,Red,van", {"$A,$VehicleRename,S"}},
        {"$VehicleRename,77,car2", {"$A,$VehicleRename,S"}},
        {"$VehicleRename,78,Van", {"$A,$VehicleRename"}},
        {"$VehicleRename,77", {"$A,$VehicleRename,S"}},
        {"$VehicleRename,77,Red van", {"$A,$VehicleRename"}, {"packet 51/40 28 00 00 00 'Car1' -- 'Red van'"}},
    });
    EXPECT_EQ(gTrackActivity[car].driverName, "4711");
    EXPECT_EQ(std::ranges::count(gTrackActivity, "777", &TrackActivity::driverName), 0) << "0 is nobody's number";
}

TEST_F(OrganisationKeywords, FillInTheShopOfAnEmergency) {
    Expect({{"$ShopNumber-Response,Car1,Shop 9,1", {"$A,ShopNumber-Response,O"}},
            {"$ShopNumber-Response,No,Shop 9,1", {"$A,ShopNumber-Response,A"}},
            {"$ShopNumber-Response,Car1,Shop 9", {"$A,ShopNumber-Response,S"}}});
    ShowUnitEmergencyWindow("Car1", {1, 1}, CurrentUnixTime());
    Expect({{"$ShopNumber-Response,Car1,Shop 9,1", {"$ShopNumber,Car1,1", "$A,ShopNumber-Response,"}}});
    EXPECT_EQ(GetDlgItemText(FindDialog("WMBEMERGENCY"), 1411), "Shop 9");
}

TEST_F(OrganisationKeywords, PassNotificationsOn) {
    Expect({
        {R"($DBNotification,Audit\cdone)", {"$A,DBNotification,"}, {"Audit,done"}},
        {"$DBNotification", {"$A,DBNotification,S"}},
        {"$SubmitNotification,Snow, take care", {"$A,SubmitNotification,"}, {"9999 52:Snow, take care"}},
        {"$SubmitNotification", {"$A,SubmitNotification,S"}},
        {"$SubmitUserNotification,User:omer,Call me", {"$A,SubmitUserNotification,"}, {"omer@9999 64:Call me"}},
        {"$SubmitUserNotification,User:thirteen chars,Call me", {"$A,SubmitUserNotification,"}},
        {"$SubmitUserNotification,User:omer", {"$A,SubmitUserNotification,"}},
    });
    EXPECT_EQ(TakePluginCalls("Message"), Lines{"P Message Snow, take care"});
}

TEST_F(OrganisationKeywords, ConnectClientsWithTheRouteServer) {
    const std::string question = "Get-Route-Info,DuvirU,1,1,405200,-735700,0,405210,-735710";
    const std::string name = "$Route-Server-Name-Response,DuvirU";
    Expect({
        {"$Route-Server-Login,router,word", {"$A,RouteServerLogin,P"}},
        {"$Route-Server-Login,router", {"$A,RouteServerLogin,S,"}},
        {"$DB-Route-Server-Name", {name, name}, {"DB-Route-Server-Name"}},
        {"$" + question, {"$A,Get-Route-Info,"}, {question}},
        {"$Get-Route-Info,DuvirU,1,1", {"$A,Get-Route-Info,S"}},
        {"$Router-Server-Response,1,2.5,left", {"$Route-Info-Response,1,2.5,left", "$A,Router-Server-Response,"}},
        {"$Router-Server-Response,1", {"$Route-Info-Response,S,", "$A,Router-Server-Response,S"}},
    });

    gRouteLinePoints = {{1, 2}, {3, 4}};
    client.Ask("$" + question);
    program.server.Broadcast(
        Packet(PacketType::TextCommand, ByteWriter().CString("Route-Info-Response,1,2.5,Go;405200;-735700;")));
    EXPECT_EQ(client.NextLine(), "$Route-Info-Response,1,2.5,Go;405200;-735700;");
    EXPECT_EQ(gRouteLinePoints.size(), 2u) << "the operator's own";

    // Both ask at the same time, and the client is served first.
    const auto answer = [&](const std::string& way) {
        const std::string text = "Route-Info-Response,1,2.5," + way;
        program.server.Broadcast(Packet(PacketType::TextCommand, ByteWriter().CString(text)));
        RunTicks(3);
        EXPECT_EQ(client.NextLine(), "$" + text);
    };
    client.Ask("$" + question);
    const GeoPoint start = *ParsePositionText("410000,-740000");
    ASSERT_TRUE(RequestRoute(nullptr, {start, {1, 1}}));
    answer("Go;405200;-735700;");
    EXPECT_TRUE(gRouteRequestPending) << "that was the client's";
    answer("Go;410001;-740001;On;410100;-740100;");
    EXPECT_FALSE(gRouteRequestPending);
    EXPECT_EQ(gRouteLinePoints.front().lat, ParsePositionText("410001,-740001")->lat);

    gValidIps = {{"127.0.0.2", "router", "word"}};
    DbClient router("127.0.0.2");
    router.LogIn("router");
    EXPECT_EQ(router.Ask("$Route-Server-Login,router,Word"), "$A,RouteServerLogin,P");
    for (int again = 0; again < 2; ++again)
        EXPECT_EQ(router.Ask("$Route-Server-Login,router, word"), "$A,RouteServerLogin,");
    EXPECT_EQ(ReadWholeFile("RouteServer"), "router\r\n");
}

TEST_F(OrganisationKeywords, EveryKeywordIsServedAndSurvivesHostileFields) {
    const std::string tails[] = {"",
                                 ",",
                                 ",,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,",
                                 ",Car1," + std::string(9000, '9'),
                                 "," + std::string(9000, 'x') + ",1,1,1",
                                 ",Car1,-2147483648,4294967296,1e308,-1e308,nan,%s%n,\\",
                                 ",1e308,-1e308,1e308,1e308,32767,32767,../outside",
                                 ",../outside,1,../outside,../outside"};
    DbClient other;
    other.LogIn();
    for (const std::string_view keyword : DbKeywords()) {
        if (keyword == "$O") continue;
        for (const std::string& tail : tails) client.Send(std::string(keyword) + tail + "\r\n");
        for (const std::string& line : client.TakeLines())
            EXPECT_TRUE(line.starts_with('$') && line != "$this code is not defined") << keyword << ": " << line;
        other.TakeLines();
        RunTicks();
    }
    EXPECT_EQ(other.Ask("$Q,1"), "$Q,3,Car1,Car2,Truck1,");
    EXPECT_TRUE(FindFiles("../outside*").empty());
}

}  // namespace
