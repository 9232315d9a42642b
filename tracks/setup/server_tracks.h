// The tracks that the gateway server announces.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "gateway/packets.h"

// Empties the track tables at the end of a log-in. The history files stay.
void DiscardGatewayTracks();

// Why a track may not get this name, in the operator's language; empty when it may.
std::string ObjectionToTrackName(int track, const std::string& name);

// Renames the gateway's track, here and for everybody, without blanks around the new name. Returns why nothing was
// done, and the empty text when it was.
std::string SendTrackRename(const std::string& oldName, const std::string& newName);

// The gateway's track that the server means; -1 when there is none. It goes on using the old name until it has taken a
// rename of ours.
int FindServerTrack(std::string_view name);

// Until all vehicles are announced, a name may be unknown or, after a lost link, that of another one. So these wait.
void TakeWhenAnnounced(GatewayPacketHandler take, std::string_view packet);

// Gives it another truck type and sub-territory, here and for everybody.
void SendTrackGroup(int track, uint32_t truckTypeId, uint32_t territoryId);
