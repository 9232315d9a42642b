// Switches between the sets of regions, and exchanges them with the server.
#include "alerts/regions/sets.h"

#include <algorithm>
#include <utility>

#include "alerts/regions/circles.h"
#include "alerts/regions/editor.h"
#include "alerts/regions/merge.h"
#include "alerts/regions/region_files.h"
#include "alerts/regions/regions.h"
#include "alerts/register.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/kept_work.h"
#include "gateway/server_files.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/file_choosers.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr char kOwnSet[] = "alerts", kLocalSet[] = "LocalAlerts", kOrganisationSet[] = "OrganizationAlerts";
constexpr char kOwnTable[] = "alerts.adb";
constexpr int kLocalSetQuestion = 1172, kConfirmationCaption = 1407;

// Unless it is here, a change would take the place of the server's files.
enum class FromServer { Here, OnItsWay, Missed };
FromServer gOwnFiles = FromServer::Here, gCircles = FromServer::Here;

// The set that was chosen when the link went down. It is watched on if the server's files fail to come or to be
// written behind the loss.
struct SetAtLoss {
    std::string name;
    std::optional<RegionSet> regions;
};
SetAtLoss gAtLoss;
std::vector<std::function<void()>> gWaitingWork;
const BelongsToOperator kOwner{gWaitingWork};
std::string gOtherSet;  // files that the operator has picked, which stay on this station; else empty

std::string ChosenSet() {
    if (!gOtherSet.empty()) return gOtherSet;
    return gUseOrganisationAlerts ? kOrganisationSet : gUseLocalAlerts ? kLocalSet : kOwnSet;
}

FromServer StateOf(const std::string& set) {
    return set == kOwnSet ? gOwnFiles : set == kOrganisationSet ? gCircles : FromServer::Here;
}

bool IsAwaited(const std::string& set) {
    return StateOf(set) != FromServer::Here;
}

FromServer StateOfFile(const char* file) {
    return HasServerFileArrived(file) ? FromServer::Here : FromServer::Missed;
}

bool TakeAlertFile(const std::string& path) {
    if (path.empty()) return false;
    gAlertTablePath = path;
    gAlertCrdPath = WithoutExtension(path) + ".crd";
    return true;
}

void TellIfNothingIsWatched() {
    if (!gGatewayLoggedIn || !IsAwaited(ChosenSet()) || AreAlertRegionsOpen()) return;
    const char* reason = IsFolderWritable(gStartFolder)
                             ? "They have not arrived from the server. No region is watched until they do."
                             : "No region is watched, for the program cannot write in its data folder.";
    PostMainWindowText(Translate("Alert regions could not be opened") + "\n\n" + Translate(reason), MB_ICONEXCLAMATION);
}

void ChooseSet(std::string_view set) {
    const bool isOther = set != ChosenSet();
    gOtherSet = set == kOwnSet || set == kLocalSet || set == kOrganisationSet ? "" : set;
    if (gOtherSet.empty()) gAlertTableIsStates = false;
    const int local = set == kLocalSet ? kOptionOn : kOptionOff;
    if (std::exchange(gUseLocalAlerts, local) != local) NoteSettingsChanged();
    gUseOrganisationAlerts = set == kOrganisationSet ? kOptionOn : kOptionOff;
    DestroyWindow(FindDialog("ALERTGROUPDISPLAY"));
    if (isOther) MakeEditedRegionNew();
    OpenChosenSet();
    if (set == kOwnSet) TellIfNothingIsWatched();
}

// The chooser has put the file into gAlertTablePath.
void ChoosePickedSet(bool picked) {
    if (!picked) return;
    const std::string base = GetFullPathName(WithoutExtension(gAlertTablePath));
    for (const char* set : {kOwnSet, kLocalSet, kOrganisationSet})
        if (EqualsNoCase(base, GetFullPathName(set))) return ChooseSet(set);
    ChooseSet(base);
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
    gCircles = FromServer::OnItsWay;
    ChooseSet(kOrganisationSet);
    RequestOrgAlertCircles();
}

