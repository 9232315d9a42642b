// Finds the vehicles that have stayed in a region for longer than it allows.
#pragma once

// No dialog, but the check itself: for every tick. It looks once a minute, and lists those it finds in the window
// STILLINALERTS.
void StillInAlertsDlg();
