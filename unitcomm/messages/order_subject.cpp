// The answers to orders say what these are about.
#include "unitcomm/messages/order_subject.h"

#include "model/unit_message.h"

namespace {

struct Answers {
    int kinds;
    std::vector<uint8_t> types;
    size_t nameAt = 0, nameLength = 0, numberAt = SIZE_MAX;
};
constexpr int kAnyEntity = OrderSubject::Region | OrderSubject::Shape;
const Answers kAnswers[] = {
    {kAnyEntity, {kRegionDefinedType, kRegionEditedType, kRegionDeletedType}, 11, 9, 20},
    {OrderSubject::Shape, {kPolygonPointsAckType, kDefineLineType, kRouteCoordinatesAckType}, 0, 0, 10},
    {OrderSubject::Shape, {kCheckPointsAckType, kRouteTimesAckType, kBusStopsType}, 0, 0, 10},
    {OrderSubject::List, {kListEntryAckType, kResponseEntryType}, 0, 12, 0},
    {OrderSubject::Selection, {kRouteSelectedType, kSelectionDeletedType}, 10, 9},
    {OrderSubject::Display, {kFreeTextAckType, kDisplayTextAckType}},
    {OrderSubject::Terminal, {kPacketRelayType}}};

}  // namespace

bool OrderSubject::Touches(const OrderSubject& other) const {
    if (!(kinds & other.kinds)) return false;
    if (!name.empty() && !other.name.empty()) return name == other.name;
    return number == 0 || other.number == 0 || number == other.number;
}

OrderSubject SubjectOf(const UnitMessageNode& order) {
    const UnitMessageView answer = order.ackPattern;
    const auto row = std::ranges::find_if(
        kAnswers, [&](const Answers& one) { return std::ranges::count(one.types, answer.type()) > 0; });
    if (row == std::end(kAnswers)) return {OrderSubject::Other, answer.bytes(0, 14)};  // with the number of a ticket
    OrderSubject subject{row->kinds, answer.bytes(row->nameAt, row->nameLength), answer.u32(row->numberAt)};
    subject.name = subject.name.substr(0, subject.name.find_last_not_of('\0') + 1);
    // The one that closes a list waits for all its entries, which may overtake each other.
    if (order.sticky) subject.name = {};
    const uint8_t entity = answer.u8(kUnitMessageHead);
    if (subject.kinds & OrderSubject::Region && (entity == kCircleEntity || entity == kRectangleEntity))
        subject.kinds = OrderSubject::Region;
    return subject;
}
