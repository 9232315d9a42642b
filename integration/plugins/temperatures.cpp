// Each plug-in gets a table of its own and of the full length, filled up with zeros.
#include "integration/plugins/temperatures.h"

#include <algorithm>

#include "integration/plugins/host.h"
#include "model/track_tables.h"

namespace {

static_assert(sizeof(PluginTempStatus) == 16 && sizeof(PluginTempRange) == 28 && sizeof(PluginTempRegion) == 44);

template <size_t kLength, class Entry>
void Hand(void (*function)(const char*, int32_t, Entry*), std::string name, std::span<const Entry> entries) {
    std::array<Entry, kLength> table{};
    const size_t count = std::min(entries.size(), kLength);
    std::copy_n(entries.begin(), count, table.begin());
    CallIfPresent(function, name.c_str(), static_cast<int32_t>(count), table.data());
}

}  // namespace

void ShowTempStatus(int track, std::span<const PluginTempStatus> sensors) {
    for (const PluginRecord& plugin : gPluginTable)
        Hand<kPluginSensors>(PLUGIN_EXPORT(plugin, ShowTempStatus), gTracks[track].name, sensors);
}

void ShowTempHumiStatus(int track, std::span<const PluginTempStatus> sensors) {
    for (const PluginRecord& plugin : gPluginTable)
        Hand<kPluginSensors>(PLUGIN_EXPORT(plugin, ShowTempHumiStatus), gTracks[track].name, sensors);
}

void ShowTempHumiRegions(const std::string& trackName) {
    constexpr PluginTempRegion kRegions[kPluginSensors] = {};
    for (const PluginRecord& plugin : gPluginTable)
        Hand<kPluginSensors, PluginTempRegion>(PLUGIN_EXPORT(plugin, ShowTempHumiRegions), trackName, kRegions);
}

bool SetTempHumiRange(int track, std::span<const PluginTempRange> sensors, const char* pluginName) {
    const PluginRecord* plugin = FindPlugin(pluginName);
    if (plugin) Hand<kPluginRanges>(PLUGIN_EXPORT(*plugin, SetTempHumiRange), gTracks[track].name, sensors);
    return plugin != nullptr;
}
