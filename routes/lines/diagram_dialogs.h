// The windows that the diagram's buttons open.
#pragma once

#include <string>

#include "platform/types.h"

// ROUTELINES: which lines the diagram shows. The diagram may be another window, or none, afterwards.
void ShowRouteLinesDialog(HWND diagram);

// ROUTESCHEDULE and ROUTESTOPLIST: today's runs of a route, and its stops.
void ShowRouteSchedule(HWND diagram, const std::string& route);
void ShowRouteStopList(HWND diagram, const std::string& route);

// "00-All" and the clusters of the organisation's lines, each with its number; the one given is selected.
void FillClusterCombo(HWND combo, int cluster);
