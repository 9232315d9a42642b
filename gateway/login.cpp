// What an accepted log-in sets up, and how a log-out or a lost link takes it down without losing the operator's work.
#include "gateway/login.h"

#include <tuple>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/files/exchange.h"
#include "gateway/files/history_fetch.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/kept_work.h"
#include "gateway/link_loss.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "gateway/session.h"
#include "model/formats.h"
#include "model/lifetime.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/socket_queue.h"
#include "platform/sound.h"
#include "platform/window.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/settings/record.h"
#include "shell/ui/long_work.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"

namespace {

// By their bit in the log-in answer.
bool* const kSwitches[] = {
    &gOrgRelayMode,     &gOrgMessagingMode,       &gOrgColumnLayout,    nullptr,
    &gAfcMode,          &gLineDiagramOption,      &gWideRouteTolerance, &gUseEndOfRouteHandler,
    &gUnitScheduleMode, &gNoLineScheduleRequests, &gStateColouringOff,  &gHideAreaInLocation,
};

using View = std::tuple<int32_t, int32_t, double>;

struct Login {
    bool automatic = false;
    bool filesArrived = false;
    View view = {};  // as the log-in's files left it
    std::string settings = {};
    std::vector<std::string> leftUnsent = {};  // by an earlier log-in of the same operator
};

Login gLogin;
bool gLoggingOut = false;

View CurrentView() {
    return {gMapCentreLat, gMapCentreLon, gMapScale};
}

// How the organisation works, also while the link is down. Behind each log-in the server tells the first three anew.
void SetSwitches(uint32_t bits) {
    gOrvelLogin = gEngineReleaseMode = gWmbMode = false;
    for (size_t bit = 0; bit < std::size(kSwitches); ++bit)
        if (kSwitches[bit]) *kSwitches[bit] = bits >> bit & 1;
}

// "organisation, user, 31-12-24 23:59:59"
std::string LogEntry() {
    return Format("%s, %s, %s", gGatewayIdentity.organisation, gGatewayIdentity.user, LogTimeStamp());
}

// Not before the operator's own options are in force: the defaults would take their place, here and on the server.
void SaveOptions() {
    if (!HasServerFileArrived(kSettingsFile)) return;
    if (std::exchange(gSettingsChanged, 0)) MarkServerFileChanged(kSettingsFile);
    SaveSettings();
    gLogin.settings = PackSettings();
}

void SaveWork() {
    const bool areOptionsChanged = gSettingsChanged || IsUnsent(kSettingsFile);
    RunStep(SaveWorkStep::WindowPlaces);
    if (gLogin.filesArrived && !AreSameSettings(gLogin.settings, PackSettings())) gSettingsChanged = 1;
    SaveOptions();
    // Where the operator has put a window is kept without a question.
    if (!areOptionsChanged && IsUnsent(kSettingsFile)) UploadChangedFiles({kSettingsFile});
    if (gLogin.filesArrived && gLogin.view != CurrentView() && HasServerFileArrived(kStartViewFile)) {
        gLogin.view = CurrentView();
        MarkServerFileChanged(kStartViewFile);
        SaveAlertSetup();
    }
    RunSteps<SaveWorkStep>();
}

// A busy server keeps sending, and its first packet to a closed socket would make the system drop what has not left.
void WaitUntilAllIsSent() {
    ServeMessagesWhile([] {
        ExchangeTick();
        UploadTick();
        FlushGatewaySocket();
        return gGatewayLoggedIn &&
               (AreUploadsWaiting() || HasQueuedSocketData(gGatewaySocket) || HasUnsentBytes(gGatewaySocket));
    });
}

std::string Owner(const GatewayIdentity& identity) {
    return identity.organisation + "," + identity.user;
}

// Whoever could not log out, because his link was lost, follows no vehicles alone any more when somebody else logs in.
void ReleaseLinesOfEarlierLogin(const GatewayIdentity& before) {
    if (IsReturnAfterLoss() || !std::exchange(gHasBlockedLines, false)) return;
    if (before.organisation == gGatewayIdentity.organisation) ReleaseBlockedLines();
}

std::string OperatorInTitle() {
    return Format(" ==> %s, %s", gGatewayIdentity.organisation, gGatewayIdentity.user);
}

// Behind it may stand what the operator has opened.
void ChangeTitle(const std::string& before, const std::string& after) {
    std::string title = GetWindowText(gMainWindow);
    if (const size_t at = title.find(before); at != title.npos) title.replace(at, before.size(), after);
    SetWindowText(gMainWindow, title);
}

// The link is down. What the server has told is void, but the vehicles stay: the same operator goes on with them.
void EndGatewayLogin() {
    AppendTextLine(kLoginLog, "Client,LogOutInfo,  ==> " + LogEntry());
    ChangeTitle(OperatorInTitle(), "");

    gGatewayLoggedIn = gGatewayTracksReady = false;
    gUserName.clear();
    gUserPassword.clear();
    ForgetFetches();
    ForgetUploads();
    ForgetExchanges();
    RunSteps<LinkDownStep>();
    ShowLoginInMenu();

    RedrawBothMaps();
}

// Nobody comes back to them.
void DismissVehicles() {
    DeleteServerFiles();
    SetSwitches(0);
    gUserLevel = gUserIsAdmin = 0;
    ForgetHistoryRequests();
    ForgetWork();
    RunSteps(EndLoginStep{}, EndLoginStep::DiscardTracks);
    ClearOrganisationTables();
    RunStep(EndLoginStep::EmptyPanels);
}

// False when the operator would rather stay.
bool SendWork() {
    SaveWork();
    if (!SaveChangedFilesOnServer(true)) return false;
    if (gTrackSetupChanged && gGatewayTracksReady)  // else it may know them by other names
        for (int track = 0; track < gTrackCount; ++track) SendTrackSetup(track);
    if (std::exchange(gHasBlockedLines, false)) ReleaseBlockedLines();
    WaitUntilAllIsSent();
    return true;
}

}  // namespace

