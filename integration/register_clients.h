// Fills the rows of the database clients in the tables of steps, messages and dialogs.
#pragma once

void RegisterDbClients();
