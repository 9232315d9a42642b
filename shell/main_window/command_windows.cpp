// The commands that do nothing but open a window by the name of its template.
#include "shell/main_window/command_windows.h"

#include <algorithm>

#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"

namespace {

enum Kind {
    Modal,
    Modeless,  // an open one comes to the front
    Reopened,  // an open one is closed first
};

struct CommandWindow {
    int command;
    const char* name;
    Kind kind;
};

constexpr CommandWindow kWindows[] = {
    {kCmdPathDistance, "PATHDISTANCE", Modeless},
    {kCmdNewTag, "NEWTAG", Modal},

    {kCmdGoToAddress, "DLGADDRESS", Modal},
    {kCmdGoToLatLon, "DlgLatLon", Modal},
    {kCmdGoToCity, "SELECTMAP", Modal},
    {kCmdGoToSite, "GETTOLNDMRK", Modal},
    {kCmdGoToLandmark, "GOTOPOINTLANDMARK", Modal},
    {kCmdShowPlannedRoute, "ROUTEPLANNINGDISPLAY", Modeless},

    {kCmdPortSetup, "PORTCONFIG", Modal},
    {kCmdTrackAction, "TRACKACTION", Modeless},
    {kCmdSelfTrack, "SELFTRACK", Modeless},
    {kCmdRenameTrack, "RENAMETRACKNAME", Modeless},
    {kCmdAssociateTrack, "ASSOCIATETRACKNAME", Modeless},
    {kCmdMessages, "MESSAGELISTIN", Modeless},
    {kCmdHistoryReports, "REPORTHISTORY", Modeless},
    {kCmdTravelDistance, "REQUESTDISTANCE", Modeless},
    {kCmdAirTimeUsage, "AIRTIMEUSAGE", Modal},
    {kCmdQuickStatus, "TRACKQSTAT", Modeless},
    {kCmdArchiveHistory, "ARCHIVETRACKHISTORY", Modal},
    {kCmdRestoreHistory, "RESTORETRACKHISTORY", Modal},
    {kCmdPurgeHistory, "PURGETRACKHISTORY", Modal},
    {kCmdFindTrack, "FINDTRACKINLIST", Modal},
    {kCmdFindTrackOrDriver, "FINDTRACKKODINLIST", Modal},
    {kCmdTickets, "TICKETMANAGEMENT", Reopened},
    {kCmdInmarsat, "INMARSAT", Modal},
    {kCmdRadioId, "VHFIDUSER", Modal},

    {kCmdDeleteAlertByName, "DELETEALERTBYNAME", Modal},
    {kCmdAlertGroups, "GROUPSETTINGS", Reopened},
    {kCmdNewAlertFolder, "NEWDIRECTORY", Modal},
    {kCmdNewOtherAlertFolder, "NEWDIRECTORY", Modal},
    {kCmdAlertNameThreshold, "ALERTNAMETHRESH", Modal},
    {kCmdStillInRegionList, "STILLINALERTS", Modeless},

    {kCmdFetchRoutes, "FETCHRTE", Modal},
    {kCmdSendRoutes, "SENDRTE", Modal},
    {kCmdSelectRoutes, "SHOWALLROUTES", Modeless},
    {kCmdLineDiagram, "SHOWDIAGRAM", Modeless},

    {kCmdTimeFormat, "TIMEFMT", Modal},
    {kCmdSwitchTexts1000, "SWITCHTEXT1000", Modal},
    {kCmdSwitchTexts, "SWITCHTEXT", Modal},
    {kCmdVectorMaps, "COMBOMAPBASE", Modal},
    {kCmdRasterMaps, "SCANMAPBASE", Modal},
    {kCmdAutoZoomScale, "AUTOZOMSCALE", Modal},
    {kCmdReplaceCity, "REPLACECITY", Modal},
    {kCmdCoordinateFormat, "LATLONFORMAT", Modal},
    {kCmdLandmarkLegend, "POINTLEGEND", Modal},
    {kCmdLandmarkThreshold, "LANDTHRESH", Modal},
    {kCmdReferenceMapScale, "REFMAPSCALE", Modal},
    {kCmdDistanceUnit, "SCALEFORMAT", Modal},
    {kCmdZoomFactor, "ZOOMFACTOR", Modal},
    {kCmdStreetLegend, "DlgLegend", Modal},
    {kCmdStreetNameThreshold, "NAMETHRESH", Modal},
    {kCmdTrackDisplay, "TRACKDISPLAY", Modal},
    {kCmdReplayDisplay, "REPLAYDISP", Modal},
    {kCmdTrackLabels, "TRACKDISPLAYCONFIGURE", Modal},
    {kCmdTrackColors, "TRACKCOLORCONFIGURE", Modal},
    {kCmdTrackListSetup, "TRACKLISTCONFIGURE", Modal},
    {kCmdLostTrackTime, "LOSTTRACKFACTOR", Modal},
    {kCmdSensorNames, "TEMPERATURETEXT", Modal},
    {kCmdExclusiveTracks, "EXCLUSIVETRACKS", Modal},
    {kCmdDbDebug, "DBLOGINDEBUG", Modeless},
    {kCmdButtonLayouts, "TOOLBARCONFIG", Modal},

    {kCmdChangePassword, "NEWPASSWORD", Modal},
    {kCmdAccounts, "ACCOUNTS", Modal},
    {kCmdValidIps, "VALIDIPS", Modal},
    {kCmdAuthorize, "AUTHORIZE", Modal},
    {kCmdLogins, "LOGINS", Modal},
    {kCmdUnitIpServer, "ZPUIPSERVER", Modal},

    {kCmdAbout, "AboutBox", Modal},

    {kCmdSignInfo, "SIGNINFO", Modeless},
};

}  // namespace

bool HasCommandWindow(int command) {
    const auto* row = std::ranges::find(kWindows, command, &CommandWindow::command);
    return row != std::end(kWindows) && IsDialogRegistered(row->name);
}

bool OpenCommandWindow(int command) {
    const auto* row = std::ranges::find(kWindows, command, &CommandWindow::command);
    if (row == std::end(kWindows)) return false;

    const HWND open = FindDialog(row->name);
    if (open && row->kind != Reopened) {
        SetActiveWindow(open);
    } else if (row->kind == Modal) {
        RegisteredDialogBox(row->name, gMainWindow);
    } else {
        DestroyWindow(open);
        ShowWindow(CreateRegisteredDialog(row->name, gMainWindow), SW_SHOW);
    }
    return true;
}
