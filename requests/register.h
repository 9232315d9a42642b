// Fills the rows of database clients and plug-ins in the program's tables.
#pragma once

void RegisterIntegration();

// Its parts, each in the file of what it registers.
void RegisterPlugins();
void RegisterDde();
