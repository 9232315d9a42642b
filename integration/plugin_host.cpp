// Finds the loaded plug-ins and calls them.
#include "integration/plugin_host.h"

#include "shell/ui/textutil.h"

const PluginRecord* FindPlugin(std::string_view name) {
    for (const PluginRecord& plugin : gPluginTable) {
        if (EqualsNoCase(plugin.name, name)) return &plugin;
    }
    return nullptr;
}

void SendToPlugins(const std::string& text) {
    for (const PluginRecord& plugin : gPluginTable) {
        if (plugin.deliverMessage) plugin.deliverMessage(text.c_str());
    }
}
