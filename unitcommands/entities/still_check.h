// Finds the vehicles that have stayed in a region for longer than it allows.
#pragma once

// For every tick; it looks once a minute, and lists those it finds in the window STILLINALERTS.
void StillInAlertsDlg();
