// What an accepted log-in sets up, and how a log-out or a lost link takes it down without losing the operator's work.
#include "gateway/login.h"

#include <ctime>
#include <optional>
#include <tuple>
#include <utility>

#include "gateway/files/file_table.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/login_state.h"
#include "gateway/login_steps.h"
#include "gateway/organisation.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "gateway/session.h"
#include "gateway/track_setup.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/files.h"
#include "shell/mainwindow/commands.h"
#include "shell/mainwindow/mainwindow.h"
#include "shell/mainwindow/users.h"
#include "shell/scan.h"
#include "shell/settings/options.h"
#include "shell/startup/app.h"
#include "shell/ui/toolbar.h"
#include "tracks/button_layouts.h"
#include "tracks/track_list.h"
#include "tracks/track_tables.h"
#include "unitcomm/socket_layer.h"
#include "unitcomm/socket_queue.h"

namespace {

constexpr char kLoginLog[] = "LogInInfo.txt";
constexpr char kCaptionMark[] = " ==>";
constexpr DWORD kUploadWaitMs = 60000;

// By their bit in the log-in answer.
bool* const kSwitches[] = {
    &gOrgRelayMode,     &gOrgMessagingMode,       &gOrgColumnLayout,    nullptr,
    &gAfcMode,          &gLineDiagramOption,      &gWideRouteTolerance, &gUseEndOfRouteHandler,
    &gUnitScheduleMode, &gNoLineScheduleRequests, &gStateColouringOff,  &gHideAreaInLocation,
};

using View = std::tuple<int32_t, int32_t, double>;

struct Login {
    std::string organisation;
    std::string user;
    bool automatic = false;
    bool filesArrived = false;
    View view = {};  // as the log-in's files left it
};

Login gLogin;
bool gLoggingOut = false;

View CurrentView() {
    return {gMapCentreLat, gMapCentreLon, gMapScale};
}

void SetSwitches(uint32_t bits) {
    for (size_t bit = 0; bit < std::size(kSwitches); ++bit)
        if (kSwitches[bit]) *kSwitches[bit] = bits >> bit & 1;
}

void ShowLoginInMenu() {
    for (int command :
         {kCmdValidIps, kCmdDisconnect, kCmdGatewayTalk, kCmdChangePassword, kCmdAccounts, kCmdOrganisationAlerts})
        EnableCommand(command, gGatewayLoggedIn);
    for (int command : {kCmdButtonLayouts, kCmdRenameTrack, kCmdAssociateTrack, kCmdSaveOrganisationCircles,
                        kCmdNewOrganisationRegions, kCmdExclusiveTracks, kCmdSendRoutes, kCmdAnnounceAlertRegions})
        EnableCommand(command, gUserIsAdmin);
    EnableCommand(kCmdConnect, !gGatewayLoggedIn);
    EnableSubMenuOf(kCmdSaveObjects, gGatewayLoggedIn);
    EnableSubMenuOf(kCmdNewAlertRegion, gGatewayLoggedIn);
    CheckCommand(kCmdOrganisationAlerts, false);
}

// "organisation, user, 31-12-24 23:59:59"
std::string LogEntry() {
    const time_t now = CurrentUnixTime();
    std::tm local{};
    localtime_r(&now, &local);
    return Format("%s, %s, %02d-%02d-%02d %02d:%02d:%02d", gLogin.organisation, gLogin.user, local.tm_mday,
                  local.tm_mon + 1, local.tm_year % 100, local.tm_hour, local.tm_min, local.tm_sec);
}

// Not before the operator's own options are in force: the defaults would take their place, here and on the server.
void SaveOptions() {
    if (!WasServerFileRead("settings")) return;
    if (std::exchange(gSettingsChanged, 0)) MarkServerFileChanged("settings");
    SaveSettings();
}

void SaveWork() {
    SaveOptions();
    if (gLogin.filesArrived && gLogin.view != CurrentView()) {
        gLogin.view = CurrentView();
        MarkServerFileChanged("alerts.stp");
        SaveAlertSetup();
    }
    RunSteps<SaveWorkStep>();
}

void WaitForUploads() {
    ShowWaitCursor();
    const bool wasDisabled = EnableWindow(gMainWindow, false);
    const DWORD start = GetTickCount();
    while (GetTickCount() - start < kUploadWaitMs) {
        UploadTick();
        FlushSocketQueue(gGatewaySocket);
        if (!AreUploadsWaiting()) break;
        MSG message;
        if (!GetMessage(&message)) {
            PostQuitMessage(static_cast<int>(message.wParam));
            break;
        }
        HandleMessage(message);
    }
    EnableWindow(gMainWindow, !wasDisabled);
    HideWaitCursor();
}

}  // namespace

