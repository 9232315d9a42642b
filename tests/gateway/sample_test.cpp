// The sample organisation and its vehicles.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/text.h"
#include "model/bus_lines.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "samples/alerts/alert_writer.h"
#include "samples/standin/fleet.h"
#include "tests/support/bus_lines.h"
#include "tests/support/folders.h"
#include "tests/support/gateway.h"
#include "tests/support/tracks.h"
#include "tracks/list/list.h"
#include "unitcommands/texts/text_commands.h"

namespace {

StandInOrganisation SampleOrganisation() {
    std::string error;
    const auto organisation = LoadOrganisation(SourcePath("samples/organisation"), error);
    EXPECT_EQ(error, "");
    return organisation.value();
}

// Whether a car at this place and heading is on the block, going a way that is allowed there.
bool DrivesOn(const TownBlock& block, const UnitFix& fix) {
    if (block.roadClass == RoadClass::Path || block.roadClass == RoadClass::Railway) return false;
    for (size_t i = 1; i < block.points.size(); ++i) {
        const GeoPoint a = block.points[i - 1], b = block.points[i];
        if (fix.latitude < std::min(a.lat, b.lat) || fix.latitude > std::max(a.lat, b.lat)) continue;
        const double detour = GeoDistance(a.lat, a.lon, fix.latitude, fix.longitude) +
                              GeoDistance(fix.latitude, fix.longitude, b.lat, b.lon) -
                              GeoDistance(a.lat, a.lon, b.lat, b.lon);
        const bool forward =
            std::abs(std::remainder(BearingBetween(a.lat, a.lon, b.lat, b.lon) - fix.heading * 2, 360)) < 90;
        if (detour < 1 && block.oneWay != (forward ? -1 : 1)) return true;
    }
    return false;
}

TEST(SampleOrganisation, ItsVehiclesKeepToTheStreetsAndStopNowAndThen) {
    StandInServer server(SampleOrganisation());
    const Town town = SampleTown();
    Fleet fleet(server, town, 1000);
    fleet.DriveUntil(2500);
    int halts = 0;
    for (const StandInTrack& track : server.Organisation().tracks) {
        EXPECT_EQ(track.history.size() > 100, track.linkState == kLinkOnLine) << track.name;
        for (const UnitFix& fix : track.history) {
            halts += fix.speed == 0 && fix.time > 1010;
            if (fix.speed == 0) continue;
            ASSERT_TRUE(std::ranges::any_of(town.blocks, [&](const TownBlock& block) { return DrivesOn(block, fix); }))
                << track.name << " at " << fix.time;
        }
    }
    EXPECT_GT(halts, 20);
}

TEST(SampleOrganisation, ADriverWhoIsSentToARegionDrivesIntoIt) {
    InstallAlertRegions(SourcePath("samples/organisation/regions.txt"), ".");
    const RunningProgram program;
    StandInServer server(SampleOrganisation());
    const Town town = SampleTown();
    uint32_t now = 1000;
    Fleet fleet(server, town, now);
    StandInTrack& taxi = *server.FindTrack("Taxi 2");
    for (const StandInDestination& destination : server.Organisation().destinations) {
        fleet.DriveUntil(now += 30);
        server.onUnitMessage(taxi, AsText(BuildShortTextMessage({"to the " + ToUpperCase(destination.word)})));
        const AlertRegion* region = FindAlertRegionByName(destination.word);
        ASSERT_TRUE(region) << destination.word;
        const UnitFix& fix = taxi.unit.fix;
        const auto arrived = [&] { return fix.speed == 0 && AlertRegionAt(fix.latitude, fix.longitude) == region; };
        for (const uint32_t limit = now + 600; !arrived() && now < limit;) fleet.DriveUntil(++now);
        EXPECT_TRUE(arrived()) << destination.word;
    }
    for (const UnitFix& fix : taxi.history)
        ASSERT_TRUE(fix.speed == 0 ||
                    std::ranges::any_of(town.blocks, [&](const TownBlock& block) { return DrivesOn(block, fix); }));
}

TEST(SampleOrganisation, ItsBusesRunTheirLineClearOfTheRegionsAndOneIsLate) {
    InstallAlertRegions(SourcePath("samples/organisation/regions.txt"), ".");
    StandInOrganisation organisation = SampleOrganisation();
    organisation.users = SmallOrganisation().users;
    ProgramWithServer program(organisation);
    SetUnixTime(At(8, 0));
    Fleet fleet(program.server, SampleTown(), At(8, 0));
    ASSERT_TRUE(fleet.Buses().InstallLine("."));
    for (const char* name : {"01201000", "01202000"})
        for (const RoutePoint point : FindRoute(name)->points)
            EXPECT_EQ(AlertRegionNameAt(point.lat, point.lon), "") << name;

    WriteTextLines("server/schedules.txt", fleet.Buses().Timetable());
    fleet.DriveUntil(At(8, 17));
    SetUnixTime(At(8, 17));
    ASSERT_TRUE(program.LogIn());
    fleet.DriveUntil(At(8, 17, 10));
    ASSERT_TRUE(TickUntil([] {
        return gTrackActivity[Live("Bus 2")].minutesOffSchedule == 6 &&
               FindLineDirection("01202000")->nextDeparture > 0;
    }));
    for (const char* bus : {"Bus 1", "Bus 2", "Bus 3"}) EXPECT_GT(gTrackActivity[Live(bus)].routeProgress, 5) << bus;
    EXPECT_EQ(FindLineDirection("01202000")->nextDeparture, At(8, 20));
    EXPECT_EQ(FindLineDirection("01202000")->nextVehicle, "Bus 2");
}

TEST(SampleOrganisation, ItsLoginAsksNothingAndListsEveryVehicleInATerritory) {
    StandInOrganisation organisation = SampleOrganisation();
    organisation.users = SmallOrganisation().users;
    ProgramWithServer program(organisation);
    const std::string files = SourcePath("samples/organisation/files/");
    DeleteFile(program.ServerFile("settings"));
    for (const std::string& name : FindFiles(files + "*")) CopyFile(files + name, program.ServerFile(name));
    Fleet fleet(program.server, SampleTown(), CurrentUnixTime() - 60);
    ASSERT_TRUE(program.LogIn());
    fleet.DriveUntil(CurrentUnixTime());
    RunTicks(3);

    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{});
    EXPECT_EQ(ListedTracks().size(), organisation.tracks.size());
    for (int track : ListedTracks()) {
        EXPECT_TRUE(gTrackActivity[track].HasFix() && FindTerritoryOf(gTracks[track].territoryId))
            << gTracks[track].name;
        EXPECT_EQ(std::ranges::count(gTruckTypes, gTracks[track].truckTypeId, &NamedId::id), 1) << gTracks[track].name;
    }
}

}  // namespace
