// Every ten seconds the estimates go out to the signs at the stops, or to the database clients.
#pragma once

// A client has asked for them.
inline bool gStopInfoToClients = false;

// With gAfcMode: a text to the sign of each announced stop.
void SendBusStopInfo();

// Otherwise: the clock, and a line for each announced stop, to the clients.
void SendCurrentTimeStamp();

// Where those lines are not sent: the next buses in the open SIGNINFO, which the lines bring with them.
void RefreshSignInfo();
