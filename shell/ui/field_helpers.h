// Fields and buttons of dialogs: what the operator types, what is wrong with it, and which button is pressed.
#pragma once

#include <optional>
#include <string>

#include "platform/types.h"

// For EN_CHANGE: drop, with a beep, all but digits, one point and one sign; or all but digits.
void FilterNumericField(HWND dialog, int id);
void FilterIntegerField(HWND dialog, int id);

// Tells the operator what is wrong with the field, and selects it for another try.
void RefuseField(HWND dialog, int id, const std::string& text);

// For CBN_EDITCHANGE.
void UpperCaseComboEdit(HWND dialog, int id);

// The first checked button of the group from `firstId` to `lastId`, or -1.
int GetCheckedRadioId(HWND dialog, int firstId, int lastId);

// An owner-drawn button is pressed while its text ends in '*'. These add and remove the mark.
void MarkFieldModified(HWND dialog, int id);
void ClearFieldMark(HWND dialog, int id);
void RedrawDlgItem(HWND dialog, int id);

// Shows the text and then moves the focus to the field.
void ComplainAboutField(HWND dialog, int field, const std::string& text);

// The number in a field; nothing when it holds none.
std::optional<double> NumberInField(HWND dialog, int id);
