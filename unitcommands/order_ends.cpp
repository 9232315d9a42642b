// How an order that a unit has not obeyed is called, and told.
#include "unitcommands/order_ends.h"

#include <set>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/command_table.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitcommands/texts/message_out.h"

namespace {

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

std::string NameOf(int track, UnitMessageView order, const std::string& name) {
    if (name == kBlock) return NameOfBlock(track, order.u32(order.type() == kRouteTimesType ? 10 : 12));
    constexpr size_t kNameRoom = 9;
    const bool isDeletion = order.type() == kDeleteRegionType;
    const std::string about = order.type() == kTicketType ? std::to_string(order.u32(kUnitMessageHead))
                                                          : order.text(isDeletion ? 11 : 10, kNameRoom);
    if (about == kLockRegionName) return Translate(isDeletion ? "the vehicle release" : "the vehicle lock");
    if (about.empty() && name.ends_with("%s")) return Translate("the deletion of all");
    return Format(Translate(name), about);
}

// Plug-ins give their texts these numbers too.
bool IsRepeatedForRun(UnitMessageView order) {
    const uint8_t subType = order.u8(kUnitMessageHead + 1);
    const std::string_view text = order.bytes(kUnitMessageHead + 4);
    return order.type() == kPacketRelayType && order.u8(kUnitMessageHead) == 0 &&
           ((subType == kRunIdText && text.starts_with("RunId,")) ||
            (subType == kAssignmentText && text.starts_with("AFCT,")));
}

// In the window from which it was given.
void ShowInWindow(UnitMessageView order, const std::string& line) {
    constexpr int kListStatus = 221, kLockStatus = 262;
    if (order.type() == kListEntryType) SetDlgItemText(FindDialog("EDITMESSAGELIST"), kListStatus, line);
    if (order.type() == kResponseEntryType) SetDlgItemText(FindDialog("EDITWMBMESSAGELIST"), kListStatus, line);
    if (order.bytes().find(kLockRegionName) != std::string_view::npos)
        SetDlgItemText(FindDialog("LOCKLIST"), kLockStatus, line);
}

// Counts the failures of a route that is sent again until the unit has it. The second is told, the others are not.
bool TakeUntoldFailure(int track, UnitMessageView order) {
    RouteLoad& load = gTrackActivity[track].routeLoad;
    const uint32_t number = order.u32(order.type() == kRouteHeaderType ? 20 : 12);
    const auto isPart = [&](const RouteSendState& route) { return route.name == load.name && route.serial == number; };
    return load.movedOnAt > 0 && std::ranges::any_of(load.routes, isPart) && ++load.failures != 2;
}

}  // namespace

std::string OrderEndText(int track, UnitMessageView order, const char* sentence) {
    const char* name = FindCommandRow(order).name;
    if (!name || IsRepeatedForRun(order)) return "";
    return Format(Translate(sentence), gTracks[track].name, NameOf(track, order, name));
}

void TellOrderEnds(const std::vector<GivenUpCommand>& orders, const char* sentence) {
    std::string text;
    for (const auto& [track, order] : orders) {
        const std::string line = OrderEndText(track, order, sentence);
        if (line.empty() || TakeUntoldFailure(track, order)) continue;
        ShowInWindow(order, line);
        if (order[0] == kTicketType) NoteTicketGivenUp(track, order);
        text += (text.empty() ? "" : "\n") + line;
    }
    if (!text.empty()) PostMainWindowText(text, kFailureMessage);
}

std::vector<std::string> UnfinishedWork() {
    std::vector<std::string> lines;
    std::set<std::string> known;  // hundreds of units may each be waiting for hundreds of regions
    const auto add = [&](const std::string& line) {
        if (!line.empty() && known.insert(line).second) lines.push_back(line);
    };
    for (int track = 0; track < gTrackCount; ++track)
        for (const UnitMessageNode& order : gTrackActivity[track].messageQueue) add(OrderEndText(track, order.message));
    for (const auto& [track, unit] : gDownload.units)
        if (unit.stage == UnitDownload::Running) add(OrderEndText(track, BlankUnitMessage(kNewApplicationType)));
    return lines;
}

std::vector<std::string> UnsentTexts() {
    std::vector<std::string> texts = WrittenTickets();
    if (const std::string text = WrittenText(); !text.empty()) texts.push_back(text);
    return texts;
}

void EndRefused(int track, uint8_t ackType, UnitMessageView answer) {
    if (const std::optional<UnitMessage> order = DequeueAnsweredCommand(ackType, answer, track, true))
        TellOrderEnds({{track, *order}}, kRefused);
}
