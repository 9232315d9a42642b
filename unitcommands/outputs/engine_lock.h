// The windows that lock and release the engines of vehicles.
#pragma once

// A unit has reported its inputs, and with them its lock. True when the lock window is open and has listed it.
bool ShowUnitInEngineLockLists(int track);
