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

// "RouteSched,<code>,<details>", the form in which alerts travel. The details are "<line>, <vehicle>, <time>,
// (<minutes>)", or fewer, or have the vehicle first.
std::string RouteAlertText(RouteAlertCode code, const std::string& details);

// Its row takes the place of the vehicle's last one in that list. An alert that an operator has finished stays away.
// The windows live over a lost link, and close when the operator logs out.
void ShowRouteSchedAlert(int track, const std::string& text);
void ShowDepartureAlert(int track, const std::string& text);

// Shows an alert here and to the other operators, unless the route is for learners.
void RaiseRouteAlert(int track, const std::string& route, RouteAlertCode code, const std::string& details);

// A departure that has passed, in both windows; a route operator tells the others too. `elsewhere`: the vehicle is
// still on another line.
void RaisePassedDeparture(int track, const std::string& details, bool elsewhere);

// Whether the first of the two windows has such a row.
bool HasRouteAlert(int track, int code);

// The cause is gone: removes the row, here and at the other operators.
void WithdrawRouteAlert(int track, RouteAlertCode code);
// The same for a vehicle that has reported its return.
void NoteBackOnRoute(int track);
// An operator handles one; another one has finished or withdrawn it.
void MarkRouteAlertHandled(int track, const std::string& code);
void TakeFinishedAlert(int track, const std::string& text);

void RenameInRouteAlerts(int track, const std::string& oldName);
void RemoveRouteAlerts(int track);
// When the run of this departure is over, in local clock seconds. Another that is late already keeps its row.
void RemoveAlertsOfRun(int track, int64_t departure);

// Whether "student.txt" lists the line: learners raise no alerts.
bool CheckStudentList(std::string_view text);

// ROUTEALERTS: which alerts are shown.
void ShowRouteAlertsDialog(HWND owner);
