// The requests about the map: places, objects, regions, pictures and histories.
#include "alerts/regions/map.h"
#include "alerts/regions/regions.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapobjects/places/labels.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/points/named_points.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/zone.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "tests/support/keywords.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/history/history_files.h"
#include "tracks/list/list.h"

namespace {

using MapKeywords = KeywordTest;

constexpr uint32_t kTime = 1709647629;  // 5 March 2024, 14:07:09
const std::string kCentre = "405209.98,-735728.28";
constexpr GeoPoint kCentrePoint{kDefaultCentreLat, kDefaultCentreLon};

TEST_F(MapKeywords, TurnPointsIntoPlacesAndBack) {
    const std::string place = DescribeLocation(kCentrePoint.lat, kCentrePoint.lon);
    const std::string address = "$Request-ADDRESStoLATLON,", refusal = "$A,REQUEST-ADDRESSTOLATLON,";
    gDistanceUnit = 'K';
    Expect({
        {"$U," + kCentre, {"$U," + place}},
        {"$U,1,1", {"$U,,,,,"}},
        {"$U,1", {"$A,U,S"}},
        {"$UU,7," + kCentre, {"$UU,7," + place}},
        {"$UU,7", {"$A,UU,S"}},
        {"$UR,7," + kCentre, {"$UR,7,None," + place, "$A,UR,"}},
        {"$RANM,,7," + kCentre, {"$RSNM,7,None," + place, "$A,RANM,"}},
        {"$RANM,7," + kCentre, {"$A,RANM,S"}},
        {"$Get-Distance,1,2,0,0,10000,0", {"$Distance,1,2,111.701072,KM.", "$A,Get-Distance,"}},
        {"$Get-Distance,1,2,0,0,10000", {"$A,Get-Distance,S"}},
        {address + "1,,alderford,,,,17", {"$LATLON-Response,0,405217.04,-735806.96,17"}},
        {address + "1,,Atlantis,,,,17", {refusal + "ATLANTIS,17,City Not Found"}},
        {address + "1,town,,,,,17", {refusal + "S,17"}},
        {address + "1,,Alderford,,,17", {refusal + "S"}},
        {address + "2,,Alderford,,,,17", {}},
        {address, {refusal + "S"}},
    });
    std::string point;
    ASSERT_TRUE(Scan(client.Ask(address + "1,town,Alderford,Riverside Dr,0,30,8"), "$LATLON-Response,0,%20s", point));
    EXPECT_NE(client.Ask("$U," + point).find("Riverside Dr,Alderford"), std::string::npos) << point;
}

TEST_F(MapKeywords, MoveTheMap) {
    Expect({{"$Z,405100,-735800,405300,-735700", {"$A,Z"}}, {"$Z,1,2,3", {"$Z,S"}}});
    EXPECT_EQ(MarkedPoint(), (GeoPoint{DmsToLatitude(405200), DmsToLongitude(-735730)}));
    EXPECT_NEAR(gMapScale, 1408, 2);
    Expect({{"$X,2,405000,-735000", {"$A,X,"}}, {"$X,-1," + kCentre, {"$A,X,"}}, {"$X,1,2", {"$A,X,S"}}});
    EXPECT_EQ(gMapScale, 3200);
    EXPECT_NEAR(MapPixelOf(kCentrePoint.lat, kCentrePoint.lon).x, gViewWidth / 2, 1);

    Expect({{"$Active-Window", {"$A,Active-Window,"}}});
    EXPECT_TRUE(GetWindowLong(gMainWindow, GWL_EXSTYLE) & WS_EX_TOPMOST);
}

TEST_F(MapKeywords, PlaceAndRemoveSignsPointsAndNotes) {
    ReplaceFile("points.txt", "40.5,-73.5,Pier\r\n0,1,Zero\r\nrubbish\r\n");
    ReplaceFile("server/points.txt", "40.6,-73.6,Hidden\r\n");
    Expect({
        {"$T,A," + kCentre + ",Road\\c closed", {"$A,T,"}},
        {"$T,A," + kCentre + "," + std::string(101, 'x'), {}},
        {"$T,A,1", {"$A,T,S"}},
        {"$TXY,0,100,50,Here", {"$A,TXY,"}},
        {"$D,255,3," + kCentre + ",Crane", {"$A,D,"}},
        {"$D,255,4," + kCentre + ",Lift", {"$A,D,"}},
        {"$D,255,3," + kCentre, {"$A,D,S"}},
        {"$D,1,points.txt", {}},
        {"$D,1,server/points.txt", {}},
        {"$I,A," + kCentre + ",flag.ico", {"$A,I,"}},
        {"$I,A," + kCentre + ",../flag.ico", {"$A,I,S"}},
        {"$I,X," + kCentre + ",flag.ico", {"$A,I,S"}},
        {"$E," + kCentre + ",*,-1", {"$A,E,"}},
    });
    ASSERT_EQ(gStreetSigns.size(), 2u);
    EXPECT_EQ(gStreetSigns[0].text, "Road, closed");
    EXPECT_EQ(gStreetSigns[1].point, MapPointAt({100, 50}));
    EXPECT_EQ(NamedPoints().size(), 3u);
    EXPECT_EQ(MapNotes().size(), 1u);

    Expect({{"$T,R," + kCentre + ",Road", {"$A,T,"}},
            {"$TXY,1,100,50,", {"$A,TXY,"}},
            {"$E," + kCentre + ",Crane", {"$A,E,"}},
            {"$E," + kCentre + ",*,4", {"$A,E,"}},
            {"$I,R," + kCentre + ",flag.ico", {"$A,I,"}}});
    EXPECT_TRUE(gStreetSigns.empty() && MapNotes().empty());
    EXPECT_TRUE(NamedPoints().size() == 1 && FieldText(NamedPoints()[0].name) == "Pier");
}

TEST_F(MapKeywords, DrawAndTestAlertRegions) {
    ReplaceFile("long.txt", "Nine char,10,20,Old name\r\n");
    Expect({{"$DrawAlerts,long.txt", {"$A,DrawAlerts,S"}},
            {"$Get-L-Alert-List", {"$A,Get-L-Alert-List,N"}},
            {"$DrawAlerts,none.txt", {}},
            {"$DrawAlerts", {"$A,DrawAlerts,S"}}});
    ReplaceFile("regions.txt",
                "Pier,10,20,Old name\r\nGate,40.5,-73.5,The gate\r\nPier,11,21\r\nZero,0,1,x\r\nshort,1\r\n");
    EXPECT_EQ(client.Ask("$DrawAlerts,./regions.txt\r\n$DrawAlerts,regions.txt"), "$A,DrawAlerts");
    TakeSent();
    Expect({{"$Get-L-Alert-List", {"$Alert-List-Response,alerts.adb,,2,Gate,Pier,"}},
            {"$Alert,a,b,Gate,403000.5,-733000", {"$Alert-Response,a,b,Gate,1"}},
            {"$Alert,a,b,Gate,403001,-733000", {"$Alert-Response,a,b,Gate,0"}},
            {"$Alert,a,b,Pier,110000,210000", {"$Alert-Response,a,b,Pier,1"}},
            {"$Alert,a,b,None,1,1", {"$Alert-Response,a,b,None,0"}},
            {"$Alert,a,b,Gate,1", {"$A,Alert,S"}}});
    EXPECT_EQ(gCurrentAlertRegion, "Pier");
    EXPECT_EQ(ReadWholeFile("alerts.nam"), "Gate,The gate,\r\n");
    EXPECT_EQ(FindAlertRegionByName("Gate")->record.actions, 85);
}

TEST_F(MapKeywords, DrawPicturesWithoutTouchingTheMapOrOtherFiles) {
    const auto view = [] { return std::tuple(MapPointAt({0, 0}), MapPointAt({gViewWidth, gViewHeight}), gMapScale); };
    const auto shown = view();
    const std::string area = "$J,405150,-735800,405240,-735640,", settings = ReadWholeFile("settings").value();
    Expect({
        {area + "3,2,map.bmp", {"$A,J,"}},
        {area + "3,2,settings", {"$A,J,F"}},
        {area + "3,2,comports", {"$A,J,F"}},
        {area + "3,2,server/map.bmp", {"$A,J,F"}},
        {area + "3,2", {"$A,J,F"}},
        {area + "0,2,map.bmp", {"$A,J,S,"}},
        {area + "30000,30000,map.bmp", {"$A,J,M"}},
        {"$J,405240,-735800,405150,-735640,3,2,map.bmp", {"$A,J,S,"}},
        {"$JFOV," + kCentre + ",400,300", {"$A,JFOV,S,"}},
    });
    EXPECT_EQ(ReadWholeFile("settings"), settings);
    EXPECT_EQ(
        ReadWholeFile("map.bmp"),
        HexBytes(
            "42 4D 46 00 00 00 00 00 00 00 36 00 00 00 28 00 00 00 03 00 00 00 02 00 00 00 01 00 10 00 00 00 00 00 "
            "00 00 00 00 13 0B 00 00 13 0B 00 00 00 00 00 00 00 00 00 00") +
            ReadWholeFile("map.bmp")->substr(54, 16));

    // Car2, which its state makes white, stands 250 m north and east of the middle: 75 pixels in a field of 1,000 m
    // over 300.
    gTrackActivity[Live("Car2")].recentFixes[gTrackActivity[Live("Car2")].recentIndex] = {kTime, kCentrePoint.lat + 812,
                                                                                          kCentrePoint.lon + 1074};
    gTrackActivity[Live("Car2")].listed = false;
    EXPECT_EQ(client.Ask("$JFOV," + kCentre + ",400,300,1000,map.bmp"), "$A,JFOV,");
    const std::string picture = ReadWholeFile("map.bmp").value();
    ASSERT_EQ(picture.size(), 54u + 800 * 300);
    EXPECT_EQ(UnitMessageView(picture).u16(54 + 800 * (150 + 75) + 2 * (200 + 75)), 0x7FFF);
    if (const char* folder = std::getenv("KTZ_SHOTS")) CopyFile("map.bmp", folder + std::string("/map-picture.bmp"));

    EXPECT_EQ(view(), shown);
}

TEST_F(MapKeywords, TellAHistoryInOrderWhenSomeOfItHasComeLate) {
    for (const uint32_t first : {1u, 21u, 11u})
        for (uint32_t n = first; n < first + 10; ++n) AppendTrackHistoryFix(Live("Car1"), {kTime + n, 0, 0});
    for (int second = 10; second < 30; ++second) {
        std::string next = "$H,Car1";
        for (int n = 1; n <= 10; ++n) next += Format(",0000000.00,00000000.00,0305241407%d", second + n);
        Expect({{Format("$H,Car1,0305241407%d", second), {next, "$A,H,"}}});
    }
}

TEST_F(MapKeywords, TellAndReplayHistories) {
    std::vector<PositionFix> fixes;
    for (uint32_t n = 0; n < 20; ++n) fixes.push_back({kTime + n, 100, int32_t(100 * n)});
    WriteHistory("Gone", fixes);
    WriteHistory("server/Gone", fixes);
    Expect({{"$H,Gone,030524140726",
             {"$H,Gone,0000001.00,00000018.00,030524140727,0000001.00,00000019.00,030524140728", "$A,H,"}},
            {"$H,Gone,030524140728", {"$A,H,"}},
            {"$H,server/Gone,010100000000", {"$A,H,"}},
            {"$H,Gone,0305241407", {"$A,H,S"}}});
    EXPECT_EQ(std::ranges::count(client.Ask("$H,Gone,010100000000"), ','), 1 + 10 * 3);
    client.TakeLines();

    gTimeZoneOffset = 3600;
    const std::string period = ",P,L,03/05/24 15:07:11,05/03/24 15:07:15";
    Expect(
        {{"$ReplayHistory,Gone" + period, {"$ReplayHistory,T"}}, {"$ReplayHistory,Gone,P,L", {"$A,ReplayHistory,S"}}});
    const int history = AddTrack("Gone", kHistoryTrack, kGatewaySource);
    EXPECT_EQ(client.Ask("$ReplayHistory,Gone" + period), "$A,ReplayHistory,");
    EXPECT_EQ(SelectedTrack(), history);
    EXPECT_EQ(std::pair(gTrackActivity[history].historyStart, gTrackActivity[history].historyEnd), std::pair(24, 72));
    EXPECT_EQ(client.Ask("$ReplayHistory,Gone,D,3"), "$A,ReplayHistory,");
    EXPECT_EQ(gTrackActivity[history].fetchFrom, CurrentUnixTime() - 3 * kSecondsPerDay);

    setenv("TZ", "GMT0BST,M3.5.0/1,M10.5.0", 1);
    SetUnixTime(1783000000);  // July, when the clock is an hour ahead of that in March
    TakeComputerZone();
    EXPECT_EQ(client.Ask("$ReplayHistory,Gone,P,L,03/05/24 14:07:11,05/03/24 14:07:15"), "$A,ReplayHistory,");
    EXPECT_EQ(std::pair(gTrackActivity[history].fetchFrom, gTrackActivity[history].fetchTo),
              std::pair(kTime + 2, kTime + 6));
}

TEST_F(MapKeywords, ReplayWhatTheServerHasOfAVehicle) {
    program.Vehicle("Car1").history = {{kTime, 100, 100}, {kTime + 10, 100, 200}, {kTime + 90, 100, 300}};
    gTimeZoneOffset = 0;
    EXPECT_EQ(client.Ask("$ReplayHistory,Car1,P,S,03/05/24 14:07:05,05/03/24 14:07:30"), "$A,ReplayHistory,");
    ASSERT_TRUE(TickUntil([] { return gTrackActivity[SelectedTrack()].HasFix(); }));
    EXPECT_EQ(gTracks[SelectedTrack()].kind, kHistoryTrack);
    EXPECT_EQ(gTrackActivity[SelectedTrack()].CurrentFix(), (PositionFix{kTime, 100, 100}));
    EXPECT_EQ(client.Ask("$ReplayHistory,Nobody,A,S"), "$ReplayHistory,T");

    program.Vehicle("Car2").history = {{kTime, 100, 100}};
    EXPECT_EQ(client.Ask("$ReplayHistory,Car2,A,S"), "$A,ReplayHistory,");
    EndReplayMode();
    ASSERT_TRUE(TickUntil([] { return !ReadHistory("Car2").empty() && ReadHistory("Car2")[0].time == kTime; }));
    RunTicks();
    EXPECT_FALSE(gHistoryMode) << "the live vehicles have gone from the map";

    ActivateTrack(Live("Car1"));
    EXPECT_EQ(client.Ask("$ReplayHistory,Car1,A,L"), "$A,ReplayHistory,");
    EXPECT_TRUE(gTrackActivity[SelectedTrack()].HasFix());
}

TEST_F(MapKeywords, ReplayTheVehicleThatTheyNameThoughAnotherIsSelected) {
    for (const char* name : {"Car1", "Car2"}) WriteHistory(name, {{kTime, 100, 100}});
    SelectTrackInList(Live("Car1"));
    for (const char* name : {"Car2", "Car1"}) {
        EXPECT_EQ(client.Ask(Format("$ReplayHistory,%s,A,L", name)), "$A,ReplayHistory,");
        EXPECT_EQ(gTracks[SelectedTrack()].name, name);
    }
}

TEST_F(MapKeywords, WriteReportsAndTakeRemotePositions) {
    AddTrack("Bus 7", kGatewayTrack, -1);
    WriteHistory("Bus 7", {{kTime, kCentrePoint.lat, kCentrePoint.lon}});
    client.Send("$CAS,BIN,Bus 7\r\n");
    RunTicks(3);
    EXPECT_EQ(client.NextLine(), "$CAS,BIN," + GetCurrentDirectory() + "\\,Bus 7bin.txt,1");
    EXPECT_EQ(client.NextLine(), "$A,CAS,BIN");
    Expect({{"$CAS,BIN,No", {"$A,CAS,BIN,Invalid Track Name"}},
            {"$CAS", {"$A,CAS,BIN,S"}},
            {"$RPTSTOP,*", {"$A,RPTSTOP,S"}},
            {"$RPTSTOP*,24,100,5,0,,stops.txt", {"$A,RPTSTOP,S"}}});
    EXPECT_NE(ReadWholeFile("Bus 7bin.txt").value().find("Alderford"), std::string::npos);

    EXPECT_EQ(client.Ask("$RPTSTOP*,24,100,5,0,,stops.txt,1,Idle"), "$A,RPTSTOP,");
    RunTicks(3);
    EXPECT_EQ(client.NextLine(), "$PRNRPTPSTOP,");

    const int remote = AddActiveTrack("Remote", kDataLinkTrack);
    gTracks[remote].unitText = "0521";
    gTrackActivity[remote].lineState = 2;
    gTimeZoneOffset = 3600;
    Expect({{"$Remote-LRES,0521," + kCentre + ",24/03/05 15:07:09,0,0", {"$A,Remote-LRES,"}},
            {"$Remote-LRES,0521," + kCentre + ",24/03/05 15:07:09,0", {"$A,Remote-LRES,S"}},
            {"$Remote-LRES,0522," + kCentre + ",24/03/05 15:07:09,0,0", {"$A,Remote-LRES,T"}}});
    EXPECT_EQ(TakeNote(), "TCP-IP Unit: 0522 is not in the Track SetUp");
    EXPECT_TRUE(gTrackActivity[remote].IsOnLine());
    EXPECT_EQ(ReadHistory("Remote"), (std::vector<PositionFix>{{kTime, kCentrePoint.lat, kCentrePoint.lon}}));
}

}  // namespace
