// What the windows that list alarms have in common.
#pragma once

#include <string>

#include "alerts/events/unit_events.h"
#include "mapobjects/places/location_text.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/placement.h"

constexpr int kHeadline = 151, kEventList = 155, kDeleteButton = 144, kGoToAlarmButton = 1437;

// A new window, not shown yet.
HWND CreateAlarmWindow(const char* name, DLGPROC procedure, MapPlace place, LPARAM param = 0);

// The window of this template, made when there is none. It is not shown yet. `saved` is its last place on the screen.
HWND AlarmWindow(const char* name, DLGPROC procedure, MapPlace place, const RECT& saved = {});

// A window of any form has a new alarm: it comes into sight without taking the keyboard, for a key meant for another
// window must not dismiss an alarm. There is no other way to sound one. Who is in another program is told the news.
void ShowAlarmWindow(HWND window, const std::string& news, const AlarmSound& sound = {});

// "Close" spares an alarm that has come right before the press: it was not meant for that. The next press is, unless it
// belongs to a double click or yet another alarm has come: else a list that fills each second could not be closed.
bool SparesNewAlarm(HWND window);
void CloseReadAlarms(HWND window);

// Adds a row at the end and offers it. A list that has rows before the first of these notes from its start which one
// the operator chooses.
void NoteChosenRows(HWND window, int list);
void AddAlarmRow(HWND window, int list, const std::string& text, LPARAM data);
// Selects the row; while the operator is working on another, it only comes into sight.
void OfferAlarmRow(HWND window, int list, int row);

// Raises an alarm in a window that is a list: such a row, the window in sight, and the sound.
void RaiseAlarm(HWND window, int list, const std::string& text, LPARAM data, const AlarmSound& sound = {});

// For the dialog procedure of such a window: its size, "Go To", "Close", and "Delete", which spares a new alarm too.
INT_PTR HandleAlarmList(HWND window, int list, void (*goTo)(HWND window), UINT message, WPARAM wParam, LPARAM lParam);

void ShowSelectedLine(HWND window, size_t firstColumn = 0);  // uncut, below the list

void EndAlarmSound(HWND window);  // the window is being destroyed

// Alarms stay when the tracks are discarded, for a log-out must not take away one that nobody has seen. This stands
// for the track then, and once somebody is logged in again, the alarm finds its vehicle by the name.
LPARAM VehicleWithoutTrack(int track);
int TrackOfAlarm(LPARAM data);  // takes a track's number as well
void DetachRowsFromTracks(HWND list);

// Makes the text above the list large, and white on red or on amber.
enum class Urgency { Alarm, Notice };
void PaintAlarmHeadline(HWND window, Urgency urgency = Urgency::Alarm);
bool FitsHeadline(HWND window, const std::string& text);

// The address for the operator; the coordinates where no map knows it, and nothing for the position 0, 0.
std::string AlarmPlaceText(int32_t latitude, int32_t longitude, LocationForm form = LocationForm::Display);

// "Go To": marks the place and selects the vehicle, so that what the operator writes next goes to it. For 0, 0 the map
// stays where it is. Unless the map is centred on the place, it moves only when that lies outside.
enum class GoTo { Centred, InView };
void GoToPlace(HWND window, int track, GeoPoint place, GoTo how = GoTo::Centred);
void GoToTrack(HWND window, int track, GoTo how = GoTo::Centred);

// A position as the data of a row, and "Go To" for a list of such rows, which begin with the vehicle's name.
LPARAM PlaceAsRowData(int32_t latitude, int32_t longitude);
void GoToPlaceOfRow(HWND window, GoTo how);
inline void GoToPlaceOfRow(HWND window) {
    GoToPlaceOfRow(window, GoTo::Centred);
}

inline bool IsGoTo(WPARAM command, int list) {
    return LOWORD(command) == kGoToAlarmButton || command == MAKEWPARAM(list, LBN_DBLCLK);
}
