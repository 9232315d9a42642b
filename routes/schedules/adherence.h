// Watches vehicles against a set-up file (".rtg") that names, for each, alert regions and the times to be there.
// What is found goes to the operator and the database clients as "$X" lines.
#pragma once

#include <string>

// Counts the seconds between two checks; 0 while nothing is watched.
inline constexpr int kAdherenceSeconds = 180;
inline int gAdherenceTickCounter = 0;

// False for a file that cannot be used: the operator has been told, and the set-up before it stays.
bool LoadScheduleSetup(const std::string& path);
void FreeScheduleSetup();

void CheckScheduleAdherence();

// To be called every second.
void CountAdherenceSecond();
