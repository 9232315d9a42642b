// Writing the settings and the map view to their files. They are read in app/settings.cpp.
#pragma once

// Writes "settings". A failure is told to the operator and leaves the old file. Returns whether it was written.
bool SaveSettings();

// Writes "alerts.stp", the place of the cross and the width of the map with which the next log-in starts, in the same
// way.
bool SaveAlertSetup();
