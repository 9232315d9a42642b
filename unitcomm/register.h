// Fills the rows of the serial ports and the network in the tables of steps, dialogs, port drivers and carriers.
#pragma once

void RegisterUnitComm();
