// The buttons that belong to plug-ins, and what the panel asks of a plug-in that owns a track.
#include "requests/plugins/buttons.h"

#include <algorithm>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "gateway/server_files.h"
#include "integration/plugins/api.h"
#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "routes/lines/bus_lines.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/track_commands.h"

namespace {

// What a button does around the plug-in's ShowControls, in the order of these lines.
enum Step : unsigned {
    kAnyTime = 1 << 0,   // need not wait for the organisation's data
    kForTrack = 1 << 1,  // needs a selected track, whose name the plug-in gets
    kFetchMessages = 1 << 2,
    kTreeFirst = 1 << 3,
    kRowsFirst = 1 << 4,
    kAlertsFirst = 1 << 5,
    kIfItHasControls = 1 << 6,
    kMetric = 1 << 7,
    kLanguage = 1 << 8,  // the plug-in gets the language of the interface
    kTimeZone = 1 << 9,
    kTree = 1 << 10,
    kRows = 1 << 11,
    kDestinations = 1 << 12,
    kDrivers = 1 << 13,
    kSchedulesFirst = 1 << 14,  // before all others
};
constexpr unsigned kTaskSteps = kAnyTime | kIfItHasControls | kMetric | kTimeZone;

struct PluginButton {
    int id;
    const char* plugin;
    unsigned steps;
};
constexpr PluginButton kPluginButtons[] = {
    {kRouteManagementButton, "RtMgr", kRowsFirst | kTaskSteps},
    {kZpuConfigButton, "ZPUDefaultConfig", kTree},
    {kMessageListButton, "messagesDll", kFetchMessages | kTreeFirst | kDrivers},
    {kEnginePluginButton, "Engine", kForTrack | kMetric | kTree},
    {kPirandelButton, "Pirandel", kTreeFirst},
    {kFtsButton, "FileToServer", kTree},
    {kDriverControlButton, "Vimbrel", kTree},
    {kUkorButton, "uKOR", 0},
    {kFetchHistoryButton, "FetchHistory", kTree},
    {kWiFiPluginButton, "WiFiConfig", kForTrack | kTree},
    {kFileDownloadButton, "FileDownload", kTree},
    {kTowButton, "Tow", kForTrack | kTree},
    {kMissionsButton, "Missions", kTreeFirst},
    {kInOutButton, "InOut", kAlertsFirst | kTree},
    {kTaskManagementButton, "Tolmek", kTaskSteps | kTree},
    {kEngineDbButton, "EngineDB", kAnyTime | kLanguage | kTree},
    {kGAlertButton, "GAlert", kForTrack | kTree},
    {kSignButton, "WMBSign", kForTrack | kTree},
    {kSdVersionButton, "Rev", kTree},
    {kZeroLocationsButton, "ZeroLocations", kTree},
    {kDiagnosticButton, "WMBDiagnostics", kForTrack | kTree},
    {kTesdorButton, "Tesdor", kTaskSteps | kTree},
    {kEndAssignmentButton, "EndAssignment", 0},
    {kScheduleAdherenceButton, "ScheduleAdherence", kDestinations},
    {kPassengerCountButton, "PsngrCnt", kDrivers},
    {kBusTemperatureButton, "BusTmpr", kForTrack | kMetric | kTree},
    {kRulerButton, "Ruler", 0},
    {kStatusColoursButton, "StatusColors", 0},
    {kVornAreasButton, "VornAreas", kTree},
    {kGarageButton, "Garage", kRows},
    {kRouteTransButton, "Routes_Trans", kTreeFirst},
    {kOrvelButton, "Orvel", kTreeFirst},
    {kIgTimerButton, "IgTimer", kForTrack},
    {kMtButton, "MT", kSchedulesFirst | kTree},
    {kTpmsButton, "Tire", kTree},
    {kInputAlarmsButton, "InputAlarm", kTree},
    {kVolumeButton, "Volume", kTree},
    {kTaxiXmlButton, "TaxiXml", kTree},
    {kFilterListButton, "FilterList", kTree},
    {kEarlyLateButton, "Early_Late_Trips", kTree},
    {kReplayPluginButton, "RTEREPLAY", 0},
    {kTalkingTestButton, "TalkingTest", kTree},
    {kLateTripsButton, "Late_Trips", 0},
    {kExceptionsButton, "Exceptions", 0},
};

void FetchMessageFiles() {
    if (FileIsNotEmpty("SavedMessages.dat") != 0) RequestSavedMessages();
    if (gUserLevel != kAdministratorLevel) return;
    for (const char* file : {"ZPUFavorites.dat", "ZPUStandarts.dat"}) {
        if (FileIsNotEmpty(file) != 0) RequestServerFile(file);
    }
}

void TellDriversOnDuty(const PluginRecord& plugin) {
    for (int track = 0; plugin.deliverMessage && track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (!activity.IsOnLine() || gTracks[track].kind != kGatewayTrack) continue;
        if (activity.driverNumber <= 0 || !activity.lineAssigned) continue;
        plugin.deliverMessage(Format("LogInLineActive,%s,%ld,%s,%s", gTracks[track].name, activity.driverNumber,
                                     activity.routeName, activity.driverName)
                                  .c_str());
    }
}

// By a lost link; the vehicles are here still.
bool ArePluginsLoggedOff() {
    return gTruckTypesLoaded && !gGatewayTracksReady;
}

bool CanAskPlugins() {
    if (ArePluginsLoggedOff()) PostMainWindowText(Translate("You are not logged in."), kFailureMessage);
    return gTruckTypesLoaded && gGatewayTracksReady;
}

void RunSteps(const PluginRecord& plugin, unsigned steps, int track) {
    if (!(steps & kAnyTime) && !CanAskPlugins()) return;
    if (ArePluginsLoggedOff()) steps &= ~(kRowsFirst | kTree);
    std::string argument = steps & kForTrack ? gTracks[track].name : "";
    if (steps & kLanguage) argument = gHebrew ? "Hebrew" : "English";

    if (steps & kSchedulesFirst) BuildScheduleFileName(-1);
    if (steps & kFetchMessages) FetchMessageFiles();
    if (steps & kTreeFirst) SendClientTreeToPlugins();
    if (steps & kRowsFirst) SendClientTreeRows();
    if (steps & kAlertsFirst) SendAlertStateToPlugins();
    if (!(steps & kIfItHasControls) || MayShowControls(plugin)) {
        if ((steps & kMetric) && !gDateOrderAmerican) CallIfPresent(PLUGIN_EXPORT(plugin, UseMiles), 0);
        ShowControls(plugin, argument);
        if (steps & kTimeZone) TellPluginZoneOffset(plugin);
    }
    if (steps & kTree) SendClientTreeToPlugins();
    if (steps & kRows) SendClientTreeRows();
    if (steps & kDestinations) SendDestLineToPlugins();
    if (steps & kDrivers) TellDriversOnDuty(plugin);
}

void OpenPlanner(const PluginRecord& plugin, int track) {
    if (!CanAskPlugins()) return;
    const std::string name = gTracks[track].name;
    RunSteps(plugin, kTree, track);
    StartPlanner("vehicle", name);
}

void OpenDashboard(const PluginRecord& plugin, int track) {
    if (!CanAskPlugins() || !MayShowControls(plugin)) return;
    CallIfPresent(PLUGIN_EXPORT(plugin, UseMiles), 0);
    gDashboardShown = plugin.showControls;
    ShowControls(plugin, gTracks[track].name);
}

void RegisterButton(int id, TrackCommand::Needs needs, const char* name,
                    std::function<void(const PluginRecord&, int)> run) {
    const auto press = [name, run](int track) {
        if (const PluginRecord* plugin = FindPlugin(name)) run(*plugin, track);
    };
    RegisterTrackCommand({id, needs, press, [name] { return FindPlugin(name) != nullptr; }});
}

}  // namespace

