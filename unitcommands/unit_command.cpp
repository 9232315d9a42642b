// The fields that commands have in common, and the test of the port.
#include "unitcommands/unit_command.h"

#include <algorithm>

#include "base/scan.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/messages/send.h"
#include "unitcomm/ports/port_table.h"

namespace {

// What a unit acknowledges. Its questions of the same types are shorter.
struct Order {
    uint8_t type;
    size_t least;
    uint8_t ackType = type;
    size_t ackLength = kUnitMessageHead;
};
constexpr Order kOrders[] = {{kCaptureType, 28, kSettingsAckType},
                             {kPhoneNumbersType, 126},
                             {kSmsGprsSetupType, 42},
                             {kDiallingType, 14},
                             {kCentreAddressesType, 26},
                             {kAirTimeUsageType, 22},
                             {kPlaySoundType, 20},
                             {kPacketRelayType, 11},
                             {kCycleGpsType, 10},
                             {kResetGpsType, 10},
                             {kStopListType, 14, kStopListType, 14},  // removes the one that the unit has
                             {kOutputsType, 12},
                             {kInputSettingsType, 14},
                             {kSatelliteSettingsType, 14},
                             {kDriverControlType, 38, kDriverControlAckType},
                             {kModemDelaysType, 14},
                             {kTemperatureSettingsType, 22},
                             {kEngineType, 40},
                             {kExternalDevicesType, 12},
                             {kMicroBurstType, 22}};

}  // namespace

void PutText(UnitMessage& command, size_t offset, std::string_view text, size_t width) {
    PutBytes(command, offset, text.substr(0, width));
}

void PutDisplayText(UnitMessage& command, size_t offset, std::string_view text, size_t width) {
    PutBytes(command, offset, ConvertToDisplayOrder(text.substr(0, width)));
}

void PutIpAddress(UnitMessage& command, size_t offset, uint32_t address) {
    for (int part = 0; part < 4; ++part) PutField<uint8_t>(command, offset + part, address >> (24 - 8 * part));
}

std::string IpAddressText(UnitMessageView message, size_t offset) {
    return Format("%d.%d.%d.%d", message.u8(offset), message.u8(offset + 1), message.u8(offset + 2),
                  message.u8(offset + 3));
}

UnitMessage RelayTextCommand(std::string_view text) {
    text = text.substr(0, UINT8_MAX);
    UnitMessage command = BlankUnitMessage(kPacketRelayType, kUnitMessageHead + 1 + text.size());
    command[kUnitMessageHead] = text.size();
    PutBytes(command, kUnitMessageHead + 1, text);
    return command;
}

bool HasServingPort(int track) {
    return IsTrack(track) && gTrackActivity[track].IsActive();
}

bool CanQueueFor(int track) {
    if (!HasServingPort(track)) PostMainWindowText(Translate("The vehicle is not active."), kFailureMessage);
    return HasServingPort(track);
}

bool SendNow(int track, UnitMessageView command, UnitMessage answer) {
    const auto order = std::ranges::find_if(
        kOrders, [&](const Order& one) { return one.type == command.type() && command.size() >= one.least; });
    if (order != std::end(kOrders)) answer = AckPattern(order->ackType, order->ackLength);
    const bool isServed = HasServingPort(track);
    if (isServed && (answer.empty() ? SendForOperator(track, command) : SendOrderOnce(command, answer, track)))
        return true;
    PostMainWindowText(
        Translate(isServed && IsLinkDown(track) ? "You are not logged in." : "The vehicle is not active."),
        kFailureMessage);
    return false;
}

bool SendShortUnitCommand(int track, uint8_t type) {
    return SendNow(track, BlankUnitMessage(type));
}

bool SendKenwoodStatusCall(int track, int status, uint8_t question) {
    if (!HasServingPort(track) || PortDeviceCode(gTrackActivity[track].sourcePort) != kDeviceMptKenwood) return false;
    SendMptStatus(gTrackActivity[track].sourcePort, track, MptStatus(status));
    AwaitedAnswers& awaited = AwaitedFrom(track);
    awaited.askedAt = GetTickCount();
    awaited.questions.set(question);
    return true;
}

UnitAction Asking(uint8_t type) {
    return [type](HWND, int track) { SendShortUnitCommand(track, type); };
}