void ToggleOrganisationAlerts() {
    if (gUseOrganisationAlerts) return ChooseSet(kOwnSet);
    // A set that was never fetched looks empty, and saving it would wipe out the organisation's.
    if (!FileExists(Format("%s.adb", kOrganisationSet))) return FetchOrganisationAlerts();
    ChooseSet(kOrganisationSet);
}

void TakeCircles() {
    gCircles = StateOfFile(kCirclesFile);
    DeleteRegionSet(kOrganisationSet);
    if (gCircles == FromServer::Here && !WriteRegionSet(kOrganisationSet, {}, ReadCircles()))
        PostMainWindowText(Translate("The alert regions could not be saved"), MB_ICONEXCLAMATION);
    if (!gUseOrganisationAlerts) return;
    OpenChosenSet();
    CheckAllTracksAgainstAlertRegions();
    TellIfNothingIsWatched();
}

void SendCircles() {
    if (!gUserIsAdmin || !AreAlertRegionsOpen() || !MayChangeServerFile(kCirclesFile, gMainWindow)) return;
    if (!WriteCircles(AlertRegions())) return ComplainNotWritten(gMainWindow, kCirclesFile);
    QueueFileUploadAs(kCirclesFile, "");
    TakeCircles();
}

void SaveOrganizationCirclesAll() {
    if (!gUserIsAdmin || !AreAlertRegionsOpen()) return;
    const auto circles =
        std::ranges::count_if(AlertRegions(), [](const AlertRegion& region) { return region.record.shape == 'C'; });
    const std::string question =
        Translate("Replace the organisation's regions, for all users, by the %d circles that are open here?");
    if (MessageBox(gMainWindow, Format(question, circles), Translate("Alert Region"),
                   MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES)
        SendCircles();
}

void SaveOrganizationCircles() {
    if (gUseOrganisationAlerts)
        SendCircles();
    else
        PostMainWindowText(Translate("Show the organisation's regions first"), kTransientMessage);
}

void TakeOwnSet() {
    const FromServer before = std::exchange(gOwnFiles, StateOfFile(kOwnTable));
    OpenChosenSet();
    CheckAllTracksAgainstAlertRegions();
    if (ChosenSet() == kOwnSet && before != FromServer::Missed) TellIfNothingIsWatched();
}

// A link that comes back by itself must not leave the operator with other regions than he believes are watched.
void AwaitAtLogin() {
    if (!IsReturnAfterLoss()) {
        gAtLoss = {};
        gOtherSet.clear();  // else the next user's own regions would not be watched
        gAlertTableIsStates = false;
        MakeEditedRegionNew();  // it may have the name of one of his
    }
    gOwnFiles = FromServer::OnItsWay;
    OpenChosenSet();
    if (gAtLoss.name != kOrganisationSet) return;
    gUseOrganisationAlerts = kOptionOn;  // so a region that is being edited is still one of the chosen set
    FetchOrganisationAlerts();
}

void CloseAtLogout() {
    if (AreAlertRegionsOpen())
        gAtLoss = {ChosenSet(), OpenRegionSet()};
    else if (gAtLoss.name != ChosenSet())
        gAtLoss = {ChosenSet()};
    gOwnFiles = FromServer::OnItsWay;
    gCircles = FromServer::Here;
    gUseOrganisationAlerts = kOptionOff;
    OpenChosenSet();
    DeleteRegionSet(kOrganisationSet);
}

std::vector<AlertRegion> RegionsWithShape() {
    std::vector<AlertRegion> regions = AlertRegions();
    std::erase_if(regions, [](const AlertRegion& region) { return region.points.empty(); });
    return regions;
}

// Makes a folder in the data folder, with a copy of the open set.
bool CopySetToNewFolder(HWND dialog) {
    constexpr int kNameField = 150;
    const std::string folder = Trimmed(GetDlgItemText(dialog, kNameField));
    const char* objection = nullptr;
    if (!PlainFileName(folder))
        objection = "This name cannot be used.";
    else if (GetFileInfo(folder))
        objection = "This name is taken.";
    else if (!AreAlertRegionsOpen())
        objection = "Alert regions could not be opened";
    else if (!CreateDirectory(folder) ||
             !WriteRegionSet(folder + "/" + FileNamePart(ChosenSet()), {}, RegionsWithShape()))
        objection = "The alert regions could not be saved";
    if (objection) RefuseField(dialog, kNameField, Translate(objection));
    return !objection;
}

INT_PTR NewDirectoryDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (id == IDCANCEL || (id == IDOK && CopySetToNewFolder(dialog))) EndDialog(dialog, id);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

void OpenChosenSet() {
    const std::string set = ChosenSet();
    gAlertTablePath = set + ".adb";
    gAlertCrdPath = set + ".crd";
    if (!IsAwaited(set)) {
        OpenAlertRegions();
        if (gAtLoss.name == set) gAtLoss = {};
    } else if (StateOf(set) == FromServer::Missed && gAtLoss.name == set && gAtLoss.regions) {
        WatchAlertRegions(*gAtLoss.regions);
    } else {
        CloseAlertRegions();
    }
    CheckCommand(kCmdLocalAlerts, set == kLocalSet);
    CheckCommand(kCmdOrganisationAlerts, set == kOrganisationSet);
    for (const int command : {kCmdImportAlertNames, kCmdImportLocalAlertNames})
        EnableCommand(command, set == kLocalSet);
    if (!IsAwaited(set))
        for (const auto& work : std::exchange(gWaitingWork, {})) work();
}

void WhenChosenSetIsHere(std::function<void()> work) {
    IsAwaited(ChosenSet()) ? gWaitingWork.push_back(std::move(work)) : work();
}

bool OpenAlertFile() {
    if (!TakeAlertFile(ChooseFileToOpen(gMainWindow, kAlertFiles))) return false;
    gAlertTableIsStates = EqualsNoCase(WithoutExtension(FileNamePart(gAlertTablePath)), "States");
    return true;
}

bool ChooseAlertFileName() {
    return TakeAlertFile(ChooseFileToSave(gMainWindow, kAlertFiles));
}

std::string ObjectionToChange() {
    if (IsAwaited(ChosenSet()))
        return Format(Translate("No change is possible until the server has sent %s."), Translate("the alert regions"));
    if (ChosenSet() == kOrganisationSet && !gUserIsAdmin)
        return Translate("Only an administrator can change the organisation's regions.");
    return "";
}

std::optional<OldBlocks> KeepChangeForServer(std::vector<AlertRegion>& regions) {
    if (ChosenSet() == kOwnSet) {
        const OldBlocks oldBlocks = IsSameAsOnServer(kOwnTable) ? OldBlocks::Reuse : OldBlocks::Keep;
        MarkServerFileChanged(kOwnTable);
        return oldBlocks;
    }
    if (ChosenSet() == kOrganisationSet) {
        if (!WriteCircles(regions)) return std::nullopt;
        regions = ReadCircles();
    }
    return OldBlocks::Reuse;
}

void RegisterRegionSets() {
    SetStep(LoginStep::AwaitAlertRegions, AwaitAtLogin);
    SetStep(LinkDownStep::CloseAlertRegions, CloseAtLogout);
    SetServerFileReader(kOwnTable, TakeOwnSet);
    SetServerFileMerger(kOwnTable, MergeRegionSets);
    SetServerFileReader(kCirclesFile, TakeCircles);

    SetCommand(kCmdLocalAlerts, ToggleLocalAlerts);
    SetCommand(kCmdOrganisationAlerts, ToggleOrganisationAlerts);
    SetCommand(kCmdFetchOrganisationAlerts, FetchOrganisationAlerts);
    SetCommand(kCmdSaveOrganisationCircles, SaveOrganizationCircles);
    SetCommand(kCmdSaveAllOrganisationCircles, SaveOrganizationCirclesAll);
    for (const int command : {kCmdNewAlertFile, kCmdNewOtherAlertFile})
        SetCommand(command, [] { ChoosePickedSet(ChooseAlertFileName()); });
    for (const int command : {kCmdOpenAlertFile, kCmdOpenOtherAlertFile})
        SetCommand(command, [] { ChoosePickedSet(OpenAlertFile()); });
    RegisterDialog("NEWDIRECTORY", NewDirectoryDialogProc);
}
