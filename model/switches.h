// Switches that the program heeds and that nothing in it sets: they keep the values they have here. Each group says
// what would set it. The switches that the log-in answer does set are in model/login_state.h.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/types.h"

// The organisation's configuration, for bus operators: what a unit's report of its route leads to ...
inline bool gScheduleFilesInUse = false;  // the runs that units start are entered in the day's schedule
inline bool gUnitRunsAppended = false;    // the same, without looking the run up in the schedule
inline bool gSelectionsReplaced = false;  // a driver's choice is not checked, but sent back with its first stop
inline bool gBeginOfRouteReported = false;
inline bool gSignTextsInUse = false;
inline bool gRouteTimesInUse = false;
inline bool gRouteChecking = true;       // leaving and regaining the route is followed, and the route log kept in full
inline bool gLogRouteNicknames = false;  // in the route log
inline bool gJzrTerminals = false;       // else the operator's code is WMB

// ... which selections are sent for the schedule ...
inline bool gRouteSelectionFilter = false;
inline bool gFareCollection = false;
inline bool gSecondFareCollection = false;
inline bool gUnitsSelectRoutes = false;   // nothing is assigned or started from here
inline bool gAssignBusyVehicles = false;  // with gAfcMode: also while they are far from the first stop
inline int gAfcLeadSeconds = 300;         // with gAfcMode: so long before its departure a run is assigned

// ... when routes are ended from here, and from how many minutes a vehicle counts as late, or as early ...
inline bool gEndOnProgress = false;
inline int gEndOfRouteMinutes = 0;  // after a vehicle has left its route; 0 = never
inline int gLateLimitMinutes = 5;
inline int gEarlyLimitMinutes = 5;

// ... and how lines are shown.
inline bool gListAllLines = false;  // in the diagram
inline std::string gDepartureBoardTitle;
inline bool gLineKindsNamed = false;  // this and the next: see FormatLineName
inline bool gSecondLineNaming = false;

// The organisation's configuration, for all others.
inline bool gEventMessageLogOff = false;    // emergencies are not recorded among the event messages
inline bool gEmergencyTextStands = false;   // there is an emergency text for all units ...
inline bool gEmergencyTextAtHello = false;  // ... and it goes out again when one says hello
inline bool gHidePoweredOffUnits = false;
inline bool gLogListMessages = false;  // in "DbTicket.txt"
inline bool gShortLineOption = false;  // the units' displays have 20 characters a line instead of 37
inline bool gOperatorMode = false;     // a distress text goes out as an ordinary long text

// The first byte of "ktz.cfg": whether the program works with the companion database application. Without it there is
// no DDE at all. Start-up leaves it off, whatever the file says.
inline bool gCompanionEnabled = false;

// The history and replay windows: seconds added to every time shown, on top of the zone offset.
inline int32_t gSecondTimeOffset = 0;

// The set-up of a modem: its data calls are hung up when they have been idle for ten seconds and as many more.
inline uint32_t gModemIdleSetting = 0;

// The server of units with an address of their own: the unit numbers (IPv4 addresses) that are reached by broadcast.
inline std::vector<uint32_t> gBroadcastAddressList;

// A window that sends texts over a link which is to be closed once the unit has acknowledged them.
struct LinkWait {
    HWND window = nullptr;
    uint8_t lastNumber = 0;  // of the distress texts
};
inline LinkWait gLinkWait;
