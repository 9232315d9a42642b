// Fills the rows of what the server, database clients and plug-ins ask for in the program's tables.
#pragma once

void RegisterRequests();

// Its parts, each in the file of what it registers.
void RegisterPlugins();
void RegisterPluginCommands();
void RegisterGatewayTexts();
void RegisterServerNotifications();
