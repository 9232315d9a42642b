// Builds the track tables from the server's set-up packets, and takes them down again.
#include "tracks/setup/server_tracks.h"

#include <map>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/transfers.h"
#include "gateway/kept_work.h"
#include "gateway/packets.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/locations/nearest.h"
#include "tracks/position.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/server_history.h"
#include "tracks/setup/action_window.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr uint8_t kAddedLater = 1;  // of gatewayFlags, beside kSetupOption

// Whether the server last called a track active. Only a change of that acts, so that what the operator has activated
// or deactivated stays so.
std::map<int, bool> gAnnouncedActive;
bool gProgressShown = false;

void Activate(int track) {
    ResetTrackActivity(track);
    TrackActivity& activity = gTrackActivity[track];
    activity.sourcePort = kGatewaySource;
    activity.lineState = kOnLine;
    activity.historyRecording = true;
    activity.sensorDisplay = kShowNoReadings;
    activity.temperatures = {};
}

void Deactivate(int track) {
    StopTrack(track);
    TrackActivity& activity = gTrackActivity[track];
    activity.lineState = kOffLine;
    activity.recentIndex = activity.trailIndex = -1;
    activity.regionCheckedFix = {};
}

void FollowActiveBit(int track, bool active) {
    const auto [last, first] = gAnnouncedActive.try_emplace(track, active);
    if (!first && last->second == active) return;
    last->second = active;
    if (active == gTrackActivity[track].IsActive()) return;
    active ? Activate(track) : Deactivate(track);
    if (gGatewayTracksReady) NotifyTrackActionWindow(track);
}

int PluginOfTrack(std::string_view name) {
    for (size_t i = 0; i < gPluginTable.size(); ++i)
        if (!gPluginTable[i].prefix.empty() && StartsWithNoCase(name, gPluginTable[i].prefix))
            return static_cast<int>(i);
    return -1;
}

int CreateAnnouncedTrack(const std::string& name) {
    const int track = CreateTrack(name, kGatewayTrack);
    if (track < 0) return track;
    TrackActivity& activity = gTrackActivity[track];
    activity.lineState = kOffLine;
    activity.listed = true;
    activity.pluginIndex = PluginOfTrack(name);
    activity.gatewayFlags = gGatewayTracksReady ? kAddedLater : 0;
    if (gGatewayTracksReady) NotifyTrackActionWindow(track);
    return track;
}

int ReadTrack(ByteReader& body) {
    return FindTrackByName(ReadField(body, kNameField), kGatewayTrack);
}

void HandleTrackInfo(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const int track = ReadTrack(body);
    if (track < 0) return;
    TrackRecord& record = gTracks[track];
    record.linkType = static_cast<char>(body.U8());
    record.unitId = ReadField(body, kUnitIdField);
    record.unitNumber = body.U32();
    record.address = ReadField(body, kUnitAddressField);
}

void SetActive(int track, bool active) {
    if (active == gTrackActivity[track].IsActive()) return;
    active ? Activate(track) : Deactivate(track);
    gTrackSetupChanged = true;
    SendTrackSetup(track);
}

// Where a vehicle was last seen, so that it has crossed the border of a region also when that happened meanwhile; and
// what the operator has made of the server's set-up.
void KeepVehicles() {
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind != kGatewayTrack) continue;
        const auto announced = gAnnouncedActive.find(track);
        const bool active = activity.IsActive(),
                   changed = announced != gAnnouncedActive.end() && announced->second != active;
        if (!changed && activity.regionCheckedFix.IsNull()) continue;
        const auto giveBack = [=, checked = activity.regionCheckedFix, since = activity.inRegionSince](int again) {
            if (changed) SetActive(again, active);
            gTrackActivity[again].regionCheckedFix = checked;
            gTrackActivity[again].inRegionSince = since;
        };
        KeepForReturn({.vehicle = gTracks[track].name, .giveBack = giveBack});
    }
}

void HandleSetupComplete(std::string_view) {
    gTrackListStale = true;
    if (gGatewayTracksReady) return;
    gGatewayTracksReady = true;
    GiveBackWork(ReturnPoint::VehiclesKnown);  // before the first fix is checked against the regions
    NotifyTrackActionWindow(-1);
    FetchLoginFiles();
}

