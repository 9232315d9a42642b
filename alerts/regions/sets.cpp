// Switches between the sets of regions, and exchanges them with the server.
#include "alerts/regions/sets.h"

#include <cmath>
#include <utility>

#include "alerts/regions/editor.h"
#include "alerts/regions/files.h"
#include "alerts/regions/regions.h"
#include "alerts/register.h"
#include "base/files.h"
#include "base/scan.h"
#include "gateway/login.h"
#include "gateway/server_files.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_steps.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "shell/view/messages.h"

namespace {

constexpr char kOwnSet[] = "alerts", kLocalSet[] = "LocalAlerts", kOrganisationSet[] = "OrganizationAlerts";
constexpr char kOwnTable[] = "alerts.adb", kCirclesFile[] = "orgAlerts.circle";
constexpr int kLocalSetQuestion = 1172, kConfirmationCaption = 1407;

bool gOwnSetAwaited = false;  // a change made now would take the place of the server's files
bool gCirclesAwaited = false;
bool gLastLoginHadOrganisationSet = false;

std::string ChosenSet() {
    return gUseOrganisationAlerts ? kOrganisationSet : gUseLocalAlerts ? kLocalSet : kOwnSet;
}

void OpenChosenSet() {
    const std::string set = ChosenSet();
    gAlertTablePath = set + ".adb";
    gAlertCrdPath = set + ".crd";
    if ((set == kOwnSet && gOwnSetAwaited) || (set == kOrganisationSet && gCirclesAwaited))
        CloseAlertRegions();
    else
        OpenAlertRegions();
    CheckCommand(kCmdLocalAlerts, set == kLocalSet);
    CheckCommand(kCmdOrganisationAlerts, set == kOrganisationSet);
    for (const int command : {kCmdImportAlertNames, kCmdImportLocalAlertNames})
        EnableCommand(command, set == kLocalSet);
}

void ChooseSet(std::string_view set) {
    const int local = set == kLocalSet ? kOptionOn : kOptionOff;
    if (std::exchange(gUseLocalAlerts, local) != local) gSettingsChanged = 1;
    gUseOrganisationAlerts = set == kOrganisationSet ? kOptionOn : kOptionOff;
    DestroyWindow(FindDialog("ALERTGROUPDISPLAY"));
    MakeEditedRegionNew();
    OpenChosenSet();
}

void ToggleLocalAlerts() {
    if (gUseLocalAlerts) return ChooseSet(kOwnSet);
    if (MessageBox(gMainWindow, LoadResString(kLocalSetQuestion), LoadResString(kConfirmationCaption), MB_OKCANCEL) ==
        IDOK)
        ChooseSet(kLocalSet);
    else if (gUseOrganisationAlerts)
        ChooseSet(kOwnSet);
}

void FetchOrganisationAlerts() {
    DeleteRegionSet(kOrganisationSet);
    gCirclesAwaited = true;
    ChooseSet(kOrganisationSet);
    RequestOrgAlertCircles();
}

void ToggleOrganisationAlerts() {
    if (gUseOrganisationAlerts) return ChooseSet(kOwnSet);
    // A set that was never fetched looks empty, and saving it would wipe out the organisation's.
    if (!FileExists(std::string(kOrganisationSet) + ".adb")) return FetchOrganisationAlerts();
    ChooseSet(kOrganisationSet);
}

// Lines "name,latitude,longitude,radius in metres,display name"; the angles are DDMMSS.ss.
bool WriteCircles(const std::vector<AlertRegion>& regions) {
    std::vector<std::string> lines;
    for (const AlertRegion& region : regions) {
        if (region.record.shape != 'C' || region.points.empty()) continue;
        AlertRegion circle = region;
        DescribePoints(circle.record, circle.points);
        const GeoPoint centre = circle.Centre();
        lines.push_back(Format("%s,%.2lf,%.2lf,%ld,%s", circle.Name(), LatitudeToDms(centre.lat),
                               LongitudeToDms(centre.lon), NearestInt(circle.Radius()), circle.displayName));
    }
    MarkServerFileChanged(kCirclesFile);
    return WriteTextLines(kCirclesFile, lines);
}

std::vector<AlertRegion> ReadCircles() {
    constexpr double kMostLatitude = 850'000, kMostLongitude = 3'600'000, kMostRadius = 500'000;
    std::vector<AlertRegion> circles;
    for (const std::string& line : ReadTextLines(kCirclesFile).value_or(std::vector<std::string>{})) {
        std::string name, displayName;
        double lat = 0, lon = 0, radius = 0;
        if (Scan(line, "%[^,],%f,%f,%f,%[^\r]", name, lat, lon, radius, displayName) < 4) continue;
        if (std::abs(lat) > kMostLatitude || std::abs(lon) > kMostLongitude || radius <= 0 || radius > kMostRadius)
            continue;
        circles.push_back(MakeAlertRegion(name, 'C', CirclePoints({DmsToLatitude(lat), DmsToLongitude(lon)}, radius)));
        circles.back().displayName = displayName;
    }
    return circles;
}

void TakeCircles() {
    gCirclesAwaited = false;
    DeleteRegionSet(kOrganisationSet);
    if (!WriteRegionSet(kOrganisationSet, {}, ReadCircles()))
        PostMainWindowText(Translate("The alert regions could not be saved"), MB_ICONEXCLAMATION);
    if (gUseOrganisationAlerts) OpenChosenSet();
}

void SaveOrganizationCirclesAll() {
    if (!AreAlertRegionsOpen()) return;
    if (WriteCircles(AlertRegions()))
        QueueFileUploadAs(kCirclesFile, "");
    else
        TellFileNotWritten(gMainWindow, kCirclesFile);
}

void SaveOrganizationCircles() {
    if (gUseOrganisationAlerts)
        SaveOrganizationCirclesAll();
    else
        PostMainWindowText(Translate("Show the organisation's regions first"), kTransientMessage);
}

void AwaitOwnSet(bool awaited) {
    gOwnSetAwaited = awaited;
    OpenChosenSet();
}

// A link that comes back by itself must not leave the operator with other regions than he believes are watched.
void AwaitAtLogin() {
    AwaitOwnSet(true);
    if (gLastLoginHadOrganisationSet && IsAutomaticLogin()) FetchOrganisationAlerts();
}

void CloseAtLogout() {
    gOwnSetAwaited = true;
    gCirclesAwaited = false;
    gLastLoginHadOrganisationSet = std::exchange(gUseOrganisationAlerts, kOptionOff) == kOptionOn;
    OpenChosenSet();
    DeleteRegionSet(kOrganisationSet);
}

}  // namespace

