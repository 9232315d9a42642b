// The rows of the units' reports in the program's tables.
#include "unitreports/register.h"

#include "alerts/events/popups.h"
#include "model/login_steps.h"
#include "platform/dialog.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/short_messages.h"

void RegisterUnitReports() {
    gUnitListener.heard = RaiseAlarms;
    gUnitListener.shortMessage = HandleSmsLine;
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
    RegisterHistoryFetch();
    RegisterEventLog();
    RegisterEngineReports();
    RegisterTemperatureReports();
    RegisterRefrigeratedAreas();
    RegisterRelayTexts();

    RegisterDialog("EMERGENCYIN", AlertPopupProc);
    RegisterDialog("MESSAGEIN", UnitMessagePopupProc);
    SetStep(EndLoginStep::DetachUnitPopups, DetachPopupsFromTracks);
    RegisterTrafficPackets();
    RegisterEventListWindow();
    RegisterPositionHistoryWindow();
}