// Adds or updates the track of a set-up packet.
void HandleTrackSetup(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::string name = ReadField(body, kNameField);
    if (name.empty()) return;
    int track = FindTrackByName(name, kGatewayTrack);
    if (track < 0) track = CreateAnnouncedTrack(name);
    if (track < 0) return;

    TrackRecord& record = gTracks[track];
    TrackActivity& activity = gTrackActivity[track];
    record.color = body.U32();
    record.symbol = body.U8();
    record.truckTypeId = body.U32();
    record.territoryId = body.U32();
    activity.linkState = body.U8();
    const uint8_t options = body.U8();
    activity.gatewayFlags = (activity.gatewayFlags & ~kSetupOption) | (options & kSetupOption);
    FollowActiveBit(track, options & kSetupActive);
    if (activity.linkState == kLinkOnLine) NoteUnitHeard(track);

    if (gGatewayTracksReady) {
        NoteLinkStateChange();
    } else if (!gAlarmUserWindow && !gProgressShown) {
        gProgressShown = true;
        PostIncomingMessage("Receiving Track Information...", kTransientMessage);
    }
}

}  // namespace

void HandleTrackGroup(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const int track = ReadTrack(body);
    if (track < 0) return;
    gTracks[track].truckTypeId = body.U32();
    gTracks[track].territoryId = body.U32();
    gTrackListStale = true;
}

void HandleRename(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const int track = ReadTrack(body);
    const std::string name = ReadField(body, kNameField);
    if (track < 0 || name.empty() || FindTrackByName(name, kGatewayTrack) >= 0) return;
    const std::string oldFile = TrackFileName(gTracks[track].name, ".bin");
    const std::string newFile = TrackFileName(name, ".bin");
    SortTrackHistory(oldFile);
    if (!oldFile.empty() && !newFile.empty() && !FileExists(newFile)) MoveFile(oldFile, newFile);
    const int history = FindTrackByName(gTracks[track].name, kHistoryTrack);
    if (history >= 0 && FindTrackByName(name, kHistoryTrack) < 0) RenameTrack(history, name);
    RenameTrack(track, name);
    RedrawMap();
    gTrackListStale = true;
}

void DiscardGatewayTracks() {
    if (gHistoryDialog) EndDialog(gHistoryDialog, IDCANCEL);
    CloseReplayWindows();
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kGatewayTrack && gTrackActivity[track].IsActive()) StopTrack(track);
        CloseTrackHistory(track);
        if (gTrackActivity[track].window) DestroyWindow(gTrackActivity[track].window);
    }
    for (HWND window : {gTrackActionWindow, gSelfTrackWindow, gNearestWindow}) DestroyWindow(window);
    FreeAllPortLines();
    DiscardAllTracks();
    gAnnouncedActive.clear();
    gProgressShown = false;
}

void RegisterTrackSetupPackets() {
    SetGatewayPacketHandler(PacketType::TrackSetup, HandleTrackSetup);
    SetGatewayPacketHandler(PacketType::TrackInfo, HandleTrackInfo);
    SetGatewayPacketHandler(PacketType::SetupComplete, HandleSetupComplete);
    SetGatewayPacketHandler(PacketType::TrackGroup, HandleTrackGroup);
    SetGatewayPacketHandler(PacketType::Rename, HandleRename);
    SetStep(LinkLossStep::KeepVehicles, KeepVehicles);
}

// The server passes these two on to the others only, so they are applied here as if they had come from it.
bool SendTrackRename(const std::string& oldName, const std::string& newName) {
    if (newName.size() > kMaxTrackName || !PlainFileName(newName) || FindTrackByName(oldName, kGatewayTrack) < 0 ||
        FindTrackByName(newName, kGatewayTrack) >= 0)
        return false;
    const ByteWriter body = NameField(oldName).Text(newName, kNameField);
    if (!SendToServer(PacketType::Rename, body)) return false;
    HandleRename(Packet(PacketType::Rename, body));
    KeepUntilProven({.loss = Format(Translate("%s is now called %s."), oldName, newName),
                     .giveBack = [=](int) { SendTrackRename(oldName, newName); },
                     .oldName = oldName,
                     .newName = newName},
                    ReturnPoint::VehiclesListed);  // behind the first positions, which come under the old name
    return true;
}

void SendTrackGroup(int track, uint32_t truckTypeId, uint32_t territoryId) {
    if (!IsTrack(track)) return;
    const ByteWriter body = NameField(gTracks[track].name).U32(truckTypeId).U32(territoryId);
    if (!SendToServer(PacketType::TrackGroup, body)) return;
    HandleTrackGroup(Packet(PacketType::TrackGroup, body));
    KeepUntilProven({.giveBack = [=, name = gTracks[track].name](int) {
        SendTrackGroup(FindTrackByName(name, kGatewayTrack), truckTypeId, territoryId);
    }});
}
