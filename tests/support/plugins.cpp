// Installs test plug-ins and reads what the probes have noted.
#include "tests/support/plugins.h"

#include <stdexcept>

#include "base/files.h"
#include "integration/plugins/host.h"
#include "platform/file.h"
#include "tests/support/folders.h"

void InstallPlugin(const std::string& name, const std::string& library) {
    if (!CopyFile(BuildPath("plugins/" + library + ".dll"), name + ".dll"))
        throw std::runtime_error("the plug-in " + library + " is not built");
}

const PluginHost& HostOf(const std::string& name) {
    const PluginRecord* plugin = FindPlugin(name);
    if (!plugin) throw std::runtime_error("the plug-in " + name + " is not loaded");
    return *reinterpret_cast<const PluginHost* (*)()>(GetProcAddress(plugin->module, "ProbeHost"))();
}

std::vector<std::string> TakePluginCalls(const std::string& words) {
    std::vector<std::string> calls = ReadTextLines("calls.txt").value_or(std::vector<std::string>{});
    DeleteFile("calls.txt");
    std::erase_if(calls, [&](const std::string& call) {
        const size_t start = call.find(' ') + 1;
        const std::string word = call.substr(start, call.find(' ', start) - start);
        return call.empty() || (!words.empty() && words.find(word) == std::string::npos);
    });
    return calls;
}
