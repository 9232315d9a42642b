// The dialogs that list the units which can be commanded now, and send one command to those the operator chooses.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "model/unit_message.h"
#include "shell/ui/list_helpers.h"
#include "shell/windows/air_time.h"

struct UnitPicker {
    const char* name;     // of its template, which is usually just LIKE UNITPICKER with a caption
    uint8_t ackType = 0;  // of the report with which a unit acknowledges; 0 when none does
    AirTimeWarning warning = AirTimeWarning::None;
    // At each press of OK, for the chosen units from the top. It carries the command by value.
    std::function<void(int track)> send;
    // Before the warning, and after the last unit.
    std::function<bool(HWND picker)> ready = {};
    std::function<void()> sent = {};
    std::function<void(int id)> otherButton = {};
    bool skipsUnserved = false;  // else a unit that has lost its port ends the round
};

// The usual `send`: the same bytes to every unit, at once.
std::function<void(int track)> SendingNow(UnitMessage command);

// Runs the picker modally. It stays open after OK: a unit that acknowledges loses its selection, and the picker closes
// with the last one. The log-in may have ended, and the owner be gone, when this returns.
void PickUnits(HWND owner, UnitPicker picker);

// For report handlers: the unit has acknowledged with a report of this type. It reaches the pickers and the unit
// windows that wait for that type, as kUnitAcknowledgedMessage.
void NotifyUnitPicker(uint8_t type, int track);

// For dialogs that list units in a way of their own.

// A gateway track that is served, on line, in touch with the gateway and within the track list's group filters.
bool IsActiveUnit(int track);

// Lists them in kUnitPickerList, each with its track as item data, and returns how many. With none it tells the
// operator and ends the dialog.
int FillActiveUnitList(HWND dialog);

// Takes the selection off that row, and ends the dialog when no row is selected any more.
void DeselectUnitInList(HWND dialog, int track);

// The item data of the selected rows, from the top.
std::vector<int> SelectedUnits(HWND dialog, int list = kUnitPickerList);

// Set by whoever sends a request to the applications of many units: the first answer begins "appResponse.txt" anew.
inline bool gAppBroadcastFlag = false;
