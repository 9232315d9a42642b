// The alert regions on the map.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The region that a unit is given to lock its vehicle in place.
inline constexpr char kLockRegionName[] = "Njpi328";

struct GeoPoint;
struct PositionFix;

// The display name of the first region that holds the point; empty when there is none. Selects nothing.
std::string AlertRegionNameAt(int32_t latitude, int32_t longitude);

// Makes an area of the map the region that is being made or edited.
void SetCurrentRegionFromPolygon(const std::vector<GeoPoint>& points, const std::string& name);

// The name by which operators know the region with this code; the code itself when it has no other.
std::string GetAlertDisplayName(const std::string& code);

// Whether the first region that holds the point is marked as an IP region or a parking area.
bool IsInParkingOrIpRegion(int32_t latitude, int32_t longitude);

// Whether the first region that holds the point reports vehicles that stay in it; nothing outside every region.
std::optional<bool> IsRegionAtWatchedForStays(int32_t latitude, int32_t longitude);

// Raises the entry and exit events of the track's way from `previous` (null for its first fix) to `fix`. It is called
// for every live fix, also for one too near the last to move the symbol and so to become the track's current fix.
void CheckTrackAgainstAlertRegions(int track, const PositionFix* previous, const PositionFix& fix);
