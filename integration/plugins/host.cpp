// What the program tells its plug-ins: all of them, or the one that a vehicle belongs to.
#include "integration/plugins/host.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/login.h"
#include "gateway/protocol.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "model/track_types.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/file_choosers.h"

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

// Null also while the link is down, for that logs the plug-ins off.
const PluginRecord* PluginOf(int track) {
    const int index = gTrackActivity[track].pluginIndex;
    return gGatewayTracksReady && index >= 0 && index < std::ssize(gPluginTable) ? &gPluginTable[index] : nullptr;
}

// A plug-in that does not have the question agrees.
bool SaysNo(uint8_t (*question)()) {
    return question && question() == 0;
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

void ShowControls(const PluginRecord& plugin, std::string argument) {
    CallIfPresent(plugin.showControls, argument.c_str());
}

bool MayShowControls(const PluginRecord& plugin) {
    return !SaysNo(PLUGIN_EXPORT(plugin, HasControls));
}

void EnableToolButtons(bool enabled) {
    for (const int button : kToolButtons) EnableToolButton(button, enabled);
}

void GivePluginsParentWindow() {
    for (const PluginRecord& plugin : gPluginTable) CallIfPresent(PLUGIN_EXPORT(plugin, SetParentWindow), gMainWindow);
    EnableToolButtons(true);
}

void TellPluginsOfDriver(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    SendToPlugins(Format("LogInLine,%s,%ld,%s,%s", gTracks[track].name, activity.driverNumber, activity.routeName,
                         activity.driverName));
}

bool ShowPluginControlsOf(int track) {
    const PluginRecord* plugin = PluginOf(track);
    if (plugin && MayShowControls(*plugin)) ShowControls(*plugin, gTracks[track].name);
    return plugin;
}

bool ShowPluginStatusOf(int track) {
    const PluginRecord* plugin = PluginOf(track);
    if (!plugin || !plugin->showStatus || SaysNo(PLUGIN_EXPORT(*plugin, HasStatus))) return false;
    plugin->showStatus(std::string(gTracks[track].name).c_str());
    return true;
}

bool QueryThroughPlugin(int track) {
    const PluginRecord* plugin = PluginOf(track);
    if (plugin) CallIfPresent(PLUGIN_EXPORT(*plugin, Query), std::string(gTracks[track].name).c_str());
    return plugin;
}

// The planner takes the log-in on its command line, so that line must never be logged.
void StartPlanner(const char* subject, const std::string& which) {
    const std::string folder = GetCurrentDirectory();
    StartOrComplain(folder + "\\Plugins\\Quillomer\\Quillomer.exe",
                    {Format("%s~%s~%d~%s~%s~%s", gGatewayIdentity.user, gGatewayIdentity.password, gUserLevel, folder,
                            subject, which)});
}
