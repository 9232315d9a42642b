// The offer is: 10 identifier, 14 size, 18 marker. A page is: 10 identifier, 14 offset, 18 count of bytes, 20 data,
// 276 three sums. Both are answered with their first 20 bytes; the answer to a page has bit 9 of the count set when the
// page was taken, and otherwise tells the offset from which the unit wants to go on.
#include "unitcommands/control_panel/download.h"

#include "base/byte_reader.h"
#include "base/scan.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/order_ends.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr size_t kIdentifierAt = 10, kSizeAt = 14, kOffsetAt = 14, kMarkerAt = 18, kCountAt = 18, kHeadSize = 20;
constexpr int32_t kPageSize = 256, kPagesUnderWay = 5, kLargestFile = 1 << 30;
constexpr uint16_t kCountMask = 0x1FF, kAccepted = 0x200;
constexpr uint32_t kSilenceSeconds = 20;

// As it was when the download began. Pages of another file must never follow.
std::optional<FileInfo> gFile;

// The marker is the last character of the file's name, which tells the model of the unit.
UnitMessage Offer(const UnitDownload& unit) {
    UnitMessage offer = BlankUnitMessage(kNewApplicationType, kHeadSize);
    PutField<uint32_t>(offer, kIdentifierAt, unit.identifier);
    PutField<int32_t>(offer, kSizeAt, gDownload.size);
    offer[kMarkerAt] = gDownload.path.back();
    return offer;
}

// The sum of the data as numbers of so many bytes.
uint32_t Sum(ByteSpan data, size_t width) {
    uint32_t sum = 0;
    for (ByteReader in(data); !in.AtEnd();) sum += uint32_t(in.Unsigned(width));
    return sum;
}

// False when the file is gone, which ends all downloads.
bool SendApplicationPage(int track, bool resend) {
    UnitDownload& unit = gDownload.units.at(track);
    const auto count = size_t(std::min(kPageSize, gDownload.size - unit.sent));
    UnitMessage page = BlankUnitMessage(kApplicationPageType, kHeadSize + kPageSize + 12);
    if (File(gDownload.path, FileMode::Read).ReadAt(unit.sent, &page[kHeadSize], count) != count ||
        GetFileInfo(gDownload.path) != gFile) {
        EndDownloads();
        PostIncomingMessage(Format(Translate("%s could not be read"), gDownload.path), kTransientMessage);
        return false;
    }
    PutField<uint32_t>(page, kIdentifierAt, unit.identifier);
    PutField<int32_t>(page, kOffsetAt, unit.sent);
    PutField<uint16_t>(page, kCountAt, uint16_t(count));
    for (const size_t index : {0, 1, 2})
        PutField<uint32_t>(page, kHeadSize + kPageSize + 4 * index,
                           Sum(ByteSpan(page).subspan(kHeadSize, kPageSize), 1 << index));
    SendNow(track, page);
    if (!resend && gLogQueuedMessages == kOptionOn) {
        UnitMessage answer(page.begin(), page.begin() + kHeadSize);
        PutField<uint16_t>(answer, kCountAt, uint16_t(count | kAccepted));
        LogQueuedUnitMessage(page, answer);
    }
    unit.sent += int32_t(count);
    unit.lastPageTime = CurrentUnixTime();
    return true;
}

// One page alone, until the unit takes it.
void Restart(int track) {
    UnitDownload& unit = gDownload.units.at(track);
    PostIncomingMessage(
        Format("Retry DownLoading bytes %ld/%ld to %s...", unit.confirmed, gDownload.size, gTracks[track].name),
        kTransientMessage);
    unit.sent = unit.confirmed;
    SendApplicationPage(track, true);
}

void FillWindow(int track) {
    UnitDownload& unit = gDownload.units.at(track);
    unit.sent = std::max(unit.sent, unit.confirmed);
    const int32_t end = std::min(gDownload.size, unit.confirmed + kPagesUnderWay * kPageSize);
    while (unit.sent < end)
        if (!SendApplicationPage(track, false)) return;
}

