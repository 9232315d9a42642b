// The bytes of the file "settings", on whose layout every copy of the program that shares a server relies, and the
// writing of it and of the start view. app/settings.cpp reads both.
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

// Write "settings", and "alerts.stp": the place of the cross and the width of the map with which the next log-in
// starts. A failure is told to the operator, gives false and leaves the old file.
bool SaveSettings();
bool SaveAlertSetup();
