// Every command to the units of which the program knows more than the bytes. message_table.cpp has what the units send.
#pragma once

#include "model/unit_message.h"

struct CommandRow {
    uint8_t type;
    // As the operator reads it; %s is the region, the route or the ticket. Null: the program asks this by itself.
    const char* name;
    bool recorded = false;  // in the file of the commands that change a unit's settings
    // The answer to a question, if it has another type, or to an order that is sent only once; 0 where its sender knows
    // that, or there is none.
    uint8_t ackType = 0;
    size_t least = 0;  // the questions of the same type are shorter
    size_t ackLength = kUnitMessageHead;
    std::string_view engineText = {};  // with which a text begins that locks or releases the engine
};

inline constexpr bool kRecorded = true;
inline constexpr char kBlock[] = "";  // of a region or a route, which it names by its number

// In the order of model/unit_message_types.h; within a type the first row that fits is taken.
inline constexpr CommandRow kCommands[] = {
    {kHelloType, nullptr},
    {kAskConfigurationType, nullptr, false, kCaptureType},
    {kAskGpsHealthType, nullptr, false, kGpsHealthType},
    {kCaptureType, "the settings", kRecorded, kSettingsAckType, 28},
    {kCaptureType, "the capture", kRecorded},
    {kAskPhoneNumbersType, nullptr, false, kPhoneNumbersType},
    {kPhoneNumbersType, "the phone numbers", false, kPhoneNumbersType},
    {kAskPositionType, nullptr},
    {kAskRegionStatusType, nullptr, false, kRegionStatusType},
    {kRegionStatusType, "the order", kRecorded},
    {kDeleteRegionType, "the deletion of %s", kRecorded},
    {kClearMemoryType, "the order", kRecorded},
    {kDefineCircleType, "region %s", kRecorded},
    {kAskRegionListType, nullptr, false, kRegionListType},
    {kListEntryType, "the list", kRecorded},
    {kFreeTextType, "the text"},
    {kEmergencyType, "the text"},
    {kDefineRectangleType, "region %s", kRecorded},
    {kAskSmsGprsSetupType, nullptr, false, kSmsGprsSetupType},
    {kSmsGprsSetupType, "the mobile network settings", kRecorded, kSmsGprsSetupType},
    {kAskMemorySummaryType, nullptr, false, kMemorySummaryType},
    {kAskMptAddressType, nullptr, false, kMptAddressType},
    {kAskEventsType, nullptr, false, kEventPageType},
    {kAskMessageListType, nullptr, false, kMessageListType},
    {kDefinePolygonType, "region %s", kRecorded},
    {kPolygonPointsType, kBlock, kRecorded},
    {kActivatePolygonType, "region %s"},
    {kDiallingType, "the dialling settings", false, kDiallingType, 14},
    {kCentreAddressesType, "the addresses of the centre", kRecorded, kCentreAddressesType, 26},
    {kAirTimeUsageType, "the air time settings", false, kAirTimeUsageType, 22},
    {kPlaySoundType, "the sound", false, kPlaySoundType},
    {kPacketRelayType, "the engine lock", kRecorded, kPacketRelayType, 0, kUnitMessageHead, "Lock,"},
    {kPacketRelayType, "the engine release", kRecorded, kPacketRelayType, 0, kUnitMessageHead, "Unlock"},
    {kPacketRelayType, "the engine release", kRecorded, kPacketRelayType, 0, kUnitMessageHead, "Dremo,Emergency,Clear"},
    {kPacketRelayType, "the text for the terminal", kRecorded, kPacketRelayType},
    {kStopListType, "the deletion of the stop list", false, kStopListType, 14, 14},
    {kRouteHeaderType, "route %s", kRecorded},
    {kRouteClosingType, "route %s"},
    {kRouteCoordinatesType, kBlock, kRecorded},
    {kCheckPointsType, kBlock, kRecorded},
    {kRouteTimesType, kBlock},
    {kBusStopsType, kBlock},
    {kSelectRouteType, "the selection of route %s"},
    {kDeleteSelectionType, "the deletion of the selection of route %s"},
    {kAskSelectionListType, nullptr, false, kSelectionListType},
    {kCycleGpsType, "the restart of the GPS receiver", false, kCycleGpsType},
    {kResetGpsType, "the restart of the GPS receiver", false, kResetGpsType},
    {kAskRadioAddressesType, nullptr, false, kRadioAddressesType},
    {kOutputsType, "the outputs", false, kOutputsType, 12},
    {kOutputsType, nullptr},
    {kInputSettingsType, "the input settings", kRecorded, kInputSettingsType, 14},
    {kSatelliteSettingsType, "the satellite settings", false, kSatelliteSettingsType, 14},
    {kDisplayTextType, "the text"},
    {kDriverControlType, "the limits for the driver", kRecorded, kDriverControlAckType, 38},
    {kInputStatusType, nullptr},
    {kAskModemDelaysType, nullptr, false, kModemDelaysType},
    {kModemDelaysType, "the modem delays", false, kModemDelaysType},
    {kResponseEntryType, "the list"},
    {kTicketType, "ticket %s"},
    {kDefineLineType, kBlock, kRecorded, 0, 122},
    {kDefineLineType, "region %s", kRecorded},
    {kNewApplicationType, "the application", kRecorded},
    {kApplicationPageType, "the application", kRecorded},
    {kUnitListType, "the order", kRecorded},
    {kUnitListMessageType, "the order", kRecorded},
    {kTemperatureSettingsType, "the temperature settings", false, kTemperatureSettingsType, 22},
    {kEngineType, "the engine settings", false, kEngineType, 40},
    {kExternalDevicesType, "the external devices", false, kExternalDevicesType, 12},
    {kMicroBurstType, "the micro-burst settings", false, kMicroBurstType, 22},
};

inline CommandRow FindCommandRow(UnitMessageView command) {
    const std::string_view text = command.bytes(kUnitMessageHead + 1);
    for (const CommandRow& row : kCommands)
        if (row.type == command.type() && command.size() >= row.least && text.starts_with(row.engineText)) return row;
    return {command.type(), "the order"};
}
