// Fills the gateway's rows in the tables of commands, steps, dialogs, packets and server files.
#pragma once

void RegisterGateway();
