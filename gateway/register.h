// Fills the rows of the link to the gateway in the program's tables.
#pragma once

void RegisterGateway();
