// The buttons that send something to the selected track's unit, or ask the gateway about it.
#include "unitcommands/buttons/unit_commands.h"

#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/combo_items.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/list/list.h"
#include "tracks/locations/location_table.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/network/ip_units.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/sms/gsm_modem.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/entities/entity_commands.h"
#include "unitcommands/links/satellite.h"
#include "unitcommands/status/gps_health.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"

namespace {

using enum TrackCommand::Needs;

// Commands whose body is all zeros.
struct PlainCommand {
    int id;
    uint8_t type;
    size_t length;
};
constexpr PlainCommand kPlainCommands[] = {
    {kRemoveStopListButton, kStopListType, 14},
    {kSwitchesButton, kOutputsType, 10},
    {1108, kReleaseType, 10},  // suspend
    {kTemperatureConfigButton, kTemperatureSettingsType, 10},
    {kProbeConfigButton, kProbesType, 10},
    {kInputSettingsButton, kInputSettingsType, 10},
    {kTemperatureLogButton, kTemperatureLogType, 12},
    {kEngineConfigButton, kEngineType, 12},
    {kMicroBurstButton, kMicroBurstType, 10},
};

std::string TypedText() {
    return GetDlgItemText(gTrackControlsWindow, kMessageField);
}

bool IsMeantFor(int track) {
    if (gAddressee < 0 || gAddressee == track) return true;
    const std::string question = Format(Translate("Send this text to %s?"), gTracks[track].name);
    return MessageBox(gMainWindow, question, "", MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES &&
           SelectedTrack() == track;  // the session may have ended meanwhile
}

// What has been sent would stand in front of the next text.
void EmptyTextField() {
    SetDlgItemText(gTrackControlsWindow, kMessageField, "");
}

void SendDemoPosition(int track) {
    if (PollUnitByRadioAddress(track)) return;
    UnitMessage message = BlankUnitMessage(kDemoPositionType, 18);
    PutField<int32_t>(message, 10, gMapCentreLat);
    PutField<int32_t>(message, 14, gMapCentreLon);
    SendNow(track, message);
    SendGatewayPacket19(track);
}

void SendSound(int track) {
    const auto lines = ReadTextLines("sound.ini");
    int16_t words[4];
    int bytes[2];
    if (!lines || lines->empty()) return;
    if (Scan(lines->front(), "%hd,%hd,%hd,%hd,%d,%d", words[0], words[1], words[2], words[3], bytes[0], bytes[1]) < 6)
        return;
    UnitMessage message = BlankUnitMessage(kPlaySoundType, 20);
    message[10] = bytes[0];
    message[11] = bytes[1];
    for (int i = 0; i < 4; ++i) PutField<int16_t>(message, 12 + 2 * i, words[i]);
    SendNow(track, message);
}

void AskConfiguration(int track) {
    if (ShowOpenUnitConfig(track)) return;
    if (!ShowPluginControlsOf(track)) SendNow(track, BlankUnitMessage(kAskConfigurationType));
}

void LiveQuery(int track) {
    const TrackRecord& record = gTracks[track];
    const char model = record.kind == kDataLinkTrack ? record.subKind : 0;
    const int port = gTrackActivity[track].sourcePort;
    if (record.kind == kGatewayTrack) {
        if (!QueryThroughPlugin(track)) SendGatewayPacket19(track);
    } else if (model == kRemoteGpsUnit) {
        SendUnitQueryLine(track);
    } else if (model == kBenefonUnit) {
        SendSmsText(record.unitText, "?LOC");
    } else if (model == kTcpIpUnit) {
        SendRemoteSetLine(track);
    } else if (PortDeviceCode(port) == kDeviceMptKenwood) {
        SendMptStatus(port, track, MptStatus::AskPosition);
    } else {
        RequestUnitPosition(track);
    }
}

void CommandBySatellite(int track) {
    const LPARAM item = SelectedComboNumber(GetDlgItem(gTrackControlsWindow, kSatelliteCombo));
    SendDlgItemMessage(gTrackControlsWindow, kSatelliteCombo, CB_SETCURSEL, 0);
    OpenInMarSatMonitor(gMainWindow, track, int(item));
}

// "Message to all": whoever hears it is meant.
void BroadcastText(int track) {
    constexpr size_t kLength = 32;
    const std::string text = TypedText();
    if (text.empty() || !FitsInMessage(text, kLength - kUnitMessageHead - 1)) return;
    UnitMessage message = BlankUnitMessage(kGroupTextType, kLength);
    PutBytes(message, kUnitMessageHead, ConvertToDisplayOrder(text));
    if (SendNow(track, message)) EmptyTextField();
}

void SendShortMessage(int track) {
    const std::string text = TypedText();
    if (text.empty() || !FitsInMessage(text, kOneLineTextLength) || !IsMeantFor(track)) return;
    QueueTextMessage(track, BuildOneLineMessage(text));
    RelayTextToClients(gTracks[track].name, text);
    SendBaseMessageToDb(track, text);
    EmptyTextField();
}

void SendToApplication(int track) {
    if (TypedText().empty()) {
        if (!FindDialog("APP")) CreateRegisteredDialog("APP", gMainWindow, track);
    } else if (IsMeantFor(track)) {
        QueuePacketRelayText(track, TypedText());
        EmptyTextField();
    }
}

void SendEventCircle(int track) {
    if (gSelectedRadiusCircle < 0 || gSelectedRadiusCircle >= std::ssize(gRadiusCircles)) return;
    const RadiusCircle& circle = gRadiusCircles[gSelectedRadiusCircle];
    const CircleOrder order = NewCircleOrder("event", '+', {circle.latitude, circle.longitude}, 150);
    SendNow(track, order.command, order.answer);
}

void AskEngineReadings(int track) {
    UnitMessage message = BlankUnitMessage(kEngineType, 12);
    message[10] = 1;
    gTrackActivity[track].awaited.engineReadings = SendNow(track, message);
}

// The status strip may ask at the same moment, for itself.
void AskInputStatus(int track) {
    AwaitedAnswers& awaited = AwaitedFrom(track);
    awaited.askedAt = GetTickCount();
    awaited.questions.set(kInputStatusType);
    RequestUnitInputs(track);
}

void AskMileage(int track) {
    if (gUnitMileageOption) {
        SendNow(track, BlankUnitMessage(kMileageType, 12));
        return;
    }
    RequestUnitInputs(track);
    CreateRegisteredDialog("GETMILAGE", gMainWindow, track);
}

void AskAirTime(int track) {
    SendNow(track, BlankUnitMessage(kAirTimeUsageType));
    RegisteredDialogBox("AIRTIMEUSAGEREAD", gMainWindow, track);
}

// Until a unit has told its outputs, also after a lost link, it can only be asked for them.
void SwitchOutput1(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    SendNow(track, activity.IsSureOfOutputs()
                       ? EngineOutputCommand(activity, !(activity.outputs & kEngineOutput), false)
                       : BlankUnitMessage(kOutputsType));
}

void EndRoute(int track) {
    if (gTruckTypesLoaded) QueuePacketRelayText(track, "TriggerEndOfRoute");
}

}  // namespace

void LockCar(int track) {
    if (!gTrackActivity[track].HasFix())
        return PostMainWindowText(Translate("The vehicle is not active, or its position is unknown."), kFailureMessage);
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    const CircleOrder order = NewCircleOrder(kLockRegionName, 96, {fix.latitude, fix.longitude}, 200);
    QueueUnitMessage(order.command, order.answer, track);
    if (!FindDialog("LOCKLIST")) CreateRegisteredDialog("LOCKLIST", gMainWindow);
}

void UnlockCar(int track) {
    QueueEntityDeletion(track, kCircleEntity, kLockRegionName);
}

void RegisterUnitButtons() {
    for (const PlainCommand& plain : kPlainCommands) {
        RegisterTrackCommand(
            {plain.id, Track, [&plain](int track) { SendNow(track, BlankUnitMessage(plain.type, plain.length)); }});
    }
    const TrackCommand commands[] = {
        {kTestDemoButton, Track, SendDemoPosition},
        {kRemoteLogoutButton, Track, [](int track) { QueuePacketRelayText(track, "OPRIND,Logout"); }},
        {kDriverListUpdateButton, Track,
         [](int track) { SendGatewayCommand("Client,UpdateDriverList," + gTracks[track].name); }},
        {kSendSoundButton, Track, SendSound},
        {kConfigButton, Track, AskConfiguration},
        {kEndRouteButton, Track, EndRoute},
        {kLiveQueryButton, Track, LiveQuery},
        {kBroadcastTextButton, Track, BroadcastText},
        {kSendAlertButton, Track, SendEventCircle},
        {1109, Track, [](int track) { SendUnitPollCommand(kGatewaySource, track); }},
        {kBroadcastPositionButton, Nothing, [](int) { RequestListedPositions(); }},
        {kEngineRequestButton, Track, AskEngineReadings},
        {kLockCarButton, Track, LockCar},
        {kUnlockCarButton, Track, UnlockCar},
        {kInputStatusButton, Track, AskInputStatus},
        {kMileageButton, Track, AskMileage},
        {kCaptureButton, Track,
         [](int track) { QueueUnitMessage(BlankUnitMessage(kCaptureType), AckPattern(kCaptureType), track); }},
        {kAirTimeButton, Track, AskAirTime},
        {kOutputButton, Track, SwitchOutput1},
        {kSendShortMessageButton, Track, SendShortMessage},
        {kSatelliteCombo, Track, CommandBySatellite},
        {kGpsHealthButton, Track, RequestGpsHealth},
        {kAppButton, Track, SendToApplication},
    };
    for (const TrackCommand& command : commands) RegisterTrackCommand(command);
}
