// Builds the track tables from the server's set-up packets, and takes them down again.
#include "tracks/setup/server_tracks.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/history_fetch.h"
#include "gateway/files/transfers.h"
#include "gateway/kept_work.h"
#include "gateway/link.h"
#include "gateway/packets.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/socket_queue.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/history/history_files.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/locations/nearest.h"
#include "tracks/position.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr uint8_t kAddedLater = 1;  // of gatewayFlags, beside kSetupOption

bool gProgressShown = false;

struct OurRename {
    std::string before;
    DWORD sentAt = 0;
};
std::map<int, OurRename> gOurRenames;  // by track

// Those that the server may not have read yet, for the link has not lived on behind them. It refuses one when another
// station was faster.
std::map<int, OurRename> RecentRenames() {
    std::erase_if(gOurRenames,
                  [](const auto& one) { return GetTickCount() - one.second.sentAt > kSilenceMs + kKeepAliveMs; });
    return gOurRenames;
}

void Activate(int track) {
    ResetTrackActivity(track);
    TrackActivity& activity = gTrackActivity[track];
    activity.sourcePort = kGatewaySource;
    activity.lineState = kOnLine;
    activity.historyRecording = true;
    activity.sensorDisplay = kShowNoReadings;
    activity.temperatures = {};
}

// Only a change acts, so that what the operator has deactivated stays so. And no other operator can end his watch.
void FollowActiveBit(int track, bool active) {
    if (std::exchange(gActiveAtServer[track], active) || !active || gTrackActivity[track].IsActive()) return;
    Activate(track);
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
    return FindServerTrack(ReadField(body, kNameField));
}

void Rename(int track, const std::string& name) {
    gTrackActivity[track].pluginIndex = PluginOfTrack(name);
    RenameTrack(track, name);
    RedrawMap();
    gTrackListStale = true;
}

void TellOfRefusedName(const std::string& vehicle, const std::string& name) {
    PostMainWindowText(
        Format(Translate("%s is not called %s after all. The server has not taken the name."), vehicle, name),
        MB_ICONEXCLAMATION);
}

// The server passes a new name on to the others only, so it is applied here at once.
void GiveName(int track, const std::string& name) {
    const std::string before = gTracks[track].name;
    SendToServer(PacketType::Rename, NameField(before).Text(name, kNameField));
    Rename(track, name);
    gOurRenames[track] = {before, GetTickCount()};
}

// Another vehicle has got the name. The server also takes one that differs only in its letter case, but one history
// would hold both vehicles.
void GiveWay(const std::string& name) {
    for (const auto& [track, rename] : RecentRenames()) {
        const std::string ours = gTracks[track].name;
        if (!EqualsNoCase(ours, name)) continue;
        gOurRenames.erase(track);
        ours == name ? Rename(track, rename.before) : GiveName(track, rename.before);
        TellOfRefusedName(rename.before, ours);
    }
}

void HandleRename(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::string oldName = ReadField(body, kNameField), name = ReadField(body, kNameField);
    const int track = FindServerTrack(oldName);
    if (track < 0 || name.empty() || gTracks[track].name == name) return;  // the last: ours, sent back to us
    if (gTracks[track].name != oldName) TellOfRefusedName(name, gTracks[track].name);
    gOurRenames.erase(track);
    GiveWay(name);
    if (FindTrackByName(name, kGatewayTrack) < 0) Rename(track, name);
}

void ReadUnit(ByteReader& body, TrackRecord& record) {
    record.linkType = static_cast<char>(body.U8());
    record.unitId = ReadField(body, kUnitIdField);
    record.unitNumber = body.U32();
    record.address = ReadField(body, kUnitAddressField);
}

void HandleTrackInfo(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    if (const int track = ReadTrack(body); track >= 0) ReadUnit(body, gTracks[track]);
}

void TellOfSharedHistories() {
    std::map<std::string, std::string> vehicles;  // by their files, which know no letter case
    for (const TrackRecord& record : gTracks) {
        if (record.kind == kHistoryTrack) continue;
        const auto [other, isFirst] =
            vehicles.try_emplace(ToLowerCase(ToUtf8(TrackFileName(record.name, ".bin"))), record.name);
        if (!isFirst)
            PostMainWindowText(
                Format(Translate("%s and %s are recorded in one history, because their names are alike."),
                       other->second, record.name),
                MB_ICONEXCLAMATION);
    }
}