bool IsInTouch(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    return !IsLinkDown(track) && activity.IsActive() && activity.IsOnLine() && activity.IsInService();
}

}  // namespace

bool IsDownloadActive() {
    return std::ranges::any_of(gDownload.units,
                               [](const auto& unit) { return unit.second.stage != UnitDownload::Done; });
}

bool StartDownloads(const std::vector<int>& tracks) {
    if (!IsDownloadActive()) {
        gFile = GetFileInfo(gDownload.path);
        if (!gFile || gFile->size == 0 || gFile->size > kLargestFile || !File(gDownload.path, FileMode::Read))
            return false;
        gDownload.size = int32_t(gFile->size);
    }
    // The time of the start; a unit takes the same identifier for the same file.
    static uint32_t identifier = 0;
    identifier = std::max(identifier + 1, CurrentUnixTime());
    for (const int track : tracks) {
        const auto [entry, isNew] = gDownload.units.try_emplace(track);
        UnitDownload& unit = entry->second;
        if (!isNew && unit.stage != UnitDownload::Done) continue;
        unit = {};
        unit.identifier = identifier;
        QueueUnitMessage(Offer(unit), Offer(unit), track);
    }
    return true;
}

void EndDownloads() {
    for (const auto& [track, unit] : gDownload.units) WithdrawOrders(Offer(unit), track);
    gDownload.units.clear();
    ShowDownloadProgress(-1);
}

void RetryApplicationDownload() {
    std::erase_if(gDownload.units, [](const auto& entry) {
        const auto& [track, unit] = entry;
        if (unit.stage == UnitDownload::Offered) return !FindQueuedUnitMessage(Offer(unit), track);  // never accepted
        // The server has no such vehicle any more, or the operator has stopped it.
        const bool isLost = gTracks[track].kind == kHistoryTrack || !gTrackActivity[track].IsActive();
        if (!isLost || unit.stage == UnitDownload::Done) return false;
        TellOrderEnds({{track, Offer(unit)}});
        return true;
    });
    for (const auto& [track, unit] : gDownload.units) {
        if (unit.stage != UnitDownload::Running || !IsInTouch(track)) continue;
        if (CurrentUnixTime() - unit.lastPageTime >= kSilenceSeconds) return Restart(track);  // one at each tick
    }
}

void HandleNewApplicationAck(int, const UnitMessageView& message, int track) {
    UnitMessage pattern = AckPattern(kNewApplicationType, kHeadSize);
    PutBytes(pattern, kIdentifierAt, message.bytes(kIdentifierAt, kMarkerAt + 1 - kIdentifierAt));
    DequeueAckedUnitMessage(pattern, track);
    const auto found = gDownload.units.find(track);
    if (found == gDownload.units.end() || found->second.stage != UnitDownload::Offered) return;
    if (pattern != Offer(found->second)) return;
    found->second.stage = UnitDownload::Running;
    PostIncomingMessage(Format("DownLoading application to %s...", gTracks[track].name), kTransientMessage);
    ShowDownloadProgress(track);
    SendApplicationPage(track, false);
}

void HandleApplicationPageReply(int, const UnitMessageView& message, int track) {
    const auto found = gDownload.units.find(track);
    if (found == gDownload.units.end() || found->second.stage != UnitDownload::Running) return;
    UnitDownload& unit = found->second;
    const bool accepted = message.u16(kCountAt) & kAccepted;
    const int64_t reached = int64_t{message.u32(kOffsetAt)} + (accepted ? message.u16(kCountAt) & kCountMask : 0);
    if (message.u32(kIdentifierAt) != unit.identifier || reached > gDownload.size) return;
    // Answers come twice, or late; and every page behind a lost one brings the same rejection.
    if (accepted ? reached <= unit.confirmed : reached == unit.confirmed || reached == unit.lastRejected) return;

    unit.confirmed = int32_t(reached);
    unit.lastRejected = accepted ? std::nullopt : std::optional(unit.confirmed);
    if (unit.confirmed == gDownload.size)
        unit.stage = UnitDownload::Done;
    else
        accepted ? FillWindow(track) : Restart(track);
    ShowDownloadProgress(track);
}
