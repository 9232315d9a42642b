// The acknowledgements of settings: the note for the operator, the windows that have done their work, the pickers.

#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/track_tables.h"
#include "platform/window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/unit_picker.h"
#include "unitreports/register.h"

namespace {

struct Acknowledgement {
    uint8_t type;
    const char* note;                     // "%s" is the track's name
    std::array<const char*, 3> closes{};  // these windows of the same unit
};

constexpr Acknowledgement kAcknowledgements[] = {
    {kManNumbersType, "The new Man Number settings were received by %s"},
    {kSettingsAckType, "The new settings were received by %s", {"TEMPCONFIG", "TEMPHUMICONFIG"}},
    {kCentreAddressesType, "The new IPs settings were received by %s"},
    {kAirTimeUsageType, "The new Air time Usage settings were received by %s"},
    {kInputSettingsType, "Input settings Ack from unit %s"},
    {kSatelliteSettingsType, "The new InMarSat settings were received by %s"},
    {kDriverControlAckType, "The new driver controls have been successfully loaded into  %s"},
    {kKtzAddressesType, "The new KTZ IPs settings were received by %s"},
    {kWmAddressesType, "The new WM IPs settings were received by %s"},
    {kAccessAddressesType, "The new Access IPs settings were received by %s"},
    {kKtzManNumbersType, "The new KTZ Man settings were received by %s"},
    {kWmManNumbersType, "The new WM Man settings were received by %s"},
    {kAccessManNumbersType, "The new Access Man settings were received by %s"},
    {kTemperatureSettingsType, "The new Temperature settings were received by %s", {"TEMPCONFIG", "TEMPHUMICONFIG"}},
    {kEngineType, "The new Engine Settings were received by %s", {"ENGINECONFIG1708", "ENGINECONFIG1939"}},
    {kExternalDevicesType, "External Device in %s was Changed"},
    {kProbesType, "PT1000/HM1500 Config/Adjust Ack From: %s !!", {"PT1000ADJUST", "PT1000CONFIG", "HM1500CONFIG"}},
};

void HandleUnitSettingsAck(int, const UnitMessageView& reply, int track) {
    const uint8_t type = reply.type();
    bool isAwaited = DequeueAckedUnitMessage(AckPattern(type), track);
    // A unit may acknowledge the limits of its sensors like the rest of its settings.
    const bool isOfSensors =
        type == kSettingsAckType && !isAwaited && DequeueAckedUnitMessage(AckPattern(kTemperatureSettingsType), track);
    if (type == kSettingsAckType) isAwaited = isOfSensors;
    if (type == kExternalDevicesType && !gExternalDeviceChanged) return;
    const Acknowledgement& row = *std::ranges::find(kAcknowledgements, type, &Acknowledgement::type);
    const std::string vehicle = gTracks[track].name;
    PostIncomingMessage(Format(row.note, vehicle), kTransientMessage);
    NotifyUnitPicker(isOfSensors ? kTemperatureSettingsType : type, track);
    // Somebody may have begun to change the settings again.
    for (const char* name : row.closes) {
        const HWND window = name && isAwaited ? FindUnitWindow(track, name) : nullptr;
        SendMessage(window, kUnitAcknowledgedMessage, track);
        CloseUnitWindow(window);
    }
    if (type == kTemperatureSettingsType) BroadcastDbMessage(DbLine("$K,%s,15", vehicle));
}

}  // namespace

void RegisterSettingsAcks() {
    for (const Acknowledgement& row : kAcknowledgements)
        SetUnitMessageHandler(row.type, kUnitMessageHead, HandleUnitSettingsAck);
}