// Adds or updates the track of a set-up packet.
void HandleTrackSetup(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::string name = ReadField(body, kNameField);
    if (name.empty()) return;
    int track = FindTrackByName(name, kGatewayTrack);  // a new one may have got a name that we have just changed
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

    activity.justAnnounced = !gGatewayTracksReady;
    if (gGatewayTracksReady) {
        NoteLinkStateChange();
    } else if (!gAlarmUserWindow && !gProgressShown) {
        gProgressShown = true;
        PostIncomingMessage("Receiving Track Information...", kTransientMessage);
    }
}

void HandleTrackGroup(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const int track = ReadTrack(body);
    if (track < 0) return;
    gTracks[track].truckTypeId = body.U32();
    gTracks[track].territoryId = body.U32();
    gTrackListStale = true;
}

// After a lost link the server announces the vehicles that are here, maybe by other names. Which is which can be told
// only when all are announced. So these packets wait until then.
struct Announcement {
    void (*take)(std::string_view packet);
    std::string packet;
};
std::vector<Announcement> gAnnouncements, gEarlyTraffic;

template <void (*Take)(std::string_view packet)>
void HandleAnnouncement(std::string_view packet) {
    if (IsReturnAfterLoss() && !gGatewayTracksReady)
        gAnnouncements.emplace_back(Take, std::string(packet));
    else
        Take(packet);
}

// Only its history is left, under the same name.
void EndVehicle(int track) {
    GiveUpAllOrders(track);
    StopTrack(track);
    gTracks[track].kind = kHistoryTrack;
    gTrackActivity[track] = {.lineState = kOffLine};
    if (gFollowedTrack == track) gFollowedTrack = -1;
    if (gStatusTrack == track) ClearTrackStatusWindow();
}

// Under which names the server announces the vehicles that are here. Each is known by its unit, else by its name or the
// one that it had before.
std::map<int, std::string> AnnouncedNames() {
    std::map<int, std::string> names;
    std::set<std::string> others;
    for (const Announcement& one : gAnnouncements) {
        ByteReader body = PacketBody(one.packet);
        const std::string name = ReadField(body, kNameField);
        others.insert(name);
        if (one.take != HandleTrackInfo || name.empty()) continue;
        TrackRecord unit;
        ReadUnit(body, unit);
        int track = FindTrackByName(name, kGatewayTrack);
        if (track < 0 || gTracks[track].unitId != unit.unitId) track = FindGatewayTrackByUnitId(unit.unitId);
        if (track >= 0 && !unit.unitId.empty() && names[track] != gTracks[track].name) names[track] = name;
    }
    // A unit that was built into another vehicle takes no name along, nor does the one that has made room for it.
    const auto wasMoved = [&](const auto& unit) {
        const int holder = FindTrackByName(unit.second, kGatewayTrack);
        return holder >= 0 && !names.contains(holder) && others.contains(gTracks[unit.first].name);
    };
    while (std::erase_if(names, wasMoved) > 0) {
    }
    for (const auto& [track, name] : names) others.erase(name);
    const auto find = [&](int track, const std::string& name) {
        if (gTracks[track].kind == kGatewayTrack && !names.contains(track) && others.erase(name)) names[track] = name;
    };
    for (int track = 0; track < gTrackCount; ++track) find(track, gTracks[track].name);
    for (const auto& [track, rename] : gOurRenames) find(track, rename.before);
    return names;
}

void MeetVehiclesAgain() {
    const std::map<int, std::string> names = AnnouncedNames();
    for (int track = 0; track < gTrackCount; ++track)
        if (gTracks[track].kind == kGatewayTrack && !names.contains(track)) EndVehicle(track);
    const auto getsAnother = [&](int track) { return names.contains(track) && names.at(track) != gTracks[track].name; };
    for (const auto& [track, rename] : std::exchange(gOurRenames, {}))
        if (getsAnother(track)) TellOfRefusedName(names.at(track), gTracks[track].name);
    for (const auto& [track, name] : names) {
        if (!getsAnother(track)) continue;
        // Whoever still has the name makes room, also in another letter case, for the histories know none.
        if (const int holder = FindVehicle(name); holder != track && getsAnother(holder))
            Rename(holder, Format("~%d", holder));
        Rename(track, name);
    }
    for (const auto& [take, packet] : std::exchange(gAnnouncements, {})) take(packet);
}

void HandleSetupComplete(std::string_view) {
    gTrackListStale = true;
    if (gGatewayTracksReady) return;
    if (IsReturnAfterLoss()) MeetVehiclesAgain();
    gGatewayTracksReady = true;
    for (const auto& [take, packet] : std::exchange(gEarlyTraffic, {})) take(packet);
    NotifyTrackActionWindow(-1);
    RefreshNearestUnits();
    if (!IsReturnAfterLoss()) TellOfSharedHistories();
    FetchLoginFiles();
    RepeatHistoryRequests();
}

}  // namespace

