// The names in a folder by their lower-case form. Paths and names are native.
#pragma once

#include <string>
#include <vector>

namespace platform {

std::vector<std::string> ListFolder(const std::string& folder);

// The entry of the folder that differs from `name` at most in letter case; `name` itself when there is none.
std::string NameInFolder(const std::string& folder, const std::string& name);

}  // namespace platform
