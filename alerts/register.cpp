// The rows of alert regions and events in the program's tables.
#include "alerts/register.h"

#include "alerts/events/popups.h"
#include "alerts/regions/crossings.h"
#include "model/login_steps.h"
#include "platform/dialog.h"

void RegisterAlerts() {
    RegisterRegionSets();
    RegisterRegionMap();
    RegisterRegionCommands();
    RegisterRegionImports();
    RegisterEventMessages();
    RegisterEventSettings();
    RegisterRegionGroups();
    RegisterDialog("ALARMWATCH", AlertPopupProc);
    SetStep(EndLoginStep::DetachAlerts, DetachRegionAlertsFromTracks);
}
