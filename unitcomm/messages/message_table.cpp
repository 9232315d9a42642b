// Every unit message that the program knows.
#include "unitcomm/messages/message_table.h"

#include <cassert>
#include <span>

#include "platform/dialog.h"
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

// Sorted by type; within a type the first row that fits is taken.
UnitMessageRow gRows[] = {
    {100, Is(10, 12), "Hello"},
    {103, Is(10), "Capture Ack"},
    {103, Is(14), "ReCapture Ack"},
    {103, Is(32, 42, 46), "Config"},
    {103, Is(34), "Q57 Config"},
    {103, Is(44), "Low Power Config"},
    {105, Is(10), "XmitMAN Ack"},
    {105, Is(26), "XmitMAN"},
    {107, Is(10), "Xmit Phone Settings Ack"},
    {107, Is(126), "Xmit Phone Settings"},
    {110, Is(18), "", nullptr, kAfter, kOnMap27},
    {110, kAny, "Bad position", nullptr, kAfter, kOnMap27},
    {110, Is(26, 28, 32), "", nullptr, kBefore},
    {110, From(14), "Q57 Live Position Block"},
    {110, kAny, "Bad position"},
    {111, Is(86), "Live pseudo range"},
    {114, kAny, "Ack settings"},
    {115, Is(82, 84), "SNR'S message"},
    {117, Is(48), "ZPU region status/Movement msg"},
    {119, Is(20), "Delete entity Ack"},
    {122, Is(120, 126, 252), ""},
    {123, Is(124, 252), "pseudo range history"},
    {125, kAny, "Delete entity Nak", "There is no Entity with that name"},
    {127, Is(24), "Add Entity Ack"},
    {128, Is(24), "Add Entity Nak"},
    {131, Is(12), "Ack list entry msg"},
    {132, Is(84, 86), "Free msg"},
    {133, Is(12), "Ack msg"},
    {134, Is(26, 28, 32), "Emergency message", nullptr, kBefore},
    {135, Is(12), "Ack emergency"},
    {136, Is(124), "Entity list"},
    {137, Is(34), ":", nullptr, kBefore},
    {137, Is(48), ":", nullptr, kBefore},
    {137, Is(50), ":", nullptr, kBefore},
    {141, Is(10), "SMS/GPRS Setup Ack"},
    {141, Is(42), "SMS Setup"},
    {141, Is(112), "GPRS Old Setup"},
    {141, Is(134), "GPRS New Setup"},
    {143, Is(54), "Status history"},
    {145, Is(18), "XmitMPT"},
    {147, kAny, "Live position duration"},
    {149, Is(124), "Event list"},
    {149, Between(12, 490), "New Event list"},
    {149, Between(491, 626), "Ex Event list"},
    {151, Is(126), "Message list"},
    {154, Is(16), "Ack Poly coords"},
    {156, kAny, "Nak Poly coords"},
    {158, Is(24), "Edit Entity Ack"},
    {159, Is(24), "Edit Entity Nak"},
    {161, Is(10), "XmitPhoneSetup Ack", "The new Phone Setup Settings were successfully loaded into the ZPU!!"},
    {161, Is(14), "XmitPhoneSetup"},
    {162, Is(10), "Ack IPs settings"},
    {162, Is(26), "IP Setup"},
    {163, Is(16), "Printer Data Ack"},
    {164, Is(10), "Air Time Usage Ack settings"},
    {164, Is(24), "Read Air Time Usage Msg"},
    {165, Is(10), "Sound Ack"},
    {166, kAny, "Packet Relay Ack"},
    {169, Is(16), "Stop List Ack"},
    {169, Is(42), "Stop Event Msg"},
    {173, Is(16), ""},
    {174, kAny, ""},
    {175, Is(16), "Ack edit route times check points"},
    {176, Is(16), "Ack check points"},
    {177, Is(16), "Nak check points"},
    {177, Is(18), "Ack Bus Stops"},
    {179, Is(32), "Ack route selection", "The ZPU received the route selection!!"},
    {179, Is(36), "Ack route selection2", "The ZPU received the route selection!!"},
    {180, kAny, "Nak route selection", "The ZPU did not get the route selection!!"},
    {182, Is(32), "Ack delete route selection"},
    {183, kAny, "Nak delete route selection", "The ZPU did not delete a route selection!!"},
    {185, Is(122), "Route selection list"},
    {186, kAny, "Ack Cycle GPS", "The GPS in the %s unit was Cycled!!"},
    {187, kAny, "Ack reset GPS", "The GPS in the %s unit was reset!!"},
    {189, Is(26), "XmitMAP27"},
    {190, Is(10), "OutPut Ack"},
    {190, Is(12), "OutPut status msg"},
    {190, Is(14), "OutPut 4000 status msg"},
    {190, Is(16), "OutPut 4500 status msg"},
    {191, Is(10), "Inputs Config Ack"},
    {191, Is(14), "Inputs Config msg"},
    {191, Is(16), "Inputs Config msg"},
    {191, Is(18), "Inputs Config msg"},
    {192, Is(10), "InMarSat ack"},
    {192, Is(14), "InMarSat settings"},
    {194, Is(12), "Ack msg"},
    {195, Is(34), "-->Emergency  event message"},
    {195, Is(48), "-->Emergency  event message"},
    {195, Is(50), "-->Emergency  event message"},
    {197, Is(38), "Movement msg"},
    {198, kAny, "Ack Movement driver"},
    {199, Is(40, 42), "Inputs Status msg"},
    {199, Is(44), "Inputs 4000 Status msg"},
    {199, Is(46), "Inputs 4500 Status msg"},
    {199, Is(52), "-->Analogs"},
    {203, Is(10), "KTZNewModemSetupAck", "The ZPU received the new KTZ Modem settings"},
    {203, Is(12), "KTZModemSetup"},
    {203, Is(14), "KTZNewModemSetup"},
    {204, kAny, "Relay Msg"},
    {206, kAny, "Relay Ack"},
    {207, Is(28), "Region Response msg"},
    {210, Is(12), "Switch mode query"},
    {211, Is(128), "Transaction msg"},
    {212, Is(12), "Ack Response Ticket List msg"},
    {213, Is(14), "Ack Cancel Ticket msg"},
    {213, Is(16), "Ticket ack msg"},
    {213, Is(46), "Ticket Response msg"},
    {213, Is(90), "Ticket Text Response msg"},
    {214, Is(12), "Power msg"},
    {215, Is(10), "ZPU LogOut Ack"},
    {215, Is(120, 122), "Pin Relay Msg"},
    {216, kAny, "Pin Variable Relay Msg"},
    {217, Is(10), "KTZIPExpanded Ack"},
    {217, Is(14), "KTZIPExpanded Setup"},
    {218, Is(10), "WMIPExpanded Ack"},
    {218, Is(18), "WMIPExpanded Setup"},
    {219, Is(10), "AccesIPExpanded Ack"},
    {219, Is(42), "AccesIPExpanded Setup"},
    {220, Is(10), "KTZManExpanded Ack"},
    {220, Is(14), "KTZManExpanded Setup"},
    {221, Is(10), "WMManExpanded Ack"},
    {221, Is(18), "WMManExpanded Setup"},
    {222, Is(10), "AccesManExpanded Ack"},
    {222, Is(42), "AccesManExpanded Setup"},
    {223, Is(18), "Ack Line coords"},
    {224, Is(20), "New Application Ack/Nak"},
    {225, Is(20), "New Application Page Ack/Nak"},
    {226, kAny, "State Odometer Msg"},
    {229, kAny, ""},
    {230, Is(14), "ZPU List change status Ack"},
    {230, Is(34), "ZPU List Message Msg"},
    {230, Is(38), "ZPU List Param Message Msg"},
    {230, Is(90), "ZPU List Sale Message Msg"},
    {231, kAny, "", nullptr, kBefore},
    {232, Is(10), "Temperature Config Ack"},
    {232, kAny, "Temperature Config Msg"},
    {233, kAny, "Temperature Log Msg"},
    {234, Is(32), "Engine Event Msg"},
    {234, Is(36), "New Engine Event Msg"},
    {234, Is(46), "New Engine Event Msg2"},
    {234, Is(112), "New Engine Event Msg3"},
    {234, Is(38), "Engine Fault Msg"},
    {234, Is(40), "New Engine Config Msg", nullptr, kAfter, kIfAwaited},
    {234, Is(54), "New Ex Engine Config Msg", nullptr, kAfter, kIfAwaited},
    {234, Is(44), "Engine 1939 Config Msg", nullptr, kAfter, kIfAwaited},
    {234, Is(10), "Engine Config Ack"},
    {234, kAny, "Engine Readings Msg"},
    {235, Is(10), "External Device Change Ack"},
    {235, Is(12), "External Device Name"},
    {235, Is(14), "External 4000 Device Name"},
    {235, kAny, "", nullptr, LogLine::None},
    {236, Is(10), "PT1000 Config/Adjust Ack"},
    {236, Is(12), "PT1000 Config Msg"},
    {236, Is(14), "HM1500 Config Msg"},
    {236, Is(18), "PT1000 Adjust Msg"},
    {237, Is(22), "Micro Burst Config Ack", nullptr, kAfter, RowCondition::MicroBurstWindowOpen},
    {237, Is(22), "Micro Burst Config Msg"},
};

std::span<UnitMessageRow> RowsOfType(uint8_t type) {
    return std::ranges::equal_range(gRows, type, {}, &UnitMessageRow::type);
}

bool Holds(RowCondition condition, int port) {
    if (condition == kOnMap27) return PortDeviceCode(port) == kDeviceMap27;
    if (condition == RowCondition::MicroBurstWindowOpen) return FindDialog("MICROBURSTCONFIG");
    return condition != kIfAwaited || gEngineConfigAwaited;
}

}  // namespace

const UnitMessageRow* FindUnitMessageRow(int port, UnitMessageView message) {
    for (const UnitMessageRow& row : RowsOfType(message.type()))
        if (row.lengths.Contains(message.size()) && Holds(row.condition, port)) return &row;
    return nullptr;
}

void SetUnitMessageHandler(uint8_t type, size_t length, UnitMessageHandler handler, RowCondition condition) {
    for (UnitMessageRow& row : RowsOfType(type)) {
        if (row.lengths.Contains(length) && row.condition == condition) {
            row.handler = handler;
            return;
        }
    }
    assert(!"no row takes this type and length");
}
