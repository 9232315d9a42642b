// The report lines: their way from a unit to a client, their fields, and who gets which.
#include "alerts/events/unit_events.h"
#include "alerts/regions/crossings.h"
#include "integration/clients/reports.h"
#include "model/login_state.h"

#include <gtest/gtest.h>

#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/server.h"
#include "integration/plugins/host.h"
#include "mapobjects/places/location_text.h"
#include "model/operator.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/socket_queue.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tests/support/db_client.h"
#include "tests/support/gateway.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tests/support/unit.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/dispatcher.h"

namespace {

using Lines = std::vector<std::string>;

constexpr uint32_t kTime = 1709647629;                          // 5 March 2024, 14:07:09
constexpr int32_t kLatitude = 11544550, kLongitude = 12522000;  // 32 04 05.5 north, 34 47 east

Lines gPluginLines;

void AddListeningPlugin() {
    gPluginTable.emplace_back().deliverMessage = [](const char* text) { gPluginLines.push_back(text); };
}

TEST(DbReports, APositionFromAUnitOnALineReachesItsFollowersAndTheHistory) {
    InstallSampleTown();
    StandInUnit unit;
    LoggedInProgram program;
    const int track = StartOwnVehicle(unit);
    const std::string name = gTracks[track].name;
    DbClient brief, full, other;
    brief.LogInAndFollow(name);
    full.LogInAndFollow(name);
    other.LogInAndFollow("Car1");
    EXPECT_EQ(full.Ask("$SetUpdateMode,S"), "$A,SetUpdateMode,");
    EXPECT_EQ(full.Ask("$C," + name + ",again"), "$A,C,");

    const UnitFix fix{kTime, 14712998, 102975172, 36, 45};
    const std::string place = DescribeLocation(fix.latitude, fix.longitude);
    EXPECT_NE(place.find("Alderford"), place.npos) << place;
    const Lines briefLine{"$P," + name + ",0405209.98,-0735728.28,030524140709," + place};
    const Lines fullLine{"$S," + name + ",0405209.98,-0735728.28,10,030524140709,P,4294967295," + place + ",90"};
    unit.MoveTo(fix);
    // By the program's own ticks, without a request that would make it send.
    ASSERT_TRUE(TickUntil([&] { return brief.Receive() && brief.received.ends_with("\r\n"); }));
    EXPECT_EQ(brief.TakeLines(), briefLine);
    EXPECT_EQ(full.TakeLines(), fullLine);
    EXPECT_EQ(other.TakeLines(), Lines{});
    EXPECT_EQ(ReadHistory(name), (std::vector<PositionFix>{{fix.time, fix.latitude, fix.longitude}}));

    // One client asks for the position after another has stopped following.
    EXPECT_EQ(full.Ask("$S," + name), "$A,S,");
    EXPECT_EQ(other.Ask("$G," + name), "$A,G,");
    unit.Run();
    EXPECT_EQ(brief.TakeLines(), briefLine);

    unit.MoveTo({});
    unit.Run();
    EXPECT_EQ(brief.TakeLines(), Lines{"$A,N,N"});
    EXPECT_EQ(full.TakeLines(), Lines{});
    EXPECT_EQ(other.TakeLines(), Lines{});
}

TEST(DbReports, EachLineHasItsFieldsAndItsReceivers) {
    LoggedInProgram program;
    SetUnixTime(kTime);
    gTimeZoneOffset = 3600;
    const int car = FindTrackByName("Car1", kGatewayTrack);
    gTrackActivity[car].heading = 45;
    DbClient client, notLoggedIn;
    client.LogInAndFollow("Car1");
    client.Ask("$SetUpdateMode,S");
    notLoggedIn.TakeLines();
    AddListeningPlugin();

    // "@" stands for the track, the position, the speed and the time; no place is known, which makes four commas.
    const auto expect = [&](std::string line, size_t copiesForPlugins) {
        if (const size_t at = line.find('@'); at != line.npos)
            line.replace(at, 1, "Car1,0320405.50,00344700.00,12,030524140709");
        EXPECT_EQ(client.TakeLines(), Lines{line});
        EXPECT_EQ(std::exchange(gPluginLines, {}), Lines(copiesForPlugins, line + "\r\n"));
    };
    ReportTrackPositionToDb(car, -kLatitude, 129600000 - kLongitude, UINT32_MAX, 0, 255, 7);
    expect("$S,Car1,-320405.50,-0344700.00,0,030524140709,P,7,,,,,,510", 1);
    const uint8_t inputs[] = {1, 0, 1}, outputs[] = {9, 0};
    ReportTrackStatusListToDb(car, inputs, outputs, "Door", kTime, kLatitude, kLongitude, 12.4, 300);
    expect("$S,@,S,300,,,,,,10190Door,45", 2);
    ReportTrackInputsToDb(car, {1, 0, 0, 0, 0, 0, 0, 1, 9, 9, 9}, kTime, kLatitude, kLongitude, 12.4, 300, -1);
    expect("$S,@,S,300,,,,,,10000001999,-1", 2);
    ReportTrackEventToDb(car, "Lost", UINT32_MAX, kLatitude, kLongitude, 3, 12.4, 300);
    ReportTrackEventToDb(car, "Speeding\r\n$O,logoff", kTime, kLatitude, kLongitude, 3, 12.4, 300);
    expect("$S,@,E,300,,,,, ,Speeding  $O,logoff,3", 1);
    ReportMdtEmergencyToDb(car, kLatitude, kLongitude, kTime, 90, 4000000000);
    expect("$S,Car1,0320405.50,00344700.00,-1,030524140709,9,4000000000,,,,, ,MDT Emergency, 90", 1);
    ReportZRecordToDb(car, "a,b\n", kTime, kLatitude, kLongitude, 12.4, 300);
    expect("$Z,@,300,,,,,,a\\cb\\n,45,", 1);
    ReportRRecordToDb(car, std::string_view("$\0", 2));
    expect("$R,Car1,\\d\\0", 1);
    ReportKStatus0ToDb(car);
    expect("$K,Car1,0", 1);
    ReportKStatus2ToDb(car);
    expect("$K,Car1,2", 1);
    ReportVehicleChangeToDb(car + 1);
    ReportVehicleChangeToDb(car);
    expect("$A,V,C,Car1", 0);
    ReportCrystalTextToDb(car, kLatitude, kLongitude);
    expect("$CRYSTAL,4,Car1,0320405.50,00344700.00,,,,,", 0);
    ReportCrystalPlaceToDb(kLatitude, kLongitude);
    expect("$CRYSTAL,1,,,,,,0320405.50,00344700.00", 0);
    SetUnixTime(kTime - LocalZoneOffset());
    SendBaseMessageToDb(car, "Come back");
    expect("$Base-Message,Car1,050324140709,Come back,", 1);

    const std::tuple<uint8_t, char, bool, const char*> messages[] = {
        {100, 'V', false, "$S,@,B,300,,,,,,Hi"},       {0, 'V', false, "$S,@,M,300,,,,,,Hi,20,"},
        {255, 'x', false, "$S,@,M,300,,,,,,Hi,0,"},    {7, 'V', false, "$S,@,M,7,300,,,,,,Hi,20,"},
        {100, 'x', true, "$S,@,M,100,300,,,,,,Hi,0,"},
    };
    for (const auto& [code, kind, numbered, line] : messages) {
        gDbNumberedMessages = numbered;
        ReportStatusBMToDb({car, code, "Hi", kTime, kLatitude, kLongitude, 300, 12.4, 10}, kind);
        expect(line, 1);
    }

    ReportPacketRelayAckToDb(car);
    EXPECT_EQ(client.TakeLines(), (Lines{"$Packet-Relay-Ack,Car1", "$K,Car1,11"}));
    EXPECT_EQ(gPluginLines.size(), 3u);
    EXPECT_EQ(notLoggedIn.TakeLines(), Lines{});
    EXPECT_TRUE(TickUntil([&] {
        return std::ranges::any_of(program.Received(PacketType::TextCommand), [](const std::string& packet) {
            return packet.find("$Base-Message,Car1") != packet.npos;
        });
    }));
}

TEST(DbReports, WhatTheOperatorDoesIsToldToTheClients) {
    constexpr int kKilometresButton = 1171;
    LoggedInProgram program;
    gTimeZoneOffset = 7200;
    DbClient client;
    client.LogIn();

    WhenDialogOpens("SCALEFORMAT", [](HWND dialog) {
        ClickItem(dialog, kKilometresButton);
        ClickItem(dialog, IDOK);
    });
    GiveCommand(kCmdDistanceUnit);
    EXPECT_TRUE(client.NextLine().starts_with("$SETREGION,2.00,"));

    const PositionFix fix = gTrackActivity[FindTrackByName("Truck1", kGatewayTrack)].CurrentFix();
    Click(gMainWindow, MapPixelOf(fix.latitude, fix.longitude));
    GiveCommand(kCmdUpdateQuery);
    EXPECT_TRUE(client.NextLine().starts_with("$CRYSTAL,4,Truck1,"));

    OpenReportsProgram();
    EXPECT_EQ(client.TakeLines(), Lines{"$Active-Window,"});
}

TEST(DbReports, NoNameFromOutsideForgesALine) {
    const std::string forged = "x\r\n$O";
    StandInOrganisation organisation = SmallOrganisation();
    organisation.tracks[0].name = forged;
    InstallPlugin("P");
    LoggedInProgram program(organisation);
    DbClient client;
    client.LogIn();
    const int track = FindTrackByName(forged, kGatewayTrack);

    ShowUnitEmergencyWindow(gTracks[track].name, {kLatitude, kLongitude}, kTime);
    gOrgRelayMode = true;
    gUserLevel = kServerLevel;
    RaiseAlertEvent(track, MakeAlertRegion(forged, 'C', CirclePoints({kLatitude, kLongitude}, 100)),
                    RegionCrossing::Entry, kTime);
    for (const uint8_t storedOrRefused : {127, 128})
        DispatchUnitMessage(kGatewaySource, ByteWriter().U8(storedOrRefused).Zeros(10).Text(forged, 13).bytes, track);
    EXPECT_EQ(client.TakeLines(), (Lines{"$ShopNumber,x  $O,1", "$A,Entry Event To:x  $O,x  $O", "$K,x  $O,7,x  $O",
                                         "$K,x  $O,8,x  $O", "There is no more Space for adding x  $O"}));
}

TEST(DbReports, BroadcastsPassOverTheSpecialClientAndAreKeptWhileNobodyListens) {
    LoggedInProgram program;
    DbClient special, ordinary, stops;
    stops.TakeLines();
    BroadcastDbMessage("$SwitchedOff\r\n");
    gDbBackUp = 1;
    BroadcastDbMessage("$Kept\r\n$Too\r\n");
    BroadcastDbMessage("$O\r\n");
    for (const int level : {998, 999, 3}) {
        gUserLevel = level;
        BroadcastDbMessage(Format("$Level,%d\r\n", level));
    }

    special.LogIn("Daziruz");
    EXPECT_EQ(gUserLevel, 3);
    ordinary.LogIn();
    stops.LogIn();
    gDbClients[2].busStopInfo = true;
    BroadcastDbMessage("$Taken\r\n");
    gBulkBroadcast = true;
    BroadcastDbMessage("$Bulk\r\n");
    const std::string filler(999'992 - GetSocketPendingBytes(gDbClients[2].socket), 'x');
    BroadcastDbMessage(filler + "\r\n");
    BroadcastDbMessage("$Yes\r\n");  // makes the million full
    BroadcastDbMessage("$No\r\n");
    gBulkBroadcast = false;

    EXPECT_EQ(special.TakeLines(), Lines{});
    EXPECT_EQ(ordinary.TakeLines(), Lines{"$Taken"});
    EXPECT_TRUE(stops.TakeLines() == (Lines{"$Taken", "$Bulk", filler, "$Yes"}));
    EXPECT_EQ(ReadWholeFile("DbBackUp.txt"), "$Kept\r\n$Too\r\n$Level,3\r\n");
}

}  // namespace
