// The handlers of the terminals' keywords. `rest` is what follows the keyword in the text. A text whose fields do not
// parse changes nothing. Plug-ins may do anything to the tracks, so a handler tells them last, or looks again.
#pragma once

#include "unitreports/terminal/relay_text.h"

using KeywordHandler = void(const RelayText& relay, std::string_view rest);

// The field behind the first comma; empty when the text begins with one.
std::string_view SecondField(std::string_view text);

// Into the vehicle's route log, when the operator keeps that.
void LogAboutRoute(const RelayText& relay, const std::string& what);

// drivers.cpp
KeywordHandler LogInByCode, LogOutByCode, LogInDriver, LogOutDriver, RequestDriverLogIn, RequestGatewayPosition,
    AcceptSegment, ResetTrip;

// cargo.cpp
KeywordHandler StartCoolingAlarm, EndCoolingAlarm, TakeCargoState, TakeCoolingStatus, TakeDistribution, HookTrailer,
    UnhookTrailer, TakeTowState;

// alarms.cpp: also of a vehicle without a track
KeywordHandler RaiseUnauthorisedIgnition, RaiseTyreMonitorAlarms, RaiseTyreSensorAlarm, RaiseTerminalEmergency;

// route_choice.cpp
KeywordHandler StartAtTerminal3, StartAtTerminal1, LogText, LogTextHereOnly, SendEmptyRoute, EndRouteAtLogOut,
    AcceptRouteAlert, TakeTripType, SelectRouteByNickname;

// route_progress.cpp
KeywordHandler TakeAdherenceReport, PassStopAtOpenDoors, LogRouteEnded, StartTerminalRoute, EndTerminalRoute,
    CheckDeparture, TakeStopProgress;

// operators.cpp
KeywordHandler RenameVehicle, TakeJzrText, TakeWmbText;

// transit_data.cpp
KeywordHandler LogInTerminalWindow;
constexpr std::string_view kTransitDataKeyword = "CoM,";
// False when the window shows another vehicle.
bool ShowTransitData(const RelayText& relay);
