// The rows of routes, bus lines and schedules in the program's tables.
#include "routes/register.h"

#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/login_steps.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "platform/window.h"
#include "routes/editor/route_editor.h"
#include "routes/exchange/route_dialogs.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/stop_window.h"
#include "routes/route_tasks.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "shell/main_window/commands.h"
#include "unitcommands/entities/window.h"

void RegisterRoutes() {
    WhenTrackRenamed(FollowRenamedBus);
    WhenTrackRenamed(RenameInRouteAlerts);
    gRouteWindows = {ShowSelectRouteDialog, ShowRouteSelectionList};
    RegisterRouteLoad();
    RegisterSelections();
    RegisterRouteChoice();
    RegisterSelectionList();
    RegisterUnitChoice();
    RegisterScheduleAdherence();
    RegisterServerDialogs();
    RegisterShownRoutes();
    RegisterLineDiagram();

    SetCommand(kCmdRuler, [] {
        if (const PluginRecord* ruler = FindPlugin("Ruler"); ruler && !gBusLines.empty())
            CallIfPresent(ruler->showControls, "");
    });
    SetStep(MarkStep::ClosePointInfo, [] { DestroyWindow(gStopInfoWindow); });
    SetStep(LoginStep::TakeUpRoutes, TakeUpRoutes);
    SetStep(EndLoginStep::FreeBusLines, FreeBusLines);
    RegisterRouteTables();
    RegisterSignInfo();
    RegisterRouteInfoWindow();
    RegisterRouteEditor();
}
