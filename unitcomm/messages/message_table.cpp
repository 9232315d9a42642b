// Every unit message that the program knows.
#include "unitcomm/messages/message_table.h"

#include <cassert>
#include <span>

#include "model/track_tables.h"
#include "platform/dialog.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr MessageLengths Is(uint16_t a, uint16_t b = 0, uint16_t c = 0) {
    return {{a, b, c}};
}
constexpr MessageLengths Between(size_t from, size_t to) {
    return {{}, from, to};
}
constexpr MessageLengths From(size_t from) {
    return Between(from, SIZE_MAX);
}
constexpr MessageLengths kAny = From(1);

constexpr auto kAfter = LogLine::AfterHandler;
constexpr auto kBefore = LogLine::BeforeHandler;
constexpr auto kOnMap27 = RowCondition::OnMap27Port;
constexpr auto kIfAwaited = RowCondition::EngineConfigAwaited;

// In the order of model/unit_message_types.h; within a type the first row that fits is taken.
UnitMessageRow gRows[] = {
    {kHelloType, Is(10, 12), "Hello"},
    {kCaptureType, Is(10), "Capture Ack"},
    {kCaptureType, Is(14), "ReCapture Ack"},
    {kCaptureType, Is(32, 42, 46), "Config"},
    {kCaptureType, Is(34), "Q57 Config"},
    {kCaptureType, Is(44), "Low Power Config"},
    {kManNumbersType, Is(10), "XmitMAN Ack", "The new Man Number settings were received by %s"},
    {kManNumbersType, Is(26), "XmitMAN"},
    {kPhoneNumbersType, Is(10), "Xmit Phone Settings Ack"},
    {kPhoneNumbersType, Is(126), "Xmit Phone Settings"},
    {kPositionType, Is(18), "", nullptr, kAfter, kOnMap27},
    {kPositionType, kAny, "Bad position", nullptr, kAfter, kOnMap27},
    {kPositionType, Is(26, 28, 32), "", nullptr, kBefore},
    {kPositionType, From(14), "Q57 Live Position Block"},
    {kPositionType, kAny, "Bad position"},
    {kPseudoRangeType, Is(86), "Live pseudo range"},
    {kSettingsAckType, kAny, "Ack settings", "The new settings were received by %s"},
    {kGpsHealthType, Is(82, 84), "SNR'S message"},
    {kRegionStatusType, Is(48), "ZPU region status/Movement msg"},
    {kRegionDeletedType, Is(20), "Delete entity Ack"},
    {kStoredPositionsType, Is(120, 126, 252), ""},
    {kStoredPseudoRangesType, Is(124, 252), "pseudo range history"},
    {kRegionNotDeletedType, kAny, "Delete entity Nak", "There is no Entity with that name"},
    {kRegionDefinedType, Is(24), "Add Entity Ack"},
    {kRegionRefusedType, Is(24), "Add Entity Nak"},
    {kListEntryAckType, Is(12), "Ack list entry msg"},
    {kFreeTextType, Is(84, 86), "Free msg"},
    {kFreeTextAckType, Is(12), "Ack msg"},
    {kEmergencyType, Is(26, 28, 32), "Emergency message", nullptr, kBefore},
    {kEmergencyAckType, Is(12), "Ack emergency", "The Emergency was received successfully !!!"},
    {kRegionListType, Is(124), "Entity list"},
    {kUnitEventType, Is(34), ":", nullptr, kBefore},
    {kUnitEventType, Is(48, 50), ":", nullptr, kBefore},
    {kSmsGprsSetupType, Is(10), "SMS/GPRS Setup Ack"},
    {kSmsGprsSetupType, Is(42), "SMS Setup"},
    {kSmsGprsSetupType, Is(112), "GPRS Old Setup"},
    {kSmsGprsSetupType, Is(134), "GPRS New Setup"},
    {kMemorySummaryType, Is(54), "Status history"},
    {kMptAddressType, Is(18), "XmitMPT"},
    {kTimedTrackingType, kAny, "Live position duration"},
    {kEventPageType, Is(124), "Event list"},
    {kEventPageType, Between(12, 490), "New Event list"},
    {kEventPageType, Between(491, 626), "Ex Event list"},
    {kMessageListType, Is(126), "Message list"},
    {kPolygonPointsAckType, Is(16), "Ack Poly coords"},
    {kPolygonPointsRefusedType, kAny, "Nak Poly coords"},
    {kRegionEditedType, Is(24), "Edit Entity Ack"},
    {kRegionNotEditedType, Is(24), "Edit Entity Nak"},
    {kDiallingType, Is(10), "XmitPhoneSetup Ack",
     "The new Phone Setup Settings were successfully loaded into the ZPU!!"},
    {kDiallingType, Is(14), "XmitPhoneSetup"},
    {kCentreAddressesType, Is(10), "Ack IPs settings", "The new IPs settings were received by %s"},
    {kCentreAddressesType, Is(26), "IP Setup"},
    {kPrinterType, Is(16), "Printer Data Ack"},
    {kAirTimeUsageType, Is(10), "Air Time Usage Ack settings", "The new Air time Usage settings were received by %s"},
    {kAirTimeUsageType, Is(24), "Read Air Time Usage Msg"},
    {kPlaySoundType, Is(10), "Sound Ack"},
    {kPacketRelayType, kAny, "Packet Relay Ack"},
    {kStopListType, Is(16), "Stop List Ack"},
    {kStopListType, Is(42), "Stop Event Msg"},
    {kRouteCoordinatesAckType, Is(16), ""},
    {kRouteCoordinatesRefusedType, kAny, ""},
    {kRouteTimesAckType, Is(16), "Ack edit route times check points"},
    {kCheckPointsAckType, Is(16), "Ack check points"},
    {kBusStopsType, Is(16), "Nak check points"},
    {kBusStopsType, Is(18), "Ack Bus Stops"},
    {kRouteSelectedType, Is(32), "Ack route selection", "The ZPU received the route selection!!"},
    {kRouteSelectedType, Is(36), "Ack route selection2", "The ZPU received the route selection!!"},
    {kRouteNotSelectedType, kAny, "Nak route selection", "The ZPU did not get the route selection!!"},
    {kSelectionDeletedType, Is(32), "Ack delete route selection"},
    {kSelectionNotDeletedType, kAny, "Nak delete route selection", "The ZPU did not delete a route selection!!"},
    {kSelectionListType, Is(122), "Route selection list"},
    {kCycleGpsType, kAny, "Ack Cycle GPS", "The GPS in the %s unit was Cycled!!"},
    {kResetGpsType, kAny, "Ack reset GPS", "The GPS in the %s unit was reset!!"},
    {kRadioAddressesType, Is(26), "XmitMAP27"},
    {kOutputsType, Is(10), "OutPut Ack"},
    {kOutputsType, Is(12), "OutPut status msg"},
    {kOutputsType, Is(14), "OutPut 4000 status msg"},
    {kOutputsType, Is(16), "OutPut 4500 status msg"},
    {kInputSettingsType, Is(10), "Inputs Config Ack", "Input settings Ack from unit %s"},
    {kInputSettingsType, Is(14, 16, 18), "Inputs Config msg"},
    {kSatelliteSettingsType, Is(10), "InMarSat ack", "The new InMarSat settings were received by %s"},
    {kSatelliteSettingsType, Is(14), "InMarSat settings"},
    {kDisplayTextAckType, Is(12), "Ack msg"},
    {kWarningEventType, Is(34), "-->Emergency  event message"},
    {kWarningEventType, Is(48, 50), "-->Emergency  event message"},
    {kDriverControlType, Is(38), "Movement msg"},
    {kDriverControlAckType, kAny, "Ack Movement driver",
     "The new driver controls have been successfully loaded into  %s"},
    {kInputStatusType, Is(40, 42), "Inputs Status msg"},
    {kInputStatusType, Is(44), "Inputs 4000 Status msg"},
    {kInputStatusType, Is(46), "Inputs 4500 Status msg"},
    {kInputStatusType, Is(52), "-->Analogs"},
    {kModemDelaysType, Is(10), "KTZNewModemSetupAck", "The ZPU received the new KTZ Modem settings"},
    {kModemDelaysType, Is(12), "KTZModemSetup"},
    {kModemDelaysType, Is(14), "KTZNewModemSetup"},
    {kRelayedDataType, kAny, "Relay Msg"},
    {kRelayAckType, kAny, "Relay Ack"},
    {kRegionResponseType, Is(28), "Region Response msg"},
    {kSwitchModeType, Is(12), "Switch mode query"},
    {kTransactionType, Is(128), "Transaction msg"},
    {kResponseEntryType, Is(12), "Ack Response Ticket List msg"},
    {kTicketType, Is(14), "Ack Cancel Ticket msg"},
    {kTicketType, Is(16), "Ticket ack msg"},
    {kTicketType, Is(46), "Ticket Response msg"},
    {kTicketType, Is(90), "Ticket Text Response msg"},
    {kPowerType, Is(12), "Power msg"},
    {kPinRelayType, Is(10), "ZPU LogOut Ack"},
    {kPinRelayType, Is(120, 122), "Pin Relay Msg"},
    {kLongPinRelayType, kAny, "Pin Variable Relay Msg"},
    {kKtzAddressesType, Is(10), "KTZIPExpanded Ack", "The new KTZ IPs settings were received by %s"},
    {kKtzAddressesType, Is(14), "KTZIPExpanded Setup"},
    {kWmAddressesType, Is(10), "WMIPExpanded Ack", "The new WM IPs settings were received by %s"},
    {kWmAddressesType, Is(18), "WMIPExpanded Setup"},
    {kAccessAddressesType, Is(10), "AccesIPExpanded Ack", "The new Access IPs settings were received by %s"},
    {kAccessAddressesType, Is(42), "AccesIPExpanded Setup"},
    {kKtzManNumbersType, Is(10), "KTZManExpanded Ack", "The new KTZ Man settings were received by %s"},
    {kKtzManNumbersType, Is(14), "KTZManExpanded Setup"},
    {kWmManNumbersType, Is(10), "WMManExpanded Ack", "The new WM Man settings were received by %s"},
    {kWmManNumbersType, Is(18), "WMManExpanded Setup"},
    {kAccessManNumbersType, Is(10), "AccesManExpanded Ack", "The new Access Man settings were received by %s"},
    {kAccessManNumbersType, Is(42), "AccesManExpanded Setup"},
    {kDefineLineType, Is(18), "Ack Line coords"},
    {kNewApplicationType, Is(20), "New Application Ack/Nak"},
    {kApplicationPageType, Is(20), "New Application Page Ack/Nak"},
    {kMileageType, kAny, "State Odometer Msg"},
    {kUnitListType, kAny, ""},
    {kUnitListMessageType, Is(14), "ZPU List change status Ack"},
    {kUnitListMessageType, Is(34), "ZPU List Message Msg"},
    {kUnitListMessageType, Is(38), "ZPU List Param Message Msg"},
    {kUnitListMessageType, Is(90), "ZPU List Sale Message Msg"},
    {kLoadedPositionType, kAny, "", nullptr, kBefore},
    {kTemperatureSettingsType, Is(10), "Temperature Config Ack", "The new Temperature settings were received by %s"},
    {kTemperatureSettingsType, kAny, "Temperature Config Msg"},
    {kTemperatureLogType, kAny, "Temperature Log Msg"},
    {kEngineType, Is(32), "Engine Event Msg"},
    {kEngineType, Is(36), "New Engine Event Msg"},
    {kEngineType, Is(46), "New Engine Event Msg2"},
    {kEngineType, Is(112), "New Engine Event Msg3"},
    {kEngineType, Is(38), "Engine Fault Msg"},
    {kEngineType, Is(40), "New Engine Config Msg", nullptr, kAfter, kIfAwaited},
    {kEngineType, Is(54), "New Ex Engine Config Msg", nullptr, kAfter, kIfAwaited},
    {kEngineType, Is(44), "Engine 1939 Config Msg", nullptr, kAfter, kIfAwaited},
    {kEngineType, Is(10), "Engine Config Ack", "The new Engine Settings were received by %s"},
    {kEngineType, kAny, "Engine Readings Msg"},
    {kExternalDevicesType, Is(10), "External Device Change Ack"},
    {kExternalDevicesType, Is(12), "External Device Name"},
    {kExternalDevicesType, Is(14), "External 4000 Device Name"},
    {kExternalDevicesType, kAny, "", nullptr, LogLine::None},
    {kProbesType, Is(10), "PT1000 Config/Adjust Ack", "PT1000/HM1500 Config/Adjust Ack From: %s !!"},
    {kProbesType, Is(12), "PT1000 Config Msg"},
    {kProbesType, Is(14), "HM1500 Config Msg"},
    {kProbesType, Is(18), "PT1000 Adjust Msg"},
    {kMicroBurstType, Is(22), "Micro Burst Config Ack", nullptr, kAfter, RowCondition::MicroBurstWindowOpen},
    {kMicroBurstType, Is(22), "Micro Burst Config Msg"},
};

