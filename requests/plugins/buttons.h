// What plug-ins are sent at the press of their buttons.
#pragma once

void SendAlertStateToPlugins();
void SendDestLineToPlugins();
