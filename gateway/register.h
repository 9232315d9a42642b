// Fills the rows of the link to the gateway in the program's tables.
#pragma once

void RegisterGateway();

// Its parts, each in the file of what it registers.
void RegisterTrackSetupPackets();
void RegisterTrafficPackets();
void RegisterGatewayTexts();
void RegisterServerNotifications();
void RegisterGatewayWindows();
