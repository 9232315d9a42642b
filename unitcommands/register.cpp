// The rows of the units' command windows in the program's tables.
#include "unitcommands/register.h"

#include "gateway/kept_work.h"
#include "model/login_steps.h"
#include "model/track_tables.h"
#include "shell/main_window/commands.h"
#include "tracks/drawing/map_hits.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/dispatch/notices.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/order_ends.h"
#include "unitcommands/status/gps_health.h"
#include "unitcommands/texts/message_out.h"

void RegisterUnitCommands() {
    SetStep(EndLoginStep::DropOrders, [] {
        EndDownloads();
        gTickets.clear();
        gOpenTasks.clear();
        gGpsHealthTrack = -1;
    });
    SetStep(LoginStep::LoadSupportList, LoadSupportList);
    gUnitListener.unacknowledged = [](const auto& orders) { TellOrderEnds(orders); };
    SetCommand(kCmdPickedTrackMessage, [] {
        if (IsTrack(gContextTrack)) OpenMessageOutWindow(gContextTrack);
    });
    gUnfinishedWork = UnfinishedWork;
    gUnsentTexts = UnsentTexts;
    RegisterCallWindows();
    RegisterEngineConfigWindows();
    RegisterExternalDeviceWindows();
    RegisterLowPowerWindow();
    RegisterTemperatureWindows();
    RegisterUnitConfigWindow();
    RegisterEntitiesWindow();
    RegisterDirectSmsWindow();
    RegisterMovementWindow();
    RegisterSwitchTextWindows();
    RegisterInputWindows();
    RegisterAddressesWindow();
    RegisterAirTimeUsageWindows();
    RegisterCellularWindows();
    RegisterMicroBurstWindow();
    RegisterRadioWindows();
    RegisterWiFiWindow();
    RegisterUnitLists();
    RegisterEngineLockWindows();
    RegisterOutputWindows();
    RegisterGpsHealthWindow();
    RegisterReportedValueWindows();
    RegisterFixedMessagesWindow();
    RegisterMessageOutWindow();
    RegisterTextListWindows();
    RegisterLinkChoice();
    RegisterLinkSetUpPages();
    RegisterUnitControlPanel();
    RegisterApplicationDownload();
    RegisterUnitReportWindows();
    RegisterTicketReports();
    RegisterDispatchReports();
    RegisterRegionSending();
    RegisterLockList();
    RegisterMessageListWindows();
    RegisterTicketWindows();
    RegisterDispatchVehicleWindows();
    RegisterFindVehicle();
    RegisterUnitButtons();
    RegisterWindowCommands();
    RegisterSatelliteWindows();
    RegisterListFetches();
}