bool KeepChangeForServer(const std::vector<AlertRegion>& regions) {
    if (ChosenSet() == kOwnSet) MarkServerFileChanged(kOwnTable);
    return ChosenSet() != kOrganisationSet || WriteCircles(regions);
}

void RegisterRegionSets() {
    SetStep(LoadStep::AlertRegions, [] { AwaitOwnSet(false); });
    SetStep(SettingsStep::OpenLocalAlerts, OpenChosenSet);
    SetStep(LoginStep::AwaitAlertRegions, AwaitAtLogin);
    SetStep(EndLoginStep::CloseAlertRegions, CloseAtLogout);
    SetStep(ShutdownStep::CloseAlertRegions, CloseAlertRegions);
    SetServerFileReader(kOwnTable, [] { AwaitOwnSet(false); });
    SetServerFileReader(kCirclesFile, TakeCircles);

    SetCommand(kCmdLocalAlerts, ToggleLocalAlerts);
    SetCommand(kCmdOrganisationAlerts, ToggleOrganisationAlerts);
    SetCommand(kCmdFetchOrganisationAlerts, FetchOrganisationAlerts);
    SetCommand(kCmdSaveOrganisationCircles, SaveOrganizationCircles);
    SetCommand(kCmdSaveAllOrganisationCircles, SaveOrganizationCirclesAll);
}
