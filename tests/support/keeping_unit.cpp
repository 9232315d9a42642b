// What each order does to the unit, and how the unit refuses it.
#include "tests/support/keeping_unit.h"

#include <algorithm>

#include "base/scan.h"
#include "platform/clock.h"
#include "samples/standin/unit_answers.h"

namespace {

constexpr int kSecondAnswerMs = 3000;

// The answer in the place of that by which the unit accepts the order.
std::string Refusal(std::string answer) {
    constexpr std::pair<uint8_t, uint8_t> kRefusals[] = {{kRegionDefinedType, kRegionRefusedType},
                                                         {kRegionEditedType, kRegionNotEditedType},
                                                         {kRegionDeletedType, kRegionNotDeletedType},
                                                         {kPolygonPointsAckType, kPolygonPointsRefusedType},
                                                         {kRouteCoordinatesAckType, kRouteCoordinatesRefusedType},
                                                         {kRouteSelectedType, kRouteNotSelectedType},
                                                         {kSelectionDeletedType, kSelectionNotDeletedType}};
    for (const auto& [accepted, refused] : kRefusals)
        if (uint8_t(answer[0]) == accepted) return char(refused) + answer.substr(1);
    constexpr size_t kTaken = 16;  // in the answers to the points of a line and to bus stops
    if (answer.size() > kTaken) answer[kTaken] = 0;
    return answer;
}

std::string RelayText(UnitMessageView message) {
    const bool isLong = message.u8(10) == 0;
    return std::string(message.bytes(isLong ? 14 : 11));
}

std::string DisplayText(UnitMessageView message) {
    const bool hasBlockFirst = message.type() == kFreeTextType && message.size() != 52;
    return message.text(hasBlockFirst ? 20 : 11, 31);
}

}  // namespace

bool KeepingUnit::Takes(std::string_view packet) {
    if (TypeOfPacket(packet) != PacketType::UnitMessage) return false;
    ByteReader body = PacketBody(packet);
    if (body.Text(kNameField) != vehicle_) return false;
    if (isAway) return true;
    const std::string_view order = AsText(body.Rest());
    if (isUnread && order.find("Note,") != order.npos) return true;
    std::string answer = ObeyCommand(order, server_.FindTrack(vehicle_)->unit);
    if (!Obey(order)) answer = Refusal(answer);
    for (int i = 0; i < answers && !answer.empty(); ++i)
        answers_.emplace(GetTickCount() + 1000 * secondsToAnswer + i * kSecondAnswerMs, Answer{answer, GetTickCount()});
    Serve();
    return true;
}

void KeepingUnit::Serve() {
    if (isUnread) server_.MoveTrack(*server_.FindTrack(vehicle_), {CurrentUnixTime(), 14500000, 103000000, 0, 0});
    for (; !answers_.empty() && answers_.begin()->first <= GetTickCount(); answers_.erase(answers_.begin())) {
        if (server_.ClientCount() == 0) continue;
        const Answer& answer = answers_.begin()->second;
        server_.SendUnitMessage(*server_.FindTrack(vehicle_), answer.bytes);
        for (auto& [subject, kept] : keeps)
            if (kept.orderedAt == answer.orderedAt) kept.answeredAt = GetTickCount();
    }
}

KeepingUnit::Kept& KeepingUnit::Touch(const std::string& subject) {
    keeps[subject].orderedAt = GetTickCount();
    return keeps[subject];
}

bool KeepingUnit::Store(const std::string& subject, const std::string& state) {
    Touch(subject).state = state;
    return true;
}

// What takes room is refused by a full unit, and so are the blocks behind it.
bool KeepingUnit::Begin(uint32_t number, Transfer transfer) {
    Touch(transfer.subject);
    transfers_.erase(number);
    if (isFull) return false;
    if (transfer.missing == 0) return Store(transfer.subject, transfer.state);
    transfers_[number] = std::move(transfer);
    return true;
}

