// What clients and plug-ins are told about the bus lines.
#include "integration/clients/server.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "model/options.h"
#include "platform/file.h"
#include "requests/plugins/buttons.h"
#include "routes/lines/stop_signs.h"
#include "tests/support/keywords.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"

namespace {

constexpr uint32_t kTime = 1709647629;  // 5 March 2024, 14:07:09

LineStopRecord Stop(const char* number, const char* name, double share, int minutes) {
    return {.number = number, .name = name, .share = share, .diagramStop = share != 50, .nextArrival = minutes};
}

// The tables are set by hand, and no tick runs: the program would work the estimates out anew.
class LineKeywords : public KeywordTest {
protected:
    void AddLines() {
        BusLineRecord both{.name = "01201000", .text3 = "c", .text5 = "e", .text6 = "f", .shortLabel = "00-North"};
        both.displayName = "Harbour line";
        both.Direction(kForward) = {
            .stops = {Stop("1", "Station, east", 0, 9999), Stop("2", "School", 50, 7), Stop("3", "Harbour", 100, 8888)},
            .namedDiagramStops = 2,
            .nextDeparture = kTime};
        both.Direction(kReturn) = {.stops = {Stop("4", "Harbour", 0, 3), Stop("", "Station", 100, 9)},
                                   .nextDeparture = kNoSchedule};
        BusLineRecord variant{.name = "01203500"};
        variant.Direction(kForward).stops = {Stop("2", "School", 0, 4), Stop("5", "Mill", 100, -1)};
        BusLineRecord excepted = variant;
        excepted.name = "09903000";
        excepted.ivrException = true;
        gBusLines = {both, variant, excepted};
    }

