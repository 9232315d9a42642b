// Makes a track's history anew from the ranges that its unit has recorded and the files of the base station.
#pragma once

// Asks for a track's file of pseudo ranges, and corrects its history with it.
void ChoosePseudoRangeFile();
