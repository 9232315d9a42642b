// Which of the three sets of regions is open, and how each is kept: the user's own ("alerts") on the server, the local
// one on this station alone, and the organisation's as the circles of the server's "orgAlerts.circle".
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "alerts/regions/region_files.h"

// Before the open set is changed to these regions: sees to it that they are offered to the server, and outlive a lost
// link or a crash until then. Those of the organisation lose what their file cannot hold. Nothing when that fails.
std::optional<OldBlocks> KeepChangeForServer(std::vector<AlertRegion>& regions);

// Why the operator cannot change the open set; empty when he can.
std::string ObjectionToChange();

// The two files of the alert regions. gAlertTableIsStates: the table opened last is called "States".
inline std::string gAlertTablePath = "alerts.adb";
inline std::string gAlertCrdPath = "alerts.crd";
inline bool gAlertTableIsStates = false;
bool OpenAlertFile();
bool ChooseAlertFileName();

// Opens the set that the options name, unless the server still has to send it.
void OpenChosenSet();
// Does the work at once, or when the server has sent the chosen set.
void WhenChosenSetIsHere(std::function<void()> work);
