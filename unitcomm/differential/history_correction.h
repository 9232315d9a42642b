// Makes a track's history anew from the ranges that its unit has recorded and the files of the base station.
#pragma once

#include <string>

// "<track>.psr" holds records of u32 time, u32 mask of the satellites and an f32 fraction of the range to each. The old
// history stays unless a position is found. False when there is no base station or a file cannot be used.
bool PostCorrectHistory(const std::string& pseudoRangeFile);

// Asks for such a file and corrects it.
void ChoosePseudoRangeFile();
