// Fetches the events that a unit has stored, page by page, into the window EVENTLIST.
#pragma once

#include "platform/types.h"

// When the unit has no more, or only older ones than the window asks for, the window gets kUnitAcknowledgedMessage.
void StartEventFetch(int track, bool systemEventsOnly);

// The window's timer of that vehicle: its unit has been silent for as long as it has to acknowledge an order. The
// operator may ask again; what comes late is still taken.
void NoteMissingEvents(HWND window, int track);

// For all units: the pages that are on their way are dropped.
void StopEventFetch();

// Adds the lines of the window's list to a file of the operator's choice, and shows that.
bool SaveEventListToFile(HWND list);
