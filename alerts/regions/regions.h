// The alert regions of the set that is open. Every change is on the disk before it takes effect.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "alerts/regions/record.h"

// The region that a unit is given to lock its vehicle in place.
inline constexpr char kLockRegionName[] = "Njpi328";

struct PositionFix;
struct RegionSet;

// Reads the set that gAlertTablePath names. When that fails the operator is told, and no set is open.
void OpenAlertRegions();
void CloseAlertRegions();
// Opens what is known of a set without its files.
void WatchAlertRegions(const RegionSet& set);
bool AreAlertRegionsOpen();

// In the order of the table. This and the pointers below hold until the next change.
const std::vector<AlertRegion>& AlertRegions();
const RegionSet& OpenRegionSet();  // with the names of regions that only units hold

// Null when there is none. A line holds the points within its margin, whatever the scale of the map.
const AlertRegion* FindAlertRegionByName(const std::string& name);
const AlertRegion* AlertRegionAt(int32_t latitude, int32_t longitude);  // the first that holds the point
bool IsInAlertRegion(const AlertRegion& region, int32_t latitude, int32_t longitude);

// Makes the region the current one, and tells whether it holds the point.
bool HitTestCurrentAlertRegion(const std::string& name, int32_t latitude, int32_t longitude);

// The display names of all regions that hold the point, each followed by ';'.
std::string FindAlertRegionAtPoint(int32_t latitude, int32_t longitude);

// The names of all regions, sorted and distinct.
std::vector<std::string> BuildSortedAlertNameList();

// The display name of the first region that holds the point; empty when there is none.
std::string AlertRegionNameAt(int32_t latitude, int32_t longitude);

// The name by which operators know the region with this code, of which units keep 8 letters; the code itself when it
// has no other.
std::string GetAlertDisplayName(const std::string& code);

// Whether the first region that holds the point is marked as an IP region or a parking area.
bool IsInParkingOrIpRegion(int32_t latitude, int32_t longitude);

// The first region in which the vehicle has stayed for longer than that allows.
struct LongStay {
    std::string region;
    int64_t minutes;
};
std::optional<LongStay> LongStayOf(int track);

// Why no new region, or the one that is stored under another name, may have this name, in the operator's language;
// empty when it may. Storing asks the same.
std::string ObjectionToRegionName(const std::string& name, const std::optional<std::string>& storedName = {});

// Changes. False: nothing has changed, and unless the name is unknown the operator has been told why.
bool AddAlertRegion(const AlertRegion& region);
bool UpdateAlertRegionByName(const AlertRegion& region);  // without a display name it keeps the one it had
bool ReplaceAlertRegion(const std::string& name, const AlertRegion& region);
bool DeleteAlertRegion(const std::string& name);
bool StoreAlertRegions(std::vector<AlertRegion> regions);  // any number of changes at once

// Offers an area of the map to the region editor, when that is open (FindDialog("EDITALERT")).
void SetCurrentRegionFromPolygon(const std::vector<GeoPoint>& points, const std::string& name);

// Notes the stays of the track, and raises the entry and exit events of its way from the fix checked last to this one;
// its first fix raises none. Some operators leave the events to the server.
void CheckTrackAgainstAlertRegions(int track, const PositionFix& fix);
// Once the regions are here from the server: what was crossed before, and who stands in one, without waiting for the
// next fix.
void CheckAllTracksAgainstAlertRegions();
