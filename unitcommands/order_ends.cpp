// The names of the orders, by the types of their messages.
#include "unitcommands/order_ends.h"

#include <algorithm>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/dispatch/tickets.h"

namespace {

struct OrderName {
    uint8_t type;
    const char* name;
    size_t nameAt = 0;  // of the region or the route, in the message
};
constexpr OrderName kNames[] = {
    {kFreeTextType, "the text"},
    {kDisplayTextType, "the text"},
    {kEmergencyType, "the text"},
    {kListEntryType, "the list"},
    {kResponseEntryType, "the list"},
    {kDefineCircleType, "region %s", 10},
    {kDefineRectangleType, "region %s", 10},
    {kDefinePolygonType, "region %s", 10},
    {kDefineLineType, "region %s", 10},
    {kActivatePolygonType, "region %s", 10},
    {kDeleteRegionType, "the deletion of %s", 11},
    {kRouteHeaderType, "route %s", 10},
    {kRouteClosingType, "route %s", 10},
    {kSelectRouteType, "the selection of route %s", 10},
    {kDeleteSelectionType, "the deletion of the selection of route %s", 10},
    {kOutputsType, "the outputs"},
    {kPacketRelayType, "the text for the terminal"},
    {kCaptureType, "the settings"},
    {kPhoneNumbersType, "the phone numbers"},
    {kSmsGprsSetupType, "the mobile network settings"},
    {kDiallingType, "the dialling settings"},
    {kCentreAddressesType, "the addresses of the centre"},
    {kAirTimeUsageType, "the air time settings"},
    {kPlaySoundType, "the sound"},
    {kCycleGpsType, "the restart of the GPS receiver"},
    {kResetGpsType, "the restart of the GPS receiver"},
    {kStopListType, "the deletion of the stop list"},
    {kInputSettingsType, "the input settings"},
    {kSatelliteSettingsType, "the satellite settings"},
    {kDriverControlType, "the limits for the driver"},
    {kModemDelaysType, "the modem delays"},
    {kTemperatureSettingsType, "the temperature settings"},
    {kEngineType, "the engine settings"},
    {kExternalDevicesType, "the external devices"},
    {kMicroBurstType, "the micro-burst settings"},
    {kNewApplicationType, "the application"},
};

// What the program asks by itself.
constexpr uint8_t kNotOrdered[] = {kHelloType, kAskPositionType, kInputStatusType};

// The blocks of a region or a route have only the number of its head. 0 for other messages.
uint32_t NumberOfBlock(UnitMessageView order) {
    constexpr size_t kShortestPoints = 122;
    switch (order.type()) {
        case kDefineLineType: return order.size() < kShortestPoints ? 0 : order.u32(12);
        case kPolygonPointsType:
        case kRouteCoordinatesType:
        case kCheckPointsType:
        case kBusStopsType: return order.u32(12);
        case kRouteTimesType: return order.u32(10);
        default: return 0;
    }
}

std::string NameOfBlock(int track, uint32_t number) {
    const TrackActivity& unit = gTrackActivity[track];
    for (const RouteSendState& route : unit.routeLoad.routes)
        if (route.serial == number) return Format(Translate("route %s"), route.name);
    for (const EntityDownloadEntry& region : unit.entityDownloadList)
        if (region.id == number) return Format(Translate("region %s"), region.name);
    for (const AlertRegion& region : AlertRegions())
        if (region.record.creationTime == number) return Format(Translate("region %s"), region.Name());
    return Translate("the region");  // an area of the map that has no place in the table
}

std::string NameOf(int track, UnitMessageView order) {
    if (const uint32_t number = NumberOfBlock(order)) return NameOfBlock(track, number);
    if (order.type() == kTicketType) return Format(Translate("ticket %lu"), order.u32(kUnitMessageHead));
    if (order.type() == kPacketRelayType) {
        const std::string_view text = order.bytes(kUnitMessageHead + 1);
        if (text.starts_with("Lock,")) return Translate("the engine lock");
        if (text == "Unlock" || text == "Dremo,Emergency,Clear") return Translate("the engine release");
    }
    if (order.type() == kCaptureType && order.size() == kUnitMessageHead) return Translate("the capture");
    const auto row = std::ranges::find(kNames, order.type(), &OrderName::type);
    if (row == std::end(kNames)) return Translate("the order");
    if (row->nameAt == 0) return Translate(row->name);
    constexpr size_t kNameRoom = 9;
    const std::string name = order.text(row->nameAt, kNameRoom);
    if (name.empty()) return Translate("the deletion of all");
    if (name != kLockRegionName) return Format(Translate(row->name), name);
    return Translate(order.type() == kDeleteRegionType ? "the vehicle release" : "the vehicle lock");
}

// In the window from which it was given.
void ShowInWindow(UnitMessageView order, const std::string& line) {
    constexpr int kListStatus = 221, kLockStatus = 262;
    if (order.type() == kListEntryType) SetDlgItemText(FindDialog("EDITMESSAGELIST"), kListStatus, line);
    if (order.type() == kResponseEntryType) SetDlgItemText(FindDialog("EDITWMBMESSAGELIST"), kListStatus, line);
    if (order.bytes().find(kLockRegionName) != std::string_view::npos)
        SetDlgItemText(FindDialog("LOCKLIST"), kLockStatus, line);
}

}  // namespace

std::string OrderEndText(int track, UnitMessageView order, const char* sentence) {
    if (std::ranges::count(kNotOrdered, order.type()) > 0) return "";
    return Format(Translate(sentence), gTracks[track].name, NameOf(track, order));
}

void TellOrderEnds(const std::vector<GivenUpCommand>& orders, const char* sentence) {
    std::string text;
    for (const auto& [track, order] : orders) {
        const std::string line = OrderEndText(track, order, sentence);
        if (line.empty()) continue;
        ShowInWindow(order, line);
        if (order[0] == kTicketType) NoteTicketGivenUp(track, order);
        text += (text.empty() ? "" : "\n") + line;
    }
    if (!text.empty()) PostMainWindowText(text, kFailureMessage);
}

void EndRefused(int track, uint8_t ackType, UnitMessageView answer) {
    if (const std::optional<UnitMessage> order = DequeueAnsweredCommand(ackType, answer, track, true))
        TellOrderEnds({{track, *order}}, kRefused);
}
