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
void RegisterEntitiesWindow();
void RegisterDirectSmsWindow();
void RegisterMovementWindow();
void RegisterSwitchTextWindows();
void RegisterInputWindows();
void RegisterAddressesWindow();
void RegisterAirTimeUsageWindows();
void RegisterCellularWindows();
void RegisterMicroBurstWindow();
void RegisterRadioWindows();
void RegisterWiFiWindow();
void RegisterUnitLists();
void RegisterEngineLockWindows();
void RegisterOutputWindows();
void RegisterGpsHealthWindow();
void RegisterReportedValueWindows();
void RegisterFixedMessagesWindow();
void RegisterMessageOutWindow();
void RegisterTextListWindows();
void RegisterLinkChoice();
void RegisterLinkSetUpPages();
void RegisterUnitControlPanel();
void RegisterApplicationDownload();
void RegisterUnitReportWindows();

void RegisterTicketReports();
void RegisterDispatchReports();

void RegisterRegionSending();
void RegisterLockList();
void RegisterMessageListWindows();
void RegisterTicketWindows();
void RegisterDispatchVehicleWindows();
void RegisterFindVehicle();

void RegisterUnitButtons();
void RegisterWindowCommands();

void RegisterSatelliteWindows();

void RegisterListFetches();
