// Writing the settings and the map view to their files. They are read in app/settings.cpp.
#pragma once

// Writes "settings". A failure is told to the operator and leaves the old file. Returns whether it was written.
bool SaveSettings();

// Write and read "alerts.stp", the marked point and map width with which the map starts. False: no such file came about
// / was read.
bool SaveAlertSetup();
