// The pages in which a unit hands over its memory.
#include "samples/standin/unit_memory.h"

#include "base/byte_writer.h"
#include "model/unit_message.h"

namespace {

constexpr size_t kMostPositions = 600, kMostEvents = 100;
constexpr size_t kPositionsInBlock = 9, kEventsInPage = 17, kEntitiesInPage = 8, kMessagesInPage = 19;

std::string Padded(const ByteWriter& message, size_t length) {
    std::string bytes(AsText(message.bytes));
    bytes.resize(std::max(length, bytes.size()));
    return bytes;
}

// The count, zeros up to the first entry, then at most `most` entries from `first` on.
template <class Entries>
ByteWriter Page(uint8_t type, size_t head, const Entries& entries, size_t first, size_t most) {
    const size_t count = std::min(entries.size() - std::min(first, entries.size()), most);
    ByteWriter page{BlankUnitMessage(type, head)};
    page.bytes[kUnitMessageHead] = count;
    for (size_t i = 0; i < count; ++i) page.Bytes(entries[first + i]);
    return page;
}

}  // namespace

void UnitMemory::StorePosition(const StoredPosition& fix) {
    positions_.push_back(fix);
    if (positions_.size() > kMostPositions) positions_.pop_front();
}

void UnitMemory::StoreEvent(std::string_view eventReport) {
    const UnitMessageView report(eventReport);
    ByteWriter event;
    event.Bytes(report.bytes(10, 2)).Bytes(report.bytes(22, 12)).Bytes(report.bytes(12, 8));
    events_.push_front(Padded(event.U8(0).U8(report.f64(42) * 3.6 + 0.5), 28));
    if (events_.size() > kMostEvents) events_.pop_back();
}

void UnitMemory::FollowEntities(std::string_view answer) {
    const UnitMessageView reply(answer);
    if (reply.type() != kRegionDefinedType && reply.type() != kRegionDeletedType) return;
    const std::string_view kindAndName = reply.bytes(10, 10);
    std::erase_if(entities_,
                  [&](const std::string& held) { return reply.u8(10) == 0 || held.starts_with(kindAndName); });
    if (reply.type() == kRegionDefinedType) entities_.emplace_back(reply.bytes(10, 14));
}

std::string UnitMemory::Summary() const {
    ByteWriter summary{BlankUnitMessage(kMemorySummaryType, 14)};
    if (positions_.empty()) return Padded(summary, 54);
    const auto firstNew = std::ranges::upper_bound(positions_, handedOver_, {}, &StoredPosition::time);
    summary.U32(positions_.front().time).U32(positions_.back().time);
    summary.U32(firstNew == positions_.end() ? 0 : firstNew->time).U32(positions_.size());
    return Padded(summary.U32(positions_.end() - firstNew), 54);
}

std::string UnitMemory::Positions(uint32_t since) {
    const bool newOnes = since == UINT32_MAX;
    std::vector<std::string> block;
    for (const StoredPosition& fix : positions_) {
        if (fix.time <= (newOnes ? handedOver_ : since) || block.size() == kPositionsInBlock) continue;
        block.push_back(Padded(ByteWriter().U32(fix.time).U32(fix.latitude).U32(fix.longitude), 12));
        if (newOnes) handedOver_ = fix.time;
    }
    return Padded(Page(kStoredPositionsType, 12, block, 0, kPositionsInBlock), 120);
}

// The driver has sent one of the ten fixed messages at every tenth position.
std::string UnitMemory::Messages(size_t page) const {
    ByteWriter report{BlankUnitMessage(kMessageListType)};
    report.U8(page).U8(positions_.size() / 10);
    const size_t first = page * kMessagesInPage;
    for (size_t i = first; i < std::min(first + kMessagesInPage, positions_.size() / 10); ++i)
        report.U32(positions_[10 * i].time).U16(i % 10);
    return Padded(report, 126);
}

std::optional<std::string> UnitMemory::Answer(std::string_view bytes) {
    const UnitMessageView command(bytes);
    const auto is = [&](uint8_t type, size_t length) { return command.type() == type && command.size() == length; };
    if (is(kAskMemorySummaryType, 10)) return Summary();
    if (is(kAskStoredPositionsType, 14)) return Positions(command.u32(10));
    if (is(kAskEventsType, 12))
        return Padded(Page(kEventPageType, 14, events_, command.u8(10) * kEventsInPage, kEventsInPage), 0);
    if (is(kAskMessageListType, 12)) return Messages(command.u8(10));
    if (is(kAskRegionListType, 14)) {
        std::vector<std::string> wanted = entities_;
        std::erase_if(wanted, [&](const std::string& held) { return command.u8(10) && held[0] != command.u8(10); });
        return Padded(Page(kRegionListType, 12, wanted, command.u16(12), kEntitiesInPage), 124);
    }
    if (!is(kClearMemoryType, 12)) return {};
    positions_.clear();
    return "";
}
