// The menu of a stop of the current route.
#pragma once

// Offers the arrivals at the stop at the marked point, in the Hebrew interface. Returns whether it did.
bool ShowStopPopupMenu();
