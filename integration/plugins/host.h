// The plug-ins that were loaded at start, and the ways to call them. api.h says what each export means.
#pragma once

#include "shell/ui/tool_bar.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "integration/plugins/api.h"
#include "platform/module.h"

struct PluginRecord {
    std::string name;    // its file name up to the first '.'
    std::string prefix;  // the tracks whose names begin with it are the plug-in's
    HMODULE module = nullptr;

    // What the plug-in has registered for.
    decltype(&plugin_exports::Draw) draw = nullptr;
    uint8_t drawLayer = kPluginOverMap;
    decltype(&plugin_exports::ContextInfo) contextInfo = nullptr;
    bool replayUpdates = false;

    // Null where the plug-in has no such export.
    decltype(&plugin_exports::DeliverMessageFromPlugin) deliverMessage = nullptr;
    decltype(&plugin_exports::ShowControls) showControls = nullptr;
    decltype(&plugin_exports::ShowStatus) showStatus = nullptr;
    decltype(&plugin_exports::SendClientTree) sendClientTree = nullptr;
    decltype(&plugin_exports::DeliverCmdFromZPU) deliverCmd = nullptr;
};

// In the order of their file names; TrackActivity::pluginIndex counts in it. It does not change while the program runs.
// A plug-in may call back and add tracks: hand it copies of texts, and keep no reference into the track tables.
inline std::vector<PluginRecord> gPluginTable;

// The dashboard plug-in shows its window, which follows the selected track.
inline bool gDashboardShown = false;

// The first plug-in of this name in any letter case; null when there is none.
const PluginRecord* FindPlugin(std::string_view name);

// An export with the type that api.h gives it, null when missing: PLUGIN_EXPORT(plugin, UseMiles).
#define PLUGIN_EXPORT(plugin, name) \
    reinterpret_cast<decltype(&plugin_exports::name)>(GetProcAddress((plugin).module, #name))

template <class Function, class... Arguments>
void CallIfPresent(Function* function, Arguments... arguments) {
    if (function) function(arguments...);
}

// Offers a unit's message to each plug-in in turn; true when one has taken it.
bool OfferUnitMessageToPlugins(int track, std::string_view message);

// Hands the text to every plug-in that takes messages.
void SendToPlugins(const std::string& text);

// Passes a notification of the gateway on to every plug-in.
void ShowTruckLine(const std::string& text);

void TellPluginZoneOffset(const PluginRecord& plugin);
void TellPluginsZoneOffset();  // all of them

// Once the tracks are listed; the tool buttons of plug-ins work from then on.
void GivePluginsParentWindow();

// Tell the plug-ins the vehicles by territory (those in service, or all), the alert regions with the vehicles in them,
// and the destinations of the bus lines.
void SendClientTreeToPlugins();
void SendClientTreeRows();

// The text that SendClientTreeRows tells.
std::string WholeClientTree();

// Adds the text under a dated heading to "dllLog.txt".
enum class DllLogKind { Before = 0, After = 1, Rule = 3 };
void LogToDllLog(const std::string& text, DllLogKind kind);

// Tells the plug-ins who drives the vehicle on which route.
void TellPluginsOfDriver(int track);

// For a track that belongs to a plug-in, which then answers in the program's place. False for any other track, and
// while the link is down.
bool ShowPluginControlsOf(int track);
bool ShowPluginStatusOf(int track);
bool QueryThroughPlugin(int track);

// Starts the schedule planner on a "vehicle", a "block" or a "route".
void StartPlanner(const char* subject, const std::string& which);

// But for the first, each does what the button of the controls panel with its id does.
inline constexpr int kToolButtons[] = {kToolClientTree, kToolZpuConfig,   kToolPirandel, kToolFileToServer,
                                       kToolVimbrel,    kToolVimbrel2,    kToolUkor,     kToolFetchHistory,
                                       kToolWiFiConfig, kToolFileDownload};

// Those of the tool bar that belong to plug-ins.
void EnableToolButtons(bool enabled);

// False when the plug-in says that its window is to stay closed.
bool MayShowControls(const PluginRecord& plugin);

// The argument is the name of a track, or empty.
void ShowControls(const PluginRecord& plugin, std::string argument);
