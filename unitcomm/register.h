// Fills the rows of the serial ports and the network in the program's tables.
#pragma once

void RegisterUnitComm();

// Its parts, each in the file of what it registers.
void RegisterLineReaders();
void RegisterModemDrivers();
void RegisterGsmModems();
void RegisterMap27();
void RegisterTetraModem();
void RegisterUnitCarriers();
void RegisterPortSetupDialogs();
