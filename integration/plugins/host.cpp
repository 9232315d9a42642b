// What the rest of the program says to the plug-ins of single vehicles, and of the tool bar.
#include "integration/plugins/host.h"

#include "base/scan.h"
#include "gateway/login.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "model/track_types.h"
#include "platform/file.h"
#include "platform/process.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/tool_bar.h"

namespace {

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
    StartProgram(folder + "\\Plugins\\Quillomer\\Quillomer.exe",
                 {Format("%s~%s~%d~%s~%s~%s", gGatewayIdentity.user, gGatewayIdentity.password, gUserLevel, folder,
                         subject, which)});
}
