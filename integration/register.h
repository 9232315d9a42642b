// Fills the rows of database clients, and of what plug-ins and clients are told, in the program's tables.
#pragma once

void RegisterIntegration();

// Its parts, each in the file of what it registers.
void RegisterQueryDialog();
