// The tracks that the gateway server announces.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Empties the track tables at the end of a log-in. The history files stay.
void DiscardGatewayTracks();

// Renames the gateway's track, here and for everybody. False, and nothing is done, when there is no such track or the
// new name is taken, too long or unfit for a file.
bool SendTrackRename(const std::string& oldName, const std::string& newName);

// Gives it another truck type and sub-territory, here and for everybody.
void SendTrackGroup(int track, uint32_t truckTypeId, uint32_t territoryId);

void HandleTrackGroup(std::string_view packet);
void HandleRename(std::string_view packet);
