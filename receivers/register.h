// Fills the rows of GPS receivers in the program's tables.
#pragma once

void RegisterReceivers();

// Its parts, each in the file of what it registers.
void RegisterBaseStation();
void RegisterGpsControl();
