// Joins alert regions and events to the program.
#include "alerts/register.h"

#include "alerts/region_alerts.h"
#include "alerts/region_map.h"
#include "alerts/region_sets.h"
#include "gateway/login_steps.h"
#include "platform/dialog.h"
#include "unitreports/popups.h"

void RegisterAlerts() {
    RegisterRegionSets();
    RegisterRegionMap();
    RegisterRegionCommands();
    RegisterRegionImports();
    RegisterEventMessages();
    RegisterEventSettings();
    RegisterDialog("ALARMWATCH", AlertPopupProc);
    SetStep(EndLoginStep::CloseAlertWindows, DetachRegionAlertsFromTracks);
}
