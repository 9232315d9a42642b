// What the program tells its plug-ins.
#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/protocol.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"

namespace {

constexpr uint8_t kMessageTaken = 1;

// "territory,sub-territory,type", or only the commas when one of them is unknown.
std::string GroupsOf(const TrackRecord& track) {
    const Territory* territory = FindTerritoryOf(track.territoryId);
    const auto type = std::ranges::find(gTruckTypes, track.truckTypeId, &NamedId::id);
    if (!territory || type == gTruckTypes.end()) return ",,";
    const auto part = std::ranges::find(territory->subTerritories, track.territoryId, &NamedId::id);
    return territory->name + ',' + part->name + ',' + type->name;
}

std::string TreeOf(bool (*belongs)(const TrackActivity&)) {
    int count = 0;
    std::string rows;
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind == kHistoryTrack || !belongs(gTrackActivity[track])) continue;
        ++count;
        rows += gTracks[track].name + ',' + GroupsOf(gTracks[track]) + ',';
    }
    return Format("ClientTree,%d,", count) + rows;
}

void SendTree(const std::string& tree) {
    for (const PluginRecord& plugin : gPluginTable) CallIfPresent(plugin.sendClientTree, tree.c_str());
}

}  // namespace

const PluginRecord* FindPlugin(std::string_view name) {
    for (const PluginRecord& plugin : gPluginTable) {
        if (EqualsNoCase(plugin.name, name)) return &plugin;
    }
    return nullptr;
}

bool OfferUnitMessageToPlugins(int track, std::string_view message) {
    if (gPluginTable.empty()) return false;
    const std::string name = gTracks[track].name;
    const auto bytes = reinterpret_cast<const uint8_t*>(message.data());
    return std::ranges::any_of(gPluginTable, [&](const PluginRecord& plugin) {
        return plugin.deliverCmd && plugin.deliverCmd(name.c_str(), bytes, message.size()) == kMessageTaken;
    });
}

void SendToPlugins(const std::string& text) {
    for (const PluginRecord& plugin : gPluginTable) CallIfPresent(plugin.deliverMessage, text.c_str());
}

void ShowTruckLine(const std::string& text) {
    for (const PluginRecord& plugin : gPluginTable) CallIfPresent(PLUGIN_EXPORT(plugin, ShowTruckLine), text.c_str());
}

void TellPluginZoneOffset(const PluginRecord& plugin) {
    CallIfPresent(PLUGIN_EXPORT(plugin, SetGMTOffset), gTimeZoneOffset / kSecondsPerHour);
}

void TellPluginsZoneOffset() {
    std::ranges::for_each(gPluginTable, TellPluginZoneOffset);
}

void SendClientTreeToPlugins() {
    SendTree(TreeOf([](const TrackActivity& activity) {
        return activity.linkState <= kLinkPoweredOff && !(activity.gatewayFlags & kSetupOption);
    }));
}

void SendClientTreeRows() {
    SendTree(WholeClientTree());
}

std::string WholeClientTree() {
    return TreeOf([](const TrackActivity&) { return true; });
}

void LogToDllLog(const std::string& text, DllLogKind kind) {
    const char* heading = kind == DllLogKind::Before  ? "Before ==> "
                          : kind == DllLogKind::After ? "After ==> "
                                                      : "========================";
    AppendTextLine("dllLog.txt", heading + LogTimeStamp() + "\r\n" + text);
}
