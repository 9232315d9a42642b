// The plug-ins of tests/plugins in a test's data folder.
#pragma once

#include <string>
#include <vector>

#include "integration/plugins/api.h"

// Copies a library to "<name>.dll". Do it before the program starts.
void InstallPlugin(const std::string& name, const std::string& library = "probe");

// The table as the loaded probe of this name got it.
const PluginHost& HostOf(const std::string& name);

// The calls that all probes got since this was last asked, such as "Tow ShowControls 'Car1'". Only those are returned
// whose second word occurs in `words`, unless that is empty.
std::vector<std::string> TakePluginCalls(const std::string& words = "");
