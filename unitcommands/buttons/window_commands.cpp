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
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/locations/areas.h"
#include "tracks/locations/locations.h"
#include "tracks/status/status.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/unit_picker.h"

namespace {

using enum TrackCommand::Needs;

enum Opening {
    Modal,
    Modeless,
    Single,    // an open one comes to the front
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
    {184, Nothing, "BROADCASTMESSAGE", Modal},  {1065, Nothing, "FINDCLOSEST", Modeless},
    {1070, Track, "NEWMISSION", Modeless},      {1072, Track, "REPLAYMODE", Modal},
    {1105, Track, "REPORTHISTORY", Single},     {1118, Nothing, "ALERTGROUPDISPLAY", Modeless},
    {1124, Nothing, "ROUTESTATUS", Single},     {1125, Nothing, "ROUTEOPERATION", Single},
    {1127, Track, "CONFIGTRANSIT", Modeless},   {1129, Track, "COMDATA", Reopened},
    {1131, Track, "COMWIFICONFIG", Modeless},   {1142, Nothing, "FIXEDMESSAGES", Modal},
    {1145, Nothing, "IMMOBILIZER", Modeless},   {1153, Track, "EVENTLIST", Single},
    {1159, Track, "CDPDSETTINGS", Modeless},    {1161, Nothing, "ALERTSMANAGEMENT", Single},
    {1391, Track, "POSITIONHISTORY", Modeless}, {1396, Track, "REGIONMENAGEMENT", Modeless},
    {1406, Track, "VOICECALLING", Modeless},    {2264, Nothing, "APP", Single},
};

HWND Open(const char* name, Opening opening, LPARAM parameter = 0) {
    if (opening == Modal) {
        RegisteredDialogBox(name, gMainWindow, parameter);
        return nullptr;
    }
    if (opening == Reopened) DestroyWindow(FindDialog(name));
    HWND window = opening == Single ? FindDialog(name) : nullptr;
    if (!window) window = CreateRegisteredDialog(name, gMainWindow, parameter);
    ShowWindow(window, SW_RESTORE);
    return window;
}

void OpenEventWindow(int) {
    if (gGatewayTracksReady) Open("EVENTMANAGEMENTUSER", Single);
}

void OpenMessageList(int) {
    Open(gOrgMessagingMode ? "EDITWMBMESSAGELIST" : "EDITMESSAGELIST", Modeless, 1);
}

// The lock list, with the selected track filled in unless that is locked already.
void OpenLockList(int track) {
    constexpr int kCaption = 1274, kNameField = 319, kTimeField = 215, kPlaceField = 220;
    const HWND window = Open("LOCKLIST", Single);
    SetWindowText(window, LoadResString(kCaption));
    if (track < 0 || gTrackActivity[track].regionLock) return;
    const uint32_t now = CurrentUnixTime();
    const std::tm time = ShownTime(now);
    SetDlgItemText(window, kNameField, gTracks[track].name);
    SetDlgItemText(window, kTimeField,
                   Format("%s  %02d:%02d:%02d", FormatDate(now), time.tm_hour, time.tm_min, time.tm_sec));
    if (!gTrackActivity[track].HasFix()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    SetDlgItemText(window, kPlaceField, DescribeLocationShort(fix.latitude, fix.longitude));
}

void OpenEngineWindow(int track) {
    if (FindDialog("ENGINERELEASE") || FindDialog("ENGINELOCK") || (gEngineReleaseMode && track < 0)) return;
    Open(gEngineReleaseMode ? "ENGINERELEASE" : "ENGINELOCK", Modeless, gEngineReleaseMode ? track : 0);
}

void SendToAllApplications(int) {
    constexpr size_t kLongestText = 99;
    const std::string text = GetDlgItemText(gTrackControlsWindow, kMessageField).substr(0, kLongestText);
    const auto send = [text](int track) { QueuePacketRelayText(track, text); };
    if (!text.empty())
        PickUnits(gMainWindow, {.name = "BROADCASTAPP", .ackType = kPacketRelayType, .send = send, .sent = [] {
                                    gAppBroadcastFlag = true;
                                }});
    Open("APP", Single);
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
        {405, Nothing, OpenEventWindow},
        {1016, Track, OpenMessageList},
        {1116, Nothing, [](int) { OpenLocationsWindow(); }},
        {1117, Nothing, [](int) { OpenAreasWindow(); }},
        {1121, Nothing, [](int) { OpenReportsProgram(); }},
        {1140, Nothing, OpenLockList},
        {1141, Nothing, OpenEngineWindow},
        {1399, Track, OpenMessageOutWindow},
        {1405, Track, [](int track) { OpenTrackControl(gTrackControlsWindow, track); }},
        {2259, Nothing, SendToAllApplications},
    };
    for (const TrackCommand& command : commands) RegisterTrackCommand(command);
}