bool KeepingUnit::TakeBlock(UnitMessageView block, uint16_t count) {
    const auto known = transfers_.find(block.u32(12));
    if (known == transfers_.end()) return false;
    Transfer& transfer = known->second;
    Touch(transfer.subject);
    if (transfer.blocks.emplace(block.type(), block.u16(16)).second) transfer.missing -= count;
    return transfer.missing > 0 || Store(transfer.subject, transfer.state);
}

// The empty entry behind the others tells how many these are, and puts the list into force.
bool KeepingUnit::TakeListEntry(UnitMessageView entry) {
    const std::string text = entry.text(11, 31), subject = entry.type() == kListEntryType ? "messages" : "answers";
    const uint8_t index = entry.u8(10);
    Touch(subject);
    std::vector<std::string>& list = listEntries_[entry.type()];
    list.resize(text.empty() ? index : std::max<size_t>(list.size(), index + 1));
    if (!text.empty()) return !(list[index] = text).empty();
    std::string joined;
    for (const std::string& line : list) joined += line + ";";
    return Store(subject, joined);
}

bool KeepingUnit::Delete(const std::string& subject, bool all) {
    std::erase_if(transfers_, [&](const auto& entry) { return entry.second.subject.starts_with(subject); });
    if (!all) return std::exchange(Touch(subject).state, "") != "";
    for (const auto& [name, kept] : keeps)
        if (name.starts_with(subject)) Touch(name).state = "";
    return true;
}

bool KeepingUnit::Obey(UnitMessageView order) {
    const std::string name = order.text(10, 8);
    const auto entity = [&](const std::string& state, size_t missing = 0) {
        return Begin(order.u32(20), {"entity " + name, state, missing});
    };
    switch (order.type()) {
        case kPacketRelayType: {
            const bool isEcho = order.size() == 12 && order.u8(10) != 1;  // of the unit's answer to a long text
            if (isEcho) return true;
            const std::string text = RelayText(order);
            if (text.starts_with("Lock,")) return Store("engine", "locked");
            if (text == "Unlock") return Store("engine", "free");
            return Store("terminal", text);
        }
        case kFreeTextType:
        case kDisplayTextType:
        case kEmergencyType: return Store("display", DisplayText(order));
        case kTicketType: return Store("ticket", order.size() > 14 ? order.text(28, 38) : "");
        case kListEntryType:
        case kResponseEntryType: return TakeListEntry(order);
        case kDefineCircleType: return entity(Format("%d m", order.u32(32)));
        case kDefineRectangleType: return entity("rectangle");
        case kActivatePolygonType: return entity(Format("actions %d", order.u8(19)));
        case kDefinePolygonType: return entity("polygon", order.u16(24));
        case kDefineLineType:
            return order.size() == 34 ? entity("line", order.u16(26)) : TakeBlock(order, order.u8(11));
        case kPolygonPointsType:
        case kRouteCoordinatesType: return TakeBlock(order, order.u8(11));
        // Behind the points come as many check points as stops.
        case kRouteHeaderType: return entity("route", order.u16(26) + 2 * order.u16(28));
        case kCheckPointsType:
        case kBusStopsType: return TakeBlock(order, order.u16(10));
        case kDeleteRegionType: return Delete("entity " + order.text(11, 8), order.u8(10) == 0);
        case kSelectRouteType: return !isFull && Store("selection " + name, "selected");
        case kDeleteSelectionType: return Delete("selection " + name, name.empty());
        case kNewApplicationType:
        case kApplicationPageType: return Store("application", server_.FindTrack(vehicle_)->unit.application.bytes);
        case kOutputsType: return order.size() == kUnitMessageHead || Store("outputs", Format("%d", order.u8(10) & 7));
        default: {
            const std::string text = order.text(10, order.size());
            return Store(Format("order %d", order.type()), text.empty() ? "done" : text);
        }
    }
}
