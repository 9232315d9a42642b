// The lists and geo tickets that database clients keep in units.
#include "mapobjects/points/named_points.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "samples/standin/unit_settings.h"
#include "tests/support/commanded_fleet.h"
#include "tests/support/db_client.h"
#include "unitcommands/lists/requests.h"

namespace {

using ClientUnitLists = CommandedFleet;

constexpr char kDone[] = "$A,ZPU-LIST,\r\n", kRefused[] = "$A,ZPU-LIST,S\r\n";

TEST_F(ClientUnitLists, RequestsBecomeCommandsOrAreRefusedWhole) {
    gTimeZoneOffset = 3600;
    gTrackActivity[otherCar].linkState = 1;
    const struct {
        const char *request, *answer, *command = nullptr;
    } cases[] = {
        {"Car1,7,2,3", kDone, "03 02 07 00"},
        {"Car1,7,2,8", kRefused},
        {"Nobody,7,2,8", "$A,ZPU-LIST,Nobody,7,T,\r\n"},
        {"Nobody,256,2,3", kRefused},
        {"Car2,7,2,3", "$A,ZPU-LIST,Car2,7,A\r\n"},
        {"Car1,7,2,2,2,1,70000", kDone, "02 02 07 02 01 00 00 00 70 11 01 00"},
        {"Car1,7,2,2,-1", "$A,ZPU-LIST,S,7\r\n"},
        {"Car1,7,2,2,2,1", "$A,ZPU-LIST,S,7\r\n"},
        {"Car1,7,2,4,010170010005", kDone, "04 02 07 00 05 00 00 00"},
        {"Car1,7,2,7,-2", kDone, "07 02 07 00 FE FF 00 00"},
        {"Car1,7,2,1,2,5,al\\Cpha,7,beta", kDone, "01 02 07 02 'al,pha @35 05 'beta @57 07"},
        {"Car1,7,2,1,2,5,alpha,7", kRefused},
        {"Car1,7,2,1,1,256,alpha", kRefused},
        {"Car1,7,2,1,0", kRefused},
        {"Car1,7,6,1,1,5,alpha", kRefused},
        {"Car1,7,1,1,1,-2,\xE0\xE1,xyz,qr", kDone, "01 01 07 01 E1 E0 @35 'qxy FE FF FF FF"},
        {"Car1,7,7,1,1,1,a,2,12.34,3", kDone, "01 07 07 01 01 00 'a @44 02 00 D2 04 00 00 03 @54"},
        {"Car1,7,7,1,1,1,a,2,-1,3", kRefused},
        {"Car1,7,16,1,1,1,a,2,-1,3,9", kDone, "01 10 07 01 01 00 'a @44 02 09 9C FF FF FF 03 @54"},
        {"Car1,7,18,1,1,1,a,b,2,1", kDone, "01 12 07 01 'a @23 01 'b @45 06"},
        {"Car1,7,19,1,1,9,1,2,2,4,6,8,10,12,14,17", kDone, "01 13 07 01 09 00 64 @20 C8 @24 01 02 03 04 05 06 07 08"},
        {"Car1,7,23,1,1,1,2,3,abcd,n,Yes,z", kDone, "01 17 07 01 01 00 02 @20 03 @24 'abc 00 02 'z @70"},
        {"Car1,7,23,1,1,1,2,3,abcd,x,Y,z", kRefused},
        {"Car1,7,25,1,1,1,0,0,2,-1,359,b", kDone, "01 19 07 01 01 @26 02 00 FF B3 03 00"},
        {"Car1,7,25,1,1,1,0,0,2,-1,360,b", kRefused},
        {"Car1,7,25,1,1,1,0,0,2,0,0,AB", kRefused},
    };
    for (const auto& [request, answer, command] : cases) {
        EXPECT_EQ(HandleUnitListMessage(request), answer) << request;
        EXPECT_EQ(TakeSent(), command ? Texts{AssembleMessage(229, command)} : Texts{}) << request;
    }
    EXPECT_EQ(FieldText(NamedPoints().at(0).name), "9") << "the points of kind 19 are shown on the map";
}

TEST_F(ClientUnitLists, AClientAsksAndHearsTheAnswersThatFitTheirLength) {
    DbClient client;
    client.LogIn();
    EXPECT_EQ(client.Ask("$ZPU-LIST,Car1,7,2,6"), "$A,ZPU-LIST,");
    EXPECT_EQ(client.Ask("$GeoTicket,Car1,5,R"), "$A,GeoTicket,");
    for (const char* answer : {"06 02 07 00 03 00 14 00", "05 02 07 00 00 00 00 80", "07 02 07 02 01 @18 02 @21",
                               "07 02 07 02 01 @18 02 @22", "09 02 07 00"})
        Report(car, 229, answer);
    EXPECT_EQ(client.TakeLines(),
              (Texts{"$ZPU-LIST-Response,Car1,7,2,6,3,20", "$ZPU-LIST-Response,Car1,7,2,5,010170000000",
                     "$ZPU-LIST-Response,Car1,7,2,7,2,1,2"}));
}

TEST_F(ClientUnitLists, AGeoTicketNeedsAllItsPoints) {
    const struct {
        const char *request, *answer, *command = nullptr;
    } cases[] = {
        {"Car1,5,R", "$A,GeoTicket,\r\n", "05 00 00 00"},
        {"Car1,5,X", "$A,GeoTicket,\r\n"},
        {"Nobody,5,R", "$A,GeoTicket,Nobody,5,T,\r\n"},
        {"Car1,5,A,2,1*2*300*Eightlet*4*7*-1*2*1;0*0*0*b*0;", "$A,GeoTicket,\r\n",
         "05 00 00 00 02 00 64 @20 C8 @24 2C 01 'Eightlet 04 C7 @46 'b @56"},
        {"Car1,5,A,2,1*2*3*a*4;1*2*3*b*4", "$A,GeoTicket,S\r\n"},
        {"Car1,5,A,1,-1*2*3*a*4;", "$A,GeoTicket,S\r\n"},
        {"Car1,5,A,1,1*2*3**4;", "$A,GeoTicket,S\r\n"},
    };
    for (const auto& [request, answer, command] : cases) {
        EXPECT_EQ(HandleGeoTicketMessage(request), answer) << request;
        EXPECT_EQ(TakeSent(), command ? Texts{AssembleMessage(169, command)} : Texts{}) << request;
    }
}

}  // namespace
