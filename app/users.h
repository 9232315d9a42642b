// The station's own list of operators in the file "users", and its radio number.
#pragma once

// Asks for a name and a password of the station's list. Without a list only the first account is accepted, and
// starts one. Returns whether the operator is logged in.
bool LogInStationUser();

// Takes the station's number on the radio from its file. Without one it is 1.
void ReadOwnRadioId();
