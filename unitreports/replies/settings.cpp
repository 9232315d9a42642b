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
#include "unitcommands/unit_picker.h"
#include "unitreports/register.h"

namespace {

// They have done their work when the unit has taken such settings.
constexpr std::pair<uint8_t, const char*> kWindows[] = {{kTemperatureSettingsType, "TEMPCONFIG"},
                                                        {kTemperatureSettingsType, "TEMPHUMICONFIG"},
                                                        {kEngineType, "ENGINECONFIG1708"},
                                                        {kEngineType, "ENGINECONFIG1939"},
                                                        {kProbesType, "PT1000ADJUST"},
                                                        {kProbesType, "PT1000CONFIG"},
                                                        {kProbesType, "HM1500CONFIG"}};

void HandleUnitSettingsAck(int, const UnitMessageView& reply, int track) {
    uint8_t type = reply.type();
    bool isAwaited = DequeueAckedUnitMessage(AckPattern(type), track);
    // A unit may acknowledge the limits of its sensors like the rest of its settings.
    if (type == kSettingsAckType && !isAwaited) {
        isAwaited = DequeueAckedUnitMessage(AckPattern(kTemperatureSettingsType), track);
        if (isAwaited) type = kTemperatureSettingsType;
    }
    const std::string vehicle = gTracks[track].name;
    if (type == kExternalDevicesType && isAwaited)
        PostIncomingMessage(Format("External Device in %s was Changed", vehicle), kTransientMessage);
    NotifyUnitPicker(type, track);
    // Somebody may have begun to change the settings again.
    for (const auto& [settings, name] : kWindows) {
        const HWND window = isAwaited && settings == type ? FindUnitWindow(track, name) : nullptr;
        SendMessage(window, kUnitAcknowledgedMessage, track);
        CloseUnitWindow(window);
    }
    if (reply.type() == kTemperatureSettingsType) BroadcastDbMessage(DbLine("$K,%s,15", vehicle));
}

}  // namespace

void RegisterSettingsAcks() {
    for (const uint8_t type :
         {kManNumbersType, kSettingsAckType, kCentreAddressesType, kAirTimeUsageType, kInputSettingsType,
          kSatelliteSettingsType, kDriverControlAckType, kKtzAddressesType, kWmAddressesType, kAccessAddressesType,
          kKtzManNumbersType, kWmManNumbersType, kAccessManNumbersType, kTemperatureSettingsType, kEngineType,
          kExternalDevicesType, kProbesType})
        SetUnitMessageHandler(type, kUnitMessageHead, HandleUnitSettingsAck);
}
