// Fills the rows of the units' command windows in the program's tables.
#pragma once

void RegisterUnitCommands();

// Its parts, each in the file of what it registers.
void RegisterCallWindows();
void RegisterEngineConfigWindows();
void RegisterExternalDeviceWindows();
void RegisterLowPowerWindow();
void RegisterTemperatureWindows();
void RegisterUnitConfigWindow();
void RegisterStillCheck();
void RegisterEntitiesWindow();
void RegisterEventListWindow();
void RegisterPositionHistoryWindow();
void RegisterDirectSmsWindow();
void RegisterMovementWindow();
void RegisterSwitchTextWindows();
void RegisterInputWindows();
void RegisterAddressesWindow();
void RegisterAirTimeUsageWindows();
void RegisterCellularWindows();
void RegisterMicroBurstWindow();
void RegisterRadioWindows();
void RegisterSatelliteSettingsWindows();
void RegisterWiFiWindow();
void RegisterUnitLists();
void RegisterEngineLockWindows();
void RegisterImmobilizerWindow();
void RegisterOutputWindows();
void RegisterGpsHealthWindow();
void RegisterReportedValueWindows();
void RegisterRouteInfoWindow();
void RegisterFixedMessagesWindow();
void RegisterMessageOutWindow();
void RegisterTextListWindows();
void RegisterLinkChoice();
void RegisterLinkSetUpPages();
void RegisterUnitControlPanel();
void RegisterApplicationDownload();
void RegisterUnitReportWindows();
