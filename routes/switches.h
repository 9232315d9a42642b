// Ways of working that only some bus operators have. No server sets them, so they are off.
// The switches that the log-in answer does set are in model/login_state.h.
#pragma once

#include <string>

// What a unit's report of its route leads to.
inline bool gScheduleFilesInUse = false;  // the runs that units start are entered in the day's schedule
inline bool gUnitRunsAppended = false;    // the same, without looking the run up in the schedule
inline bool gSelectionsReplaced = false;  // a driver's choice is not checked, but sent back with its first stop
inline bool gBeginOfRouteReported = false;
inline bool gSignTextsInUse = false;
inline bool gRouteTimesInUse = false;

// Selections that are sent for the schedule.
inline bool gRouteSelectionFilter = false;
inline bool gFareCollection = false;
inline bool gSecondFareCollection = false;
inline bool gUnitsSelectRoutes = false;   // nothing is assigned or started from here
inline bool gAssignBusyVehicles = false;  // with gAfcMode: also while they are far from the first stop
inline int gAfcLeadSeconds = 0;           // with gAfcMode: so long before its departure a run is assigned

// When routes are ended from here.
inline bool gEndOnProgress = false;
inline int gEndOfRouteMinutes = 0;  // after a vehicle has left its route; 0 = never

// The diagram.
inline bool gListAllLines = false;
inline std::string gDepartureBoardTitle;

// Whether a vehicle's leaving and regaining its route is followed, and the route log kept in full.
inline bool gRouteChecking = true;
