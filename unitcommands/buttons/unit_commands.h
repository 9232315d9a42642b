// Locking a vehicle in its place.
#pragma once

// Gives the unit the reserved region around its last fix, whose leaving is an alarm; and takes it away.
void LockCar(int track);
void UnlockCar(int track);
