// The current route: the one that is being edited, or that was opened to be looked at.
#pragma once

#include <string>

inline bool gRouteShown = false;
inline std::string gCurrentRouteFile;  // without its folder: "01201000.rte"