std::string LoginOrganisation() {
    return gLogin.organisation;
}

void StartGatewayLogin(const GatewayIdentity& identity, const LoginAnswer& answer, bool automatic) {
    gLogin = {identity.organisation, identity.user, automatic};
    gGatewayLoggedIn = true;
    gUserName = identity.user;
    gUserPassword = identity.password;
    gUserLevel = static_cast<int32_t>(answer.level);
    gUserIsAdmin = answer.administrator;
    SetSwitches(answer.switches);
    gTruckTypesLoaded = gTrackSetupChanged = false;
    if (gHistoryMode) EndReplayMode();
    ClaimUnsentFiles(identity.organisation, identity.user);
    ReadStatusColours();

    SetWindowText(gMainWindow,
                  Format("%s%s %s, %s", gWindowTitleBase, kCaptionMark, identity.organisation, identity.user));
    ShowLoginInMenu();
    gCurrentLayoutFile = LayoutFileOfLevel();
    LayoutTrackControlButtons();
    RunSteps<LoginStep>();

    AppendTextLine(kLoginLog, "Client,LogInInfo,  ==> " + LogEntry());
    SendGatewayCommand("Client,LogInInfo," + LogEntry());
}

void LoginTick() {
    if (!gGatewayLoggedIn || gLoggingOut) return;
    if (gSettingsChanged) SaveOptions();  // at once, so that they outlive a crash
    if (gLogin.filesArrived || !gGatewayTracksReady || AreFetchesWaiting()) return;
    gLogin.filesArrived = true;
    gLogin.view = CurrentView();
    OfferFilesLeftUnsent(!gLogin.automatic);
}

void SaveWorkOnServer() {
    if (!gGatewayLoggedIn) return;
    SaveWork();
    SaveChangedFilesOnServer();
}

void LogoutFromGateway() {
    if (!gGatewayLoggedIn || gLoggingOut) return;
    gLoggingOut = true;
    SaveWork();
    SaveChangedFilesOnServer();
    if (gTrackSetupChanged) SendTrackSetup();
    WaitForUploads();
    if (gGatewayLoggedIn) {  // unless the link was lost meanwhile
        SendPacket(Packet(PacketType::Logout));
        CloseGatewayLink();
        EndGatewayLogin();
    }
    gLoggingOut = false;
    ReportUnsentFiles();
}

void HandleGatewayLogout() {
    LogoutFromGateway();
}

bool AbandonGatewayLogin() {
    if (!gLoggingOut) SaveWork();
    EndGatewayLogin();
    return !gLoggingOut;
}

void EndGatewayLogin() {
    AppendTextLine(kLoginLog, "Client,LogOutInfo,  ==> " + LogEntry());
    const std::string caption = GetWindowText(gMainWindow);
    SetWindowText(gMainWindow, caption.substr(0, caption.find(kCaptionMark)));

    gGatewayLoggedIn = gGatewayTracksReady = gOrvelLogin = gEngineReleaseMode = gWmbMode = false;
    SetSwitches(0);
    gUserLevel = gUserIsAdmin = 0;
    gUserName.clear();
    gUserPassword.clear();
    ForgetFetches();
    ForgetUploads();
    ForgetHistoryRequest();
    RunSteps<EndLoginStep>();

    DiscardGatewayTracks();
    ClearOrganisationTables();
    FillTrackListFilters();
    RefillTrackList();  // while it still heeds the call
    gTruckTypesLoaded = false;
    if (gTrackInfoBoxShown) ToggleTrackInfoBox();
    gCurrentLayoutFile.clear();
    HideTrackControlButtons();
    ShowLoginInMenu();

    DeleteServerFiles();
    RedrawMap();
}
