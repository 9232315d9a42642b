// A unit says hello, or acknowledges a text.
#include <utility>

#include "base/scan.h"
#include "gateway/services.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/report_time.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/list/list.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/status.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/fetch/history_fetch.h"
#include "unitreports/positions/live.h"
#include "unitreports/register.h"

namespace {

constexpr int kTextWrongUnit = 1028, kTextDisconnected = 1036;
constexpr int kLinkWaitStatus = 221;

constexpr size_t kAckNumber = 10;
constexpr size_t kAckFlags = 11;
constexpr uint8_t kMoreOfListFollows = 1;

void EndFramedCall(int port) {
    if (IsSerialPort(port) && gPortLines[port].subCode == kCallFramed) ResetPortLink(port);
}

void DropLink(int port, int track, const std::string& note) {
    PostIncomingMessage(note, kTransientMessage);
    TrackActivity& activity = gTrackActivity[track];
    activity.sourcePort = kNoSource;
    activity.lineState = kOffLine;
    activity.recentIndex = activity.trailIndex = -1;
    if (IsSerialPort(port)) gPortLines[port].boundTrack = FindTrackServedByPort(port);
    RefillTrackList();
    RefreshTrackControlButtons();
    NotifyTrackActionWindow(track);
    EndFramedCall(port);
}

// Another unit than the expected one is on the line.
void TurnAwayUnit(int port, int track, const std::string& name) {
    if (track == gSelfTrack) return RefillTrackList();
    DropLink(port, track, Format(LoadResString(kTextWrongUnit), name, GetUnitCommandPrefix(track)));
}

void EndLinkWait(int port, int track) {
    if (!IsWindow(gLinkWait.window) || !IsTrack(track)) return;
    SetDlgItemText(std::exchange(gLinkWait, {}).window, kLinkWaitStatus, "");
    gTrackSetupChanged = true;
    DropLink(port, track, LoadResString(kTextDisconnected));
}

void LogHello(int track) {
    const std::tm now = ShownTime(CurrentUnixTime());
    AppendLogLine(TrackLogWindow(track), Format("\r\n%s ==> Hello Cmd %s %02d:%02d:%02d\r\n", gTracks[track].name,
                                                FormatDate(CurrentUnixTime()), now.tm_hour, now.tm_min, now.tm_sec));
}

// False when the messages plug-in is there but takes no messages.
bool TellMessagesPlugin(int track, int number) {
    const PluginRecord* plugin = FindPlugin("MessagesDll");
    if (!plugin) return true;
    if (!plugin->deliverMessage) return false;
    const std::string name = gTracks[track].name;
    plugin->deliverMessage(Format("%s,%d, Ack message received", name, number).c_str());
    SendGatewayTextMessage(name, kAcknowledgedNumberKind, std::to_string(number));
    return IsTrack(track);
}

// Every station hears the unit's answers. One that is to none of our texts, while such a text still waits, says nothing
// about that.
bool IsForOtherStation(const UnitMessageView& answer, int track) {
    bool waits = false;
    for (const UnitMessageNode& text : gTrackActivity[track].messageQueue) {
        const UnitMessageView awaited = text.ackPattern;
        if (awaited.type() != answer.type()) continue;
        if (awaited.u8(kAckNumber) == answer.u8(kAckNumber)) return false;
        waits = true;
    }
    return waits;
}

// The hello: answers, binds the track to the port and asks for its position.
void HandleHelloReport(int port, const UnitMessageView& message, int track) {
    gTrackActivity[track].longHello = message.size() > kUnitMessageHead;
    DequeueAckedUnitMessage(message.bytes(0, kUnitMessageHead), track);
    UnitMessage answer = BlankUnitMessage(kActivateType);
    PutBytes(answer, 1, message.bytes(1));
    SendUnitMessage(port, track, answer);

    const std::string name = message.text(1, kUnitMessageHead - 1);
    if (name != GetUnitCommandPrefix(track)) return TurnAwayUnit(port, track, name);

    BringTrackOnLine(port, track);
    gHistoryFetchHeld = false;
    SendUnitMessage(port, track, BlankUnitMessage(kAskPositionType));
    if (gCaptureAllVehicles && gCaptureAllConfirmed) SendUnitMessage(port, track, BlankUnitMessage(kCaptureType));

    const int device = PortDeviceCode(port);
    if (IsModemDevice(device) || device == kDeviceUnitLine) {
        ShowTrackStatusPanel(track);
        LogHello(track);
        SendUnitMessage(port, track, answer);
        if (gEmergencyTextStands && gEmergencyTextAtHello) SendEmergencyText();
    }
    if (device == kDeviceMptKenwood) SendMptStatus(port, track, MptStatus::HelloAnswer);
    if (device == kDeviceInfraRed) gInfraRedStationFree = false;
    if (device == kDeviceInfraRed && gInfraRedAutoFetch) StartHistoryFetch(track, kAllNewPoints, LatestReportTime());
    ReportVehicleChangeToDb(track);
}

void HandleAckMessageReport(int port, const UnitMessageView& message, int track) {
    const bool forOther = IsForOtherStation(message, track);
    DequeueAnsweredCommand(message.type(), message, track);
    if (!(message.u8(kAckFlags) & kMoreOfListFollows)) {
        if (!TellMessagesPlugin(track, message.u8(kAckNumber))) return;
        if (!forOther) NotifyUnitPicker(message.type(), track);
    }
    TrackActivity& activity = gTrackActivity[track];
    activity.textAckPending = false;
    if (activity.confirmTextDelivery && !forOther)
        PostIncomingMessage("The message was received successfully !!!", kTransientMessage);
    else
        RelayMessageAckToClients(track, message.u8(kAckNumber));
    activity.confirmTextDelivery &= forOther;
    if (activity.pendingAck >= 0) ReportKStatus0ToDb(track);
    EndLinkWait(port, track);
}

void HandleEmergencyAckReport(int port, const UnitMessageView& message, int track) {
    gTrackActivity[track].textAckPending = false;
    DequeueAnsweredCommand(message.type(), message, track);
    NotifyUnitPicker(message.type(), track);
    const uint8_t number = message.u8(kAckNumber);
    if (TellMessagesPlugin(track, number) && number == gLinkWait.lastNumber) EndLinkWait(port, track);
}

}  // namespace

void RegisterLinkReports() {
    SetUnitMessageHandler(kHelloType, 10, HandleHelloReport);
    SetUnitMessageHandler(kPositionType, 24, HandleLivePositionBlock);
    SetUnitMessageHandler(kPositionType, 26, HandleOffSchedulePosition);
    SetUnitMessageHandler(kFreeTextAckType, 12, HandleAckMessageReport);
    SetUnitMessageHandler(kEmergencyAckType, 12, HandleEmergencyAckReport);
    SetUnitMessageHandler(kDisplayTextAckType, 12, HandleAckMessageReport);
    SetUnitMessageHandler(kLoadedPositionType, 33, HandleLoadedPositionBlock);
}
