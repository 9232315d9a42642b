// Vehicles that cross regions, and the files in which regions are kept.
#include "alerts/regions/regions.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <set>

#include "alerts/regions/editor.h"
#include "alerts/regions/region_files.h"
#include "base/byte_writer.h"
#include "base/scan.h"
#include "gateway/login.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "platform/sound.h"
#include "samples/alerts/alert_writer.h"
#include "samples/standin/fleet.h"
#include "shell/main_window/commands.h"
#include "shell/ui/scale.h"
#include "shell/windows/traffic_log.h"
#include "tests/support/db_client.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/plugins.h"
#include "tests/support/tracks.h"
#include "tracks/controls/controls.h"
#include "tracks/position.h"
#include "tracks/status/status.h"

namespace {

using Texts = std::vector<std::string>;

constexpr int32_t kLat = 18'540'000;  // 51.5 degrees; a metre east is about 5.2 units
constexpr int kAlertList = 402;

GeoPoint At(int32_t east, int32_t north = 0) {
    return {kLat + north, WrapLongitude(east)};
}

AlertRegion Circle(const std::string& name, GeoPoint centre, double metres = 100) {
    return MakeAlertRegion(name, 'C', CirclePoints(centre, metres));
}

// Without their date and time.
Texts AlertLines() {
    Texts lines = ItemTexts(FindDialog("TRACKALERT"), kAlertList);
    for (std::string& line : lines) line.resize(line.rfind(" at "));
    return lines;
}

Texts Names(const std::vector<AlertRegion>& regions) {
    Texts names;
    for (const AlertRegion& region : regions) names.push_back(region.ShownName());
    return names;
}

void Visit(int track, GeoPoint point) {
    AdvanceClock(1000);
    UpdateTrackPosition(track, point.lat, point.lon, CurrentUnixTime());
}

TEST(RegionCrossing, RaisesOneEntryAndOneExitAtEveryScaleAlsoAcrossLongitudeZero) {
    LoggedInProgram program;
    AlertRegion depot = Circle("A", At(-6000));
    depot.displayName = "the depot";
    ASSERT_TRUE(StoreAlertRegions({
        depot,
        MakeAlertRegion("B", 'P', {At(-4500, -300), At(-3500, -300), At(-4000, 600)}),
        Circle("C", At(0), 200),
        MakeAlertRegion("D", 'P', {At(-700, 200), At(700, 300), At(600, -300), At(-700, -200)}),
        MakeAlertRegion("E", 'R', RectanglePoints(At(300, 100), At(-300, -100))),
        MakeAlertRegion("F", 'T', {At(3000, -1000), At(3000, 1000)}),
        Circle("Far", At(kHalfTurn), 5000),
    }));
    const Texts expected{"entered the depot", "exited the depot", "entered B", "exited B", "entered C",     "entered D",
                         "entered E",         "exited E",         "exited D",  "exited C", "Returned to F", "Left F"};

    for (const auto& [vehicle, scale] : {std::pair{"Car1", 100.0}, {"Car2", 5'000.0}, {"Truck1", 5'000'000.0}}) {
        SCOPED_TRACE(scale);
        SetMapScale(scale);
        const int beeps = GetSoundLog().beeps, track = FindTrackByName(vehicle, kGatewayTrack);
        uint32_t time = CurrentUnixTime();
        for (int32_t east = -7000; east <= 4000; east += 55)
            program.server.MoveTrack(program.Vehicle(vehicle), {++time, kLat, At(east).lon});
        ASSERT_TRUE(TickUntil([&] { return gTrackActivity[track].regionCheckedFix.time == time; }));
        Texts lines;
        for (const std::string& line : expected) lines.push_back(vehicle + (" " + line));
        EXPECT_EQ(AlertLines(), lines);
        EXPECT_EQ(GetSoundLog().beeps - beeps, 12);
        DestroyWindow(FindDialog("TRACKALERT"));
    }
}

TEST(RegionCrossing, NeedsTwoTrueFixesAndNotesHowLongAVehicleStays) {
    RunningProgram program;
    AlertRegion yard = Circle("Yard", At(0));
    yard.record.stillMinutes = 10;
    AddAlertRegion(yard);
    const int track = AddActiveTrack("Van");
    Visit(track, At(0));
    const uint32_t arrival = CurrentUnixTime();
    Visit(track, {0, 0});
    Visit(track, At(10));
    EXPECT_EQ(AlertLines(), Texts{});
    ASSERT_EQ(gTrackActivity[track].stays.size(), 1u);
    EXPECT_EQ(gTrackActivity[track].stays[0].since, arrival);
    Visit(track, At(480, 300));  // in the corner of the circle's box
    EXPECT_EQ(AlertLines(), Texts{"Van exited Yard"});
    EXPECT_TRUE(gTrackActivity[track].stays.empty());
}

// Every region has its own entry time, and one inside another counts too.
TEST(RegionCrossing, AStayIsMeasuredInEachRegion) {
    RunningProgram program;
    AlertRegion district = Circle("District", At(0), 3000), depot = Circle("Depot", At(0)),
                gate = Circle("Gate", At(900));
    depot.record.stillMinutes = 60;
    gate.record.stillMinutes = 10;
    StoreAlertRegions({district, depot, gate});
    const int track = AddActiveTrack("Van");
    Visit(track, At(0));
    AdvanceClock(25 * 60'000);
    Visit(track, At(900));
    EXPECT_FALSE(LongStayOf(track));
    AdvanceClock(11 * 60'000);
    ASSERT_TRUE(LongStayOf(track));
    EXPECT_EQ(LongStayOf(track)->region, "Gate");
    EXPECT_EQ(LongStayOf(track)->minutes, 11);
}

TEST(RegionCrossing, IsNotUndoneByALateFixAndGoesOnWithANewClock) {
    RunningProgram program;
    AddAlertRegion(Circle("Yard", At(0)));
    const int track = AddActiveTrack("Van");
    const int32_t inside = 0, outside = 2000, now = CurrentUnixTime();
    const struct {
        int32_t east, time;
        size_t lines;
    } fixes[] = {{outside, now - 60, 0}, {inside, now, 1},      {outside, now - 30, 1},
                 {inside, now + 1, 1},   {outside, now + 1, 2}, {inside, now + 2, 3}};
    for (const auto& [east, time, lines] : fixes) {
        UpdateTrackPosition(track, kLat, east, time);
        EXPECT_EQ(AlertLines().size(), lines) << east << " at " << time - now;
    }

    // Its clock has lost 1,024 weeks. What it has stored comes faster than the time goes by, and is no clock.
    constexpr int kLostSeconds = 1024 * 7 * 86400;
    for (int minute = 0; minute <= 6; ++minute, AdvanceClock(60'000)) {
        UpdateTrackPosition(track, kLat, outside, CurrentUnixTime() - kLostSeconds);
        EXPECT_EQ(AlertLines().size(), minute < 5 ? 3u : 4u) << minute;
    }
    for (int minute = 0; minute <= 20; ++minute, AdvanceClock(60'000))
        UpdateTrackPosition(track, kLat, inside, now - 2 * kLostSeconds + minute * 600);
    EXPECT_EQ(AlertLines().size(), 4u);
}

TEST(RegionCrossing, IsRaisedOnceForAVehicleThatStandsOnTheBorder) {
    RunningProgram program;
    StoreAlertRegions({Circle("C", At(1000)), MakeAlertRegion("R", 'R', RectanglePoints(At(9000), At(9900, 900))),
                       MakeAlertRegion("P", 'P', {At(5000), At(5900), At(5000, 900)})});
    const int track = AddActiveTrack("Van");
    for (const GeoPoint border : {At(AlertRegions()[0].record.west), At(9000), At(5000, 400)})
        for (int i = 0; i < 5; ++i) Visit(track, border);
    EXPECT_EQ(AlertLines(), (Texts{"Van exited C", "Van entered R", "Van exited R", "Van entered P"}));
}

TEST(RegionCrossing, WhileTheRegionsAreOnTheirWayIsRaisedOnceTheyAreHere) {
    LoggedInProgram program;
    ReplaceFile(program.ServerFile("orgAlerts.circle"), "Gate,513000.00,0.00,150,\r\n");
    const int track = FindTrackByName("Car1", kGatewayTrack);
    Visit(track, At(2000));
    RunCommand(kCmdFetchOrganisationAlerts);
    UpdateTrackPosition(track, kLat, 0, CurrentUnixTime());
    ASSERT_FALSE(AreAlertRegionsOpen());
    ASSERT_TRUE(TickUntil(AreAlertRegionsOpen));
    Visit(track, At(0));
    EXPECT_EQ(AlertLines(), Texts{"Car1 entered Gate"});
}

TEST(RegionCrossing, IsNotRaisedForWhatAVehicleDidWhileItWasInactive) {
    LoggedInProgram program;
    AddAlertRegion(Circle("Yard", At(0)));
    const int car = Live("Car1");
    Visit(car, At(0));
    DestroyWindow(FindDialog("TRACKALERT"));
    DeactivateListedTracks();
    ActivateTrack(car);
    Visit(car, At(5000));
    EXPECT_FALSE(FindDialog("TRACKALERT"));
}

TEST(RegionCrossing, IsNoticedAfterALongJumpAndSouthOfTheEquator) {
    RunningProgram program;
    StoreAlertRegions({Circle("Sea", {-2000, 9000}, 300'000), Circle("Yard", At(0))});
    const int track = AddActiveTrack("Van");
    for (const GeoPoint point : {At(0), GeoPoint{-900'000, 9000}, GeoPoint{900'000, 9000}, At(0)}) Visit(track, point);
    EXPECT_EQ(AlertLines(), (Texts{"Van entered Sea", "Van exited Yard", "Van exited Sea", "Van entered Yard"}));
}

TEST(RegionCrossing, SoundsAsTheRegionSaysButNeverSilencesAnAlarm) {
    RunningProgram program;
    InstallSounds(".");
    std::vector<AlertRegion> regions{Circle("Silent", At(2000)), Circle("File", At(4000)), Circle("Missing", At(6000))};
    regions[0].record.flags |= kSilentRegion;
    regions[1].soundFile = "ding.wav";
    regions[2].soundFile = "gone.wav";
    StoreAlertRegions(regions);
    OpenAlertRegions();
    const int track = AddActiveTrack("Van");
    const auto soundOfEntering = [&](int32_t east) {
        Visit(track, At(0));
        GetSoundLog().played.clear();
        GetSoundLog().beeps = 0;
        Visit(track, At(east));
        return GetSoundLog().beeps > 0 ? "beep" : GetSoundLog().played.empty() ? "" : GetSoundLog().played[0];
    };
    EXPECT_EQ(soundOfEntering(2000), "");
    EXPECT_EQ(AlertLines(), Texts{"Van entered Silent"});
    EXPECT_EQ(soundOfEntering(4000), "ding.wav");
    EXPECT_EQ(soundOfEntering(6000), "beep");
    sndPlaySound("emergency.wav", SND_LOOP);
    EXPECT_EQ(soundOfEntering(4000), "beep");
    EXPECT_EQ(GetSoundLog().looping, "emergency.wav");
    gSoundOn = kOptionOff;
    EXPECT_EQ(soundOfEntering(4000), "");
}

TEST(RegionCrossing, GoesToTheListOrThePluginsAsModeAndLevelSay) {
    InstallPlugin("One");
    InstallPlugin("Two");
    LoggedInProgram program;
    DbClient client;
    client.LogIn();
    AlertRegion yard = Circle("Y1", At(0));
    yard.displayName = "Yard";
    StoreAlertRegions({yard, MakeAlertRegion("Way", 'T', {At(0, -900), At(0, 900)})});
    const int track = FindTrackByName("Car1", kGatewayTrack);
    ShowTrackStatusPanel(track);
    const auto count = [](const Texts& texts, const std::string& part) {
        return std::ranges::count_if(texts, [&](const std::string& text) { return text.find(part) != text.npos; });
    };
    const struct {
        bool relay;
        int level, listed, toPlugins, toOthers;
    } cases[] = {
        {false, 3, 4, 0, 0}, {false, 998, 0, 0, 0}, {false, 999, 0, 0, 0}, {true, 3, 0, 2, 0}, {true, 999, 0, 2, 2}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(Format("relay %d, level %d", expected.relay, expected.level));
        gOrgRelayMode = expected.relay;
        gUserLevel = expected.level;
        for (const int32_t east : {-2000, 0, 2000}) Visit(track, At(east));
        RunTicks(3);
        EXPECT_EQ(std::ssize(AlertLines()), expected.listed);
        const Texts calls = TakePluginCalls(), lines = client.TakeLines();
        const Texts log = SplitFields(GetWindowText(TrackLogWindow(track)), '\n');
        SetWindowText(TrackLogWindow(track), "");
        for (const std::string line : {"Entry Event To:Y1,Car1", "Exit Event From:Y1,Car1"}) {
            EXPECT_EQ(count(calls, "Message " + line), expected.toPlugins);
            EXPECT_EQ(count(log, line), expected.toPlugins);
            EXPECT_EQ(count(lines, "$A," + line), expected.toOthers);
            EXPECT_TRUE(
                TickUntil([&] { return count(program.Received(PacketType::TextMessage), line) == expected.toOthers; }));
        }
        EXPECT_EQ(count(calls, "Way"), 0);
        DestroyWindow(FindDialog("TRACKALERT"));
    }
}

TEST(RegionFiles, HoldTheRecordAtItsKnownPlacesAndDoNotGrow) {
    RunningProgram program;
    AnswerNextMessageBox(IDOK);
    GiveCommand(kCmdLocalAlerts);  // no server has a table that names its old blocks
    AlertRegion region = MakeAlertRegion("LongerThanTen", 'R', RectanglePoints({200, 30}, {100, 40}));
    region.displayName = "North, gate";
    region.soundFile = "gate.wav";
    region.record.stillMinutes = 0x0102;
    region.record.margin = 7;
    region.record.options = kParkingArea;
    ASSERT_TRUE(AddAlertRegion(region));
    ByteWriter table;
    table.U32(1).U32(200).U32(100).U32(40).U32(30).U32(8).U16(2).U8(1).U8('R').U16(3).U32(255).U8(0xFF).U32(8).U8(0);
    table.Text("LongerThan", 15).U32(0).U16(0x0102).Zeros(3).U32(CurrentUnixTime()).U16(7).Zeros(7).U8(0x20);
    EXPECT_EQ(ReadWholeFile("LocalAlerts.adb"), AsText(table.bytes));
    EXPECT_EQ(ReadWholeFile("LocalAlerts.nam"), "LongerThan,North  gate,\r\n");
    EXPECT_EQ(ReadWholeFile("LocalAlerts.dat")->substr(8), AsText(ByteWriter().Text("gate.wav", 180).bytes));

    for (int i = 0; i < 6; ++i) ASSERT_TRUE(UpdateAlertRegionByName(Circle("LongerThan", At(i))));
    EXPECT_LE(GetFileInfo("LocalAlerts.crd")->size, 6 + 2 * 18);
    OpenAlertRegions();
    EXPECT_EQ(AlertRegionNameAt(kLat, 5), "North  gate");
    ASSERT_TRUE(DeleteAlertRegion("LongerThan"));
    ASSERT_TRUE(AddAlertRegion(Circle("Next", At(0))));
    EXPECT_EQ(GetFileInfo("LocalAlerts.crd")->size + GetFileInfo("LocalAlerts.nam")->size, 6 + 18);
}

// The set after so many changes: regions come, go and change their length, so that blocks are freed and used again.
std::vector<AlertRegion> Generation(int number) {
    std::vector<AlertRegion> regions;
    for (int id = number; id < number + 4; ++id) {
        std::vector<GeoPoint> points;
        for (int i = 0; i < 3 + (id * 7 + (id == number + 1)) % 11; ++i) points.push_back({id, i});
        regions.push_back(MakeAlertRegion(std::to_string(id), 'P', points));
        regions.back().displayName = Format("Region %d", id);
        regions.back().soundFile = Format("%d.wav", id);
    }
    return regions;
}

[[noreturn]] void SaveForEver(int number, int confirmations) {
    for (RegionSet set = ReadRegionSet("alerts").value();;) {
        std::vector<AlertRegion> next = Generation(++number);
        for (size_t i = 0; i + 1 < next.size(); ++i) next[i].record = set.regions[i + 1].record;
        set = WriteRegionSet("alerts", set, next).value();
        if (write(confirmations, "+", 1) != 1) _exit(1);
    }
}

TEST(RegionFiles, AreWholeAfterAKillAtAnyMoment) {
    ASSERT_TRUE(WriteRegionSet("alerts", {}, Generation(0)));
    int number = 0;
    for (int round = 0; round < 60; ++round) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const pid_t writer = fork();
        if (writer == 0) SaveForEver(number, ends[1]);
        close(ends[1]);
        char confirmed;
        ASSERT_EQ(read(ends[0], &confirmed, 1), 1);
        usleep(round * round);  // only scatters the moment
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        for (++number; read(ends[0], &confirmed, 1) == 1;) ++number;
        close(ends[0]);

        const std::vector<AlertRegion> found = ReadRegionSet("alerts").value().regions;
        ASSERT_EQ(found.size(), 4u);
        if (found[0].Name() != std::to_string(number)) ++number;  // saved, but not confirmed
        const std::vector<AlertRegion> expected = Generation(number);
        ASSERT_EQ(Names(found), Names(expected));
        for (size_t i = 0; i < found.size(); ++i)
            ASSERT_TRUE(found[i].points == expected[i].points && found[i].soundFile == expected[i].soundFile);
    }
}

TEST(RegionFiles, KeepEachShapeAndSoundThoughAnotherProgramHasDeletedTheirData) {
    const RegionSet set = WriteRegionSet("alerts", {}, Generation(0)).value();
    for (const char* file : {"alerts.crd", "alerts.dat"}) DeleteFile(file);
    std::vector<AlertRegion> expected = set.regions;
    expected.push_back(Generation(9)[0]);
    ASSERT_TRUE(WriteRegionSet("alerts", set, expected));
    const std::vector<AlertRegion> found = ReadRegionSet("alerts").value().regions;
    ASSERT_EQ(Names(found), Names(expected));
    for (size_t i = 0; i < found.size(); ++i)
        EXPECT_TRUE(found[i].points == expected[i].points && found[i].soundFile == expected[i].soundFile) << i;
}

TEST(RegionFiles, ThatAreDamagedOrCannotBeWrittenAreToldOfAndLeftAlone) {
    RunningProgram program;
    StoreAlertRegions({Circle("A", At(0)), Circle("B", At(5000))});
    CreateDirectory("alerts.adb.new~");
    EXPECT_FALSE(UpdateAlertRegionByName(Circle("A", At(9000))));
    EXPECT_EQ(AlertRegionNameAt(kLat, 0), "A");
    rmdir("alerts.adb.new~");

    File("alerts.crd", FileMode::Update).Truncate(30);
    OpenAlertRegions();
    EXPECT_EQ(AlertRegionNameAt(kLat, 0) + AlertRegionNameAt(kLat, 5000), "A");
    EXPECT_TRUE(DeleteAlertRegion("B") && AddAlertRegion(Circle("C", At(7000))));

    DeleteFile("alerts.crd");
    OpenAlertRegions();
    AddAlertRegion(Circle("E", At(0), 50));  // within the one that has lost its shape
    EXPECT_TRUE(ReadRegionSet("alerts")->regions[0].points.empty()) << "it must not take on the shape of the new one";

    const std::string cut = ReadWholeFile("alerts.adb")->substr(0, 100);
    ReplaceFile("alerts.adb", cut);
    OpenAlertRegions();
    EXPECT_FALSE(AddAlertRegion(Circle("D", At(0))));
    EXPECT_EQ(ReadWholeFile("alerts.adb"), cut);
    PumpMessages();
    EXPECT_EQ(MessageBoxTexts(), (Texts{"The alert regions could not be saved",
                                        "1 alert regions have lost their shape and are not watched",
                                        "2 alert regions have lost their shape and are not watched",
                                        "Alert regions could not be opened", "Sorry; out of memory for alerts"}));
}

TEST(RegionSets, TheUsersOwnOutlivesALostLinkAndComesBackFromTheServer) {
    LoggedInProgram program;
    AddAlertRegion(Circle("Mine", At(0)));
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    EXPECT_FALSE(AreAlertRegionsOpen());
    ASSERT_TRUE(TickUntil(IsLoginComplete));
    EXPECT_EQ(Names(AlertRegions()), Texts{"Mine"});

    ASSERT_TRUE(TickUntil([] { return !FileExists("unsent.txt"); }));
    AddAlertRegion(Circle("Late", At(5000)));
    LogoutFromGateway();
    EXPECT_EQ(MessageBoxTexts(), Texts{"Save the alert regions on the server?"});
    EXPECT_FALSE(FileExists("alerts.adb"));
    ASSERT_TRUE(program.LogIn("omer"));
    EXPECT_EQ(Names(AlertRegions()), Texts{});
    LogoutFromGateway();
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(AlertRegionNameAt(kLat, 0), "Mine");
    EXPECT_NE(FindAlertRegionByName("Late"), nullptr);
}

TEST(RegionSets, AVehicleThatStandsInOneAndIsSilentSinceTheLogInIsALongStay) {
    LoggedInProgram program;
    const UnitFix at = program.Vehicle("Car1").unit.fix;
    AlertRegion yard = MakeAlertRegion("Yard", 'C', CirclePoints({at.latitude, at.longitude}, 100));
    yard.record.stillMinutes = 10;
    AddAlertRegion(yard);
    LogoutFromGateway();
    ASSERT_TRUE(program.LogIn());
    AdvanceClock(11 * 60'000);
    EXPECT_TRUE(LongStayOf(Live("Car1")));
}

TEST(RegionSets, TheLocalOneStaysHereAndTheOrganisationsGoesToAll) {
    LoggedInProgram program;
    ReplaceFile(program.ServerFile("orgAlerts.circle"),
                "Gate,513000.00,-10.00,150,Main gate\r\nBroken,1\r\nHuge,1,1,1e300,\r\n");
    GiveCommand(kCmdLocalAlerts);
    EXPECT_TRUE(IsCommandChecked(kCmdLocalAlerts) && IsCommandEnabled(kCmdImportAlertNames));
    AddAlertRegion(Circle("Here", At(0)));

    GiveCommand(kCmdOrganisationAlerts);
    ASSERT_TRUE(TickUntil(AreAlertRegionsOpen));
    EXPECT_FALSE(IsCommandChecked(kCmdLocalAlerts) || IsCommandEnabled(kCmdImportAlertNames));
    EXPECT_EQ(Names(AlertRegions()), Texts{"Main gate"});
    EXPECT_EQ(AlertRegionNameAt(kLat, kFullTurn - 1000), "Main gate");
    AddAlertRegion(Circle("Yard", At(6000), 80));
    GiveCommand(kCmdSaveOrganisationCircles);
    EXPECT_TRUE(TickUntil([&] {
        return ReadWholeFile(program.ServerFile("orgAlerts.circle")) ==
               "Gate,513000.00,-10.00,150,Main gate\r\nYard,513000.00,100.00,80,\r\n";
    }));

    EditAlertRegion(AlertRegions()[0]);
    program.server.DropClients();
    ASSERT_TRUE(TickUntil([] { return !gGatewayLoggedIn; }));
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(EditedRegion()->storedName, "Gate") << "and can still be saved under its name";
    EXPECT_TRUE(IsCommandChecked(kCmdOrganisationAlerts));
    EXPECT_EQ(Names(AlertRegions()), (Texts{"Main gate", "Yard"})) << "they are watched again after a lost link";
    LogoutFromGateway();
    ASSERT_TRUE(program.LogIn());
    EXPECT_FALSE(IsCommandChecked(kCmdOrganisationAlerts));
    EXPECT_EQ(Names(AlertRegions()), Texts{});

    GiveCommand(kCmdLocalAlerts);
    LogoutFromGateway();
    ASSERT_TRUE(program.LogIn());
    EXPECT_EQ(Names(AlertRegions()), Texts{"Here"});
    EXPECT_FALSE(FileExists(program.ServerFile("alerts.adb", "dana")));
}

TEST(SampleOrganisation, ItsVehiclesCrossARegionInTheFirstMinute) {
    InstallAlertRegions(SourcePath("samples/organisation/regions.txt"), ".");
    const std::vector<AlertRegion> regions = ReadRegionSet("alerts").value().regions;
    std::string error;
    StandInServer server(LoadOrganisation(SourcePath("samples/organisation"), error).value());
    constexpr uint32_t kStart = 20 * 60;  // the stand-in drives so long before the program starts
    Fleet(server, SampleTown(), 0).DriveUntil(kStart + 60);
    std::set<std::string> crossed;
    for (const StandInTrack& track : server.Organisation().tracks) {
        for (size_t i = 1; i < track.history.size(); ++i) {
            const UnitFix a = track.history[i - 1], b = track.history[i];
            for (const AlertRegion& region : regions)
                if (a.time > kStart && IsInAlertRegion(region, a.latitude, a.longitude) !=
                                           IsInAlertRegion(region, b.latitude, b.longitude))
                    crossed.insert(region.Name());
        }
    }
    EXPECT_FALSE(crossed.empty());
}

}  // namespace
