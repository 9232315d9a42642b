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

constexpr uint8_t kTemperatureSettingsType = 232, kExternalDeviceType = 235;

struct Acknowledgement {
    uint8_t type;
    const char* note;                     // "%s" is the track's name
    std::array<const char*, 3> closes{};  // these windows of the same unit
};

constexpr Acknowledgement kAcknowledgements[] = {
    {105, "The new Man Number settings were received by %s"},
    {kSettingsAckType, "The new settings were received by %s", {"TEMPCONFIG", "TEMPHUMICONFIG"}},
    {162, "The new IPs settings were received by %s"},
    {164, "The new Air time Usage settings were received by %s"},
    {191, "Input settings Ack from unit %s"},
    {192, "The new InMarSat settings were received by %s"},
    {198, "The new driver controls have been successfully loaded into  %s"},
    {217, "The new KTZ IPs settings were received by %s"},
    {218, "The new WM IPs settings were received by %s"},
    {219, "The new Access IPs settings were received by %s"},
    {220, "The new KTZ Man settings were received by %s"},
    {221, "The new WM Man settings were received by %s"},
    {222, "The new Access Man settings were received by %s"},
    {kTemperatureSettingsType, "The new Temperature settings were received by %s", {"TEMPCONFIG", "TEMPHUMICONFIG"}},
    {234, "The new Engine Settings were received by %s", {"ENGINECONFIG1708", "ENGINECONFIG1939"}},
    {kExternalDeviceType, "External Device in %s was Changed"},
    {236, "PT1000/HM1500 Config/Adjust Ack From: %s !!", {"PT1000ADJUST", "PT1000CONFIG", "HM1500CONFIG"}},
};

void HandleUnitSettingsAck(int, const UnitMessageView& reply, int track) {
    const uint8_t type = reply.type();
    DequeueAckedUnitMessage(AckPattern(type), track);
    if (type == kExternalDeviceType && !gExternalDeviceChanged) return;
    const Acknowledgement& row = *std::ranges::find(kAcknowledgements, type, &Acknowledgement::type);
    const std::string vehicle = gTracks[track].name;
    PostIncomingMessage(Format(row.note, vehicle), kTransientMessage);
    NotifyUnitPicker(type, track);
    for (const char* name : row.closes) {
        const HWND window = name ? FindUnitWindow(track, name) : nullptr;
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
