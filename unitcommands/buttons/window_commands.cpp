// The buttons that open a window.
#include "base/scan.h"
#include "integration/plugins/host.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "model/unit_message_types.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/locations/areas.h"
#include "tracks/locations/locations.h"
#include "tracks/status/status.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

using enum TrackCommand::Needs;

enum Opening {
    Modal,
    Modeless,
    Single,    // an open one comes to the front
    OfTrack,   // the same, where each track has its own
    Reopened,  // an open one is closed first
};

// A window that needs a track gets its number as the parameter.
struct WindowCommand {
    int id;
    TrackCommand::Needs needs;
    const char* name;
    Opening opening;
};
constexpr WindowCommand kWindowCommands[] = {
    {kMessageToUsersButton, Nothing, "BROADCASTMESSAGE", Modal},
    {kStartEventButton, Nothing, "FINDCLOSEST", Modeless},
    {kSendMissionButton, Track, "NEWMISSION", OfTrack},
    {kReplayModeButton, Track, "REPLAYMODE", Modal},
    {kHistoryReportButton, Track, "REPORTHISTORY", Single},
    {kAlertGroupsButton, Nothing, "ALERTGROUPDISPLAY", Modeless},
    {kRouteStatusButton, Nothing, "ROUTESTATUS", Single},
    {kRouteOperationButton, Nothing, "ROUTEOPERATION", Single},
    {kTransitConfigButton, Track, "CONFIGTRANSIT", OfTrack},
    {kComDataButton, Track, "COMDATA", Reopened},
    {kWiFiConfigButton, Track, "COMWIFICONFIG", OfTrack},
    {kFixedMessagesButton, Nothing, "FIXEDMESSAGES", Modal},
    {kImmobilizerButton, Nothing, "IMMOBILIZER", Modeless},
    {kFetchEventsButton, Track, "EVENTLIST", Single},
    {kAlertsManagementButton, Nothing, "ALERTSMANAGEMENT", Single},
    {kPositionHistoryButton, Track, "POSITIONHISTORY", OfTrack},
    {kRoutesAndAlertsButton, Track, "REGIONMENAGEMENT", OfTrack},
    {kVoiceButton, Track, "VOICECALLING", OfTrack},
    {kAppListButton, Nothing, "APP", Single},
};

HWND Open(const char* name, Opening opening, LPARAM parameter = 0) {
    if (opening == Modal) {
        RegisteredDialogBox(name, gMainWindow, parameter);
        return nullptr;
    }
    if (opening == Reopened) DestroyWindow(FindDialog(name));
    HWND window = opening == Single ? FindDialog(name) : opening == OfTrack ? FindUnitWindow(parameter, name) : nullptr;
    if (!window) window = CreateRegisteredDialog(name, gMainWindow, parameter);
    ShowWindow(window, SW_RESTORE);
    return window;
}

// An open one asks again: the unit may not have answered.
void OpenAddresses(int track) {
    if (FindUnitWindow(track, "CDPDSETTINGS")) SendShortUnitCommand(track, kCentreAddressesType);
    Open("CDPDSETTINGS", OfTrack, track);
}

void OpenEventWindow(int) {
    if (gTruckTypesLoaded) Open("EVENTMANAGEMENTUSER", Single);
}

void OpenMessageList(int) {
    Open(gOrgMessagingMode ? "EDITWMBMESSAGELIST" : "EDITMESSAGELIST", Modeless, 1);
}

// The lock list, with the selected track filled in unless that is locked already.
void OpenLockList(int track) {
    constexpr int kCaption = 1274, kNameField = 319, kTimeField = 215, kPlaceField = 220;
    const HWND window = Open("LOCKLIST", Single);
    SetWindowText(window, LoadResString(kCaption));
    if (track < 0) return;
    // An open list may still name another vehicle, and "Release" would go to that one.
    for (const int field : {kNameField, kTimeField, kPlaceField}) SetDlgItemText(window, field, "");
    if (gTrackActivity[track].regionLock) return;
    const uint32_t now = CurrentUnixTime();
    const std::tm time = ShownTime(now);
    SetDlgItemText(window, kNameField, gTracks[track].name);
    SetDlgItemText(window, kTimeField,
                   Format("%s  %02d:%02d:%02d", FormatDate(now), time.tm_hour, time.tm_min, time.tm_sec));
    if (!gTrackActivity[track].HasFix()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    SetDlgItemText(window, kPlaceField, DescribeLocationShort(fix.latitude, fix.longitude));
}

// One of the two is open at a time. That of another vehicle makes room, or its engine would be released.
void OpenEngineWindow(int track) {
    const HWND release = FindDialog("ENGINERELEASE");
    if (FindDialog("ENGINELOCK") || (gEngineReleaseMode && track < 0)) return;
    if (release && (!gEngineReleaseMode || TrackOfUnitWindow(release) == track)) return;
    CloseUnitWindow(release);
    Open(gEngineReleaseMode ? "ENGINERELEASE" : "ENGINELOCK", Modeless, gEngineReleaseMode ? track : 0);
}

void SendToAllApplications(int) {
    constexpr size_t kLongestText = 99;
    const std::string text = GetDlgItemText(gTrackControlsWindow, kMessageField);
    if (!FitsInMessage(text, kLongestText)) return;
    const auto send = [text](int track) {
        QueuePacketRelayText(track, text);
        SetDlgItemText(gTrackControlsWindow, kMessageField, "");
    };
    if (!text.empty())
        PickUnits(gMainWindow, {.name = "BROADCASTAPP", .ackType = kPacketRelayType, .send = send, .sent = [] {
                                    gAppBroadcastFlag = true;
                                }});
    if (gGatewayLoggedIn) Open("APP", Single);
}

void ShowStatus(int track) {
    if (!ShowPluginStatusOf(track)) ShowTrackStatusPanel(track);
}

}  // namespace

void RegisterWindowCommands() {
    for (const WindowCommand& window : kWindowCommands) {
        RegisterTrackCommand({window.id, window.needs, [&window](int track) {
                                  Open(window.name, window.opening, window.needs == Track ? track : 0);
                              }});
    }
    const TrackCommand commands[] = {
        {kStatusButton, Track, ShowStatus},
        {kIpSettingsButton, Track, OpenAddresses},
        {kEventManagementButton, Nothing, OpenEventWindow},
        {kSendListButton, Track, OpenMessageList},
        {kLastLocationsButton, Nothing, [](int) { OpenLocationsWindow(); }},
        {kLocationsInAreasButton, Nothing, [](int) { OpenAreasWindow(); }},
        {kReportsButton, Nothing, [](int) { OpenReportsProgram(); }},
        {kLockListButton, Nothing, OpenLockList},
        {kEngineLockButton, Nothing, OpenEngineWindow},
        {kSendLongMessageButton, Track, OpenMessageOutWindow},
        {1405, Track, [](int track) { OpenTrackControl(gTrackControlsWindow, track); }},
        {kAppAllButton, Nothing, SendToAllApplications},
    };
    for (const TrackCommand& command : commands) RegisterTrackCommand(command);
}