void ShowLoginInMenu() {
    for (int command : {kCmdValidIps, kCmdSaveOnServer, kCmdGatewayTalk, kCmdChangePassword, kCmdOrganisationAlerts})
        EnableCommand(command, gGatewayLoggedIn);
    EnableCommand(kCmdDisconnect, gGatewayLoggedIn || IsWorkPaused());
    for (int command :
         {kCmdAccounts, kCmdSaveAllOrganisationCircles, kCmdButtonLayouts, kCmdRenameTrack, kCmdAssociateTrack,
          kCmdSaveOrganisationCircles, kCmdNewOrganisationRegions, kCmdExclusiveTracks, kCmdSendRoutes,
          kCmdAnnounceAlertRegions, kCmdMergeHistories, kCmdArchiveHistory, kCmdRestoreHistory, kCmdPurgeHistory})
        EnableCommand(command, gGatewayLoggedIn && gUserIsAdmin);
    EnableCommand(kCmdConnect, !gGatewayLoggedIn);
    EnableSubMenuOf(kCmdSaveObjects, gGatewayLoggedIn);
    EnableSubMenuOf(kCmdNewAlertRegion, gGatewayLoggedIn);
}

void ReleaseBlockedLines() {
    SendGatewayTextMessage(kEveryStation, kExclusiveTracksKind, "");
}

void StartGatewayLogin(const GatewayIdentity& identity, const LoginAnswer& answer, bool automatic) {
    const bool isOther = Owner(gGatewayIdentity) != Owner(identity);
    if (isOther && IsWorkPaused()) {
        if (const std::string text = UnfinishedWorkText(); !text.empty()) PostMainWindowText(text, MB_ICONEXCLAMATION);
        DismissVehicles();
    }
    const GatewayIdentity before = std::exchange(gGatewayIdentity, identity);
    if (isOther && !before.user.empty()) {
        RunStep(EndLoginStep::CloseWindows);  // since his log-out some may have been opened
        ForgetOperator();
    }
    gLogin = {automatic};
    gGatewayLoggedIn = true;
    ReleaseLinesOfEarlierLogin(before);
    gUserName = identity.user;
    gUserPassword = identity.password;
    gUserLevel = static_cast<int32_t>(answer.level);
    gUserIsAdmin = answer.administrator;
    SetSwitches(answer.switches);
    gTrackSetupChanged &= IsReturnAfterLoss();
    SettlePassword();
    FinishExchange();
    if (isOther) DropUploads();
    gLogin.leftUnsent = ClaimUnsentFiles(Owner(identity));
    ReadStatusColours();
    ClearLinkLoss();

    ChangeTitle(gWindowTitleBase, gWindowTitleBase + OperatorInTitle());
    ShowLoginInMenu();
    RunSteps<LoginStep>();

    AppendTextLine(kLoginLog, "Client,LogInInfo,  ==> " + LogEntry());
    SendGatewayCommand("Client,LogInInfo," + LogEntry());
}

void GatewayFilesTick() {
    // While a handler holds up the reading, nothing can be said to be overdue.
    if (!gHandlingPackets) {
        FetchTick();
        HistoryTick();
        CheckUploadAnswer();
    }
    UploadTick();
}

void LoginTick() {
    if (!gGatewayLoggedIn || gLoggingOut) return;
    ExchangeTick();
    if (gSettingsChanged) SaveOptions();  // at once, so that they outlive a crash
    if (gLogin.filesArrived || !gGatewayTracksReady || AreFetchesWaiting()) return;
    gLogin.filesArrived = true;
    gLogin.view = CurrentView();
    gLogin.settings = PackSettings();
    OfferFilesLeftUnsent(gLogin.leftUnsent, !gLogin.automatic);
    if (gSoundOn && !gLogin.automatic)
        CheckSound([] {
            PostMainWindowText(Translate("This computer can play no sounds. Alarms will be silent."),
                               MB_ICONEXCLAMATION);
        });
}

void SaveWorkOnServer() {
    if (!gGatewayLoggedIn) return;
    SaveWork();
    SaveChangedFilesOnServer();
}

bool EndWork() {
    if (gLoggingOut || (!gGatewayLoggedIn && !IsWorkPaused())) return true;
    gLoggingOut = true;
    if (gGatewayLoggedIn && !SendWork()) {
        gLoggingOut = false;
        return false;
    }
    if (gGatewayLoggedIn) {
        SendPacket(Packet(PacketType::Logout));
        CloseGatewayLink();
        EndGatewayLogin();
    }
    if (const std::string text = UnfinishedWorkText(); !text.empty())
        MessageBox(gMainWindow, text, "", MB_ICONEXCLAMATION);
    DismissVehicles();
    ShowLoginInMenu();
    gLoggingOut = false;
    ReportUnsentFiles();
    return true;
}

bool AbandonGatewayLogin() {
    if (!gLoggingOut) SaveWork();  // else the log-out has saved it, and what the operator has answered since holds
    PauseWork();                   // also during a log-out, for he may still decide to stay
    EndGatewayLogin();
    return !gLoggingOut;
}