void DiscardGatewayTracks() {
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kGatewayTrack && gTrackActivity[track].IsActive()) StopTrack(track);
        CloseTrackHistory(track);
        ForgetOrders(track);  // the next vehicle of this number is another
    }
    FreeAllPortLines();
    DiscardAllTracks();
    gActiveAtServer.clear();
    gOurRenames.clear();
    gProgressShown = false;
}

void RegisterTrackSetupPackets() {
    SetGatewayPacketHandler(PacketType::TrackSetup, HandleAnnouncement<HandleTrackSetup>);
    SetGatewayPacketHandler(PacketType::TrackInfo, HandleAnnouncement<HandleTrackInfo>);
    SetGatewayPacketHandler(PacketType::TrackGroup, HandleAnnouncement<HandleTrackGroup>);
    SetGatewayPacketHandler(PacketType::Rename, HandleAnnouncement<HandleRename>);
    SetGatewayPacketHandler(PacketType::SetupComplete, HandleSetupComplete);
    SetStep(LinkDownStep::FadeTrackList, [] {
        gAnnouncements.clear();
        gEarlyTraffic.clear();
        gOurRenames = RecentRenames();  // these stay open until all vehicles are announced
        // Nobody will tell us what a colleague releases meanwhile. And plug-ins begin anew.
        for (TrackActivity& activity : gTrackActivity) {
            activity.lineBlocked = false;
            activity.pluginFilterMatch = 0;
        }
        gTrackListStale = true;
        RefreshNearestUnits();
    });
}

void TakeWhenAnnounced(GatewayPacketHandler take, std::string_view packet) {
    if (gGatewayTracksReady)
        take(packet);
    else
        gEarlyTraffic.emplace_back(take, std::string(packet));
}

int FindServerTrack(std::string_view name) {
    if (const int track = FindTrackByName(name, kGatewayTrack); track >= 0) return track;
    for (const auto& [track, rename] : RecentRenames())
        if (rename.before == name) return track;
    return -1;
}

// The program's own files "<name>.dat". A vehicle's notes are in such a file too.
constexpr const char* kOwnDataFiles[] = {"alerts",  "patterns",     "SavedMessages",
                                         "symbols", "ZPUFavorites", "ZPUStandarts"};

std::string ObjectionToTrackName(int track, const std::string& name) {
    // Lists and lines of text separate names by commas and semicolons.
    if (name.size() > kMaxTrackName || !PlainFileName(name) || name.find_first_of(",;") != name.npos ||
        std::ranges::any_of(kOwnDataFiles, [&](const char* file) { return EqualsNoCase(name, file); }))
        return Translate("This name cannot be used.");
    // Names that differ only in their letter case would share a history file.
    for (int other = 0; other < gTrackCount; ++other)
        if (other != track && gTracks[other].kind != kHistoryTrack && EqualsNoCase(gTracks[other].name, name))
            return Translate("This name is taken.");
    return {};
}

std::string SendTrackRename(const std::string& oldName, const std::string& newName) {
    const int track = FindTrackByName(oldName, kGatewayTrack);
    const std::string name = Trimmed(newName);
    if (track < 0) return Translate("There is no vehicle of that name.");
    if (!gGatewayTracksReady) return Translate("You are not logged in.");
    if (const std::string objection = ObjectionToTrackName(track, name); !objection.empty()) return objection;
    const bool isServerBehind = HasQueuedSocketData(gGatewaySocket) || HasUnconfirmedBytes(gGatewaySocket);
    for (const auto& [renamed, rename] : RecentRenames())
        if (isServerBehind && (renamed == track || rename.before == name))
            return Translate("The last new name is still on its way to the server.");
    KeepUntilProven({.loss = Format(Translate("%s is now called %s."), gTracks[track].name, name)});
    GiveName(track, name);
    return {};
}

// The server passes this on to the others only too.
void SendTrackGroup(int track, uint32_t truckTypeId, uint32_t territoryId) {
    if (!IsTrack(track)) return;
    const ByteWriter body = NameField(gTracks[track].name).U32(truckTypeId).U32(territoryId);
    SendToServer(PacketType::TrackGroup, body);
    HandleTrackGroup(Packet(PacketType::TrackGroup, body));
    KeepUntilProven({.repeat = [=] { SendTrackGroup(track, truckTypeId, territoryId); }});
}
