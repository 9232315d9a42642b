// The rows of the units' command windows in the program's tables.
#include "unitcommands/register.h"

#include "model/login_steps.h"
#include "requests/clients/keywords.h"
#include "shell/windows/unit_windows.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/lists/requests.h"

void RegisterUnitCommands() {
    SetStep(EndLoginStep::CloseUnitWindows, [] {
        CloseAllUnitWindows();
        EndDownloads();
    });
    RegisterCallWindows();
    RegisterEngineConfigWindows();
    RegisterExternalDeviceWindows();
    RegisterLowPowerWindow();
    RegisterTemperatureWindows();
    RegisterUnitConfigWindow();
    RegisterStillCheck();
    RegisterEntitiesWindow();
    RegisterEventListWindow();
    RegisterPositionHistoryWindow();
    RegisterDirectSmsWindow();
    RegisterMovementWindow();
    RegisterSwitchTextWindows();
    RegisterInputWindows();
    RegisterAddressesWindow();
    RegisterAirTimeUsageWindows();
    RegisterCellularWindows();
    RegisterMicroBurstWindow();
    RegisterRadioWindows();
    RegisterSatelliteSettingsWindows();
    RegisterWiFiWindow();
    RegisterUnitLists();
    SetDbKeywordHandler("$ZPU-LIST", [](const DbRequest& request) { return HandleUnitListMessage(request.fields); });
    SetDbKeywordHandler("$GeoTicket", [](const DbRequest& request) { return HandleGeoTicketMessage(request.fields); });
    RegisterEngineLockWindows();
    RegisterImmobilizerWindow();
    RegisterOutputWindows();
    RegisterGpsHealthWindow();
    RegisterReportedValueWindows();
    RegisterRouteInfoWindow();
    RegisterFixedMessagesWindow();
    RegisterMessageOutWindow();
    RegisterTextListWindows();
    RegisterLinkChoice();
    RegisterLinkSetUpPages();
    RegisterUnitControlPanel();
    RegisterApplicationDownload();
    RegisterUnitReportWindows();
}
