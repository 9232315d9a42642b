// The drives from "D:" on are the optical discs that are mounted, in the order of the system's table.
#pragma once

#include <optional>
#include <string>

inline std::string gMountTablePath = "/proc/self/mounts";

// The native folder that the drive stands for; nothing when there is no disc for that letter.
std::optional<std::string> GetDiscFolder(char drive);

// The desktop mounts a disc in a folder that it names after the label.
std::optional<std::string> GetDiscLabel(char drive);