std::span<UnitMessageRow> RowsOfType(uint8_t type) {
    return std::ranges::equal_range(gRows, type, {}, &UnitMessageRow::type);
}

bool Holds(RowCondition condition, int port, int track) {
    if (condition == kOnMap27) return PortDeviceCode(port) == kDeviceMap27;
    if (condition == RowCondition::MicroBurstWindowOpen) return FindDialog("MICROBURSTCONFIG");
    return condition != kIfAwaited || (IsTrack(track) && AwaitedFrom(track).questions[kEngineType]);
}

UnitMessageRow& RowFor(uint8_t type, size_t length, RowCondition condition) {
    assert(std::ranges::is_sorted(gRows, {}, &UnitMessageRow::type));
    const std::span<UnitMessageRow> rows = RowsOfType(type);
    const auto row = std::ranges::find_if(
        rows, [&](const UnitMessageRow& one) { return one.lengths.Contains(length) && one.condition == condition; });
    assert(row != rows.end());
    return *row;
}

}  // namespace

const UnitMessageRow* FindUnitMessageRow(int port, UnitMessageView message, int track) {
    for (const UnitMessageRow& row : RowsOfType(message.type()))
        if (row.lengths.Contains(message.size()) && Holds(row.condition, port, track)) return &row;
    return nullptr;
}

void SetUnitMessageHandler(uint8_t type, size_t length, UnitMessageHandler handler, RowCondition condition) {
    RowFor(type, length, condition).handler = handler;
}

void SetAnswerHandler(uint8_t type, size_t length, UnitMessageHandler handler) {
    UnitMessageRow& row = RowFor(type, length, RowCondition::Always);
    row.handler = handler;
    row.onlyOurs = true;
}
