// The two small windows through which a unit reaches the operator.
#pragma once

#include <string>

#include "alerts/events/unit_events.h"
#include "platform/types.h"

// While an alarm waits to be looked at, the program beeps.
inline bool gAlarmPending = false;
void BeepWhileAlarmPending();

// Adds a row to MESSAGEIN, the list of incoming messages, which opens when it is closed.
void ShowUnitMessagePopup(int track, const std::string& text);

// Opens the alarm of one vehicle, in place of the window that its track has open. An alarm of another kind stays
// beneath it. It does not take the keyboard.
HWND ShowAlertPopup(int track, const char* templateName = "EMERGENCYIN", const AlarmSound& sound = {},
                    GeoPoint place = {});
void CloseAlertPopup(int track, const char* templateName);

// For any template with the track's name in item 150 and "Go To" in 1437; the parameter is the track.
INT_PTR AlertPopupProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
INT_PTR UnitMessagePopupProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Before the tracks are discarded. The popups stay, for a log-out must not take away an alarm that nobody has seen.
void DetachPopupsFromTracks();
