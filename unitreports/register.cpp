// The rows of the units' reports in the program's tables.
#include "unitreports/register.h"

#include "alerts/events/popups.h"
#include "model/login_steps.h"
#include "model/steps.h"
#include "platform/dialog.h"

void RegisterUnitReports() {
    RegisterLinkReports();
    RegisterUnitReplies();
    RegisterEntityReplies();
    RegisterUnitEvents();
    RegisterInputReports();
    RegisterEmergencyReport();
    RegisterDriverMessages();
    RegisterSettingsAcks();
    RegisterClientLineReplies();
    RegisterOutputReports();
    RegisterDownloadReplies();
    RegisterHistoryFetch();
    RegisterEventLog();
    RegisterListFetches();
    RegisterEngineReports();
    RegisterTemperatureReports();
    RegisterRefrigeratedAreas();
    RegisterRelayTexts();

    RegisterDialog("EMERGENCYIN", AlertPopupProc);
    RegisterDialog("MESSAGEIN", UnitMessagePopupProc);
    SetStep(EndLoginStep::DetachUnitPopups, DetachPopupsFromTracks);
    SetStep(TickStep::AlarmBeep, BeepWhileAlarmPending);
}
