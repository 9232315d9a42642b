// The small jobs on all tracks that come before every pass over the ports.
#pragma once

// Repeats pending history requests and messages, marks the units that have been silent for too long as lost, and
// makes their rows in the track list blink.
void RunPeriodicUnitChecks();
