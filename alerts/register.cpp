// The rows of alert regions and events in the program's tables.
#include "alerts/register.h"

#include "alerts/events/popups.h"
#include "alerts/regions/alerts.h"
#include "model/login_steps.h"
#include "platform/dialog.h"
#include "unitcommands/dispatch/notices.h"
#include "unitcommands/dispatch/tickets.h"

void RegisterAlerts() {
    RegisterRegionSets();
    RegisterRegionMap();
    RegisterRegionCommands();
    RegisterRegionImports();
    RegisterEventMessages();
    RegisterEventSettings();
    RegisterTicketReports();
    RegisterDispatchReports();
    RegisterRegionGroups();
    RegisterRegionSending();
    RegisterLockList();
    RegisterMessageListWindows();
    RegisterTicketWindows();
    RegisterDispatchVehicleWindows();
    RegisterFindVehicle();
    RegisterDialog("ALARMWATCH", AlertPopupProc);
    SetStep(LoginStep::LoadSupportList, LoadSupportList);
    SetStep(EndLoginStep::CloseAlertWindows, [] {
        DetachRegionAlertsFromTracks();
        gTickets.clear();
    });
}
