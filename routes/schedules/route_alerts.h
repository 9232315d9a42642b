// The two windows in which problems with routes and schedules collect: a list for each kind, a row for each vehicle.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/types.h"

enum RouteAlertCode {
    kLateForNextRunAlert = 1,
    kLateDepartureAlert,
    kUnscheduledLineAlert,
    kOtherLineAlert,
    kMicrophoneAlert,
    kEarlyDepartureAlert,
    kLeftRouteAlert,
    kIdlingAlert,
};

// The kinds of the texts by which operators tell each other of an alert, and (with its code) what became of it.
inline constexpr uint8_t kRouteAlertKind = '<', kAlertHandledKind = '=', kAlertFinishedKind = '>';

// The text is "RouteSched,<code>,<line>, <vehicle>, <time>, (<minutes>)" or has fewer fields. Its row takes the place
// of the vehicle's last one in that list.
void ShowRouteSchedAlert(int track, const std::string& text);
void ShowDepartureAlert(int track, const std::string& text);

// Shows a RouteSched alert here and to the other operators, unless the route is for learners.
void RaiseRouteAlert(int track, const std::string& route, const std::string& text);

// Whether the first of the two windows has such a row.
bool HasRouteAlert(int track, int code);

void RemoveRouteAlert(int track, int code);
void RemoveRouteAlerts(int track);
void MarkRouteAlertHandled(int track);

// Works once in thirty seconds.
void RefreshDiagramClocks();

// Whether "student.txt" lists the line: learners raise no alerts.
bool CheckStudentList(std::string_view text);

// ROUTEALERTS: which alerts are shown.
void ShowRouteAlertsDialog(HWND owner);