void RegisterPluginCommands() {
    for (const PluginButton& button : kPluginButtons) {
        RegisterButton(button.id, button.steps & kForTrack ? TrackCommand::Track : TrackCommand::Nothing, button.plugin,
                       [&button](const PluginRecord& plugin, int track) { RunSteps(plugin, button.steps, track); });
    }
    RegisterButton(kQuillomerButton, TrackCommand::Track, "Quillomer", OpenPlanner);
    RegisterButton(kDashboardButton, TrackCommand::Track, "Dashboard", OpenDashboard);
    RegisterButton(kAlarmListButton, TrackCommand::Track, "Alarms",
                   [](const PluginRecord& plugin, int) { CallIfPresent(PLUGIN_EXPORT(plugin, ShowList)); });
}

void SendAlertStateToPlugins() {
    std::string names;
    for (const std::string& name : BuildSortedAlertNameList()) names += name + ';';
    if (!names.empty()) SendToPlugins("Alert Names:" + names);

    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind != kGatewayTrack || !activity.IsOnLine() || !activity.HasFix()) continue;
        if (!activity.IsInService()) continue;
        const std::string region = AlertRegionNameAt(activity.CurrentFix().latitude, activity.CurrentFix().longitude);
        if (!region.empty()) SendToPlugins(Format("Still In:%s,%s", region, gTracks[track].name));
    }
}

void SendDestLineToPlugins() {
    std::vector<std::string> texts;
    for (const BusLineRecord& line : gBusLines) {
        for (const int direction : DirectionsOf(line.name))
            if (const auto& stops = line.Direction(direction).stops; !stops.empty())
                texts.push_back(Format("Dest Line:%s, %s", FormatLineName(line.NameOf(direction)), stops.back().name));
    }
    std::ranges::for_each(texts, SendToPlugins);
    SendToPlugins("Dest Line:Last");
}
