// Fills the rows of the program's highest floor in its tables.
#pragma once

void RegisterApp();

// Its parts, each in the file of what it registers.
void RegisterOptionDialogs();
void RegisterSettings();
void RegisterUsers();
