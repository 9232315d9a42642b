// The bytes of the file "settings". Every copy of the program that shares a server relies on their layout.
#pragma once

#include <cstddef>
#include <string>

inline constexpr size_t kSettingsRecordSize = 1057;

// Whether the record that was read last asks for these layers, which their owner then switches on.
inline bool gAllStopsStored = false, gMarkedStopsStored = false;

std::string PackSettings();

// Their record with the fields that we have changed.
std::string MergeSettings(const std::string& before, const std::string& ours, const std::string& theirs);
// Whether loading gives the same options.
bool AreSameSettings(const std::string& a, const std::string& b);

// The options as they are before any log-in. Whoever has no settings of his own begins with them.
void KeepFirstSettings();
void RestoreFirstSettings();

// Copies the fields into the options, each by its rule. A short record reads as zeros behind its end.
void UnpackSettings(std::string record);