    void ExpectAnswers(const std::vector<Exchange>& exchanges) {
        for (const Exchange& exchange : exchanges) {
            client.Send(exchange.request + "\r\n");
            EXPECT_EQ(client.TakeLines(), exchange.answer) << exchange.request;
        }
    }
};

TEST_F(LineKeywords, SayWhenThereAreNoLines) {
    ExpectAnswers({{"$ReqRoutes,0", {"$A,ReqRoutes,No Lines"}},
                   {"$ReqRoutes", {"$A,ReqRoutes,S"}},
                   {"$ReqRouteInfo,0", {"$A,ReqRouteInfo,No Lines"}},
                   {"$ReqRoutePrimeDef,0,012,F", {"$A,RoutePrimeDef,No Lines"}},
                   {"$ReqRouteEstStop,0,012,1", {"$A,ReqRouteEstStop,No Lines"}},
                   {"$ReqLineStops,012", {"$A,ProcessMsgReqLineStops,No Lines"}},
                   {"$ReqAllLineStops", {"$A,ProcessMsgReqAllLineStops,No Lines"}}});
}

TEST_F(LineKeywords, ListLinesAndStops) {
    AddLines();
    ExpectAnswers({
        {"$ReqRoutes,0", {"$Routes,0,2,01201000,Station  east,Harbour,Harbour,Station,01203500,School,Mill,,"}},
        {"$ReqRouteInfo,0", {"$RouteInfo,01201000,North,c,Harbour line,e,f"}},
        {"$ReqRoutePrimeDef,0,01202000,B", {"$RoutePrimeDef,0,01202000,B,0,Harbour,0.000000,Station,100.000000"}},
        {"$ReqRoutePrimeDef,0,012,F", {"$RoutePrimeDef,0,012,F,2,Station  east,0.000000,Harbour,100.000000"}},
        {"$ReqRoutePrimeDef,0,012,X", {"$A,RoutePrimeDef,RD"}},
        {"$ReqRoutePrimeDef,0,013,X", {"$A,RoutePrimeDef,RN"}},
        {"$ReqRoutePrimeDef,0,012", {"$A,RoutePrimeDef,S"}},
        {"$ReqLineStops,01203500", {"$LineStops,01203500,2,2,5,"}},
        {"$ReqLineStops,01202000", {"$LineStops,01202000,2,4,"}},
        {"$ReqLineStops,x", {"$A,ProcessMsgReqLineStops,RN"}},
        {"$ReqAllLineStops",
         {"$LineStops,01201000,3,1,2,3,", "$LineStops,01202000,2,4,", "$LineStops,01203500,2,2,5,",
          "$LineStops,09903000,2,2,5,", "$A,ProcessMsgReqAllLineStops"}},
    });

    gBusLines.resize(1);
    TakePluginCalls();
    SendDestLineToPlugins();
    EXPECT_EQ(TakePluginCalls(),
              (Lines{"P Message Dest Line:" + FormatLineName("01201000") + ", Harbour",
                     "P Message Dest Line:" + FormatLineName("01202000") + ", Station", "P Message Dest Line:Last"}));
    HostOf("P").HostMessage("RequestScheduleFromDB");
    gBusLines.clear();
    EXPECT_EQ(TakeSent(), (Lines{"ExpLineSchedReq,01201000,3", "ExpLineSchedReq,01202000,2"}));
}

TEST_F(LineKeywords, TellSchedulesAndArrivals) {
    AddLines();
    gTimeZoneOffset = 3600;
    SetUnixTime(kTime);
    ReplaceFile("01201000.sch", "03/05/24\r\nBus-1-07:00-07:30-1\r\nCar2-23:50-00:20-1\r\n");
    const std::string ruler = "$RouteEstRuler,0,01201000,F,9999,8888", stop = "$ReqRouteEstStop,0,";
    ExpectAnswers({
        {"$ReqRouteSched,0,01201000,F",
         {"$RouteNextExit,0,01201000,F,15:07", ruler,
          "$RouteSched,0,01201000,F,03-05-2024,2,07:00,07:30,,Bus-1,,,23:50,00:20,,Car2,,"}},
        {"$ReqRouteSched,0,01202000,B", {""}},
        {"$ReqRouteEstRuler,0,01201000,F", {ruler}},
        {"$ReqRouteEstRuler,0,01201000,B", {}},
        {stop + "012,2", {"$RouteEstStop,0,0120,2,2,4"}},
        {stop + "012,4", {"$RouteEstStop,0,0120,4,4,3"}},
        {stop + "01201,2", {"$RouteEstStop,0,01201,2,2,4,5,1,,,,01203500,0,-1"}},
        {stop + "01201,1", {"$RouteEstStop,0,01201,1,1,-1"}},
        {stop + "01201,3", {"$RouteEstStop,0,01201,3,3,-2"}},
        {stop + "01201,5", {"$A,ReqRouteEstStop,-10,01201,5"}},
        {stop + "01201,6", {"$A,ReqRouteEstStop,-1,01201,6"}},
        {stop + "013,1", {"$A,ReqRouteEstStop,-5,0130,1"}},
        {stop + "012,-1", {"$A,ReqRouteEstStop,No stopNum"}},
    });
    ReplaceFile("01202000.sch", "03/04/24\r\nCar2-07:00-07:30-2\r\n");
    ExpectAnswers({{"$ReqRouteSched,0,01202000,B", {"$RouteSched,0,01202000,B,03-05-2024,0"}}});
    ReplaceFile("01202000.sch", "03/05/24\r\nCar2-08:00-08:30-2\r\n");
    ExpectAnswers({{"$ReqRouteSched,0,01201000,B", {"$RouteSched,0,01201000,B,03-05-2024,1,08:00,08:30,,Car2,,"}}});

    LineStopRecord& school = gBusLines[1].Direction(kForward).stops[0];
    school.nextBus = Live("Car1");
    school.followingArrival = 19;
    const std::tuple<const char*, int, int, int> buses[] = {
        {"Car1", 1, 0, -2}, {"Car2", 'd', 1, 0}, {"Truck1", 2, 0, 0}};
    for (const auto& [name, direction, kept, minutes] : buses) {
        TrackActivity& bus = gTrackActivity[Live(name)];
        bus.routeName = direction == kReturn ? "01202000" : "01201000";
        bus.routeActive = 1;
        bus.routeProgress = 12.5;
        bus.routeDirection = direction;
        bus.keptDirection = kept;
        bus.minutesOffSchedule = minutes;
    }
    ExpectAnswers(
        {{stop + "01201,2", {"$RouteEstStop,0,01201,2,2,4,5,1,Car1,14713698,102975872,01203500,-1,19"}},
         {"$ReqRouteStatus,0,01201000,F", {"$RouteStatus,0,01201000,F,2,Car1,12.500000,E,-2,Car2,12.500000,S,0"}},
         {"$ReqRouteStatus,0,01201000,B", {"$RouteStatus,0,01201000,B,1,Truck1,12.500000,D,0"}}});
}

TEST_F(LineKeywords, KeepStopSignsAndReloadTheLines) {
    ReplaceFile("stopSigns.txt", "12,Station");
    ExpectAnswers({{"$AddStopSign,12", {"$A,AddStopSign,Exist"}},
                   {"$AddStopSign,", {"$A,AddStopSign,S"}},
                   {"$ReqBusStopInfo", {"$A,ReqBusStopInfo"}}});
    EXPECT_TRUE(gStopInfoToClients && gDbClients[0].busStopInfo);
    ExpectAnswers({{"$AddStopSign,13", {"$RouteUpdated", "$A,AddStopSign,"}},
                   {"$InitDiagram", {"$RouteUpdated", "$A,InitDiagram,"}}});
    EXPECT_EQ(ReadWholeFile("stopSigns.txt"), "12,Station\r\n13\r\n");
}

}  // namespace
