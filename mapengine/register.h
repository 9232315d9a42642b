// Fills the map engine's rows in the tables of commands, steps, dialogs and packets.
#pragma once

void RegisterMapEngine();
