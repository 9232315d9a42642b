// The plug-ins that were loaded at start, and the ways to call them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/module.h"

struct PluginRecord {
    std::string name;    // its file name without the extension
    std::string prefix;  // the tracks whose names begin with it are the plug-in's
    HMODULE module = nullptr;
    bool replayUpdates = false;

    // Null where the plug-in has no such export.
    void (*deliverMessage)(const char* text) = nullptr;
    void (*showControls)(const char* trackName) = nullptr;
    void (*showStatus)(const char* trackName) = nullptr;
};

// In the order of loading; TrackActivity::pluginIndex counts in it.
inline std::vector<PluginRecord> gPluginTable;

// The dashboard plug-in shows its window, which follows the selected track.
inline bool gDashboardShown = false;

// The first plug-in of this name in any letter case; null when there is none.
const PluginRecord* FindPlugin(std::string_view name);

// An optional export, null when missing: PluginExport<void(int)>(plugin, "UseMiles").
template <class Function>
Function* PluginExport(const PluginRecord& plugin, const char* name) {
    return reinterpret_cast<Function*>(GetProcAddress(plugin.module, name));
}

// Offers a unit's message to each plug-in's DeliverCmdFromZPU in turn; true when one has taken it.
bool OfferUnitMessageToPlugins(int track, std::string_view message);

// Hands the text to every plug-in that takes messages.
void SendToPlugins(const std::string& text);

// Tell the plug-ins the vehicles by territory, the alert regions, and the destinations of the lines.
void SendClientTreeToPlugins();
void SendClientTreeRows();
void SendAlertStateToPlugins();
void SendDestLineToPlugins();
