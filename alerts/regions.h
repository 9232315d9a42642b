// The alert regions on the map.
#pragma once

#include <cstdint>
#include <string>

// The display name of the first region that holds the point; empty when there is none. Selects nothing.
std::string AlertRegionNameAt(int32_t latitude, int32_t longitude);

// The name by which operators know the region with this code; the code itself when it has no other.
std::string GetAlertDisplayName(const std::string& code);
