// Lays out the vehicles and the regions of the large organisation.
#include "bench/fleet.h"

#include <algorithm>
#include <cmath>

#include "alerts/regions/region_files.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "model/steps.h"
#include "platform/file.h"
#include "samples/mapwriter/map_writer.h"
#include "shell/settings/record.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kRegions = 1000, kRegionMetres = 5;
constexpr int32_t kSpacing = 80;  // 25 m
constexpr int32_t kStep = 120;    // far enough to move the symbol

GeoPoint PlaceOf(int number) {
    return PlaceInRow(number / kFleetRow, number % kFleetRow);
}

StandInOrganisation FleetInTown(int size) {
    InstallSampleTown();
    StandInOrganisation organisation = SmallOrganisation();
    organisation.tracks.assign(size, StandInTrack(organisation.tracks.front()));
    for (int i = 0; i < size; ++i) {
        StandInTrack& track = organisation.tracks[i];
        track.name = FleetName(i * 7919 % size);  // out of order
        track.unit.fix.latitude = PlaceOf(i).lat;
        track.unit.fix.longitude = PlaceOf(i).lon;
    }
    return organisation;
}

}  // namespace

std::string FleetName(int number) {
    return "Car" + std::to_string(number);
}

GeoPoint PlaceInRow(int row, int number) {
    return {kDefaultCentreLat + (row - kFleetRow / 2) * kSpacing,
            kDefaultCentreLon + (number - kFleetRow / 2) * kSpacing};
}

ProgramWithFleet::ProgramWithFleet(int size, int mapWidth) : ProgramWithServer(FleetInTown(size)) {
    std::vector<AlertRegion> regions;
    for (int i = 0; i < kRegions; ++i) {
        const GeoPoint vehicle = PlaceOf(i * kFleetRow * kFleetRow / kRegions);
        const GeoPoint centre{vehicle.lat + kSpacing / 2, vehicle.lon};
        regions.push_back(MakeAlertRegion("R" + std::to_string(i), 'C', CirclePoints(centre, kRegionMetres)));
    }
    WriteRegionSet(ServerFile("alerts"), {}, regions).value();
    gMapScale = mapWidth;
    SaveAlertSetup();
    MoveFile("alerts.stp", ServerFile("alerts.stp"));
}

void ProgramWithFleet::Displace(int metres) {
    for (StandInTrack& track : server.Organisation().tracks) {
        track.unit.fix.latitude += int32_t(metres * kUnitsPerMetre);
        track.unit.fix.longitude += int32_t(metres * kUnitsPerMetre / std::cos(kDefaultCentreLat * kRadiansPerUnit));
    }
}

void ProgramWithFleet::AddAreas() {
    std::vector<AlertRegion> regions = AlertRegions();
    std::vector<std::string> names;
    for (int i = 0; i < 8; ++i) {
        const GeoPoint centre{kDefaultCentreLat + (i / 4 * 2 - 1) * 2000, kDefaultCentreLon + (i % 4 * 2 - 3) * 1000};
        names.push_back("Area" + std::to_string(i));
        regions.push_back(MakeAlertRegion(names.back(), 'C', CirclePoints(centre, 350)));
    }
    StoreAlertRegions(regions);
    WriteTextLines("areas8", names);
    CopyFile("areas8", ServerFile("Areas8", "dana"));
}

void ProgramWithFleet::DriveUpTo(int fixes) {
    auto& tracks = server.Organisation().tracks;
    for (; fixesSent_ < fixes; ++fixesSent_) {
        StandInTrack& track = tracks[fixesSent_ % tracks.size()];
        const UnitFix& last = track.unit.fix;
        const int32_t step = fixesSent_ / tracks.size() % 2 ? kStep : -kStep;
        server.MoveTrack(track, {last.time + 1, last.latitude, last.longitude + step, 50, 45});
    }
}

TickGaps::TickGaps() {
    gBeforeTick = [this] {
        longest_ = std::max(longest_, sinceTick_.Milliseconds());
        sinceTick_ = {};
        if (before_) before_();
    };
}

TickGaps::~TickGaps() {
    gBeforeTick = before_;
}

int CountAndDropLines(DbClient& client) {
    client.Receive();
    const int count = std::ranges::count(client.received, '\n');
    client.received.clear();
    return count;
}
