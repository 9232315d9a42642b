// The tables of temperatures that the plug-ins are shown; api.h has their entries.
#pragma once

#include <span>
#include <string>

#include "integration/plugins/api.h"

inline constexpr char kRefrigeratorPlugin[] = "Refrigerator";

// To every plug-in; of more than seven sensors the first seven.
void ShowTempStatus(int track, std::span<const PluginTempStatus> sensors);
void ShowTempHumiStatus(int track, std::span<const PluginTempStatus> sensors);
void ShowTempHumiRegions(const std::string& trackName);

// To that one plug-in only. False when that is not loaded.
bool SetTempHumiRange(int track, std::span<const PluginTempRange> sensors,
                      const char* pluginName = kRefrigeratorPlugin);
